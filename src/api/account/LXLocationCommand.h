#pragma once

#include "api/client/LXBaseCommand.h"

struct LXCityData {
    QString cityID;
    QString pid; // its province
    QString name;

    static void fields(auto& m, auto&& field) {
        field("id", m.cityID);
        field(NAMED(pid, name));
    }
};

struct LXProviceData {
    QString proviceID;
    QString pid; // "0"
    QString name;
    QList<LXCityData> citysArray;
};

struct LXLocationCommand_input {
    QString pid = "0";
    QString rank = "2"; // with the level below

    static void fields(auto& m, auto&& field) { field(NAMED(pid, rank)); }
};

struct LXLocationCommand_output : LXBaseCommand_output {
    std::optional<QList<LXProviceData>> proviceArray; // absent for a list that is null

    static void fields(auto& m, auto&& field) { field("res.list", m.regions_); }
    void mapped();

private:
    std::optional<QList<LXCityData>> regions_{std::in_place}; // provinces and cities, as they came
};

/// Provinces and their cities.
class LXLocationCommand : public LXCommand<LXLocationCommand_input, LXLocationCommand_output> {
public:
    LXLocationCommand() : LXCommand("/misc/region/list") {}
    void getLocations(Completion complete) { startCacheName("location", std::move(complete)); }
};
