#pragma once

#include "kit/base/thread/CACEReactor.h"
#include "kit/base/thread/CThreadWrapper.h"

/// The network thread: handles sockets, timers and messages.
class CReactorThread final : public CThreadWrapper {
public:
    CReactorThread();

    CACEReactor* GetReactor() override { return &reactor_; }
    int GetThreadLoad(int& transports) const override;

private:
    int OnThreadInit() override { return reactor_.Open(); }
    void OnThreadRun() override;
    void HandleMsgs();

    CACEReactor reactor_;
};
