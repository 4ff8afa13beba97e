#pragma once
// A sketch's labels in the solver, and back: hands over what is new, changed or gone, and writes what the solver moved
// into the labels. It knows neither windows nor undo; when to solve, and what to say then, is up to the document.
//
// Several labels may share one solver object: a point and its copies in constraints.

#include "sketch/adapter/DPK_SolverEx.h"
#include "sketch/app/labels.h"

#include <atomic>
#include <functional>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

struct AdapterDeleter {
    void operator()(DPK_SolverEx* adapter) const { OCDPKDeleteSolver(adapter); }
};
using AdapterPointer = std::unique_ptr<DPK_SolverEx, AdapterDeleter>;

class SketchSolver {
public:
    // Takes the whole sketch over. The flag stops a solve.
    SketchSolver(const TDF_Label& sketch, const TopoDS_Face& face, std::atomic<bool>& stop);

    DPK_SolverEx& GetAdapter() const { return *adapter_; }
    DPKHandle HandleOf(const TDF_Label& label) const; // 0: none
    // Null for what has no shape.
    const TopoDS_Shape* FindShape(const TDF_Label& label) const { return adapter_->FindShape(HandleOf(label)); }

    void TransferLabel(const TDF_Label& label);
    // Before the label's attributes are forgotten, or afterwards each of its parts, too. A member only before.
    void RemoveLabel(const TDF_Label& label);
    void TransferValue(const TDF_Label& constraint);
    // The object was edited, with `withParts` also the vertices that have labels below it. False: nothing differs.
    bool UpdateObject(const TDF_Label& object, const TopoDS_Shape& shape, bool withParts);
    // The object has another shape, value or other parts, and is to be solved with the next edit.
    void TakeAnew(const TDF_Label& object, bool hasOtherParts);
    // Drags points, circles or ellipses to their places, and what is tied to them follows. If they can't get there,
    // they go as near as they can while those that are kept stay in their places. If that changes their size, leads no
    // nearer or lets others jump, all goes back.
    using Place = std::pair<TDF_Label, gp_Pnt2d>;
    using Places = std::vector<Place>;
    struct Step {
        std::vector<TDF_Label> objects;
        gp_XY way;
    };
    struct Brought {
        bool areThere;
        std::vector<Step> steps; // none where they stayed
    };
    Brought Bring(const Places& wanted, const Places& kept);
    // How far the solver has moved any point or centre since its shapes were read back.
    double FindLongestWay() const;
    // Takes all back to there.
    void GoBack();
    // Ties a spline anew to the points that its label has now.
    void TieSpline(const TDF_Label& spline);

    // Writes the moved shapes into their labels. Answers the labels to show anew, each once.
    std::vector<TDF_Label> ReadBack();
    void ForEachConstraint(const std::function<void(const TDF_Label& constraint, bool isFaulty)>& visit) const;

private:
    void TransferShape(const TDF_Label& label, const TopoDS_Shape& shape);
    DPKHandle TransferConstraint(const TDF_Label& label);
    DPKHandle FindHandle(const TopoDS_Shape& shape) const;
    using Shapes = std::vector<std::pair<DPKHandle, TopoDS_Shape>>;
    Shapes CollectShapes() const;
    Shapes CollectDrawn() const;
    double FindLongestWay(const Shapes& old) const;
    void Add(const TDF_Label& label, DPKHandle handle);
    void Forget(const TDF_Label& label);
    const std::vector<TDF_Label>& LabelsOf(DPKHandle handle) const;

    const TDF_Label sketch_;
    const TopoDS_Face face_;
    const AdapterPointer adapter_;
    bool isWhole_ = false; // the whole sketch was taken over
    std::unordered_map<TDF_Label, DPKHandle, LabelHash> handles_;
    std::unordered_map<DPKHandle, std::vector<TDF_Label>> labels_;
};
