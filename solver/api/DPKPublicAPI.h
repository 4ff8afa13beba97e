#ifndef DPKPUBLICAPI_H
#define DPKPUBLICAPI_H

/* The public interface of the sketch solver: plain functions over an opaque context.
 *
 * A program creates a context, creates geometry and constraints in it, and lets the solver bring the geometry where the
 * constraints want it:
 *
 *     DPKContext context = DPKCreateContext(1e-6, 1e-6);
 *     double origin[2] = {0, 0}, corner[2] = {3, 1};
 *     DPKHandle a = DPKCreatePoint(context, origin);
 *     DPKHandle b = DPKCreatePoint(context, corner);
 *     DPKCreateFixation(context, a);
 *     DPKCreateDistance(context, 5, a, b);
 *     if (DPKApplyChanges(context) == DPK_OK && (DPKGetStatus(context) & DPK_STATUS_SATISFIED))
 *         ... DPKGetObjectParam(context, b, 0) ...
 *     DPKRemoveContext(context);
 *
 * Objects are named by handles; 0 names nothing, and is what a creating function answers when it refuses. A handle
 * lives until its object is removed, directly or because it depends on another object that is; then a new object may
 * get it. Points and directions are arrays of two reals, angles are in radians and grow counter-clockwise. What is no
 * number, or beyond 1e12, is refused, and so is a null context. One context serves one thread at a time; several
 * contexts are independent of each other.
 *
 * With the environment variable DPK_SCR set to TRUE, the calls on a context are written as a program that repeats them:
 * dpk_scr.cpp in the folder that TEMP names.
 */

#include <stdint.h>

#ifdef __cplusplus
class DPKExtContext;
typedef DPKExtContext* DPKContext;
extern "C" {
#else
typedef struct DPKExtContext* DPKContext;
#endif

typedef double DPKReal;
typedef int32_t DPKInt;
typedef uint32_t DPKHandle;
typedef DPKHandle DPKObject;
typedef DPKHandle DPKGeoObject;
typedef DPKHandle DPKConstraint;

/* What the functions answer. Other non-zero values come from the solver and mean that the solve failed. */
enum { DPK_OK = 0, DPK_REFUSED = 1, DPK_STOPPED = 2, DPK_INVALID_HANDLE = 3, DPK_INVALID_INDEX = 4 };

/* Kinds of objects, and the filters that stand for several of them. */
typedef enum DPKObjectKind {
    DPK_NO_KIND = 0,
    DPK_ANY_OBJECT = 1,
    DPK_ANY_GEOMETRY = 2,
    DPK_POINT = 3,
    DPK_LINE = 4,
    DPK_CIRCLE = 5,
    DPK_ELLIPSE = 6,
    DPK_CURVE = 7,
    DPK_RIGID_SET = 8,
    DPK_SEGMENT = 9,
    DPK_POLYLINE = 10,
    DPK_ANY_CONSTRAINT = 0x1000000,
    DPK_FIXATION = 0x1000001,
    DPK_INCIDENCE = 0x1000002,
    DPK_DISTANCE = 0x1000003,
    DPK_ANGLE = 0x1000004,
    DPK_ANGLE_OX = 0x1000005,
    DPK_TANGENCY = 0x1000006,
    DPK_HORIZONTALITY = 0x1000007,
    DPK_VERTICALITY = 0x1000008,
    DPK_PERPENDICULARITY = 0x1000009,
    DPK_PARALLELITY = 0x100000a,
    DPK_CONCENTRIC = 0x100000b,
    DPK_MID_POINT = 0x100000c,
    DPK_SYMMETRIC = 0x100000d,
    DPK_EQUAL_DISTANCE = 0x100000e,
    DPK_GIVEN_RADIUS = 0x100000f,
    DPK_GIVEN_MAJOR_RADIUS = 0x1000010,
    DPK_GIVEN_MINOR_RADIUS = 0x1000011,
    DPK_EQUAL_RADIUS = 0x1000012,
    DPK_HORIZONTAL_DISTANCE = 0x1000013,
    DPK_VERTICAL_DISTANCE = 0x1000014,
    DPK_CURVE_DEPENDENCY = 0x1000015
} DPKObjectKind;

/* Bits of DPKGetStatus: how the last solve ended. 0 from the time an object is created or removed until the next solve;
 * an edited value leaves it as it was until then. Other bits are the solver's own: test for those that you need. */
enum {
    DPK_STATUS_SATISFIED = 1, /* every constraint and rigid set holds */
    DPK_STATUS_VIOLATED = 2,  /* solved as far as possible, something doesn't hold */
    DPK_STATUS_REJECTED = 4,  /* beside SATISFIED: some constraints are surplus but agree; without it and VIOLATED:
                                 the model contradicts itself and nothing was moved */
    DPK_STATUS_NO_REAL_SOLUTION = 8, /* no figure has the given values */
    DPK_STATUS_CHECK_FAILED = 0x10   /* at least one constraint or rigid set was found broken */
};

/* Bits of DPKGetObjectState. */
enum {
    DPK_STATE_ACTIVE = 1,
    DPK_STATE_SATISFIED = 2,
    DPK_STATE_ABSORBED = 4, /* redundant, or left to a rigid set that holds all its objects */
    DPK_STATE_CHANGED = 8   /* geometry that the last solve or drag moved */
};

typedef struct DPKVersion {
    int32_t major;
    int32_t minor;
    int32_t build;
} DPKVersion;

/* Asked from time to time during a solve; a non-zero answer stops it. */
typedef int32_t (*DPKAbortCallback)(void* userValue);

/* Requests that the solver sends to the application; the answer is 0 when the request was served. */
enum {
    DPK_REQUEST_CURVE_ALL = 0,   /* DPKCurveRequest: x, y and the first three derivatives of each, eight reals */
    DPK_REQUEST_CURVE_FIRST = 1, /* 1 to 8: DPKCurveRequest for one value of that list */
    DPK_REQUEST_CURVE_LAST = 8,
    DPK_REQUEST_RANGE = 9,      /* DPKRangeRequest */
    DPK_REQUEST_RESET = 10,     /* DPKResetRequest */
    DPK_REQUEST_SAVE_DATA = 11, /* DPKDataRequest: length and bytes are the answer */
    DPK_REQUEST_LOAD_DATA = 12  /* DPKDataRequest: the new user data is the answer */
};
typedef struct DPKCurveRequest {
    double parameter;
    double* values;
} DPKCurveRequest;
typedef struct DPKRangeRequest {
    double first;
    double last;
    int32_t flag; /* not 0: the curve ends there; 0: it goes on straight */
} DPKRangeRequest;
typedef struct DPKResetRequest {
    double* point;
    double* direction;
} DPKResetRequest;
typedef struct DPKDataRequest {
    int32_t length;
    void* userData;
    const void* bytes;
} DPKDataRequest;
typedef int32_t (*DPKRequestCallback)(DPKContext context, DPKHandle object, int32_t request, void* data);

/* Contexts ------------------------------------------------------------------------------------------------------- */
/* A tolerance that isn't above 0 becomes 1e-6. */
DPKContext DPKCreateContext(double linearTolerance, double angularTolerance);
DPKContext DPKCreateContextWithCallback(double linearTolerance, double angularTolerance, DPKRequestCallback callback);
/* From the bytes of DPKGetContextBuffer, which tell their own length. Objects keep their handles. */
DPKContext DPKCreateContextFromBuffer(const void* model, DPKRequestCallback callback);
/* The same from a file of DPKSaveContextToFile; null when it can't be read. */
DPKContext DPKLoadContextFromFile(const char* path, DPKRequestCallback callback);
int32_t DPKSaveContextToFile(DPKContext context, const char* path);
/* The bytes belong to the context and stay valid until its next change. */
const void* DPKGetContextBuffer(DPKContext context, int32_t* length);
int32_t DPKRemoveContext(DPKContext context);
int32_t DPKSetPrecision(DPKContext context, double precision);
double DPKGetPrecision(DPKContext context);
/* Answers the previous callback. */
DPKAbortCallback DPKSetAbortCallback(DPKContext context, DPKAbortCallback callback, void* userValue);
void DPKGetVersion(DPKVersion* version);

/* Solving -------------------------------------------------------------------------------------------------------- */
int32_t DPKApplyChanges(DPKContext context);
uint32_t DPKGetStatus(DPKContext context);
/* Drags objects by (dx, dy) as far as the constraints let them. Steps with the same objects are one drag: where it
 * comes back, the rest does, too. What several objects couldn't follow, they make up for with the next steps. A call
 * without objects lets go of them. Refused while there are changes that DPKApplyChanges hasn't seen. Segments and rigid
 * sets have nothing of their own to drag: give their points and members. */
int32_t DPKMoveObjects(DPKContext context, int32_t count, const DPKHandle* objects, double dx, double dy);
/* Edits a value; the next DPKApplyChanges brings the geometry after it. */
int32_t DPKModifyObjectParamValue(DPKContext context, DPKHandle object, uint32_t index, double value);
/* Tells the solver that the application changed the shape of its curve. */
int32_t DPKObjectModified(DPKContext context, DPKHandle object);

/* Objects of any kind -------------------------------------------------------------------------------------------- */
/* Objects consist of reals (their parameters), references (handles of others) and integers:
 *
 *     point, line, circle, ellipse, curve   reals: what its function below takes, in that order: the radius of a circle
 *                                           has index 2
 *     segment       references: start and end; integer: 0. Constraints on it work on the line that carries it, so make
 *                   it part of a polyline, which keeps its ends there
 *     polyline      references: its points, then the segments that join them, in order; integer: any
 *     rigid set     references: its members
 *     constraints   reals: the value, if it has one; references: its objects, as its function below takes them
 *
 * Where there is no such object or index, a count is -1, a real -1e9 and a reference 0. */
/* An object passes when it is of the kind and its state holds every bit of the mask. Handles come in rising order. */
int32_t DPKGetObjectCount(DPKContext context, int32_t kind, uint32_t stateMask);
DPKHandle DPKGetFirstObject(DPKContext context, int32_t kind, uint32_t stateMask);
DPKHandle DPKGetNextObject(DPKContext context, int32_t kind, uint32_t stateMask, DPKHandle previous);
/* Creates an object of any kind from its data, under the given handle or, for 0, under the next free one. */
DPKHandle DPKCreateObject(DPKContext context, int32_t kind, DPKHandle handle, int32_t realCount, const double* reals,
                          int32_t referenceCount, const DPKHandle* references, int32_t integerCount,
                          const int32_t* integers);
int32_t DPKRemoveObject(DPKContext context, DPKHandle object);
int32_t DPKGetObjectType(DPKContext context, DPKHandle object);
void* DPKGetObjectUserData(DPKContext context, DPKHandle object);
int32_t DPKSetObjectUserData(DPKContext context, DPKHandle object, void* userData);
int32_t DPKGetObjectParamCount(DPKContext context, DPKHandle object);
int32_t DPKGetObjectParamValue(DPKContext context, DPKHandle object, uint32_t index, double* value);
double DPKGetObjectParam(DPKContext context, DPKHandle object, uint32_t index);
int32_t DPKGetObjectRefCount(DPKContext context, DPKHandle object);
DPKHandle DPKGetObjectRef(DPKContext context, DPKHandle object, uint32_t index);
int32_t DPKGetObjectIntCount(DPKContext context, DPKHandle object);
int32_t DPKGetObjectInt(DPKContext context, DPKHandle object, uint32_t index);
uint32_t DPKGetObjectState(DPKContext context, DPKHandle object);

/* Geometry ------------------------------------------------------------------------------------------------------- */
DPKHandle DPKCreatePoint(DPKContext context, const double point[2]);
DPKHandle DPKCreateLine(DPKContext context, const double location[2], const double direction[2]);
DPKHandle DPKCreateCircle(DPKContext context, const double centre[2], double radius);
DPKHandle DPKCreateEllipse(DPKContext context, const double centre[2], const double direction[2], double majorRadius,
                           double minorRadius);
/* A curve whose shape the application gives through the request callback, in the frame (location, direction). Refused
 * in a context without one. */
DPKHandle DPKCreateCurve(DPKContext context, const double location[2], const double direction[2]);

/* Constraints ---------------------------------------------------------------------------------------------------- */
/* Each takes the kinds of objects that are named here, a pair of different kinds in either order. "Directed" are lines,
 * segments, ellipses (by their major axis) and curves. */

/* Keeps any geometry where it is. */
DPKHandle DPKCreateFixation(DPKContext context, DPKHandle object);
/* Points, lines, segments and circles. Circles are measured from their rim; a point or line lies to the left of the
 * (first) line, to the right with a negative value. Two circles get one centre, and the value is how much larger the
 * second one is. */
DPKHandle DPKCreateDistance(DPKContext context, double value, DPKHandle first, DPKHandle second);
/* A point on a line, segment, circle, ellipse or curve; or two points, two lines or two circles that become one. */
DPKHandle DPKCreateIncidence(DPKContext context, DPKHandle first, DPKHandle second);
/* The turn from the x axis to a directed object. */
DPKHandle DPKCreateAngleOX(DPKContext context, double value, DPKHandle line);
DPKHandle DPKCreateHorizontality(DPKContext context, DPKHandle object);
/* How far the second point lies to the right of the first. */
DPKHandle DPKCreateHorizontalDistance(DPKContext context, double value, DPKHandle first, DPKHandle second);
DPKHandle DPKCreateVerticality(DPKContext context, DPKHandle object);
/* How far the second point lies above the first. */
DPKHandle DPKCreateVerticalDistance(DPKContext context, double value, DPKHandle first, DPKHandle second);
/* The turn from the first directed object to the second. */
DPKHandle DPKCreateAngle(DPKContext context, double value, DPKHandle first, DPKHandle second);
DPKHandle DPKCreatePerpendicularity(DPKContext context, DPKHandle first, DPKHandle second);
DPKHandle DPKCreateParallelity(DPKContext context, DPKHandle first, DPKHandle second);
/* Two of circle, ellipse and curve, or one of them and a line or segment. */
DPKHandle DPKCreateTangency(DPKContext context, DPKHandle first, DPKHandle second);
/* Points, circles and ellipses. */
DPKHandle DPKCreateConcentric(DPKContext context, DPKHandle first, DPKHandle second);
/* Two points, lines, circles or ellipses are mirror images; the axis is a line. */
DPKHandle DPKCreateSymmetric(DPKContext context, DPKHandle axis, DPKHandle first, DPKHandle second);
/* The distance of the first pair equals that of the second. */
DPKHandle DPKCreateEqualDistance(DPKContext context, DPKHandle first, DPKHandle second, DPKHandle third,
                                 DPKHandle fourth);
/* The point is as far from the first as from the second, which are two points or two lines. It needn't lie between
 * them: for that, put all three on one line. */
DPKHandle DPKCreateMidPoint(DPKContext context, DPKHandle middle, DPKHandle first, DPKHandle second);
DPKHandle DPKCreateRadius(DPKContext context, double value, DPKHandle circle);
DPKHandle DPKCreateMajorRadius(DPKContext context, double value, DPKHandle ellipse);
DPKHandle DPKCreateMinorRadius(DPKContext context, double value, DPKHandle ellipse);
DPKHandle DPKCreateEqualRadius(DPKContext context, DPKHandle first, DPKHandle second);
/* The application computes the curve from the points. */
DPKHandle DPKCreateCurveDependency(DPKContext context, DPKHandle curve, int32_t count, const DPKHandle* points);

/* Rigid sets: objects that move as one body ---------------------------------------------------------------------- */
DPKHandle DPKCreateRigidSet(DPKContext context, int32_t count, const DPKHandle* objects);
int32_t DPKAddObjectsToRigidSet(DPKContext context, DPKHandle set, int32_t count, const DPKHandle* objects);
int32_t DPKRemoveObjectsFromRigidSet(DPKContext context, DPKHandle set, int32_t count, const DPKHandle* objects);

#ifdef __cplusplus
}
#endif

#endif
