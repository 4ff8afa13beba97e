#pragma once

#include "solver/api/DPKExtGeoObject.h"

#include <array>

// Geometry that is given by numbers of its own: first the place, then, for some, a direction and radii.
class DPKExtShape : public DPKExtGeoObject {
public:
    int GetParamCount() const override { return count_; }
    double GetParam(int index) const override { return HasParam(index) ? params_[index] : DPKNoValue; }
    int SetParam(int index, double value) override;
    const std::array<double, 6>& Params() const { return params_; } // those beyond the last are 0
    double GetSavedParam(int index) const override {
        return savedIn_ == context_.SolveNumber() && HasParam(index) ? saved_[index] : GetParam(index);
    }
    void RestoreParams() override;

    void MoveBy(double dx, double dy) override;
    void RotateAbout(double x, double y, double angle) override;
    // The given direction may have any length. Without one, a line is vertical and everything else lies along x.
    bool GetDirection(double& dx, double& dy) const override;

protected:
    DPKExtShape(DPKExtContext& context, const DPKObjectData& data, bool hasDirection);

    double X() const { return params_[0]; }
    double Y() const { return params_[1]; }
    // Takes a solved value over when it differs by more than the threshold; true when it did.
    bool Take(int index, double value, double threshold);
    // The same for a size, which has no sign. The next solve begins with it.
    bool TakeSize(int index, DPKIntVariable& size, double threshold);
    // The same for the direction, by the angle between old and new.
    bool TakeDirection(double dx, double dy, double threshold);
    // Brings the internal model after a new parameter.
    virtual void ApplyParam(int /*index*/) { PlaceIntObjects(); }

private:
    double asParam(int index, double value) const;
    // All changes go by it: the first one in a solve saves the parameters as they were.
    std::array<double, 6>& changeParams();
    bool HasParam(int index) const { return index >= 0 && index < count_; }

    static constexpr int DirectionX = 2;
    static constexpr int DirectionY = 3;

    std::array<double, 6> params_{};
    int count_;
    bool hasDirection_;
    uint32_t savedIn_ = 0; // the number of the solve that changed them last
    std::array<double, 6> saved_;
};
