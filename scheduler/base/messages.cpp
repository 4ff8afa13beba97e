#include "scheduler/base/messages.h"

#include "scheduler/base/TError.h"
#include "scheduler/base/TFileStorage.h"
#include "scheduler/base/files.h"
#include "scheduler/base/paths.h"
#include "scheduler/base/text.h"

// A message file is a storage file: sections are modules, lines are "number,text".
void loadMessages(const dstring& folder, int) {
    std::vector<Message> messages;
    TFileNames files;
    files.findFiles(folder, "*.msg", false);
    for (const dstring& file : files) {
        std::istringstream in = openText(file);
        TFileStorage storage;
        storage.load(in);
        for (const auto& [module, lines] : storage) {
            const TFSIniSection section(lines, ',');
            for (const auto& [id, value] : section.entries()) {
                dstring text = value.trim();
                messages.push_back({module, leadingInt(id), unescapeCPP(text)});
            }
        }
    }
    replaceMessages(messages);
}
