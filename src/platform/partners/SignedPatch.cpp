#include "platform/partners/SignedPatch.h"

#include <openssl/evp.h>
#include <openssl/pem.h>

#include <QJSEngine>
#include <memory>

#include "kit/base/core/CSharedLibrary.h"
#include "platform/core/Clock.h"
#include "platform/core/Settings.h"

namespace platform {
namespace {

struct Crypto : CSharedLibrary {
    Crypto() : CSharedLibrary("crypto", OPENSSL_SHLIB_VERSION) {}

    decltype(::BIO_free)* const BIO_free = Find("BIO_free");
    decltype(::BIO_new_mem_buf)* const BIO_new_mem_buf = Find("BIO_new_mem_buf");
    decltype(::EVP_DigestVerify)* const EVP_DigestVerify = Find("EVP_DigestVerify");
    decltype(::EVP_DigestVerifyInit)* const EVP_DigestVerifyInit = Find("EVP_DigestVerifyInit");
    decltype(::EVP_MD_CTX_free)* const EVP_MD_CTX_free = Find("EVP_MD_CTX_free");
    decltype(::EVP_MD_CTX_new)* const EVP_MD_CTX_new = Find("EVP_MD_CTX_new");
    decltype(::EVP_PKEY_free)* const EVP_PKEY_free = Find("EVP_PKEY_free");
    decltype(::EVP_sha256)* const EVP_sha256 = Find("EVP_sha256");
    decltype(::PEM_read_bio_PUBKEY)* const PEM_read_bio_PUBKEY = Find("PEM_read_bio_PUBKEY");
};

/// What the script has put into `settings`.
QVariantMap evaluate(const QByteArray& script) {
    QJSEngine engine;
    engine.globalObject().setProperty("settings", engine.newObject());
    QStringList thrownAt;
    engine.evaluate(QString::fromUtf8(script), "patch", 1, &thrownAt);
    if (!thrownAt.isEmpty()) return {};
    return engine.globalObject().property("settings").toVariant().toMap();
}

} // namespace

bool isSignedByService(const QByteArray& script, const QByteArray& signature) {
    const auto* crypto = loadLibrary<Crypto>();
    if (!crypto) return false;
    const auto pem = setting("patchPublicKey").toUtf8();
    const std::unique_ptr<BIO, decltype(&BIO_free)> text(
        crypto->BIO_new_mem_buf(pem.constData(), int(pem.size())), crypto->BIO_free);
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        crypto->PEM_read_bio_PUBKEY(text.get(), nullptr, nullptr, nullptr), crypto->EVP_PKEY_free);
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> check(crypto->EVP_MD_CTX_new(),
                                                                        crypto->EVP_MD_CTX_free);
    const auto bytes = [](const QByteArray& data) {
        return reinterpret_cast<const unsigned char*>(data.constData());
    };
    return key &&
           crypto->EVP_DigestVerifyInit(check.get(), nullptr, crypto->EVP_sha256(), nullptr,
                                        key.get()) == 1 &&
           crypto->EVP_DigestVerify(check.get(), bytes(signature), size_t(signature.size()),
                                    bytes(script), size_t(script.size())) == 1;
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
