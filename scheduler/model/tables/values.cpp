#include "scheduler/model/tables/values.h"

#include "scheduler/base/text.h"

static constexpr std::string_view escapeMark = "\\2:";

static bool needsEscape(std::string_view text) {
    return text.empty() || text == "\\0" || text == "\\1" || text.starts_with(escapeMark) ||
           text.find_first_of("\r\n") != text.npos;
}

dstring valueToCell(const TIValue& value) {
    dstring cell = value.asHexString();
    const bool isText = value.getType() == TIValue::ttString && !value.isNull() && !value.isUndefined();
    if (!isText || !needsEscape(cell.view())) return cell;
    return dstring("\\2:") + escapeCPP(cell);
}

void cellToValue(TIValue& value, const dstring& cell, TIValue::TType type) {
    if (type == TIValue::ttString && cell.view().starts_with(escapeMark)) {
        dstring text = cell.subString(int(escapeMark.size()));
        value.asString(unescapeCPP(text), TIValue::ttString);
    } else {
        value.asHexString(cell, type);
    }
}
