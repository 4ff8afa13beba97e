#pragma once
// Typed text in and out of values, and fields for one value. What nobody touched keeps its exact value, however the
// field rounds it.

#include "scheduler/model/model.h"

#include <QString>
#include <QWidget>

#include <optional>

class QFormLayout;
class ProjectTime;

// A number as people type it, with a point whatever the language. A word behind it is skipped ("12 days"), but not one
// with digits, which would be part of the number ("1,5"). "INF" and "-INF" are the infinities where `allowInf` says so.
struct TypedNumber {
    bool valid = true;
    bool present = false; // false: blank
    double value = 0;
    QString word = {}; // behind it
};
TypedNumber parseNumber(const QString& text, bool whole, double infinity, bool allowInf);

// The fields for one value.
class ValueRow : public QWidget {
public:
    // The one that gets the focus. (A focus proxy would keep Tab from the others.)
    virtual QWidget* getField() const = 0;
    virtual QWidget* getBuddy() const { return getField(); } // of its label
    // The value when somebody changed it. What will not do refuses: call it from a dialog's OnOK.
    virtual std::optional<TIValue> read() const = 0;
};

// What a time is as a date: that at which work ended, or for starts goes on. What takes no time starts when the work
// before it ended, but no earlier than somebody says.
enum class TimeRole { End, Start, StartOfMilestone, FinishOfJob };

// The fields follow the value's type; with a project calendar, times are dates. The label is for messages.
ValueRow* makeValueRow(const QString& label, const TIValue& value, TQXVariableKind kind, const ProjectTime& projectTime,
                       TimeRole role = TimeRole::End);
// Behind the label of a duration stands the time unit.
ValueRow* addValueRow(QFormLayout& form, QString label, const TIValue& value, TQXVariableKind kind,
                      const ProjectTime& projectTime, TimeRole role = TimeRole::End);
// With the variable's name, and its own value or that of a solution.
ValueRow* addVariableRow(QFormLayout& form, const IQXVariable& variable, const IQXSolution* solution,
                         const ProjectTime& projectTime);
