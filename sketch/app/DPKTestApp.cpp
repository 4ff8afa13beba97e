/*
 * Reads and writes sketch files through the OCAF application framework and lets only sound
 * sketches in. Read loads the bytes once, has a forked process open and check them under time
 * limits, and opens them here only if that went well. Both passes use the same lambda, which ends
 * in HoldsSketch, the walk over the face, shapes and constraints. Failures travel as text numbers
 * with 0 for success, whereas Write answers a reason that is empty on success. One application
 * object, made by the first Get, serves all callers.
 */
#include "sketch/app/DPKTestApp.h"

#include "desktop/files.h"
#include "sketch/adapter/shapes.h"
#include "sketch/app/constraint_types.h"
#include "sketch/app/labels.h"
#include "sketch/app/texts.h"

#include <BRep_Tool.hxx>
#include <BinDrivers_DocumentRetrievalDriver.hxx>
#include <BinDrivers_DocumentStorageDriver.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Message_Messenger.hxx>
#include <TDF_ChildIterator.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>

#include <QFile>
#include <QFileInfo>

#include <cerrno>
#include <csignal>
#include <sstream>

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// DefineFormat and NewDocument must be given the same name, or a new document finds no driver to
// store it.
constexpr char format[] = "DPKTest";
// A damaged file can keep the reader busy for ever. A sound one takes a fiftieth of this.
rlim_t SecondsForReading(const QByteArray& bytes) {
    constexpr int megabyte = 1'000'000;
    // Whole megabytes only: 3,500,000 bytes give 2 + 3 = 5 seconds, and a file below one megabyte
    // gets 2.
    return 2 + bytes.size() / megabyte;
}

// The numbers of the reader's answers differ from release to release, their names don't.
int TextFor(PCDM_ReaderStatus status) {
    switch (status) {
    case PCDM_RS_OK:
        return 0;
    case PCDM_RS_AlreadyRetrieved:
    case PCDM_RS_AlreadyRetrievedAndModified:
        // ReadSketch shows no box for this number.
        return silentFailure;
    case PCDM_RS_UnknownDocument:
        return UnknownDocument;
    case PCDM_RS_NoDriver:
        return NoDriver;
    case PCDM_RS_UnrecognizedFileFormat:
        return UnrecognizedFormat;
    case PCDM_RS_PermissionDenied:
        return PermissionDenied;
    default:
        return ErrorReading;
    }
}

// False for NaN as well as for both infinities.
bool IsFinite(const gp_Pnt2d& point) { return std::isfinite(point.X()) && std::isfinite(point.Y()); }

// The sides of shapes come from files unchecked.
bool HasSide(const TopoDS_Shape& shape) { return static_cast<unsigned>(shape.Orientation()) <= TopAbs_EXTERNAL; }

bool HaveSides(const TopoDS_Shape& shape) {
    if (!HasSide(shape)) return false;
    // The two false arguments keep the parent's orientation and location out of the parts, so each
    // part is tested by the orientation it stores itself.
    for (TopoDS_Iterator part(shape, false, false); part.More(); part.Next())
        if (!HaveSides(part.Value())) return false;
    return true;
}

// Whoever draws an arc follows every turn that it says it makes.
bool MakesOneTurnAtMost(const EdgeCurve& edge) {
    const Geom2dAdaptor_Curve curve = edge.Adaptor();
    // A circle's period is 2π: a range from 0 to 2π passes, one from 0 to 4π doesn't. Curves
    // without a period have no turns to count.
    return !curve.IsPeriodic() || edge.last - edge.first <= curve.Period() + samePlace;
}

// A point, or an edge whose curve can be followed.
bool IsSoundShape(const TopoDS_Shape& shape, const TopoDS_Face& face) {
    if (shape.IsNull() || !HaveSides(shape)) return false;
    if (shape.ShapeType() == TopAbs_VERTEX) return IsFinite(GetVertexPoint(shape, GetFacePlane(face)));
    // Other kinds, such as faces, need no more than valid orientations.
    if (shape.ShapeType() != TopAbs_EDGE) return true;
    const EdgeCurve curve = GetEdgeCurve(shape, face);
    // Written as a negation so that NaN fails, too, along with empty and reversed ranges.
    if (!(curve.first < curve.last) || !MakesOneTurnAtMost(curve)) return false;
    // An end at infinity has no point to test, so unbounded lines may pass.
    for (const double parameter : {curve.first, curve.last})
        if (IsFiniteParameter(parameter) && !IsFinite(curve.curve->Value(parameter))) return false;
    for (const TopoDS_Shape& part : CollectVertices(shape))
        if (part.ShapeType() != TopAbs_VERTEX || !IsSoundShape(part, face)) return false;
    return true;
}

// Everything that its kind needs is there.
bool IsSoundConstraint(const TDataXtd_Constraint& constraint) {
    const CDPKTestConstrProp* type = FindConstraintType(constraint.GetType());
    const int count = constraint.NbGeometries();
    // A constraint of a kind that FindConstraintType doesn't know may have any number of
    // arguments, but each is still tested below.
    if (type && count != type->argumentCount) return false;
    // OCAF counts a constraint's geometries from 1.
    for (int i = 1; i <= count; ++i)
        if (constraint.GetGeometry(i).IsNull() || constraint.GetGeometry(i)->Get().IsNull()) return false;
    return true;
}

bool HoldsSketch(const Handle(TDocStd_Document) & document) {
    // With false, FindChild doesn't create the label when it is absent.
    const TDF_Label sketch = document->Main().FindChild(0, false);
    const TopoDS_Shape shape = GetLabelShape(sketch);
    // The kind is tested before TopoDS::Face, which throws for a shape that is no face.
    if (shape.IsNull() || !HaveSides(shape) || shape.ShapeType() != TopAbs_FACE) return false;
    const TopoDS_Face face = TopoDS::Face(shape);
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
    if (surface.IsNull() || GeomAdaptor_Surface(surface).GetType() != GeomAbs_Plane) return false;
    // With true, the iterator visits all levels, so ends, spline points and constraint arguments
    // are tested like the objects above them.
    for (TDF_ChildIterator child(sketch, true); child.More(); child.Next()) {
        const TDF_Label label = child.Value();
        // A label without a named shape passes; one whose named shape is empty fails.
        if (!GetNamedShape(label).IsNull() && !IsSoundShape(GetLabelShape(label), face)) return false;
        const Handle(TDataXtd_Constraint) constraint = GetLabelConstraint(label);
        if (!constraint.IsNull() && !IsSoundConstraint(*constraint)) return false;
    }
    return true;
}

// The work's answer, an exit code, from a process of its own. Whatever it does to itself stays there; a crash or work
// without an end answers `failed`.
template <class Work>
int AskElsewhere(const Work& work, rlim_t seconds, int failed) {
    // The child starts with a copy of this process's memory, so work can use what it captured
    // without any passing of data.
    const pid_t child = fork();
    if (child < 0) return failed;
    if (child == 0) {
        // Handlers are inherited over a fork. With the defaults back, a fault kills the child, and
        // the parent sees a signal instead of an exit code.
        for (const int fault : {SIGSEGV, SIGABRT, SIGBUS, SIGFPE, SIGILL, SIGALRM, SIGXCPU})
            std::signal(fault, SIG_DFL);
        const rlimit noCore{0, 0}, time{seconds, seconds};
        setrlimit(RLIMIT_CORE, &noCore);
        setrlimit(RLIMIT_CPU, &time);
        // The CPU limit doesn't count time spent waiting, so this one runs by the clock: 5 seconds
        // of CPU time go with 30 here.
        alarm(20 + 2 * static_cast<unsigned>(seconds)); // it may sleep, too
        const int nowhere = open("/dev/null", O_WRONLY);
        dup2(nowhere, STDOUT_FILENO);
        dup2(nowhere, STDERR_FILENO);
        // Unlike exit, this runs no exit handlers or static destructors and doesn't flush buffers
        // copied from the parent. An exit status carries only eight bits, so answers must stay
        // below 256 to arrive unchanged.
        _exit(work());
    }
    int status = 0;
    // A signal to this process can interrupt the wait, which then starts again.
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    const int answer = WIFEXITED(status) ? WEXITSTATUS(status) : failed;
    // Exit codes that are no known answer, for instance from a library that calls exit itself,
    // count as failed.
    return answer == 0 || answer == silentFailure || answer >= UnknownDocument ? answer : failed;
}

} // namespace

const Handle(DPKTestApp) & DPKTestApp::Get() {
    static const Handle(DPKTestApp) application = new DPKTestApp;
    return application;
}

DPKTestApp::DPKTestApp() {
    DefineFormat(format, "Sketch", "dpk", new BinDrivers_DocumentRetrievalDriver, new BinDrivers_DocumentStorageDriver);
    MessageDriver()->ChangePrinters().Clear(); // the user hears of failures from the document
}

Handle(TDocStd_Document) DPKTestApp::Make() {
    Handle(TDocStd_Document) document;
    NewDocument(format, document);
    return document;
}

QString DPKTestApp::Write(const Handle(TDocStd_Document) & document, const QString& path) {
    // Written to memory first, so a failure while storing never touches the file on disk.
    std::ostringstream stream(std::ios::binary);
    if (SaveAs(document, stream) != PCDM_SS_OK || !stream) return QStringLiteral("The sketch can't be written.");
    const QString reason = desktop::WriteFile(path, QByteArray::fromStdString(std::move(stream).str()));
    if (reason.isEmpty()) document->SetSaved();
    return reason;
}

int DPKTestApp::Read(const QString& path, Handle(TDocStd_Document) & document) {
    QFile file(path);
    // Asked before opening, so that a missing file isn't reported as a denied one.
    if (!QFileInfo::exists(path)) return UnknownDocument;
    if (!desktop::OpenForReading(file).isEmpty()) return PermissionDenied;
    // Both passes read these bytes, so a change to the file in between can't bring in anything
    // unchecked.
    const QByteArray bytes = file.readAll();

    const auto read = [&](Handle(TDocStd_Document) & opened) {
        std::istringstream stream(bytes.toStdString(), std::ios::binary);
        try {
            const int text = TextFor(Open(stream, opened));
            // A good status alone isn't enough: the document must exist and hold a sound sketch.
            return text == 0 && (opened.IsNull() || !HoldsSketch(opened)) ? int(ErrorReading) : text;
        } catch (const Standard_Failure&) {
            return int(ErrorReading);
        } catch (const std::exception&) {
            return int(ErrorReading);
        }
    };
    // A reader that failed once is of no use afterwards, so only what can be read gets to the one here.
    const int answer = AskElsewhere(
        [&] {
            Handle(TDocStd_Document) opened;
            return read(opened);
        },
        SecondsForReading(bytes), ErrorReading);
    if (answer) return answer;

    Handle(TDocStd_Document) opened;
    if (const int text = read(opened)) return text;
    // The caller's handle changes only here, after both passes have succeeded.
    document = opened;
    return 0;
}
