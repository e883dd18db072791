#pragma once

#include <QSslCertificate>
#include <QSslConfiguration>
#include <QSslKey>
#include <QSslServer>
#include <QSslSocket>

/// The encrypted side of a server on this machine that speaks plain http. Its certificate is good
/// for 127.0.0.1 and trusted by this process only.
class TlsServer : public QSslServer {
public:
    explicit TlsServer(quint16 plainPort) {
        const QSslCertificate certificate(pem);
        auto own = sslConfiguration();
        own.setLocalCertificate(certificate);
        own.setPrivateKey(QSslKey(pem, QSsl::Ec));
        setSslConfiguration(own);
        auto everybody = QSslConfiguration::defaultConfiguration();
        everybody.setCaCertificates({certificate});
        QSslConfiguration::setDefaultConfiguration(everybody);

        connect(this, &QTcpServer::pendingConnectionAvailable, this, [this, plainPort] {
            auto* outside = nextPendingConnection();
            auto* inside = new QTcpSocket(outside);
            join(outside, inside);
            join(inside, outside);
            connect(outside, &QTcpSocket::disconnected, outside, &QObject::deleteLater);
            inside->connectToHost(QHostAddress::LocalHost, plainPort);
        });
        listen(QHostAddress::LocalHost);
    }

    QString url() const { return "https://127.0.0.1:" + QString::number(serverPort()); }

private:
    static void join(QTcpSocket* from, QTcpSocket* to) {
        connect(from, &QTcpSocket::readyRead, to, [=] { to->write(from->readAll()); });
        connect(from, &QTcpSocket::disconnected, to, [=] { to->disconnectFromHost(); });
    }

    static constexpr auto pem = R"(
-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgmrCjNXWC/bX1aPQB
ATcnyLlpwbJTot+9RyAzBb4CyEChRANCAATTwIiyBq5YmuwFU+BOUyQqnxh/Dpgk
xXKoVwhOwxoWvvCEhsbfIkBNm0f/v7ovg5M6RG4Y2ZEO/wcJFpBZq2g9
-----END PRIVATE KEY-----
-----BEGIN CERTIFICATE-----
MIIBhjCCASygAwIBAgIUNmQmIbnskDwKjGf+vSC9QeJecsAwCgYIKoZIzj0EAwIw
DzENMAsGA1UEAwwEdGVzdDAgFw0yNjEyMjgyMjUyNDBaGA8yMTI2MTIwNDIyNTI0
MFowDzENMAsGA1UEAwwEdGVzdDBZMBMGByqGSM49AgEGCCqGSM49AwEHA0IABNPA
iLIGrlia7AVT4E5TJCqfGH8OmCTFcqhXCE7DGha+8ISGxt8iQE2bR/+/ui+DkzpE
bhjZkQ7/BwkWkFmraD2jZDBiMB0GA1UdDgQWBBQkdlnj3cUt8z1XoEHLgwUYmw02
LDAfBgNVHSMEGDAWgBQkdlnj3cUt8z1XoEHLgwUYmw02LDAPBgNVHRMBAf8EBTAD
AQH/MA8GA1UdEQQIMAaHBH8AAAEwCgYIKoZIzj0EAwIDSAAwRQIgdv3aiWJE+Ipq
BSi61m7CdkRSLCgkqtfufR1Me5G1q+kCIQCBRxfojPPcNLtcTNiaGrCSBVkJh9iq
w/tOjcLDFSFAIw==
-----END CERTIFICATE-----
)";
};
