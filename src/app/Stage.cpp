/*
 * Passes the stage from one performer to the next and keeps an interrupted one for later.
 */
#include "app/Stage.h"

#include <utility>

Stage& Stage::shared() {
    static Stage stage;
    return stage;
}

void Stage::enter(platform::Weak<Performer> performer) {
    if (belongsTo(performer.get())) return;
    // The owner changes first, so the one told to leave no longer owns the stage.
    const auto before = std::exchange(performer_, std::move(performer));
    if (before) before->leaveStage();
}

void Stage::interrupt() {
    interrupted_ = std::exchange(performer_, {});
    if (interrupted_) interrupted_->leaveStage();
}

void Stage::resume() {
    const auto performer = std::exchange(interrupted_, {});
    if (performer) performer->returnToStage();
}
