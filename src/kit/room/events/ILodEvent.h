#pragma once

#include <string>

struct LodItem;

/// Hears about the media files that are played into the class.
class ILodEvent {
public:
    virtual ~ILodEvent() = default;

    virtual void OnLodReady(bool /*ready*/) {}
    virtual void OnLodPlayFailed(const std::string& /*itemId*/) {}
    virtual void OnLodPlay(const LodItem&) {}
    virtual void OnLodSkip(const LodItem&) {}
    virtual void OnLodPause(const LodItem&) {}
    virtual void OnLodStop(const LodItem&) {}
    virtual void OnLodPosition(const LodItem&) {}
    virtual void OnLodResourceAdd(const LodItem&) {}
    virtual void OnLodResourceRemove(const std::string& /*itemId*/) {}
};
