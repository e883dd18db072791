#include "platform/kits/SignedPatch.h"

#include <openssl/evp.h>
#include <openssl/pem.h>

#include <QJSEngine>
#include <memory>

#include "platform/core/Clock.h"
#include "platform/core/Settings.h"

namespace platform {

/// What the script has put into `settings`.
static QVariantMap evaluate(const QByteArray& script) {
    QJSEngine engine;
    engine.globalObject().setProperty("settings", engine.newObject());
    QStringList thrownAt;
    engine.evaluate(QString::fromUtf8(script), "patch", 1, &thrownAt);
    if (!thrownAt.isEmpty()) return {};
    return engine.globalObject().property("settings").toVariant().toMap();
}

bool isSignedByService(const QByteArray& script, const QByteArray& signature) {
    const auto pem = setting("patchPublicKey").toUtf8();
    const std::unique_ptr<BIO, decltype(&BIO_free)> text(
        BIO_new_mem_buf(pem.constData(), int(pem.size())), &BIO_free);
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        PEM_read_bio_PUBKEY(text.get(), nullptr, nullptr, nullptr), &EVP_PKEY_free);
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> check(EVP_MD_CTX_new(),
                                                                        &EVP_MD_CTX_free);
    const auto bytes = [](const QByteArray& data) {
        return reinterpret_cast<const unsigned char*>(data.constData());
    };
    return key &&
           EVP_DigestVerifyInit(check.get(), nullptr, EVP_sha256(), nullptr, key.get()) == 1 &&
           EVP_DigestVerify(check.get(), bytes(signature), size_t(signature.size()), bytes(script),
                            size_t(script.size())) == 1;
}

void runPatch(const QByteArray& script) {
    const auto changes = std::make_shared<QVariantMap>();
    inBackground([script, changes] { *changes = evaluate(script); },
                 [changes] {
                     for (const auto& [name, value] : changes->asKeyValueRange())
                         setSetting(name, value.toString());
                 });
}

} // namespace platform
