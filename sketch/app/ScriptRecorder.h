#pragma once
// Writes a sketch and then every change to it as a C++ program against the solver's public interface, so that the work
// can be done again without the sketch program.
//
// Object n of the script is element n of its table `_`. Numbers are never used twice within a script.

#include "sketch/adapter/shapes.h"
#include "sketch/app/PlacedPoints.h"
#include "sketch/app/labels.h"

#include <fstream>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class CDPKTestDoc;

class ScriptRecorder {
public:
    // Throws std::runtime_error when the file can't be written. Begins with the whole sketch.
    ScriptRecorder(const CDPKTestDoc& document, const std::string& path);
    // Ends the program. False: the file doesn't have all of it.
    bool Close();
    const std::string& GetPath() const { return path_; }

    void Label(const TDF_Label& label);
    // The shape was edited; its old parts are compared with the present ones in step.
    void ModifyShape(const TDF_Label& label, const TopoDS_Shape& old, const TopoDS_Shape& shape,
                     const std::vector<TopoDS_Shape>& oldParts);
    void ModifyValue(const TDF_Label& constraint);
    // Before the label's attributes are forgotten.
    void RemoveLabel(const TDF_Label& label);
    // What the solver was to drag afterwards is dragged by the script, too.
    void ApplyChanges(const std::vector<SketchSolver::Step>& drag);
    void SaveToFile(const std::string& path);

private:
    void Children(const TDF_Label& label, int parent);
    void Geometry(const TDF_Label& label);
    void Constraint(const TDF_Label& label);
    void RigidSet(const TDF_Label& label);
    void RigidSetMember(const TDF_Label& member);
    void ModifyGeometry(const TDF_Label& label, const TopoDS_Shape& old, const TopoDS_Shape& shape);
    void ModifyValue(int number, std::string_view selector, double value);
    struct Figure;
    std::optional<Figure> Describe(const TopoDS_Shape& shape) const;
    void Call(const std::string& call, const Figure& figure);
    int NumberOf(const TDF_Label& label) const; // 0 when it isn't recorded

    const CDPKTestDoc& document_;
    const std::string path_;
    std::ofstream out_;
    int nextObject_ = 1;
    int nextVector_ = 1;
    bool wasSolved_ = false;
    std::unordered_map<TDF_Label, int, LabelHash> numbers_;
};
