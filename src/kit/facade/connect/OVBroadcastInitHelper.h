#pragma once

#include <QJsonObject>
#include <functional>
#include <memory>
#include <vector>

#include "kit/facade/connect/OVConnectInfo.h"
#include "platform/net/HttpClient.h"

/// Gets the launch text of a class from its site. Its requests keep it alive, and one of the two
/// callbacks is called, once and later.
class OVBroadcastInitHelper : public std::enable_shared_from_this<OVBroadcastInitHelper> {
public:
    explicit OVBroadcastInitHelper(OVConnectInfo info) : info_(std::move(info)) {}

    std::function<void(const QString& launchText)> didReceiveResult;
    std::function<void(OVBroadcastConnectResult)> didFailwithError;

    void fetchBroadcastInitParamWithRoomNumber(const QString& roomNumber);
    /// Tries the roles at once, and takes the best that the site grants.
    void fetchBroadcastInitParamWithWebcastID(const QString& webcastID);

private:
    struct Login {
        int role = 0;
        QJsonObject reply{};
        std::optional<platform::HttpAnswer::Failure> failure{}; // known once it has ended
    };

    void post(const QString& step, const platform::Fields& fields,
              std::function<void(const platform::HttpAnswer&)> done);
    void didAccess(const platform::HttpAnswer& answer);
    void logIn(const QString& webcastID, Login& login);
    void didLogIn();
    OVBroadcastConnectResult refusal() const;

    OVConnectInfo info_;
    std::vector<Login> logins_; // the best role first
};
