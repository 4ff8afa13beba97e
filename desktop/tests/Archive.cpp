/*
 * Pins down the bytes that an archive writes for texts and dates, reads them back to the same
 * values, and has data that is cut short throw; each case stores into memory and loads from a
 * buffer over those bytes.
 */
#include "desktop/Archive.h"

#include <QBuffer>
#include <gtest/gtest.h>

using desktop::Archive;
using desktop::ArchiveError;

// The bytes are taken while the archive still exists, so what was stored has to be in the buffer
// by then.
static QByteArray Stored(const std::function<void(Archive&)>& store) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    Archive archive(buffer, Archive::Mode::Store);
    store(archive);
    return buffer.data();
}

TEST(Archive, TextsHaveAsShortALengthAsTheyCan) {
    struct {
        int length;
        // A length up to 254 takes one byte. From 255 on, 0xff announces two bytes, the low one
        // first, and from 0xFFFE on, two more 0xff announce four.
        QByteArray start;
    } const rows[] = {{3, QByteArray("\x03", 1)},
                      {254, QByteArray("\xfe", 1)},
                      {255, QByteArray("\xff\xff\x00", 3)},
                      {0xFFFD, QByteArray("\xff\xfd\xff", 3)},
                      {0xFFFE, QByteArray("\xff\xff\xff\xfe\xff\x00\x00", 7)}};
    for (const auto& row : rows) {
        const QByteArray text(row.length, 'x');
        QByteArray bytes = Stored([&](Archive& archive) { archive.WriteText(text); });
        EXPECT_EQ(bytes.left(row.start.size()), row.start) << row.length;
        EXPECT_EQ(bytes.size(), row.start.size() + row.length);
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::ReadOnly);
        EXPECT_EQ(Archive(buffer, Archive::Mode::Load).ReadText(), text);
    }
}

TEST(Archive, DatesCountDaysSinceTheEndOf1899) {
    const QDateTime noon(QDate(1900, 1, 1), QTime(12, 0), Qt::UTC);
    QByteArray bytes = Stored([&](Archive& archive) {
        archive.WriteDate(noon);
        archive.WriteDate({});
    });
    // Day 0 is 30 December 1899, which makes noon on 1 January 1900 2.5. Four bytes of state come
    // before the eight of the number.
    EXPECT_EQ(bytes.left(12), QByteArray::fromHex("000000000000000000000440")); // valid, 2.5 days
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    Archive archive(buffer, Archive::Mode::Load);
    EXPECT_EQ(archive.ReadDate(), noon);
    EXPECT_FALSE(archive.ReadDate().isValid());
}

TEST(Archive, AFileThatEndsTooEarlyIsAnError) {
    const QByteArray whole = Stored([](Archive& archive) {
        archive.WriteInt(7);
        archive.WriteText(QByteArray(300, 'x'));
    });
    for (int length = 0; length < whole.size(); ++length) {
        QByteArray cut = whole.left(length);
        QBuffer buffer(&cut);
        buffer.open(QIODevice::ReadOnly);
        Archive archive(buffer, Archive::Mode::Load);
        // The shortest cuts fail in ReadInt, the longer ones in ReadText, so both have to throw.
        EXPECT_THROW((archive.ReadInt(), archive.ReadText()), ArchiveError) << length;
    }
}
