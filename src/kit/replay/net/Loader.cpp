#include "kit/replay/net/Loader.h"

#include <algorithm>

void Loader::Want(std::vector<RemoteFile> files) {
    std::erase_if(files, [this](const RemoteFile& file) { return IsSettled(file.path); });
    const auto first = [](const std::vector<RemoteFile>& list) {
        return list.empty() ? "" : list.front().path;
    };
    const bool isOther = first(files) != first(wanted_);
    wanted_ = std::move(files);
    if (isOther) failed_.erase(first(wanted_));
    const RemoteFile* const next = MostUrgent();
    if (isOther && !(next && next->path == getter_.GetSaveFile())) getter_.Destroy();
    Next();
}

void Loader::AskAgain() {
    constexpr auto longSilence = 2s;
    if (getter_.GetSilence() >= longSilence) getter_.Destroy();
    TryAll();
}

void Loader::Hold(bool hold) {
    held_ = hold;
    getter_.Destroy();
    TryAll();
}

void Loader::Forget(const std::string& path) {
    settled_.erase(path);
    useless_.erase(path);
    removeFetched(path);
}

/// Each round begins with the most urgent file, and goes on where the last one stopped. A file
/// whose connection is silent lets the others go first; after one that has brought nothing, the
/// next has more time.
void Loader::OnTimer(CTimerWrapper*) {
    ++round_;
    failures_ = 0;
    const bool isSilent = getter_.GetSilence() >= patience_;
    if (isSilent) {
        patience_ = getter_.Destroy() ? shortestPatience : std::min(2 * patience_, longestPatience);
        failed_.insert(getter_.GetSaveFile());
        useless_.clear();
    }
    if (!MostUrgent()) failed_.clear();
    else if (!isSilent) failed_.erase(wanted_.front().path);
    Next();
}

void Loader::TryAll() {
    failed_.clear();
    failures_ = 0;
    Next();
}

void Loader::Next() {
    if (held_ || wanted_.empty()) {
        timer_.Cancel();
        return;
    }
    if (!timer_.IsScheduled()) timer_.Schedule(this, pause_);
    constexpr int mostFailures = 2; // one may be the fault of the file
    const RemoteFile* const next = MostUrgent();
    if (next && !getter_.IsBusy() && failures_ < mostFailures) getter_.Init(*next, this);
}

const RemoteFile* Loader::MostUrgent() const {
    const auto next = std::ranges::find_if(
        wanted_, [this](const RemoteFile& file) { return !failed_.contains(file.path); });
    return next == wanted_.end() ? nullptr : &*next;
}

/// A useless answer says little about the file. When it keeps coming, the file counts as missing.
Fetched Loader::Weigh(Fetched useless, const std::string& path) {
    constexpr int roundsOfARefusal = 10; // or of an empty file
    auto& first = useless_.try_emplace(path, useless, round_).first->second;
    if (first.what != useless) first = {useless, round_};
    const int patience = useless == Fetched::Unfit ? roundsWithOthers_ : roundsOfARefusal;
    if (round_ - first.round <= patience) return Fetched::Unfit;
    return useless == Fetched::Refused ? useless : Fetched::Missing;
}

void Loader::OnEnd(Fetched what, CHttpSimpleGet& getter) {
    const std::string path = getter.GetSaveFile();
    if (what == Fetched::Unfit || what == Fetched::Empty || what == Fetched::Refused)
        what = Weigh(what, path);
    else if (what != Fetched::Missing) useless_.clear();

    const bool isSettled = what == Fetched::Whole || isLost(what);
    const bool isInVain = !isSettled && what != Fetched::Part;
    failures_ = isInVain ? failures_ + 1 : 0;
    if (isInVain) failed_.insert(path);
    if (isSettled) {
        settled_.insert(path);
        std::erase_if(wanted_, [&](const RemoteFile& file) { return file.path == path; });
    }

    auto pause = pause_;
    if (what == Fetched::Whole) {
        pause = shortestPause;
        patience_ = shortestPatience;
    } else if (what == Fetched::NoRoom) { // each try would download in vain
        pause = std::min(2 * pause_, longestPause);
    }
    if (pause != pause_) timer_.Cancel();
    pause_ = pause;
    Next();
    if (what != Fetched::Part && what != Fetched::Nothing) sink_.OnFile(what, path, *this);
}
