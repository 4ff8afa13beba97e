#pragma once
// Whatever can carry out commands by their numbers: views, documents, frames, docked dialogs, the application.
//
// A command travels from the focused widget outwards (Application::Route): the first target with a handler runs it. In
// the same way the first target that has an opinion says whether the command is enabled; without an opinion a command
// is enabled when somebody can run it. Handlers are entered in constructors.

#include <QString>

#include <functional>
#include <vector>

namespace desktop {

// What a menu item or tool button shows of its command.
struct CommandState {
    bool enabled = true;
    bool checked = false;
    QString text; // empty: as in the menu's table

    void Enable(bool on) { enabled = on; }
    void Check(bool on) { checked = on; }
};

class CommandTarget {
public:
    struct Handler {
        int first;
        int last;
        std::function<void(int)> run;                   // empty: another target runs it
        std::function<void(int, CommandState&)> update; // empty: no opinion
    };

    CommandTarget() = default;
    virtual ~CommandTarget() = default;
    CommandTarget(const CommandTarget&) = delete;
    CommandTarget& operator=(const CommandTarget&) = delete;

    void OnCommand(int command, std::function<void()> run, std::function<void(CommandState&)> update = {});
    void OnCommandRange(int first, int last, std::function<void(int)> run,
                        std::function<void(int, CommandState&)> update = {});
    void OnUpdateCommand(int command, std::function<void(CommandState&)> update);

    const Handler* FindRunner(int command) const;
    const Handler* FindUpdater(int command) const;

    // Asked right after this one: a view answers its document.
    virtual CommandTarget* NextTarget() { return nullptr; }
    // After this target only the application is asked.
    virtual bool IsOutermost() const { return false; }

private:
    std::vector<Handler> handlers_;
};

} // namespace desktop
