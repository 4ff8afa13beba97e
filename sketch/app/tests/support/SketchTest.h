#pragma once
// A sketch document without a window, and short words for what tests do with it.

#include "desktop/Application.h"
#include "desktop/Texts.h"
#include "desktop/View.h"
#include "desktop/tests/support/Answers.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/texts.h"

#include <QSettings>
#include <QTemporaryDir>
#include <gtest/gtest.h>

class SketchTest : public testing::Test {
protected:
    static void SetUpTestSuite();
    static void TearDownTestSuite();
    void SetUp() override;

    static const TopoDS_Face& Face(const CDPKTestDoc& document) { return document.GetSketchFace(); }
    TDF_Label Add(const TopoDS_Shape& shape, bool withEnds = true);
    TDF_Label AddSegment(const gp_Pnt2d& first, const gp_Pnt2d& last);
    std::vector<TDF_Label>
    AddRectangle(); // its sides from (0, 0) on to (10, 5), tied at the corners, level and upright
    TDF_Label AddSpline(const std::vector<gp_Pnt2d>& points);
    static TDF_Label Part(const TDF_Label& label, int index) { return CollectChildLabels(label).at(index); }
    TDF_Label Constrain(TDataXtd_ConstraintEnum code, const std::vector<TDF_Label>& objects, double value = 0);
    // Every kind of shape and of constraint; all can hold together.
    void FillSketch();
    void Select(const std::vector<TDF_Label>& labels);
    gp_Pnt2d At(const TDF_Label& point) const { return document->GetLabelPoint2d(point); }
    // How far the spline passes by the farthest of its points.
    double SplineGap(const TDF_Label& spline) const;
    QString Path(const char* name) const { return folder.filePath(QString::fromUtf8(name)); }

    QTemporaryDir folder;
    Answers* boxes = nullptr;
    std::unique_ptr<CDPKTestDoc> document;
};

// What the sketch holds, line by line: names, kinds, places, values, states.
QStringList Outline(const CDPKTestDoc& document);
