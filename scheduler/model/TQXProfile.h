/*
 * Declares a compound extended by heuristic switches and two numeric settings. Changes made
 * through the setters and init methods are reported to the session, while the getters only read or
 * hand out the stored state.
 */
#pragma once

#include "scheduler/model/IQXProfile.h"
#include "scheduler/model/TQXCompound.h"
#include "scheduler/model/TQXEnum.h"

class TQXProfile : public TQXCompound, public virtual IQXProfile {
public:
    explicit TQXProfile(TQXProject* project);

    bool isDefault() const override;
    const IQXEnum& getHeuristics() const override { return heuristics; }
    /* Gives direct access to the stored values; setHeuristic is the way that also sends atChange. */
    IQXEnum& getHeuristics() override { return heuristics; }
    const IQXEnumValue* findHeuristic(TQXHeuristicType type) const override;
    IQXEnumValue* findHeuristic(TQXHeuristicType type) override;
    void setHeuristic(TQXHeuristicType type, bool on) override;
    void setAccuracyDigits(int digits) override;
    int getAccuracyDigits() const override { return accuracyDigits; }
    void setMaxSolutions(int count) override;
    int getMaxSolutions() const override { return maxSolutions; }
    void initHeuristics() override;
    void init() override;

private:
    /* Used for a new profile, by init and by isDefault, so the three agree on what counts as
       default. */
    static constexpr int defaultAccuracyDigits = 4;
    static constexpr int defaultMaxSolutions = 1;

    TQXEnum heuristics{etHeuristic};
    int accuracyDigits = defaultAccuracyDigits;
    int maxSolutions = defaultMaxSolutions;
};
