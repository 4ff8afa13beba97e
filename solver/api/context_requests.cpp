// Questions to the application about its curves. Whatever it fails to answer, the outputs are sound, so that the caller
// may go on.

#include "solver/api/DPKAnalyticCurve.h"
#include "solver/api/DPKExtContext.h"
#include "solver/api/DPKExtCurve.h"

#include <algorithm>

namespace {
constexpr int AllValues = 8;
}

// Zero means answered. A curve with a shape is answered by it alone, and its failure doesn't lead
// on to the callback.
int DPKExtContext::Request(DPKHandle object, int32_t request, void* data) {
    if (GetObjectKind(object) == DPK_CURVE)
        if (DPKAnalyticCurve* shape = static_cast<DPKExtCurve*>(GetObject(object))->Shape())
            return shape->Answer(request, data);
    return requestCallback_ ? requestCallback_(this, object, request, data) : DPKFailed;
}

// Index -1 asks for all values, and then the caller needs room for eight; 0 to 7 ask for one.
// Index 3 goes out as request 4.
int DPKExtContext::RequestCurveValue(DPKHandle curve, double parameter, double* values, int index) {
    int failure = DPKFailed;
    if (index >= -1 && index < AllValues) {
        DPKCurveRequest request{parameter, values};
        failure = Request(curve, index + 1, &request);
        if (failure && index >= 0) {
            // The application may only know how to answer everything at once.
            double all[AllValues] = {};
            // A separate buffer, as the caller may have room for one value only.
            request.values = all;
            failure = Request(curve, DPK_REQUEST_CURVE_ALL, &request);
            *values = all[index];
        }
    }
    if (failure) {
        // TakeRequestFailure clears only the first bit. The second lasts until ApplyChanges, which
        // then lays out the structure anew.
        SetFallback(DPKFallback::Request | DPKFallback::Unanswered);
        std::fill_n(values, index == -1 ? AllValues : 1, 0.0);
    }
    return failure;
}

int DPKExtContext::RequestCurveRange(DPKHandle curve, double& first, double& last, int32_t& flag) {
    DPKRangeRequest range{};
    const int failure = Request(curve, DPK_REQUEST_RANGE, &range);
    if (failure) {
        SetFallback(DPKFallback::Request | DPKFallback::Unanswered);
        // Drops whatever a failed answer had written.
        range = {};
    }
    first = range.first;
    last = range.last;
    flag = range.flag;
    return failure;
}

int DPKExtContext::RequestCurveReset(DPKHandle curve, double point[2], double direction[2]) {
    // The application may write to our records or give us its own.
    double ownPoint[2] = {0, 0}, ownDirection[2] = {1, 0};
    DPKResetRequest request{ownPoint, ownDirection};
    const int failure = Request(curve, DPK_REQUEST_RESET, &request);
    if (failure) {
        // Unanswered isn't set here, so this failure alone doesn't make ApplyChanges rebuild.
        SetFallback(DPKFallback::Request);
        point[0] = point[1] = direction[1] = 0;
        direction[0] = 1;
        return failure;
    }
    // Read through the request, whose pointers the application may have turned to its own arrays.
    std::copy_n(request.point, 2, point);
    std::copy_n(request.direction, 2, direction);
    return failure;
}

int DPKExtContext::RequestPointAndTangent(DPKHandle curve, double parameter, double values[4]) {
    int failure = 0;
    // Goes on after a failure, so all four values are filled; the result is nonzero if any failed.
    for (int i = 0; i < 4; ++i) failure |= RequestCurveValue(curve, parameter, &values[i], i);
    return failure;
}

bool DPKExtContext::TakeRequestFailure() {
    const bool failed = Fallback() & DPKFallback::Request;
    ClearFallback(DPKFallback::Request);
    return failed;
}
