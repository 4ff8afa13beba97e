#pragma once

#include "scheduler/engine/QXEStruct.h"

class QXEQuantityResourceUsage;

// A resource that itself takes from stocks while a job uses it.
class QXEConsumer : public QXEStructObject {
public:
    using QXEStructObject::QXEStructObject;

    int AddQuantityUsage(QXEQuantityResourceUsage* usage) { // 1 added, 2 already there, 0 null
        if (!usage) return 0;
        if (std::find(quantityUsages_.begin(), quantityUsages_.end(), usage) != quantityUsages_.end()) return 2;
        quantityUsages_.push_back(usage);
        NoteChange();
        return 1;
    }
    void RemoveQuantityUsage(QXEQuantityResourceUsage* usage) { std::erase(quantityUsages_, usage); }
    const std::vector<QXEQuantityResourceUsage*>& GetQuantityUsages() const { return quantityUsages_; }

private:
    std::vector<QXEQuantityResourceUsage*> quantityUsages_;
};
