#pragma once
// Where a project's data comes from, and where a project goes.

#include "scheduler/model/IQXVM.h"
#include "scheduler/model/model.h"

#include <QString>

#include <optional>

// A new session that computes when resources, discretes and pools are taken.
IQXSession& createSession(IQXProvider& provider);
void calculateRanges(IQXSession& session);

// Asks for a provider, unless one is preset or only one will do, and for its parameters. forSave: the project will be
// written there, and the name is proposed for its file. Null: cancelled; nothing is left.
IQXSession* chooseSession(IQXProviders& providers, IQXProvider* preset, bool forSave, const QString& name);

// Shows the parameters of a database that has just failed, to be corrected. False: cancelled, or it is none.
bool correctDatabase(IQXSession& session, bool forSave);

// The provider whose own files end like that one; null: there is none.
IQXProvider* findFileProvider(IQXProviders& providers, const QString& path);

// Whether a project shall get a new workspace; nothing: cancelled.
std::optional<bool> askNewWorkspace();

// The id of the provider that is used unless the user says otherwise; -1: none. Nothing: cancelled.
std::optional<int> chooseDefaultProvider(IQXProviders& providers, int current);

// Asks for a project file, to be opened or to be written.
QString askProjectFile(const QString& extension, bool forSave, const QString& start = {});
