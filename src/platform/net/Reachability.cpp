#include "platform/net/Reachability.h"

#include <QNetworkInformation>

#include "platform/core/Device.h"
#include "platform/core/Settings.h"

namespace platform {

static Reach reachOf(const QNetworkInformation& network) {
    if (network.reachability() == QNetworkInformation::Reachability::Disconnected)
        return Reach::None;
    return network.transportMedium() == QNetworkInformation::TransportMedium::Cellular
               ? Reach::Cellular
               : Reach::Wifi; // or a cable
}

static DataNetwork kindOf(Reach reach) {
    if (reach == Reach::None) return DataNetwork::None;
    return reach == Reach::Wifi ? DataNetwork::Wifi
                                : DataNetwork::Unknown; // Qt tells no generation
}

Reachability& Reachability::shared() {
    static auto* reachability = new Reachability;
    return *reachability;
}

Reachability::Reachability() {
    using Feature = QNetworkInformation::Feature;
    // A service on this machine is there without any network.
    const bool isLocal = setting("network") == "local";
    if (isLocal || !QNetworkInformation::loadBackendByFeatures(Feature::Reachability |
                                                               Feature::TransportMedium)) {
        report(Reach::Wifi);
        return;
    }
    auto* network = QNetworkInformation::instance();
    const auto ask = [this, network] {
        if (!isSetByHand_) report(reachOf(*network));
    };
    QObject::connect(network, &QNetworkInformation::reachabilityChanged, ask);
    QObject::connect(network, &QNetworkInformation::transportMediumChanged, ask);
    ask();
}

void Reachability::set(Reach state) {
    isSetByHand_ = true;
    report(state);
}

void Reachability::report(Reach state) {
    if (state == state_) return;
    state_ = state;
    Device::current().dataNetwork = kindOf(state);
    changed(state);
}

} // namespace platform
