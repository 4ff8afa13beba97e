#pragma once
// Typed text in and out of values, and a row of fields for one value. A row keeps exactly what nobody touched.

#include "scheduler/model/model.h"

#include <QString>

#include <memory>
#include <optional>

class QFormLayout;
class QXUISession;
class QWidget;

// Texts as people type them. "INF" and "-INF" are the session's infinities where `allowInf` says so.
struct ParsedInt {
    bool valid = false;
    bool present = false; // false: blank
    int value = 0;
};
struct ParsedReal {
    bool valid = false;
    bool present = false;
    double value = 0;
};
ParsedInt parseIntText(const QString& text, int infinity, bool allowInf);
ParsedReal parseRealText(const QString& text, double infinity, bool allowInf);

// One value with its label in a dialog.
class ValueRow {
public:
    virtual ~ValueRow() = default;

    // The value when it was changed, null type kept; nothing when nobody touched it. A text that will not do shows why,
    // takes the focus and throws the dialog's refusal (call it from OnOK only).
    virtual std::optional<TIValue> read() = 0;
    virtual QWidget* focusWidget() const = 0;
};

// The fields follow the value's type; a time or duration is shown as the project's calendar says.
std::unique_ptr<ValueRow> addValueRow(QFormLayout& form, const QString& label, const TIValue& value,
                                      TQXVariableKind kind, const QXUISession& session, bool readOnly);
// With the variable's name, and the time unit for a duration.
std::unique_ptr<ValueRow> addVariableRow(QFormLayout& form, const IQXVariable& variable, const TIValue& value,
                                         const QXUISession& session, bool readOnly);
