/*
 * Keeps a target's command handlers in the order they were entered and finds the one for a command
 * number. A single command is stored as a range of one, so one search serves both kinds. Running
 * and updating are looked up separately, so an entry with only one of the two leaves the other to
 * an earlier entry.
 */
#include "desktop/CommandTarget.h"

#include <algorithm>
#include <utility>

namespace desktop {

void CommandTarget::OnCommand(int command, std::function<void()> run, std::function<void(CommandState&)> update) {
    Handler handler{command, command, {}, {}};
    // An empty function must stay empty: wrapped in a lambda it would pass for a runner and throw
    // when called.
    if (run) handler.run = [run = std::move(run)](int) { run(); };
    if (update) handler.update = [update = std::move(update)](int, CommandState& state) { update(state); };
    handlers_.push_back(std::move(handler));
}

void CommandTarget::OnCommandRange(int first, int last, std::function<void(int)> run,
                                   std::function<void(int, CommandState&)> update) {
    handlers_.push_back({first, last, std::move(run), std::move(update)});
}

void CommandTarget::OnUpdateCommand(int command, std::function<void(CommandState&)> update) {
    OnCommand(command, {}, std::move(update));
}

// The handler entered last wins, so a derived class replaces what its base entered.
template <class Has>
static const CommandTarget::Handler* Find(const std::vector<CommandTarget::Handler>& handlers, int command, Has has) {
    const auto found = std::find_if(handlers.rbegin(), handlers.rend(), [&](const CommandTarget::Handler& handler) {
        return handler.first <= command && command <= handler.last && has(handler);
    });
    // Points into the vector, so entering another handler may invalidate it.
    return found == handlers.rend() ? nullptr : &*found;
}

const CommandTarget::Handler* CommandTarget::FindRunner(int command) const {
    return Find(handlers_, command, [](const Handler& handler) { return static_cast<bool>(handler.run); });
}

const CommandTarget::Handler* CommandTarget::FindUpdater(int command) const {
    return Find(handlers_, command, [](const Handler& handler) { return static_cast<bool>(handler.update); });
}

} // namespace desktop
