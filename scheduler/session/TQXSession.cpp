/*
 * Builds and ends a session, loads and saves it, and passes news of its objects on to registered
 * callbacks. What is stored has two places: the project, found through the parameters, and an
 * optional session file that holds those parameters. Loading therefore reads the file first and
 * the project after it, while saving stores the project before it writes the file. News goes
 * through sendNotification, which marks ranges as out of date at once and then sends the news or,
 * for a thread that holds it back, keeps it for later.
 */
#include "scheduler/session/TQXSession.h"

#include "scheduler/base/TError.h"
#include "scheduler/base/TFileStorage.h"
#include "scheduler/base/files.h"
#include "scheduler/base/text.h"
#include "scheduler/model/TQXAutoUpdate.h"
#include "scheduler/session/TQXProvider.h"

#include <cctype>
#include <exception>
#include <filesystem>
#include <new>
#include <sstream>
#include <string>
#include <utility>

namespace {

constexpr const char* sessionTitle = "Scheduler Session";

// The types are read when the news is made and stored beside the pointers, so news that was held
// back is delivered without touching the objects, even when one is gone by then. The object must
// not be null; without another one, its type is 0.
struct TQXAction : TNotification {
    TQXAction(const IQXObject* object, TQXActionType action, const IQXObject* other)
        : action(action),
          object(object),
          objectType(object->getObjectType()),
          other(other),
          otherType(other ? other->getObjectType() : TQXObjectType(0)) {}
    TNotification* clone() const override { return new TQXAction(*this); }

    TQXActionType action;
    const IQXObject* object;
    TQXObjectType objectType;
    const IQXObject* other;
    TQXObjectType otherType;
};

struct TQXNotification : TNotificationHandler {
    TQXNotification(TQXNotificationProc callback, void* data, bool included)
        : TNotificationHandler(!included), callback(callback), data(data) {}
    void onEvent(const TNotification& notification) const override {
        // The cast holds because sendNotification puts nothing but TQXAction into the manager.
        const auto& news = static_cast<const TQXAction&>(notification);
        callback(news.action, news.object, news.objectType, news.other, news.otherType, data);
    }

    TQXNotificationProc callback;
    void* data;
};

// Texts for a start without message files; type texts also begin the names of new objects.
constexpr const char* builtInTypes[objectTypeCount] = {"Class",
                                                       "Job Class",
                                                       "Resource Class",
                                                       "Job",
                                                       "Resource",
                                                       "Resource Pool",
                                                       "Resource Usage",
                                                       "Slot",
                                                       "Variable",
                                                       "Statement",
                                                       "Constraint",
                                                       "Goal",
                                                       "Argument",
                                                       "Solution",
                                                       "Class Slot",
                                                       "Structure",
                                                       "Consumable Resource Class",
                                                       "Consumable Resource",
                                                       "Consumption",
                                                       "Break",
                                                       "Profile",
                                                       "Statement Class",
                                                       "Constraint Class",
                                                       "Goal Class",
                                                       "Parameter",
                                                       "Project",
                                                       "Discrete Resource Class",
                                                       "Discrete Resource",
                                                       "Discrete Usage"};
constexpr const char* builtInActions[actionTypeCount] = {"create", "copy",         "rename",     "attach", "detach",
                                                         "change", "begin update", "end update", "destroy"};
// A message number is the first number plus the type or action: type 3 has message 103, with Job
// as its built-in text.
constexpr int firstTypeText = 100, firstActionText = 200, refinedText = 300;

enum SessionError { cannotOpen = 410, cannotSave = 411, tooLarge = 412 };

// Returns false, so that a caller can set the reason and leave in one statement.
bool fail(SessionError error, const char* action, const dstring& path) {
    setLastError("QXVM", error, errError, btnOk, action, path);
    return false;
}

// Stores are plug-ins, and not all are ours: what one throws is told like any other reason.
bool fail(const std::exception& thrown, const char* action) {
    setLastError(dstring(thrown.what()), errError, btnOk, action);
    return false;
}

dstring textOr(int message, const char* otherwise) {
    const dstring text = loadMessage("QXVM", message);
    return text.isEmpty() ? dstring(otherwise) : text;
}

// A text as the beginning of a name: letters, digits and underscores alone, no digit first.
dstring nameBase(const dstring& text, const char* otherwise) {
    std::string base;
    // The cast keeps bytes above 127 from reaching isalnum as negative numbers, which it does not
    // accept.
    for (const char c : text.view())
        if (std::isalnum(static_cast<unsigned char>(c)) || c == '_') base += c;
    // Resource Pool becomes ResourcePool. When nothing is left or a digit comes first, as in 2nd,
    // the built-in text is tried and after it Object, which passes, so the recursion ends.
    if (base.empty() || std::isdigit(static_cast<unsigned char>(base[0]))) return nameBase(otherwise, "Object");
    return base.c_str();
}

} // namespace

// The parameters must be a TQXParams: the cast of a reference throws std::bad_cast for any other
// class.
TQXSession::TQXSession(TQXProvider& provider, const IQXParams& defaults)
    : params(dynamic_cast<const TQXParams&>(defaults)), provider(provider), format(getDefaultFormat()) {
    // Texts and format are set before the project is created, because that call is given this
    // session while its constructor still runs.
    initTexts();
    format.intInfinity = getIntInf();
    format.realInfinity = getRealInf();
    format.setAbsoluteDigits(4);
    format.setRelativeDigits(-1);
    project = &provider.getDataProvider().createProject(*this);
    project->createPredefinedObjects();
}

TQXSession::~TQXSession() {
    // Nobody is told any more that objects go.
    notifications.disable(-1, true);
    // The data provider made the project, so it is handed back there and not deleted here.
    provider.getDataProvider().destroyProject(*project);
}

void TQXSession::initTexts() {
    for (int type = 0; type < objectTypeCount; ++type) {
        typeTexts[type] = textOr(firstTypeText + type, builtInTypes[type]);
        namePrefixes[type] = nameBase(typeTexts[type], builtInTypes[type]);
        nameCounters[type] = 1;
    }
    for (int action = 0; action < actionTypeCount; ++action)
        actionTexts[action] = textOr(firstActionText + action, builtInActions[action]);
    refinedName = nameBase(textOr(refinedText, "Refined"), "Refined");
}

const IQXProvider& TQXSession::getProvider() const { return provider; }
IQXProvider& TQXSession::getProvider() { return provider; }

// ---- notifications

int TQXSession::registerNotification(TQXNotificationProc callback, void* data, bool included) {
    return notifications.registerHandler(new TQXNotification(callback, data, included));
}

void TQXSession::sendNotification(const IQXObject* object, TQXActionType action, const IQXObject* other) {
    const TQXAction news(object, action, other);
    // This comes first, also for news that is held back: a callback that asks for ranges must not
    // get those from before the change.
    ranges.follow(news.objectType);
    if (holder == std::this_thread::get_id())
        held.emplace_back(news.clone());
    else
        notifications.send(news);
}

// There is one holder at a time, and scopes must not nest: the end of an inner one would also end
// the holding of the outer.
TQXSession::HeldNotifications::HeldNotifications(TQXSession& session) : session(session) {
    session.holder = std::this_thread::get_id();
}

TQXSession::HeldNotifications::~HeldNotifications() {
    // With the holder cleared and the list emptied first, news that a callback causes is sent at
    // once and does not grow the list being walked.
    session.holder = std::thread::id();
    for (const auto& news : std::exchange(session.held, {})) session.notifications.send(*news);
}

void TQXSession::unlock(TQXLockType) {
    // An unlock too many is ignored. A plain decrement would leave -1, and the next lock would
    // bring only 0, which isLocked reads as free. A failed exchange reloads the count, so the test
    // is repeated with the current number.
    int count = lockCount;
    while (count > 0 && !lockCount.compare_exchange_weak(count, count - 1)) {
    }
}

// ---- loading and saving

bool TQXSession::load() {
    // Both guards end on every way out, the loading first and the update after it.
    const TQXAutoUpdate update(*project);
    const Loading running(*this);
    try {
        // The order counts: the session file may replace the parameters with which the project is
        // loaded. The first step that returns false stops the rest.
        return loadParams() && provider.mayOpenPlace(*this) && project->load(params);
    } catch (const std::bad_alloc&) {
        // As std::bad_alloc is a std::exception too, it has to be caught before the general case
        // to get its own message.
        project->init();
        return fail(tooLarge, "Loading session", name);
    } catch (const std::exception& thrown) {
        project->init();
        return fail(thrown, "Loading session");
    }
}

bool TQXSession::loadParams() {
    if (name.isEmpty()) return true;
    std::istringstream file = openText(name);
    if (!file) return fail(cannotOpen, "Loading session", name);
    TFileStorage storage;
    storage.load(file);
    const TFSLines* lines = storage.find("PARAMS");
    if (!lines) return true;
    const TFSIniSection section(*lines);
    // A key that no parameter has is passed over, and a parameter that the file leaves out keeps
    // its value.
    for (const auto& [key, value] : section.entries())
        for (IQXParam& param : params)
            if (param.getName() == key) {
                if (!param.setValue(value)) return false; // with the reason
                break;
            }
    return true;
}

// Callers name a session after the project's own file, too: a session file would take its place. A database is a file
// at times, as in "Driver=SQLite3;Database=plans.db".
static bool isNamedByItsPlace(const IQXSession& session) {
    const auto follow = [](const std::string& path) {
        std::error_code none;
        // Paths are made absolute and links are resolved, so that plans.db and ./plans.db compare
        // equal. A failure gives an empty path, which matches nothing below.
        return std::filesystem::weakly_canonical(std::filesystem::absolute(path, none), none);
    };
    const std::filesystem::path file = follow(session.getName().str());
    if (file.empty()) return false;
    for (const IQXParam& param : session.getParams()) {
        const std::string place = param.getValue().str();
        if (follow(place) == file) return true;
        // If the whole value is not the file, its pieces are tried: the example above gives
        // SQLite3 and plans.db. A piece without an equals sign is taken whole, because npos + 1 is
        // 0.
        std::istringstream parts(place);
        for (std::string part; std::getline(parts, part, ';');)
            if (follow(std::string(trimmed(std::string_view(part).substr(part.find('=') + 1)))) == file) return true;
    }
    return false;
}

// The session file appears only when the project it names is stored.
bool TQXSession::save() try {
    if (name.isEmpty() || isNamedByItsPlace(*this)) return project->save(params);
    bool refused = false; // by the store, which has said why
    const bool written = replaceFile(name, [&](std::ostream& out) {
        refused = !project->save(params);
        if (refused) {
            // The failed stream is how replaceFile learns of the refusal, as this function returns
            // nothing.
            out.setstate(std::ios::failbit);
            return;
        }
        TFileStorage storage(sessionTitle);
        // Of these two sections, loadParams reads back only PARAMS.
        TFSIniSection providerSection, paramSection;
        providerSection.setInt("ID", provider.getID());
        providerSection.setString("Name", provider.getName());
        providerSection.setString("Description", provider.getDescr());
        for (const IQXParam& param : params) paramSection.setString(param.getName(), param.getValue());
        providerSection.compose(storage["PROVIDER"]);
        paramSection.compose(storage["PARAMS"]);
        // Lines end as Windows has them.
        std::ostringstream text;
        storage.save(text);
        dstring lines;
        out << denormalize(lines, text.str().c_str());
    });
    // After a refusal the reason set by the store must stay, so cannotSave is reported only when
    // the session file itself could not be written.
    return written || (!refused && fail(cannotSave, "Saving session", name));
} catch (const std::exception& thrown) {
    return fail(thrown, "Saving session");
}
