/*
 * Converts texts and typed values to cells and back, where string values share the escaping of
 * plain texts and other types use their hex string as it is.
 */
#include "scheduler/model/tables/values.h"

#include "scheduler/base/text.h"

static constexpr std::string_view escapeMark = "\\2:";

// A text that begins with the mark is escaped too, or cellToText would strip a mark that
// textToCell never added.
static bool needsEscape(std::string_view text) {
    return text.empty() || text == "\\0" || text == "\\1" || text.starts_with(escapeMark) ||
           text.find_first_of("\r\n") != text.npos;
}

dstring textToCell(const dstring& text) { return needsEscape(text.view()) ? dstring("\\2:") + escapeCPP(text) : text; }

dstring cellToText(const dstring& cell) {
    if (!cell.view().starts_with(escapeMark)) return cell;
    dstring text = cell.subString(int(escapeMark.size()));
    return unescapeCPP(text);
}

dstring valueToCell(const TIValue& value) {
    // A null or undefined string skips the escaping, so that its own mark stays readable as one.
    const bool isText = value.getType() == TIValue::ttString && !value.isNull() && !value.isUndefined();
    return isText ? textToCell(value.asHexString()) : value.asHexString();
}

void cellToValue(TIValue& value, const dstring& cell, TIValue::TType type) {
    if (type == TIValue::ttString && cell.view().starts_with(escapeMark))
        value.asString(cellToText(cell), TIValue::ttString);
    else
        value.asHexString(cell, type);
}
