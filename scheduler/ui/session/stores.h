#pragma once
// How windows load and save projects. A database may keep them waiting for other programs, or for a host far away: then
// they go on answering, and the user can stop it.

class IQXSession;

enum class StoreAnswer {
    Done,
    Refused, // the last error says why
    Stopped  // by the user, who needs no box; nothing has changed
};

StoreAnswer loadFromStore(IQXSession& session);
StoreAnswer saveInStore(IQXSession& session);
