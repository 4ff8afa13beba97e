/*
 * Holds one project made by a data provider and answers what it asks of its session from plain
 * members: parameters, number formats, names and the abort procedure. Notifications go into a
 * vector while recording is on, and tests take them out in batches. New names come from a counter
 * for each object type and are tried against the project until one is free. The constructor makes
 * formats and counters ready, creates the predefined objects and then empties the record, so a
 * test sees just its own actions.
 */
#pragma once

#include "scheduler/base/TError.h"
#include "scheduler/base/TIValueFormat.h"
#include "scheduler/base/text.h"
#include "scheduler/model/TQXMemoryProvider.h"
#include "scheduler/model/TQXParam.h"
#include "scheduler/model/dump.h"
#include "scheduler/model/tests/support/NoSession.h"

#include <array>
#include <cctype>
#include <string>
#include <utility>
#include <vector>

// As much of a session as a project needs, for tests that do without the real one: names, formats and a record of the
// notifications.
class StandInSession : public NoSession {
public:
    // The pointers own nothing and keep no object alive. The type is copied when the notification
    // is sent, so it can still be read after the object is gone.
    struct Notification {
        TQXActionType action;
        const IQXObject* object;
        TQXObjectType type;
        const IQXObject* other;

        bool operator==(const Notification&) const = default;
    };

    // With the provider's own project, or one of the memory provider.
    explicit StandInSession(IQXDataProvider* dataProvider = nullptr)
        : provider(dataProvider ? *dataProvider : memory), project(provider.createProject(*this)) {
        // Formats and counters are set before createPredefinedObjects, so that whatever it asks of
        // the session meets finished values.
        format.intInfinity = getIntInf();
        format.realInfinity = getRealInf();
        format.setAbsoluteDigits(4);
        format.setRelativeDigits(-1);
        counters.fill(1);
        project.createPredefinedObjects();
        notifications.clear();
    }
    // Runs while all members still exist, so the project may go on notifying during its
    // destruction.
    ~StandInSession() override { provider.destroyProject(project); }

    std::vector<Notification> notifications;
    bool recording = true;
    bool loading = false;
    TQXAbortProc* abortProc = nullptr;
    TQXParams params;

    // What was recorded since the last call.
    std::vector<Notification> taken() { return std::exchange(notifications, {}); }

    const IQXParams& getParams() const override { return params; }
    IQXParams& getParams() override { return params; }
    const IQXProject& getProject() const override { return project; }
    IQXProject& getProject() override { return project; }
    // The object is asked for its type while recording, so it must not be null then; the other one
    // may be.
    void sendNotification(const IQXObject* object, TQXActionType action, const IQXObject* other) override {
        if (recording) notifications.push_back({action, object, object->getObjectType(), other});
    }
    bool setName(const dstring& text) override {
        name = text;
        return true;
    }
    const dstring& getName() const override { return name; }
    bool load() override {
        // The update lasts until the return and so ends after loading has been reset.
        TQXAutoUpdate update(project);
        loading = true;
        const bool loaded = project.load(params);
        loading = false;
        return loaded;
    }
    bool save() override { return project.save(params); }
    bool isLoading() const override { return loading; }
    int getIntInf() const override { return 2147483646; }
    double getRealInf() const override { return 1e307; }
    const TIValueFormat& getFormat() const override { return format; }
    TIValueFormat& getFormat() override { return format; }
    const dstring& getRefinedName() const override { return refinedName; }
    // Hands back the previous procedure, so that a caller can restore it.
    TQXAbortProc* setAbortProc(TQXAbortProc* proc) override { return std::exchange(abortProc, proc); }
    TQXAbortProc* getAbortProc() const override { return abortProc; }

    void getNextName(dstring& out, TQXObjectType type, const IQXObject* scope) override {
        out = freeName(prefix(type) + dstring(counters[type]), type, scope);
        // Takes the counter from the name given out, which may lie beyond the proposed number when
        // that was taken.
        counters[type] = extractNum(out, 1);
    }
    void findNextName(dstring& out, TQXObjectType type, const dstring& proposal,
                      const IQXObject* scope) const override {
        std::string text(proposal.view());
        // For example "2nd shift" becomes "_2nd_shift" before the search for a free name.
        if (!text.empty() && std::isdigit(static_cast<unsigned char>(text[0]))) text.insert(text.begin(), '_');
        for (char& c : text)
            if (!std::isalnum(static_cast<unsigned char>(c))) c = '_';
        out = freeName(text.c_str(), type, scope);
    }
    bool checkName(TQXObjectType type, const dstring& text, const IQXObject* scope) const override {
        dstring repaired;
        findNextName(repaired, type, text, scope);
        // A name passes if the repair leaves it as it is, that is, if it is well formed and still
        // free in the scope.
        if (!text.isEmpty() && repaired == text) return true;
        setLastError("QXVM", 402);
        return false;
    }

private:
    static dstring prefix(TQXObjectType type) {
        switch (type) {
        case otJob:
            return "Job";
        case otResource:
            return "Resource";
        case otConstraint:
            return "Constraint";
        default:
            // The underscore parts the type code from the number: without it, number 11 of type 1
            // and number 1 of type 11 would both be "Object111".
            return dstring("Object") + dstring(int(type)) + "_";
        }
    }
    dstring freeName(const dstring& candidate, TQXObjectType type, const IQXObject* scope) const {
        if (!project.haveObject(type, candidate, scope)) return candidate;
        const dstring base = extractName(candidate, prefix(type));
        int number = extractNum(candidate, counters[type]);
        while (true) {
            const dstring next = base + dstring(++number);
            if (!project.haveObject(type, next, scope)) return next;
        }
    }

    TIValueFormat format;
    // Indexed by type codes 0 to 28; otNone is 29 and lies past the end.
    std::array<int, objectTypeCount> counters{};
    dstring name;
    dstring refinedName = "Refined";
    // The order of these three matters: provider may refer to memory, and project is created
    // through provider.
    TQXMemoryProvider memory;
    IQXDataProvider& provider;
    IQXProject& project;
};
