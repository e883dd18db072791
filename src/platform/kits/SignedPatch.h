#pragma once

#include <QByteArray>

namespace platform {

/// Whether the signature over the script's SHA-256 digest was made with the service's key. The
/// setting "patchPublicKey" holds the public half as PEM text; without it nothing passes.
bool isSignedByService(const QByteArray& script, const QByteArray& signature);

/// Runs a script that has passed the check, with nothing but the language itself within its reach.
void runPatch(const QByteArray& script);

} // namespace platform
