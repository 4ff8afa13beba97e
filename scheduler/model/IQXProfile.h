#pragma once

#include "scheduler/model/IQXCompound.h"
#include "scheduler/model/IQXEnum.h"

// The settings of a calculation. Its statements are the goals.
class IQXProfile : public virtual IQXCompound {
public:
    virtual bool isDefault() const = 0;

    virtual const IQXEnum& getHeuristics() const = 0;
    virtual IQXEnum& getHeuristics() = 0;
    virtual const IQXEnumValue* findHeuristic(TQXHeuristicType type) const = 0;
    virtual IQXEnumValue* findHeuristic(TQXHeuristicType type) = 0;
    virtual void setHeuristic(TQXHeuristicType type, bool on) = 0;

    // Reals are calculated to 10 to the minus this number.
    virtual void setAccuracyDigits(int digits) = 0;
    virtual int getAccuracyDigits() const = 0;

    // How many schedules a search stores at most.
    virtual void setMaxSolutions(int count) = 0;
    virtual int getMaxSolutions() const = 0;

    virtual void initHeuristics() = 0;
    virtual void init() = 0;
};
