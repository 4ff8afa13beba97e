// Random work on a sketch: whatever comes after whatever, it stays in one piece.

#include "sketch/app/tests/support/SketchTest.h"

#include <functional>
#include <random>

namespace {

// Performs a long series of randomly chosen operations on one sketch and checks its structure
// after each. The test parameter seeds the generator that the helpers draw from, so a seed picks
// the series, and an added, removed or reordered draw changes what follows it. Helpers such as Any
// and SelectAnything choose targets, and the table in the test turns them into operations. After
// each step ExpectWhole looks at the labels and ExpectSolverInStep at the living solver. At the
// end the sketch must also survive saving and opening.
class RandomWork : public SketchTest, public testing::WithParamInterface<int> {
protected:
    std::mt19937 random{static_cast<unsigned>(GetParam())};

    // Gives 0 to 19.99 in steps of 0.01: a remainder of 1234 becomes 12.34. No coordinate from
    // here is negative.
    double Number() { return static_cast<int>(random() % 2000) / 100.0; }
    // The braces fix the order of the two draws, x before y.
    gp_Pnt2d Place() { return {Number(), Number()}; }
    // Constraints and rigid sets are left out, as only objects with a named shape count. Parts
    // follow directly after the object they belong to.
    std::vector<TDF_Label> Shapes(bool withParts) const {
        std::vector<TDF_Label> shapes;
        for (const TDF_Label& object : CollectChildLabels(document->GetSketchLabel())) {
            if (GetNamedShape(object).IsNull()) continue;
            shapes.push_back(object);
            if (withParts)
                for (const TDF_Label& part : CollectChildLabels(object)) shapes.push_back(part);
        }
        return shapes;
    }
    TDF_Label Any(bool withParts = true) {
        const std::vector<TDF_Label> shapes = Shapes(withParts);
        // An empty sketch gives a null label and uses up no random number. Callers have to expect
        // that.
        return shapes.empty() ? TDF_Label() : shapes[random() % shapes.size()];
    }

    void Draw(SketchCommand command, int clicks) {
        document->FindRunner(command)->run(command);
        for (int i = 0; i < clicks; ++i) {
            // A click is a move to the place and a release there. The number of clicks given for
            // each command in the table below is meant to finish one shape.
            const gp_Pnt2d place = Place();
            document->DragMove(place.X(), place.Y());
            document->DragEnd();
        }
        // Puts the tool away, so that the next operation doesn't begin in the middle of this one.
        document->StopTools();
    }

    void ConstrainAnything() {
        const CDPKTestConstrProp& type = GetConstraintTypes()[random() % GetConstraintTypes().size()];
        std::vector<TopoDS_Shape> shapes;
        std::vector<ConstraintArgument> arguments;
        for (int i = 0; i < type.argumentCount; ++i) {
            // The same shape may be drawn twice for one constraint, and kinds may not fit the
            // type. Accepts sorts that out below, so many calls add nothing.
            const TDF_Label label = Any();
            if (label.IsNull()) return;
            shapes.push_back(GetLabelShape(label));
            arguments.push_back({shapes.back(), document->LabelPathText(label)});
        }
        // The value lies between 1 and 5.9975, the latter from 1 + 19.99 / 4, and so is always
        // positive.
        if (type.Accepts(Face(*document), shapes)) document->AddConstraint(type, 1 + Number() / 4, arguments);
    }

    void EditAnyConstraint() {
        std::vector<TDF_Label> constraints = CollectChildLabels(document->GetSketchLabel());
        // Shapes are children of the sketch as well, so those without a constraint attribute are
        // removed before choosing.
        std::erase_if(constraints, [](const TDF_Label& label) { return GetLabelConstraint(label).IsNull(); });
        if (constraints.empty()) return;
        const TDF_Label label = constraints[random() % constraints.size()];
        std::vector<ConstraintArgument> arguments;
        for (const TDF_Label& copy : CollectChildLabels(label))
            arguments.push_back({GetLabelShape(copy), GetLabelName(copy)});
        // Type and arguments remain, rebuilt from the copies below the constraint, and only the
        // value is new.
        document->EditConstraint(label, *FindConstraintType(GetLabelConstraint(label)->GetType()), 1 + Number() / 4,
                                 arguments);
    }

    void SelectAnything() {
        document->ClearSelection();
        // Counts down from 0, 1 or 2, which makes one to three picks. The same label can come up
        // twice, and in an empty sketch nothing gets selected.
        for (int i = random() % 3; i >= 0; --i)
            if (const TDF_Label label = Any(); !label.IsNull()) document->SelectLabel(label);
    }

    // A solver that lives on has what a new one would have, and everything where the sketch has it.
    void ExpectSolverInStep() const {
        // Only incremental mode is checked, where the solver is kept from one operation to the
        // next.
        if (!document->IsIncremental()) return;
        std::atomic<bool> stop = false;
        // Built from the labels alone, this solver shows what the living one should hold.
        // Differing counts mean that an operation left something behind in the living solver or
        // failed to add it.
        const SketchSolver anew(document->GetSketchLabel(), Face(*document), stop);
        DPK_SolverEx &living = document->GetSolver()->GetAdapter(), &fresh = anew.GetAdapter();
        ASSERT_EQ(living.GetGeometryCount(), fresh.GetGeometryCount());
        ASSERT_EQ(living.GetConstraintCount(), fresh.GetConstraintCount());
        for (const TDF_Label& label : Shapes(true)) {
            const TopoDS_Shape shape = GetLabelShape(label);
            const TopoDS_Shape* solved = document->GetSolver()->FindShape(label);
            ASSERT_TRUE(solved) << document->LabelPathText(label).toStdString();
            // Edges only have to be known to the solver. Places are compared for vertices, against
            // the sketch and not against the fresh solver.
            if (shape.ShapeType() != TopAbs_VERTEX) continue;
            ASSERT_LT(document->GetVertexPoint2d(*solved).Distance(At(label)), 1e-6)
                << document->LabelPathText(label).toStdString();
        }
    }

    void ExpectWhole() const {
        const TDF_Label& sketch = document->GetSketchLabel();
        // An operation that leaves its command open would let the next one run inside the same
        // transaction.
        ASSERT_FALSE(document->HasOpenCommand());
        for (const TDF_Label& object : CollectChildLabels(sketch)) {
            const std::vector<TDF_Label> parts = CollectChildLabels(object);
            if (!GetLabelConstraint(object).IsNull()) {
                // A constraint keeps copies of the shapes it binds. If the first label found with
                // such a shape is the constraint's own copy, the object it was meant for is gone.
                for (const TDF_Label& copy : parts)
                    ASSERT_FALSE(FindLabelsOfShape(sketch, GetLabelShape(copy)).front().Father() == object)
                        << "a constraint on nothing";
            } else if (IsRigidSetLabel(object)) {
                // Members of a rigid set are references, and a deleted object would leave one
                // pointing at a label without attributes.
                for (const TDF_Label& member : parts) ASSERT_TRUE(GetReferencedLabel(member).HasAttribute());
            } else if (const TopoDS_Shape shape = GetLabelShape(object); IsSplineEdge(shape, Face(*document))) {
                // Where a curve turns back sharply, the nearest place on it isn't found exactly.
                ASSERT_LT(SplineGap(object), 0.05) << "a spline beside its points";
            } else if (!parts.empty()) {
                // The vertices inside an edge and the labels below it must be the same topological
                // vertices in the same order. IsSame compares identity and location, so equal
                // coordinates alone don't pass.
                const std::vector<TopoDS_Shape> ends = CollectVertices(shape);
                ASSERT_EQ(ends.size(), parts.size());
                for (std::size_t i = 0; i < ends.size(); ++i) ASSERT_TRUE(ends[i].IsSame(GetLabelShape(parts[i])));
            }
        }
    }
};

TEST_P(RandomWork, LeavesAWholeSketch) {
    // One entry is chosen per step with equal chance, so a repeated entry comes up more often:
    // ConstrainAnything has 3 of 25 places and about 14 of 120 steps. The index shows in the
    // failure trace, counted from 0. Adding or moving an entry changes what each seed does.
    const std::function<void()> work[] = {
        [&] { Draw(CreatePoint, 1); },
        [&] { Draw(CreateSegment, 2); },
        [&] { Draw(CreateSegment, 2); },
        [&] { Draw(CreateCircle, 2); },
        [&] { Draw(CreateCircularArc, 3); },
        [&] { Draw(CreateEllipticArc, 4); },
        [&] { Draw(CreateParabola, 4); },
        [&] { Draw(CreateHyperbola, 5); },
        [&] {
            AddSpline({Place(), Place(), Place()});
        },
        [&] { ConstrainAnything(); },
        [&] { ConstrainAnything(); },
        [&] { ConstrainAnything(); },
        [&] { document->Calculate(); },
        [&] { document->SetIncremental(random() % 2); },
        [&] { document->Undo(); },
        [&] { document->Redo(); },
        [&] {
            SelectAnything();
            document->DeleteSelection();
        },
        [&] {
            SelectAnything();
            document->AddSelectionToRigidSet({});
        },
        [&] {
            SelectAnything();
            document->RemoveSelectionFromRigidSet();
        },
        [&] {
            SelectAnything();
            // The shake gets its own seed from the generator, so it belongs to the series as well.
            document->Shake({1, 5, 1.5}, random());
        },
        [&] {
            const TDF_Label label = Any();
            if (!label.IsNull() && GetLabelShape(label).ShapeType() == TopAbs_VERTEX)
                document->EditVertex(label, Place(), "edited");
        },
        [&] {
            SelectAnything();
            if (!document->CanInsertPointIntoSpline()) return;
            document->StartInsertingPoint();
            const gp_Pnt2d place = Place();
            document->DragMove(place.X(), place.Y());
            // One time in four the tool is stopped halfway, which must leave the sketch as whole
            // as a finished insertion does.
            random() % 4 ? document->DragEnd() : document->StopTools();
        },
        [&] { EditAnyConstraint(); },
        [&] {
            const TDF_Label label = Any(false);
            if (GetArgumentKind(GetLabelShape(label), Face(*document)) != ArgumentKind::Circle) return;
            // An arc has its ends as children and stays an arc from 0 to 1.5 radians, while a full
            // circle stays closed. Swapping them would no longer fit the children that exist.
            const double last = HasAttributedChildren(label) ? 1.5 : 2 * pi;
            document->EditShape(label, MakeCircleEdge(Place(), 1 + Number(), 0, last, Face(*document)), "edited");
        },
        [&] {
            const TDF_Label label = Any();
            if (label.IsNull()) return;
            // Incremental mode gets this way of moving switched on at the first drag that finds it
            // off, so that later drags go through it too.
            if (document->IsIncremental() && !document->MovesUnderConstraints())
                document->FindRunner(MoveUnderconstrained)->run(MoveUnderconstrained);
            const gp_Pnt2d from = Place();
            document->DragBegin(label, from.X(), from.Y());
            // Several moves within one drag, each to an unrelated place, so the sketch is pulled
            // to and fro before the release or the stop.
            for (int i = 0; i < 3; ++i) document->DragMove(Number(), Number());
            random() % 4 ? document->DragEnd() : document->StopTools();
        },
    };
    for (int step = 0; step < 120; ++step) {
        const int chosen = static_cast<int>(random() % std::size(work));
        SCOPED_TRACE("step " + std::to_string(step) + ", work " + std::to_string(chosen));
        work[chosen]();
        ExpectWhole();
        ExpectSolverInStep();
        // A failed ASSERT inside a helper only returns from that helper. Without this line the
        // loop would go on with a broken sketch and bury the first failure.
        if (HasFatalFailure()) return;
    }
    const QStringList outline = Outline(*document);
    ASSERT_TRUE(document->DoSave(Path("random.dpk")));
    // A second document reads the file, so nothing held in memory by the first can help it.
    CDPKTestDoc opened;
    ASSERT_TRUE(opened.OnOpenDocument(Path("random.dpk"))) << boxes->said.back().toStdString();
    EXPECT_EQ(Outline(opened), outline);
}
// Seeds 0 to 11, as the end of the range is excluded. Each is a test of its own with a fresh
// sketch.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomWork, testing::Range(0, 12));

} // namespace
