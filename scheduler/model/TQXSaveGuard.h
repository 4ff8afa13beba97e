#pragma once

#include "scheduler/base/dstring.h"

#include <functional>
#include <map>

// What a store can tell of its last save.
struct TQXLastSave {
    dstring stamp; // another one after each save; empty: nothing is stored there
    dstring name;  // of the project or its file
    dstring person, time;

    // Of a file; the stamp is its inode, size and time.
    static TQXLastSave ofFile(const dstring& path);
    static dstring timeText(long seconds); // since 1970, as the clock here shows it
};

// Keeps a project's save from undoing what others have made of it meanwhile. It knows the state of each place that the
// project was read from or written to, and asks before another one is replaced.
class TQXSaveGuard {
public:
    // The project was read from there: what is known of other places is about another one.
    void startWith(const dstring& place, const TQXLastSave& there);
    void remember(const dstring& place, const TQXLastSave& there);
    bool isKnown(const dstring& place, const TQXLastSave& there) const;

    // Tells who would lose what. Yes: that state counts as known. Otherwise, and without a window to ask in, nothing is
    // replaced, and the last error is a message that says so.
    bool ask(const dstring& place, const TQXLastSave& there);

    // All of this for a file, which `save` writes. Two who save at once are told apart: the second one is asked. Who
    // saves a project elsewhere than it comes from chose the file in a dialog, which has asked.
    bool saveFile(const dstring& path, const std::function<bool()>& save);

private:
    std::map<dstring, dstring> known; // the stamp of each place
};
