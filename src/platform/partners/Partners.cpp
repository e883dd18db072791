#include "platform/partners/Partners.h"

#include "platform/partners/LocalPartners.h"

namespace platform {

Partners& Partners::shared() {
    static Partners partners = localPartners();
    return partners;
}

} // namespace platform
