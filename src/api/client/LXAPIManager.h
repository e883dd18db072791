#pragma once

#include "api/client/LXBaseCommand.h"
#include "platform/net/HttpClient.h"

/// The one road to the service. Sends commands, maps their answers, and does what any answer may
/// ask for: the sign-in gate when the service no longer knows the user, the update alert when it
/// speaks a newer interface.
class LXAPIManager {
public:
    static LXAPIManager& sharedManager();

    // For the commands. Each returns at once; the answer comes later.
    void startGet(LXBaseCommand& command, Completion<> completion);
    void startPost(LXBaseCommand& command, Completion<> completion); // signed
    void startCacheName(const QString& name, LXBaseCommand& command, Completion<> completion);
    void uploadFilePath(const QString& path, const QString& keyName, LXBaseCommand& command,
                        Completion<> completion);
};

// How the application introduces itself to the service, in requests and in its web pages.
platform::Fields identityHeaders();
platform::Fields targetHeaders(); // the user's exam target
QString userAgent();

/// Proves that a request comes from this application: a digest of the values in the order of their
/// names, of the device, and of a salt that the service knows too.
QString getUKey(const QVariantMap& form);
