#include "kit/replay/net/Loader.h"

#include <algorithm>
#include <cstdio>

void Loader::Want(std::vector<RemoteFile> files) {
    std::erase_if(files, [this](const RemoteFile& file) { return IsSettled(file.path); });
    const auto first = [](const std::vector<RemoteFile>& list) {
        return list.empty() ? "" : list.front().path;
    };
    const bool isOther = first(files) != first(wanted_);
    wanted_ = std::move(files);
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
    std::remove(path.c_str());
}

/// A file whose connection is silent lets the others go first, and the next one has more time.
void Loader::OnTimer(CTimerWrapper*) {
    if (getter_.GetSilence() < patience_) return TryAll();
    patience_ = std::min(2 * patience_, longestPatience);
    getter_.Destroy();
    failed_ = {getter_.GetSaveFile()};
    Next();
}

void Loader::TryAll() {
    failed_.clear();
    breaks_ = 0;
    Next();
}

void Loader::Next() {
    if (held_ || wanted_.empty()) {
        timer_.Cancel();
        return;
    }
    if (!timer_.IsScheduled()) timer_.Schedule(this, pause_);
    constexpr int breaksOfALine = 2; // one may be the fault of the file
    const RemoteFile* const next = MostUrgent();
    if (next && !getter_.IsBusy() && breaks_ < breaksOfALine)
        getter_.Init(next->url, next->path, this);
}

const RemoteFile* Loader::MostUrgent() const {
    const auto next = std::ranges::find_if(
        wanted_, [this](const RemoteFile& file) { return !failed_.contains(file.path); });
    return next == wanted_.end() ? nullptr : &*next;
}

void Loader::OnEnd(Fetched what, CHttpSimpleGet& getter) {
    const std::string path = getter.GetSaveFile();
    if (what == Fetched::Whole || what == Fetched::Missing) {
        settled_.insert(path);
        std::erase_if(wanted_, [&](const RemoteFile& file) { return file.path == path; });
    } else if (what != Fetched::Part) {
        failed_.insert(path);
    }
    breaks_ = what == Fetched::Nothing ? breaks_ + 1 : 0;

    auto pause = pause_;
    if (what == Fetched::Whole) {
        pause = shortestPause;
        patience_ = shortestPatience;
    } else if (what == Fetched::NoRoom) { // what can't be kept costs its way each time
        pause = std::min(2 * pause_, longestPause);
    }
    if (pause != pause_) timer_.Cancel();
    pause_ = pause;
    Next();
    if (what != Fetched::Part && what != Fetched::Nothing) sink_.OnFile(what, path, *this);
}
