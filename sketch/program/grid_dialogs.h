#pragma once
// The values of a grid. The view follows while they are typed; Cancel puts back what was there.

#include <QDialog>

#include <vector>

class CDPKTest2DView;
namespace desktop {
class NumberField;
}

class GridDialog : public QDialog {
public:
    // Shows what the grid has now.
    void Load();
    void reject() override;

protected:
    using Values = std::vector<double>; // the last one is an angle

    GridDialog(CDPKTest2DView& view, const QString& title, const QStringList& labels);
    virtual Values Read() const = 0;
    // False: the grid can't have these.
    virtual bool Write(const Values& values) = 0;

    CDPKTest2DView& view;

private:
    void Apply();

    std::vector<desktop::NumberField*> fields_;
    Values saved_;
};

class CRectangularGrid : public GridDialog {
public:
    explicit CRectangularGrid(CDPKTest2DView& view);

private:
    Values Read() const override;
    bool Write(const Values& values) override;
};

class CCircularGrid : public GridDialog {
public:
    explicit CCircularGrid(CDPKTest2DView& view);

private:
    Values Read() const override;
    bool Write(const Values& values) override;
};
