#include "scheduler/base/TUid.h"

#include "scheduler/base/TIValueFormat.h"
#include "scheduler/base/text.h"

#include <string_view>

static constexpr const char* nilText = "{0}";

TUid::TUid(const char* text, const TIValueFormat* format) { asString(text, format); }
TUid::TUid(const dstring& text, const TIValueFormat* format) { asString(text, format); }
TUid::TUid(std::string_view text, const TIValueFormat* format) { asString(text, format); }

dstring::dstring(const TUid& id) : dstring(id.asString()) {}

void TUid::generateUnique() { XPUuidCreate(&fields_); }

dstring TUid::asString(const TIValueFormat* format) const {
    const TIValueFormat& f = formatOr(format);
    if (isEmpty() && f.emptyNil) return nilText;
    dstring text = f.getUidTemplate();
    const auto& offsets = f.getUidHexOffsets();
    char* p = text.str();
    l2x(p + offsets[0], fields_.field1);
    s2x(p + offsets[1], fields_.field2);
    s2x(p + offsets[2], fields_.field3);
    for (std::size_t i = 0; i < fields_.bytes.size(); ++i) c2x(p + offsets[3 + i], fields_.bytes[i]);
    return text;
}

bool TUid::asString(std::string_view text, const TIValueFormat* format) {
    generateEmpty();
    const TIValueFormat& f = formatOr(format);
    if (text == nilText || text.size() != f.getUidTemplate().len()) return false;
    const auto& offsets = f.getUidHexOffsets();
    const char* p = text.data();
    fields_.field1 = x2l(p + offsets[0]);
    fields_.field2 = x2s(p + offsets[1]);
    fields_.field3 = x2s(p + offsets[2]);
    for (std::size_t i = 0; i < fields_.bytes.size(); ++i) fields_.bytes[i] = x2c(p + offsets[3 + i]);
    return true;
}

const TUid& TUid::null() {
    static constexpr TUid nil;
    return nil;
}

std::size_t std::hash<TUid>::operator()(const TUid& id) const noexcept {
    const TUid::uid_t bytes = id;
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(&bytes), sizeof bytes});
}
