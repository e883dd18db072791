/*
 * Runs the client side of TLS between a sink and an inner transport, with OpenSSL working on two
 * memory buffers instead of a socket. Handshake comes first and opens the inner transport, then
 * Open names the sink. Outgoing data goes through SendData into the TLS object, and Flush moves
 * the encrypted bytes by way of unsent_ to the inner transport. Incoming bytes go from OnReceive
 * into the TLS object, and ReadPlain hands the sink what was decrypted. End and Disconnect both
 * take inner_ away, which marks the connection as over.
 */
#include "kit/base/net/CTlsTransport.h"

#include <arpa/inet.h>

#include <cstdlib>
#include <vector>

#include "kit/base/core/OpenSsl.h"
#include "kit/base/thread/CThreadManager.h"

namespace {

SSL_CTX* context() {
    static const std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> shared(
        ssl().SSL_CTX_new(ssl().TLS_client_method()), ssl().SSL_CTX_free);
    static std::once_flag prepared;
    std::call_once(prepared, [] {
        ssl().SSL_CTX_set_default_verify_paths(shared.get());
        ssl().SSL_CTX_set_verify(shared.get(), SSL_VERIFY_PEER, nullptr);
        ssl().SSL_CTX_set_min_proto_version(shared.get(), TLS1_2_VERSION);
        // What was started last ends first: the network thread must be gone before the library is.
        std::atexit(CThreadManager::Shutdown);
    });
    return shared.get();
}

bool isAddress(const std::string& host) {
    in_addr address;
    return inet_pton(AF_INET, host.c_str(), &address) == 1;
}

} // namespace

void CTlsTransport::Deleter::operator()(SSL* tls) const { ssl().SSL_free(tls); }

CTlsTransport::CTlsTransport(CSmartPointerT<ITransport> inner, const std::string& host)
    : inner_(std::move(inner)), tls_(ssl().SSL_new(context())) {
    // The TLS object owns both buffers and frees them. An empty one asks for a retry, so missing
    // input shows as SSL_ERROR_WANT_READ and not as an end.
    ssl().SSL_set_bio(tls_.get(), ssl().BIO_new(ssl().BIO_s_mem()),
                      ssl().BIO_new(ssl().BIO_s_mem()));
    ssl().SSL_set_connect_state(tls_.get());
    // A certificate lists addresses and names apart, and the server name extension is for names
    // only.
    if (isAddress(host)) {
        ssl().X509_VERIFY_PARAM_set1_ip_asc(ssl().SSL_get0_param(tls_.get()), host.c_str());
    } else {
        ssl().SSL_set1_host(tls_.get(), host.c_str());
        ssl().SSL_set_tlsext_host_name(tls_.get(), host.c_str());
    }
}

CTlsTransport::~CTlsTransport() {
    if (inner_) inner_->Disconnect(RESULT_OK);
}

int CTlsTransport::Handshake(std::function<void(int)> onEnd) {
    const int result = inner_->Open(this);
    if (result != RESULT_OK) return result;
    // Kept only after Open succeeded: a failure before this is told by the result alone, a later
    // one by the callback alone.
    onHandshake_ = std::move(onEnd);
    ContinueHandshake();
    return RESULT_OK;
}

void CTlsTransport::ContinueHandshake() {
    ssl().ERR_clear_error(); // what others left there would count as ours
    const int done = ssl().SSL_do_handshake(tls_.get());
    const int error = ssl().SSL_get_error(tls_.get(), done);
    Flush();
    // The member is emptied first, as OnReceive takes a set onHandshake_ for an unfinished
    // handshake.
    if (done == 1) return std::exchange(onHandshake_, nullptr)(RESULT_OK);
    if (error == SSL_ERROR_WANT_READ) return;

    char reason[256];
    ssl().ERR_error_string_n(ssl().ERR_get_error(), reason, sizeof reason);
    logWarn("CTlsTransport::ContinueHandshake, err=", reason, ", certificate=",
            ssl().X509_verify_cert_error_string(ssl().SSL_get_verify_result(tls_.get())),
            " this=", this);
    End(RESULT_FAILURE);
}

int CTlsTransport::Open(ITransportSink* sink) {
    if (!sink) return assertFailed("inSink", RESULT_INVALID_ARGUMENT);
    sink_ = sink;
    return RESULT_OK;
}

int CTlsTransport::SendData(CDataPackage& package) {
    if (!inner_) return RESULT_WRONG_STATE;
    blocked_ = unsent_.GetPackageLength() > 0;
    // Refused before encryption: a record once made is part of the stream and can't be taken back
    // for a second try.
    if (blocked_) return RESULT_NO_ROOM;
    bool taken = true;
    package.VisitUnread([&](std::string_view piece) {
        size_t written = 0;
        taken = taken && ssl().SSL_write_ex(tls_.get(), piece.data(), piece.size(), &written) == 1;
    });
    return taken ? Flush() : RESULT_SOCKET_FAILED;
}

// What the peer is to get waits in the memory of the TLS object.
int CTlsTransport::Flush() {
    char* bytes = nullptr;
    BIO* const output = ssl().SSL_get_wbio(tls_.get());
    const long count = ssl().BIO_get_mem_data(output, &bytes);
    if (count > 0) {
        // The pointer leads into the buffer itself, so this must come before the reset.
        unsent_.Append(CDataPackage::Copy(bytes, count));
        ssl().BIO_ctrl(output, BIO_CTRL_RESET, 0, nullptr);
    }
    if (!inner_ || unsent_.GetPackageLength() == 0) return RESULT_OK;
    const int result = inner_->SendData(unsent_);
    if (result == RESULT_OK) unsent_ = {};
    unsent_.DestroyReadBlocks();
    // The data is already encrypted and stays in unsent_ for OnSend. Told RESULT_NO_ROOM, the
    // caller would send it twice.
    return result == RESULT_NO_ROOM ? RESULT_OK : result;
}

void CTlsTransport::OnSend(ITransport*) {
    Flush();
    // Only a sender that was refused is told, and not before all of unsent_ is gone.
    if (!blocked_ || unsent_.GetPackageLength() > 0) return;
    blocked_ = false;
    if (sink_) sink_->OnSend(this);
}

void CTlsTransport::OnReceive(CDataPackage& package, ITransport*) {
    const CSmartPointerT<CTlsTransport> self(this);
    package.VisitUnread([this](std::string_view piece) {
        size_t written = 0;
        ssl().BIO_write_ex(ssl().SSL_get_rbio(tls_.get()), piece.data(), piece.size(), &written);
    });
    // The callback may lead to Open, so data that came along with the last handshake bytes is read
    // right after.
    if (onHandshake_) ContinueHandshake();
    ReadPlain();
}

void CTlsTransport::ReadPlain() {
    // One call brings one record of at most 16 KiB: hand over several at once.
    static thread_local std::vector<char> buffer(size_t{128} * 1024);
    // With 300 KiB waiting, the passes hand over 128, 128 and 44 KiB, and the third ends with
    // SSL_ERROR_WANT_READ. The sink may disconnect during a pass, hence the check.
    while (sink_ && inner_) {
        ssl().ERR_clear_error();
        size_t filled = 0;
        size_t count = 0;
        while (filled < buffer.size() && ssl().SSL_read_ex(tls_.get(), buffer.data() + filled,
                                                           buffer.size() - filled, &count) == 1)
            filled += count;
        const int error =
            filled == buffer.size() ? SSL_ERROR_NONE : ssl().SSL_get_error(tls_.get(), 0);
        // Reading can produce bytes for the peer too, such as the answer to a key update.
        Flush();
        if (filled > 0) {
            auto plain = CDataPackage::View(buffer.data(), filled);
            sink_->OnReceive(plain, this);
        }
        if (error == SSL_ERROR_NONE) continue;
        if (error == SSL_ERROR_WANT_READ) return;
        return End(error == SSL_ERROR_ZERO_RETURN ? RESULT_END_OF_DATA : RESULT_SOCKET_FAILED);
    }
}

void CTlsTransport::OnDisconnect(int, ITransport*) {
    const CSmartPointerT<CTlsTransport> self(this);
    // If this finds the peer's proper end, the sink has been told already and the End below does
    // nothing.
    ReadPlain();
    // The encrypted stream has an end of its own: without it, something may be missing.
    End(RESULT_SOCKET_FAILED);
}

void CTlsTransport::End(int reason) {
    // Whoever takes inner_ first ends the connection: a later call finds null and tells nobody.
    const auto inner = TakeInner();
    if (!inner) return;
    inner->Disconnect(reason);
    if (const auto onHandshake = std::exchange(onHandshake_, nullptr)) return onHandshake(reason);
    // An orderly end looks like a failure to the sink unless TP_OPT_TRANSPORT_TELL_END was set.
    if (reason == RESULT_END_OF_DATA && !tellEnd_) reason = RESULT_SOCKET_FAILED;
    if (auto* const sink = std::exchange(sink_, nullptr)) sink->OnDisconnect(reason, this);
}

int CTlsTransport::Disconnect(int reason) {
    sink_ = nullptr;
    onHandshake_ = nullptr;
    if (!inner_) return RESULT_OK;
    // The closing alert needs a finished handshake, and Flush needs inner_, so both steps come
    // before TakeInner.
    if (ssl().SSL_is_init_finished(tls_.get())) ssl().SSL_shutdown(tls_.get());
    Flush();
    return TakeInner()->Disconnect(reason);
}

CSmartPointerT<ITransport> CTlsTransport::TakeInner() {
    const std::scoped_lock lock(lock_);
    return std::exchange(inner_, nullptr);
}

CSmartPointerT<ITransport> CTlsTransport::GetInner() const {
    const std::scoped_lock lock(lock_);
    // The counted copy keeps the inner transport alive for an option call, even if the connection
    // ends meanwhile.
    return inner_;
}

int CTlsTransport::SetOption(uint32_t option, void* argument) {
    if (option == TP_OPT_TRANSPORT_TELL_END) {
        tellEnd_ = *static_cast<uint8_t*>(argument) != 0;
        return RESULT_OK;
    }
    const auto inner = GetInner();
    return inner ? inner->SetOption(option, argument) : RESULT_WRONG_STATE;
}

int CTlsTransport::GetOption(uint32_t option, void* argument) {
    const auto inner = GetInner();
    return inner ? inner->GetOption(option, argument) : RESULT_WRONG_STATE;
}
