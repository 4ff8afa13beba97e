#pragma once

#include "solver/api/DPKPublicAPI.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>

class DPKExtContext;

// What getters answer for a parameter that doesn't exist.
inline constexpr double DPKNoValue = -1e9;

// Whether all are numbers that a drawing can have. Larger ones are coarser than any tolerance.
inline bool DPKAreUsable(std::span<const double> values) {
    constexpr double largest = 1e12;
    return std::all_of(values.begin(), values.end(), [](double value) { return std::abs(value) <= largest; });
}

// The data that an object of any kind is created from, and that it shows again afterwards.
struct DPKObjectData {
    int32_t kind = 0;
    std::span<const double> reals;
    std::span<const DPKHandle> references;
    std::span<const int32_t> integers;
};

// An object that the application created: geometry, a constraint or a rigid set.
//
// It shows three arrays: real parameters, handles of the objects it refers to, and integers. The context registers it
// and lets it translate itself into internal objects; after each solve it takes the solved values back; before it is
// removed it takes its internal objects out of the model. Whatever it doesn't have keeps the answers given here.
class DPKExtObject {
public:
    DPKExtObject(DPKExtContext& context, int32_t kind, void* userData)
        : context_(context), kind_(kind), userData_(userData) {}
    virtual ~DPKExtObject() = default;
    DPKExtObject(const DPKExtObject&) = delete;
    DPKExtObject& operator=(const DPKExtObject&) = delete;

    // Builds the internal model and registers it with the context. Another answer than 0 refuses the object, which is
    // then released and destroyed; ReleaseInternal must cope with a model that was built in part.
    virtual int Translate() = 0;
    virtual void ReleaseInternal() = 0;
    // Takes the solved values back; true when a parameter changed by more than its threshold.
    virtual bool UpdateFromSolution(double linearTolerance, double angularTolerance) = 0;

    virtual int GetParamCount() const { return 0; }
    virtual double GetParam(int /*index*/) const { return DPKNoValue; }
    // Before the first Translate a value is only stored. 0, or DPK_INVALID_INDEX and other refusals.
    virtual int SetParam(int /*index*/, double /*value*/) { return DPK_INVALID_INDEX; }
    virtual int GetRefCount() const { return 0; }
    virtual DPKHandle GetRef(int /*index*/) const { return 0; }
    virtual int GetIntCount() const { return 0; }
    virtual int32_t GetInt(int /*index*/) const { return -1; }
    virtual int SetInt(int /*index*/, int32_t /*value*/) { return -1; }

    int32_t GetKind() const { return kind_; }
    bool IsGeometry() const { return kind_ >= DPK_POINT && kind_ <= DPK_POLYLINE; }
    bool IsConstraint() const { return kind_ > DPK_ANY_CONSTRAINT && kind_ <= DPK_CURVE_DEPENDENCY; }
    DPKHandle GetHandle() const { return handle_; }
    void SetHandle(DPKHandle handle) { handle_ = handle; }
    void* GetUserData() const { return userData_; }
    void SetUserData(void* userData) { userData_ = userData; }
    uint32_t GetState() const;
    void SetState(uint32_t state);

protected:
    DPKExtContext& context_;

private:
    int32_t kind_;
    DPKHandle handle_ = 0;
    void* userData_;
};
