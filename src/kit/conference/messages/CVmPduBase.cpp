/*
 * Holds the single explicit instantiation of WirePdu for the conference messages.
 */
#include "kit/conference/messages/CVmPduBase.h"

template class WirePdu<ConferenceFamily>;
