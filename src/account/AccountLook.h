#pragma once

#include <vector>

#include "api/client/LXBaseCommand.h"
#include "app/views/PlainLook.h"

class Checker;
class LXViewController;
struct LXLoginCommand_input;

/// What the screens of the account share.
namespace account {

using plain::addFill;
using plain::addFilling;
using plain::addPortrait;
using plain::addText;

std::vector<ui::NamedPicture> pictures();

bool isPad();

ui::Button* addMainButton(ui::View* parent, double top, const QString& title,
                          std::function<void()> onTap, double margin = 10);
/// White and as wide as the screen; with a line when another one follows.
ui::TextField* addWideField(ui::View* parent, double top, const QString& placeholder, bool hasLine);
/// The ticked box, and beside it the link to the terms of service.
std::pair<Checker*, ui::Button*> addTerms(LXViewController* screen, double boxX, double linkX,
                                          double top);

/// Return leads from field to field, and from the last one to the action. A tap beside them ends
/// the typing.
void linkFields(LXViewController* screen, const std::vector<ui::TextInput*>& fields,
                const std::function<void()>& action);

/// Has the gate decide what follows a sign-in. Without a session the student is told instead.
void enter();
/// Ends a sign-in, a registration or a binding under the busy overlay, also when the student has
/// gone back from the screen meanwhile.
Completion<> signingIn(LXViewController* screen);
/// With the name as it was typed, as some have a blank at their end. Nobody sees one too many, so a
/// name that is refused goes again without.
void signIn(LXViewController* screen, const LXLoginCommand_input& fields);
/// Gives the user's picture a new address, which no cache answers. What was loaded from the older
/// ones stands in until the picture is there. Empty without a picture.
QString renewAvatarUrl();

} // namespace account
