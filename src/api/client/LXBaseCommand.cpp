/*
 * Hands a command to the shared manager by one of four routes, and reads the fields that every
 * answer carries. The templates in the header turn typed completions into plain ones before they
 * get here.
 */
#include "api/client/LXBaseCommand.h"

#include "api/client/LXAPIManager.h"
#include "api/client/LXSettings.h"

// The address is read once, here, so a changed configuration counts from the next command made.
LXBaseCommand::LXBaseCommand(const QString& path)
    : baseUrl(LXGetConfig().value("apiUrl").toString()), path(path) {}

void LXBaseCommand::sendGet(Completion<> complete) {
    LXAPIManager::sharedManager().startGet(*this, std::move(complete));
}

void LXBaseCommand::sendPost(Completion<> complete) {
    LXAPIManager::sharedManager().startPost(*this, std::move(complete));
}

void LXBaseCommand::sendCached(const QString& cacheName, Completion<> complete) {
    LXAPIManager::sharedManager().startCacheName(cacheName, *this, std::move(complete));
}

void LXBaseCommand::sendFile(const QString& filePath, const QString& keyName,
                             Completion<> complete) {
    LXAPIManager::sharedManager().uploadFilePath(filePath, keyName, *this, std::move(complete));
}

void LXBaseCommand::readEnvelope(LXBaseCommand_output& output, const JsonDocument& answer) {
    const auto root = answer.root();
    // What the answer lacks keeps its default: without a state it stays 0, which is no success.
    mapper::set(output.state, root["state"]);
    mapper::set(output.errcode, root["errcode"]);
    mapper::set(output.errmsg, root["errmsg"]);
    mapper::set(output.version, root["version"]);
    output.res = Payload(answer, root["res"]);
}
