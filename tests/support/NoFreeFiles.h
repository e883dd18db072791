#pragma once

#include <sys/resource.h>

#include <QThreadPool>

/// While it lives, this process can open no file, as if too many were open.
class NoFreeFiles {
public:
    NoFreeFiles() {
        QThreadPool::globalInstance()->waitForDone(); // one that just starts would end the process
        getrlimit(RLIMIT_NOFILE, &before_);
        const rlimit none{0, before_.rlim_max};
        setrlimit(RLIMIT_NOFILE, &none);
    }
    ~NoFreeFiles() { setrlimit(RLIMIT_NOFILE, &before_); }

private:
    rlimit before_{};
};
