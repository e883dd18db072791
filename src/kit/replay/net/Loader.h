#pragma once

#include <limits>
#include <map>
#include <set>
#include <vector>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/replay/net/CHttpSimpleGet.h"

class Loader;

class ILoaderSink {
public:
    virtual ~ILoaderSink() = default;
    /// Whole, Missing and Refused are the last word on a file, which is asked for again after
    /// anything else.
    /// May end the loader.
    virtual void OnFile(Fetched what, const std::string& path, Loader& loader) = 0;
};

/// Brings files one after the other, the most urgent first. It goes on where a connection has
/// ended, and asks until the file is here or the service itself says that there is none. A refusal
/// or an empty file that lasts for ten seconds counts as that. A broken connection, a server on the
/// way, a network that wants a sign-in of its own and a full disk say nothing about the file.
///
/// A service with nothing to give is left alone after two requests, until the next round.
class Loader final : private IHttpSimpleGetSink, private CTimerWrapperSink {
public:
    /// A file counts as missing when other things came in its place for so many rounds of 1 s.
    explicit Loader(ILoaderSink& sink, int roundsWithOthers = std::numeric_limits<int>::max())
        : sink_(sink), roundsWithOthers_(roundsWithOthers) {}

    /// What is wanted from now on, the most urgent first.
    void Want(std::vector<RemoteFile> files);
    /// Asks at once for what has failed, or fallen silent.
    void AskAgain();
    /// While held, the loader brings nothing.
    void Hold(bool hold);

    /// Whether the file is here, or not to be had.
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
    Fetched Weigh(Fetched useless, const std::string& path);
    const RemoteFile* MostUrgent() const;

    static constexpr CTimeValueWrapper shortestPause = 1s, longestPause = 60s;
    static constexpr CTimeValueWrapper shortestPatience = 10s, longestPatience = 60s;

    ILoaderSink& sink_;
    std::vector<RemoteFile> wanted_;
    std::set<std::string> settled_;
    std::set<std::string> failed_; // since the last time that all were asked for
    int failures_ = 0;             // in a row, in this round

    struct Useless {
        Fetched what;
        int round; // in which it came first
    };
    std::map<std::string, Useless> useless_; // by path: the useless answer that keeps coming
    const int roundsWithOthers_;
    int round_ = 0;

    CHttpSimpleGet getter_;
    CTimerWrapper timer_;                           // runs while something is wanted
    CTimeValueWrapper pause_ = shortestPause;       // between its turns
    CTimeValueWrapper patience_ = shortestPatience; // with a silent connection
    bool held_ = false;
};
