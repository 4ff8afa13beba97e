#include "scheduler/session/EngineTexts.h"

#include "scheduler/base/TError.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/model/visit.h"
#include "scheduler/session/EngineModel.h"
#include "scheduler/session/modelTexts.h"

#include <algorithm>

// Messages.
static constexpr int textNotAccepted = 420, othersHold = 422;

// A text of a class is read for each of its objects, and told once.
void EngineTexts::leaveOut(const IQXStatement& statement, const dstring& reason) {
    const TUid id = statement.getID();
    if (std::any_of(leftOut.begin(), leftOut.end(), [&](const auto& text) { return text.statement == id; })) return;
    const IQXCompound* owner = statement.getCompound();
    const bool isOwned = owner && !owner->getName().isEmpty();
    leftOut.push_back({id, isOwned ? owner->getName() + ": " + statement.getName() : statement.getName(), reason});
}

// False for a text that says nothing: it is empty, or was never accepted.
bool EngineTexts::takeText(const IQXStatement& statement, dstring& text) {
    if (model.goesWithout(statement)) return false;
    statement.getModel(text, false);
    if (statement.isParsed()) return true;
    if (!text.trim().isEmpty()) leaveOut(statement, loadMessage("QXVM", textNotAccepted));
    return false;
}

// Texts of a class hold for each of its objects; the main job is of no class in this sense.
void EngineTexts::addLanguageTexts() {
    for (const IQXStatement& statement : project.getStatements())
        if (statement.getBaseClass().getID() == idPlandefCC) addLanguageText(statement, nullptr, nullptr, &scheduler);
    forEachStruct(project, [this](const IQXStruct& item) {
        auto* target = model.find<IQXEObject>(&item);
        if (&item != &project.getMainJob())
            for (const IQXStatement& statement : item.getBaseClass().getStatements())
                if (statement.getBaseClass().getID() == idClassPlandefCC)
                    addLanguageText(statement, &item.getBaseClass(), &item, target);
        for (const IQXStatement& statement : item.getStatements())
            if (statement.getBaseClass().getID() == idStructPlandefCC) addLanguageText(statement, &item, &item, target);
    });
}

namespace {

// Leads from the identifiers of a stored text to the engine's objects. A slot of the class that a text belongs to means
// that slot of the object the text is read for.
class FindCounterpart : public QXEFindObject {
public:
    FindCounterpart(const EngineModel& model, const TQXTextScope& scope, const IQXStruct* object)
        : model(model), scope(scope), object(object) {}

    IQXEObject* find(const dstring& text, int& kind) override {
        const IQXObject* found = scope.find(identifierOf(text), kind);
        if (object && found && dynamic_cast<const IQXClassSlot*>(found) && found->getOwner() == &object->getBaseClass())
            found = object->getSlots().find(found->getID());
        return model.find<IQXEObject>(found);
    }
    IQXEObject* findMember(const dstring& owner, const dstring& member, int& kind) override {
        return model.find<IQXEObject>(scope.findMember(identifierOf(owner), identifierOf(member), kind));
    }

private:
    const EngineModel& model;
    const TQXTextScope& scope;
    const IQXStruct* object;
};

} // namespace

void EngineTexts::addLanguageText(const IQXStatement& statement, const IQXCompound* scope, const IQXStruct* object,
                                  IQXEObject* target) {
    const TQXTextScope names(project, scope);
    FindCounterpart finder(model, names, object);
    dstring text;
    if (!takeText(statement, text)) return;
    // Statements that name what was deleted can't hold any more; the others do.
    std::string left(text.view());
    dstring reason;
    PDParseError error;
    while (!PDParse(left.c_str(), finder, target, &error)) {
        if (error.code == 0) return;
        if (reason.isEmpty()) reason = syntaxMessage(error);
        const std::string name = deletedName(error);
        if (!name.empty() && dropStatement(left, name)) continue;
        return leaveOut(statement, reason);
    }
    if (reason.isEmpty()) return;
    const bool hasOthers = left.find_first_not_of(" \t\r\n") != left.npos;
    leaveOut(statement, hasOthers ? reason + " " + loadMessage("QXVM", othersHold) : reason);
}

void EngineTexts::addSolverTexts() {
    forEachConstrained(project, [this](const IQXCompound& compound) {
        auto* owner = model.find<IQXEStruct>(&compound);
        for (const IQXStatement& statement : compound.getStatements()) {
            dstring text;
            if (!isSolverText(statement) || !takeText(statement, text)) continue;
            const bool ofProject = statement.getBaseClass().getID() == idFreeHandCC;
            if (!ofProject && !owner) continue;
            const std::string refusal =
                scheduler.TryFHC(text.str(), ofProject ? nullptr : owner, statement.getName().str());
            if (!refusal.empty()) leaveOut(statement, refusal.c_str());
        }
    });
}
