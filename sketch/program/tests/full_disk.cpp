// Every way to save, on a full disk: the user is told, the old file stays, and the sketch counts as changed.

#include "desktop/tests/support/FullDisk.h"
#include "sketch/program/tests/support/ProgramTest.h"

#include <QFile>

namespace {

TEST_F(ProgramTest, AFullDiskKeepsWhatWasSaved) {
    const std::pair<int, const char*> ways[] = {
        {desktop::FileSave, "sketch.dpk"}, {ExportExchangeFile, "sketch.dkx"}, {SavePicture, "sketch.bmp"}};
    const auto contentOf = [&](const char* name) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << name;
        return file.readAll();
    };
    Add(MakeCircleEdge({0, 0}, 5, 0, 2 * pi, Sketch().GetSketchFace()));
    for (const auto& [command, name] : ways) {
        SCOPED_TRACE(name);
        boxes->files = {folder.filePath(name)};
        ASSERT_TRUE(Do(command));
        const QByteArray before = contentOf(name);
        Sketch().SetModified();
        boxes->said.clear();
        {
            const FullDisk full;
            Do(command);
        }
        EXPECT_EQ(boxes->said.size(), 1);
        EXPECT_TRUE(Sketch().IsModified());
        EXPECT_EQ(contentOf(name), before);
    }
    Sketch().SetModified(false);
}

} // namespace
