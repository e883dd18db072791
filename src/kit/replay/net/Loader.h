#pragma once

#include <set>
#include <vector>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/replay/net/CHttpSimpleGet.h"

class Loader;

struct RemoteFile {
    std::string url;
    std::string path; // where it is kept; empty for a name that can't be a file's
};

class ILoaderSink {
public:
    virtual ~ILoaderSink() = default;
    /// Whole and Missing are the last word on a file, which is asked for again after anything else.
    /// May end the loader.
    virtual void OnFile(Fetched what, const std::string& path, Loader& loader) = 0;
};

/// Brings files one after the other, the most urgent first. It goes on where a connection has
/// ended, and asks until the file is here or the service itself says that there is none.
class Loader final : private IHttpSimpleGetSink, private CTimerWrapperSink {
public:
    explicit Loader(ILoaderSink& sink) : sink_(sink) {}

    /// What is wanted from now on, the most urgent first.
    void Want(std::vector<RemoteFile> files);
    /// Asks at once for what has failed, or fallen silent.
    void AskAgain();
    /// Brings nothing until that ends.
    void Hold(bool hold);

    /// Here, or not to be had.
    bool IsSettled(const std::string& path) const {
        return path.empty() || settled_.contains(path);
    }
    /// Removes the file, which may be wanted again.
    void Forget(const std::string& path);

private:
    void OnEnd(Fetched what, CHttpSimpleGet& getter) override;
    void OnTimer(CTimerWrapper*) override;
    void TryAll();
    void Next();
    const RemoteFile* MostUrgent() const;

    static constexpr CTimeValueWrapper shortestPause = 1s, longestPause = 60s;
    static constexpr CTimeValueWrapper shortestPatience = 10s, longestPatience = 60s;

    ILoaderSink& sink_;
    std::vector<RemoteFile> wanted_;
    std::set<std::string> settled_;
    std::set<std::string> failed_; // since the timer's last turn
    int breaks_ = 0;               // without anything else between them, since then
    CHttpSimpleGet getter_;
    CTimerWrapper timer_;                           // runs while something is wanted
    CTimeValueWrapper pause_ = shortestPause;       // between its turns
    CTimeValueWrapper patience_ = shortestPatience; // with a silent connection
    bool held_ = false;
};
