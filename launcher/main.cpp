// Opens one fixed target, as a double click would: programs and scripts run, documents go to the desktop's opener. The
// starter itself ends at once, and always with success.

#include <spawn.h>
#include <unistd.h>

#include <string_view>

extern char** environ;

static void start(const char* program, const char* argument) {
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    // What was started outlives the terminal that this came from.
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    char* const arguments[] = {const_cast<char*>(program), const_cast<char*>(argument), nullptr};
    pid_t process = 0;
    posix_spawnp(&process, program, nullptr, &attributes, arguments, environ);
    posix_spawnattr_destroy(&attributes);
}

int main() {
    constexpr std::string_view target = TARGET;
    if (target.ends_with(".sh"))
        start("/bin/sh", TARGET); // a medium often carries no execute permission
    else if (access(TARGET, X_OK) == 0)
        start(TARGET, nullptr);
    else
        start("xdg-open", TARGET);
    return 0;
}
