#include "scheduler/engine/PDParse.h"

#include "scheduler/engine/plandef/PDRewriter.h"

namespace {

// Fills the caller's record. Its texts stay until this thread reads the next text.
bool answer(const PDError* found, PDParseError* error) {
    thread_local PDError kept;
    if (!error || !found) return true;
    kept = *found;
    const auto text = [](const std::string& text) { return text.empty() ? nullptr : text.c_str(); };
    *error = {kept.code, kept.line, 0, text(kept.text), text(kept.extra)};
    return false;
}

const PDError outOfMemory{pmeTooLarge, 1, {}, {}};

} // namespace

bool PDParse(const dstring& text, QXEFindName& find, dstring& out, PDParseError* error) {
    try {
        const dstring kept = text; // `out` may be the same string
        PDRewriter rewriter(kept.view(), find);
        out = rewriter.write().c_str();
        return answer(rewriter.error() ? &*rewriter.error() : nullptr, error);
    } catch (const std::bad_alloc&) {
        return answer(&outOfMemory, error);
    }
}

bool PDParse(const dstring&, QXEFindObject&, IQXEObject*, PDParseError*) { return true; }
