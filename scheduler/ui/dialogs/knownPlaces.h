#pragma once
// Which databases this user has worked with. A file that somebody sent may name one of his: before the program connects
// to a database for the first time, the user sees which one it is and decides.

class IQXSession;
class QString;

// True for projects in files, for a known database, and when the user says so now.
bool mayOpenPlace(const IQXSession& session);
// The user named the session's place.
void rememberPlace(const IQXSession& session);
QString getLastDatabase(); // that somebody named; empty at first
