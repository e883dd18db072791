#pragma once

#include <string>

/// The functions of a library that takes too long to load to be linked: the application would wait
/// for it at every start.
///
///     struct Zlib : CSharedLibrary {
///         Zlib() : CSharedLibrary("z", 1) {}
///         decltype(::inflate)* const inflate = Find("inflate");
///     };
///     if (const Zlib* zlib = loadLibrary<Zlib>()) zlib->inflate(...);
class CSharedLibrary {
public:
    bool IsComplete() const { return complete_; }

protected:
    struct Symbol {
        void* address;

        template <class Function>
        operator Function*() const {
            return reinterpret_cast<Function*>(address);
        }
    };

    CSharedLibrary(const std::string& name, int version);
    Symbol Find(const char* name);

private:
    void* handle_; // never closed
    bool complete_;
};

/// Loads the library at the first call, on any thread. Null where it is missing.
template <class Library>
const Library* loadLibrary() {
    static const Library library;
    return library.IsComplete() ? &library : nullptr;
}
