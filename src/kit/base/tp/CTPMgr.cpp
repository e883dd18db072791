/*
 * Builds a connector in up to three layers from one type number. The low 16 bits choose the base
 * connector, the bits above them choose the TP client that goes on top, and a thread proxy can be
 * put around either. An error of an inner layer is passed on, and the caller's pointer is set only
 * on success.
 */
#include "kit/base/tp/CTPMgr.h"

#include "kit/base/net/CConnectorWrapper.h"
#include "kit/base/net/CThreadProxyConnector.h"
#include "kit/base/proxy/CProxyManager.h"
#include "kit/base/tp/CDetectionConnector.h"
#include "kit/base/tp/CTPConnectorT.h"
#include "kit/base/tp/CTcpTPClient.h"
#include "kit/base/tp/CUdpTPClient.h"

CTPMgr& CTPMgr::Instance() { return CSingletonT<CTPMgr>::Instance(); }

int CTPMgr::CreateBaseConnector(int type, CSmartPointerT<IConnector>& connector) {
    switch (type) {
        case CONNECTION_TCP:
        case CONNECTION_UDP:
        case CONNECTION_PROXY: {
            const auto wrapper = makeCounted<CConnectorWrapper>();
            const int result = wrapper->Initialize(type);
            if (result == RESULT_OK) connector = wrapper;
            return result;
        }
        case CONNECTION_DETECTION: {
            const auto detection = makeCounted<CDetectionConnector>();
            detection->AddConnection(CONNECTION_PROXY, {});
            detection->AddConnection(CONNECTION_TCP, {});
            connector = detection;
            return RESULT_OK;
        }
        default:
            logError("CTPMgr::CreateBaseConnector, invalid type=", type);
            return RESULT_INVALID_ARGUMENT;
    }
}

int CTPMgr::CreateTPConnector(int type, CSmartPointerT<IConnector>& connector) {
    CSmartPointerT<IConnector> base;
    // The mask hides the TP bits, which the switch over base types would otherwise reject.
    const int result = CreateBaseConnector(type & 0xffff, base);
    if (result != RESULT_OK) return result;

    // The whole constant must be present, so a type with just some of its bits doesn't match. A
    // type that holds both constants counts as TCP.
    if ((type & CONNECTION_TP_TCP) == CONNECTION_TP_TCP) {
        connector = new CTPConnectorT<CTcpTPClient>(base);
    } else if ((type & CONNECTION_TP_UDP) == CONNECTION_TP_UDP) {
        connector = new CTPConnectorT<CUdpTPClient>(base);
    } else {
        logError("CTPMgr::CreateTPConnector, can't create the connector, type=", type);
        return RESULT_INVALID_ARGUMENT;
    }
    return RESULT_OK;
}

int CTPMgr::CreateThreadProxyConnector(int type, CSmartPointerT<IConnector>& connector,
                                       bool directDelivery) {
    CSmartPointerT<IConnector> inner;
    // A type below 0x10000 has no bits above the low 16 and so asks for no TP layer: 0xffff goes
    // to CreateBaseConnector, 0x10000 to CreateTPConnector.
    const int result =
        type < 0x10000 ? CreateBaseConnector(type, inner) : CreateTPConnector(type, inner);
    if (result == RESULT_OK) connector = new CThreadProxyConnector(type, directDelivery, inner);
    return result;
}

int CTPMgr::CreateDetectionConnector(CSmartPointerT<CDetectionConnector>& connector) {
    connector = new CDetectionConnector;
    return RESULT_OK;
}

bool CTPMgr::IsProxyUsed() const { return CProxyManager::Instance().HasProxyInfo(); }
