#pragma once
// The classes of links in a PERT chart, each with its colours: one for nested jobs, and one for each class of
// constraints. A hidden class hides its links.

#include "scheduler/base/TUid.h"

#include <QColor>
#include <QPalette>
#include <QString>

#include <memory>
#include <vector>

class IQXProject;
class IQXStatementClass;

struct PERTLinkClass {
    TUid id;
    QString name;
    QColor line, fill;
    bool shown = true;
};

class CPERTLinkFactory {
public:
    CPERTLinkFactory();

    PERTLinkClass& attachedJobs() const { return *classes_.front(); }
    PERTLinkClass& classOf(const IQXStatementClass& statementClass); // makes it when there is none
    void dropMissing(const IQXProject& project);                     // classes that the project had

    // In the order of their identifiers; they stay where they are in memory.
    const std::vector<std::unique_ptr<PERTLinkClass>>& getClasses() const { return classes_; }

private:
    PERTLinkClass& add(PERTLinkClass added);

    std::vector<std::unique_ptr<PERTLinkClass>> classes_;
};

// For borders: between background and text, so that it is seen under any theme.
QColor frameColour(const QPalette& palette);

// How links are drawn, in the chart and in its key. Ends outside of the visible part are left out.
inline constexpr int arrowHalfWidth = 3, arrowLength = 10, circleRadius = 2;
void paintLink(QPainter& painter, const PERTLinkClass& style, const QPalette& palette, const QLineF& line,
               const QRectF& visible);
