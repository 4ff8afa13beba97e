#include "scheduler/engine/PDParse.h"

#include "scheduler/base/TError.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/plandef/PDCompiler.h"
#include "scheduler/engine/plandef/PDExpansion.h"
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

namespace {

// A class keeps the program of its text and runs it for each of its objects, with their slots in place of its own.
class ClassText : public PDFreeHand {
public:
    ClassText(PDProgram program, QXEClass& owner) : program_(std::move(program)), owner_(owner) {}

    void Instantiate(QXEStruct& object) override {
        try {
            PDExpansion expansion(program_, *owner_.GetScheduler());
            expansion.standFor(owner_, object);
            new PDConstraint(expansion.run(), owner_.GetScheduler());
        } catch (const PDError& error) {
            setLastError("PDPARSER", error.code, errError, btnOk, {}, error.text.c_str());
        } catch (const PDStopped&) {
        }
    }

private:
    PDProgram program_;
    QXEClass& owner_;
};

// Nothing enters the model before the whole text is understood and worked out.
void build(const dstring& text, QXEFindObject& find, QXEObject& target) {
    PDProgram program = PDCompiler(text, find).compile();
    auto* scheduler = dynamic_cast<QXEScheduler*>(&target);
    if (!scheduler) scheduler = target.GetScheduler();
    PDStatements statements = PDExpansion(program, *scheduler).run();
    if (auto* owner = dynamic_cast<QXEClass*>(&target))
        owner->AddPDFreeHand(std::make_unique<ClassText>(std::move(program), *owner));
    else if (!statements.required.empty() || !statements.variables.empty())
        new PDConstraint(std::move(statements), scheduler);
}

} // namespace

bool PDParse(const dstring& text, QXEFindObject& find, IQXEObject* target, PDParseError* error) {
    try {
        if (auto* object = Unwrap<QXEObject>(target)) build(text, find, *object);
        return true;
    } catch (const PDError& found) {
        return answer(&found, error);
    } catch (const PDStopped&) {
        if (error) *error = {};
        return !error;
    } catch (const std::bad_alloc&) {
        return answer(&outOfMemory, error);
    }
}
