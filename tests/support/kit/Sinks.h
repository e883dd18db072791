/*
 * Records what a connector and its transport report. ConnectSink notes each result, keeps the
 * transport and opens it with its own TransportSink, which collects from then on.
 */
#pragma once

#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <vector>

#include "kit/base/net/IConnector.h"

/// Keeps what a transport reports.
struct TransportSink : ITransportSink {
    void OnReceive(CDataPackage& package, ITransport*) override {
        // Joins the packages without a mark between them: "ab" and then "c" become "abc".
        received += package.FlattenPackage();
    }
    void OnSend(ITransport*) override { ++sends; }
    void OnDisconnect(int reason, ITransport*) override { ends.push_back(reason); }

    std::string received;
    int sends = 0;
    std::vector<int> ends;
};

/// Opens the transport that it gets.
struct ConnectSink : IAcceptorConnectorSink {
    void OnConnectIndication(int result, ITransport* connected, IAcceptorConnectorId*) override {
        results.push_back(result);
        transport = connected;
        // After a failed connect only the result is kept.
        if (!transport) return;
        EXPECT_EQ(transport->Open(&sink), RESULT_OK);
    }

    std::vector<int> results;
    TransportSink sink;
    CSmartPointerT<ITransport> transport;
};
