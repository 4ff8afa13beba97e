#pragma once
// What a workspace file says of a project: how it counts time, and which provider opens it with which parameters.

#include "scheduler/base/TIValueFormat.h"
#include "scheduler/ui/session/ProjectTime.h"

#include <vector>

namespace desktop {
class Archive;
}

struct ProjectRecord {
    struct Param {
        QString name;
        QString value;
        bool isFile = false; // it moves with the workspace
        bool operator==(const Param& other) const;
    };

    CalendarUsage usage;
    QString title = QStringLiteral("Noname");
    int absoluteDigits = TIValueFormat().getAbsoluteDigits();
    int relativeDigits = TIValueFormat().getRelativeDigits();
    int providerId = -1;
    QString providerName;
    std::vector<Param> params;

    static ProjectRecord read(desktop::Archive& archive, int version);
    void write(desktop::Archive& archive) const;
    bool hasPlaceOf(const ProjectRecord& other) const {
        return providerId == other.providerId && params == other.params;
    }
};
