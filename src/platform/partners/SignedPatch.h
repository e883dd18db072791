#pragma once

#include <QByteArray>

namespace platform {

/// Whether the signature over the script's SHA-256 digest was made with the service's key. The
/// setting "patchPublicKey" holds the public half as PEM text; without it nothing passes.
bool isSignedByService(const QByteArray& script, const QByteArray& signature);

/// Runs a script that has passed the check, in the background. Its one way into the application is
/// `settings.NAME = value`, which holds for this run if the script ends without an error.
void runPatch(const QByteArray& script);

} // namespace platform
