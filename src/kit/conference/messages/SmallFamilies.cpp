#include "kit/conference/messages/AlbMessages.h"
#include "kit/conference/messages/AvModuleMessages.h"
#include "kit/conference/messages/LiveOnDemandMessages.h"
#include "kit/conference/messages/RoomModuleMessages.h"
#include "kit/conference/messages/UploadMessages.h"

template class WirePdu<AlbFamily>;
template class WirePdu<AvModuleFamily>;
template class WirePdu<LiveOnDemandFamily>;
template class WirePdu<RoomModuleFamily>;
template class WirePdu<UploadFamily>;
