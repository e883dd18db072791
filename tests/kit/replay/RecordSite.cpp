/*
 * Plays a small HTTP server inside the test process. A Connection collects bytes until a request
 * is whole, notes it in the site's list and builds the answer from canned bodies or sample files,
 * bent by the Trouble set for that path. Connections and tests share these lists and maps, so the
 * tests' calls reach them through run(), on the network thread.
 */
#include "kit/replay/RecordSite.h"

#include <algorithm>
#include <cstring>

#include "kit/base/core/TextUtil.h"
#include "kit/base/files/WholeFile.h"
#include "kit/base/thread/CThreadManager.h"
#include "local-service/live/accept/CTcpAcceptor.h"

namespace {

std::string textBehind(const std::string& head, const char* name) {
    const size_t at = FindLastNoCase(head, name);
    if (at == head.npos) return {};
    const size_t start = at + std::strlen(name);
    return head.substr(start, head.find('\r', start) - start);
}

// A missing header gives an empty text and so 0, which means no body or a range from the start.
// "bytes=100-" gives 100, as parsing stops at the dash.
uint64_t numberBehind(const std::string& head, const char* name) {
    return std::strtoull(textBehind(head, name).c_str(), nullptr, 10);
}

} // namespace

/// Answers one request.
class RecordSite::Connection final : private ITransportSink {
public:
    Connection(RecordSite& site, ITransport* transport) : site_(site), transport_(transport) {
        if (transport->Open(this) != RESULT_OK) std::abort();
    }
    ~Connection() override { transport_->Disconnect(RESULT_OK); }

private:
    void OnReceive(CDataPackage& package, ITransport*) override {
        input_ += package.FlattenPackage();
        const size_t headEnd = input_.find("\r\n\r\n");
        if (headEnd == input_.npos) return;
        const std::string body = input_.substr(headEnd + 4);
        if (body.size() < numberBehind(input_, "Content-Length: ")) return;
        const size_t path = input_.find('/');
        site_.requests_.push_back({input_.substr(path, input_.find_first_of("? ", path) - path),
                                   numberBehind(input_, "Range: bytes="), body});
        // The request is noted by now, so a test can find it though it gets no answer.
        if (site_.broken_) return void(transport_->Disconnect(RESULT_OK));
        output_ = CDataPackage::Copy(Reply(site_.requests_.back()));
        OnSend(nullptr);
    }

    std::string Reply(const Request& request) {
        Trouble& wanted = site_.troubles_[request.path];
        // The copy is taken before the count goes down: with times at 1 this request has the
        // trouble and the next has none. A count of -1 stays as it is, and the trouble lasts.
        const Trouble trouble = wanted.times != 0 ? wanted : Trouble{};
        if (wanted.times > 0) --wanted.times;
        stalls_ = trouble.stallAt != std::string::npos;

        auto& answers = site_.answers_[request.path];
        auto body =
            answers.empty() ? readWholeFile(SAMPLE_RECORDS + request.path) : answers.front();
        // The last answer stays: {"a", "b"} gives a, b, b.
        if (answers.size() > 1) answers.erase(answers.begin());
        const std::string version = std::to_string(std::hash<std::string>()(body.value_or("")));
        // The list grows with each request, so this ETag changes every time, while the version
        // stays the same as long as the body does.
        const std::string machine = std::to_string(site_.requests_.size());
        const uint64_t from = trouble.ignoresRanges ? 0 : request.from;
        int status = trouble.status ? trouble.status : !body ? 404 : from ? 206 : 200;
        // The flag flips only under this trouble. It starts as false, so the first such request
        // gets 503 and the next its normal answer.
        if (trouble.busyBetween && (site_.isBusy_ = !site_.isBusy_)) status = 503;
        // Of 10 bytes, a start at 9 gives "bytes 9-9/10" and a start at 10 gives 416.
        if (status == 206 && (trouble.refusesRanges || from >= body->size())) status = 416;

        std::string head = "HTTP/1.1 " + std::to_string(status) + " -\r\nConnection: close\r\n";
        if (!trouble.noDate && !trouble.noVersion) head += "Last-Modified: " + version + "\r\n";
        if (!trouble.noVersion) head += "ETag: " + (trouble.noDate ? version : machine) + "\r\n";
        if (status == 206)
            head += "Content-Range: bytes " + std::to_string(from) + "-" +
                    std::to_string(body->size() - 1) + "/" + std::to_string(body->size()) + "\r\n";
        body = status < 300 ? body->substr(from) : "<html>an error page</html>";
        // The length is taken before the cut below, so cutAt leaves the client short of what it
        // was promised.
        if (!trouble.noLength) head += "Content-Length: " + std::to_string(body->size()) + "\r\n";
        return head + "\r\n" + body->substr(0, std::min(trouble.cutAt, trouble.stallAt));
    }

    void OnSend(ITransport*) override {
        // If SendData does not take the package, the connection stays open and the next OnSend
        // offers it again.
        if (transport_->SendData(output_) == RESULT_OK && !stalls_)
            transport_->Disconnect(RESULT_OK);
    }
    void OnDisconnect(int, ITransport*) override {}

    RecordSite& site_;
    const CSmartPointerT<ITransport> transport_;
    std::string input_;
    CDataPackage output_;
    bool stalls_ = false;
};

RecordSite::RecordSite() {
    run([this] {
        acceptor_ = std::make_unique<CTcpAcceptor>(
            [this](ITransport* transport) { connections_.emplace_back(*this, transport); });
        CNetAddress address("127.0.0.1", 0);
        if (acceptor_->StartListen(address) != RESULT_OK) std::abort();
        port_ = address.GetPort();
    });
}

RecordSite::~RecordSite() {
    run([this] {
        // The acceptor goes first, so that no connection joins the list while it is cleared.
        acceptor_.reset();
        connections_.clear();
    });
}

std::string RecordSite::url(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(port_) + path;
}

void RecordSite::answer(const std::string& path, std::vector<std::string> bodies) {
    run([&] { answers_[path] = std::move(bodies); });
}

void RecordSite::trouble(const std::string& path, const Trouble& trouble) {
    run([&] { troubles_[path] = trouble; });
}

void RecordSite::breakConnections(bool broken) {
    run([&] {
        broken_ = broken;
        if (broken) connections_.clear();
    });
}

std::vector<RecordSite::Request> RecordSite::requests(const std::string& path) {
    std::vector<Request> found;
    run([&] {
        std::ranges::copy_if(requests_, std::back_inserter(found),
                             [&](const Request& one) { return one.path == path; });
    });
    return found;
}

// Send has to wait for the work, because callers capture their locals by reference, such as the
// result list in requests().
void RecordSite::run(const std::function<void()>& work) {
    CThreadManager::Instance()->GetDefaultNetworkThread()->GetMsgQueue()->Send([&] { work(); });
}
