/*
 * Compares the state of a stored project with the one last seen there, and asks the user before a
 * different one is replaced. Reading and saving record a stamp for each place, and a later save is
 * let through if the stamp still matches. For files, saveFile() does the whole round: lock,
 * compare, write and record, or else unlock, ask and start again.
 */
#include "scheduler/model/TQXSaveGuard.h"

#include "scheduler/base/TError.h"
#include "scheduler/base/boxes.h"
#include "scheduler/base/files.h"
#include "scheduler/base/paths.h"
#include "scheduler/base/platform.h"

#include <array>
#include <ctime>
#include <memory>
#include <string>
#include <sys/stat.h>

namespace {

constexpr const char* caption = "Saving project";

enum Message { notReplaced = 10010, holdsProject = 10011, changedMeanwhile = 10012 };

} // namespace

dstring TQXLastSave::timeText(long seconds) {
    const std::time_t time = seconds;
    std::tm local;
    std::array<char, 32> text;
    // Four-digit years give 16 characters, so the text and its end fit well into 32.
    std::strftime(text.data(), text.size(), "%Y-%m-%d %H:%M", localtime_r(&time, &local));
    return text.data();
}

TQXLastSave TQXLastSave::ofFile(const dstring& path) {
    struct stat file;
    if (stat(path.str(), &file) != 0) return {};
    std::string stamp;
    // The space keeps neighbouring numbers apart: 12 and 3 would otherwise read like 1 and 23. The
    // nanoseconds tell apart saves within one second.
    for (const long part : {long(file.st_ino), long(file.st_size), file.st_mtim.tv_sec, file.st_mtim.tv_nsec})
        stamp += std::to_string(part) + ' ';
    return {stamp.c_str(), XPExtractFileName(path), XPGetUserName(file.st_uid), timeText(file.st_mtim.tv_sec)};
}

void TQXSaveGuard::startWith(const dstring& place, const TQXLastSave& there) {
    known.clear();
    remember(place, there);
}

void TQXSaveGuard::remember(const dstring& place, const TQXLastSave& there) { known[place] = there.stamp; }

bool TQXSaveGuard::isKnown(const dstring& place, const TQXLastSave& there) const {
    const auto found = known.find(place);
    // An empty stamp means that nothing is stored there, so nothing can be lost.
    return there.stamp.isEmpty() || (found != known.end() && found->second == there.stamp);
}

bool TQXSaveGuard::ask(const dstring& place, const TQXLastSave& there) {
    dstring save = there.name;
    if (!there.person.isEmpty()) save += ", saved by " + there.person + " on " + there.time;
    // A place seen before has been changed by someone since; at any other, a project is in the
    // way. saveFile() asks only about paths it knows, so there it is the former.
    const Message message = known.contains(place) ? changedMeanwhile : holdsProject;
    const dstring question =
        parseLastError(std::make_unique<const TError>(TError{"QXMEMORY", message, {}, errWarning, {}, save}));
    // Enter, pressed before a warning was read, answers No; to a mere question it says Yes.
    if (mbox(question, caption, boxExclamation | boxYesNo | boxSecondIsDefault) != boxPressedYes) {
        setLastError("QXMEMORY", notReplaced, errMessage, btnOk, caption);
        return false;
    }
    remember(place, there);
    return true;
}

bool TQXSaveGuard::saveFile(const dstring& path, const std::function<bool()>& save) {
    while (true) {
        TQXLastSave there;
        {
            const TFileLock lock(path);
            there = TQXLastSave::ofFile(path);
            // The check and the save share one lock, so no one else who takes it can save in
            // between.
            if (!known.contains(path) || isKnown(path, there)) {
                if (!save()) return false;
                // Read again after writing, or the next save would take this one for somebody
                // else's.
                remember(path, TQXLastSave::ofFile(path));
                return true;
            }
        }
        if (!ask(path, there)) return false; // others can save while the user thinks
    }
}
