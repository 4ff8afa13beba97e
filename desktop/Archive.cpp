/*
 * Reads and writes little-endian integers, byte strings with their length in front, and dates on a
 * QIODevice. Everything passes through ReadBytes and WriteBytes, which throw an ArchiveError when
 * the device doesn't give or take the full length. The values carry no marks of their type, so
 * they have to be read in the order in which they were written.
 */
#include "desktop/Archive.h"

#include <QIODevice>
#include <QtEndian>

#include <bit>
#include <cmath>
#include <utility>

namespace desktop {

static constexpr double millisecondsPerDay = 86'400'000.0;
static constexpr std::int32_t validDate = 0;
static constexpr std::int32_t nullDate = 2;
// Dates before the year 100 or after 9999 have no meaning in these files.
static constexpr double firstDay = -657434, lastDay = 2958466;

// Dates are days counted from here, with the time as a fraction: 2.25 is 1 January 1900, 6:00. UTC
// keeps changes to summer time out of the sums.
static QDateTime DayZero() { return QDateTime(QDate(1899, 12, 30), QTime(0, 0), Qt::UTC); }

Archive::Archive(QIODevice& device, Mode mode, QString fileName)
    : device_(device), mode_(mode), fileName_(std::move(fileName)) {}

QByteArray Archive::ReadBytes(qint64 length) {
    // Checked before reading, so a damaged length of up to four gigabytes fails here and asks for
    // no memory.
    if (length < 0 || length > device_.size() - device_.pos())
        throw ArchiveError(ArchiveError::Cause::EndOfFile, "the file ends too early");
    QByteArray bytes = device_.read(length);
    if (bytes.size() != length) throw ArchiveError(ArchiveError::Cause::EndOfFile, "the file can't be read");
    return bytes;
}

void Archive::WriteBytes(const QByteArray& bytes) {
    if (device_.write(bytes) != bytes.size())
        throw ArchiveError(ArchiveError::Cause::Write, device_.errorString().toStdString());
}

template <class Integer>
Integer Archive::Read() {
    return qFromLittleEndian<Integer>(ReadBytes(sizeof(Integer)).constData());
}

// The type of the argument decides how many bytes are written, hence the casts in WriteText.
template <class Integer>
void Archive::Write(Integer value) {
    QByteArray bytes(sizeof(Integer), Qt::Uninitialized);
    qToLittleEndian(value, bytes.data());
    WriteBytes(bytes);
}

std::int32_t Archive::ReadInt() { return Read<std::int32_t>(); }
std::int16_t Archive::ReadShort() { return Read<std::int16_t>(); }
void Archive::WriteInt(std::int32_t value) { Write(value); }
void Archive::WriteShort(std::int16_t value) { Write(value); }

// A length stands in one byte; 0xFF there announces two bytes, 0xFFFF in those four.
QByteArray Archive::ReadText() {
    qint64 length = Read<std::uint8_t>();
    // A length of 300 stands as FF 2C 01. Each wider form is read only if the one before it holds
    // its highest value.
    if (length == 0xFF) length = Read<std::uint16_t>();
    if (length == 0xFFFF) length = Read<std::uint32_t>();
    return ReadBytes(length);
}

void Archive::WriteText(const QByteArray& text) {
    const qint64 length = text.size();
    if (length < 0xFF) {
        Write(static_cast<std::uint8_t>(length));
    } else {
        Write<std::uint8_t>(0xFF);
        // 65533 is the last length written in two bytes; 65534 already takes four, though ReadText
        // would accept it in two.
        if (length < 0xFFFE) {
            Write(static_cast<std::uint16_t>(length));
        } else {
            Write<std::uint16_t>(0xFFFF);
            Write(static_cast<std::uint32_t>(length));
        }
    }
    WriteBytes(text);
}

QDateTime Archive::ReadDate() {
    const std::int32_t status = ReadInt();
    // Read even when the status says there is no date, so that the next value starts at the right
    // place.
    const double days = std::bit_cast<double>(Read<std::uint64_t>());
    // The negated comparison also turns away a NaN, for which both comparisons are false.
    if (status != validDate || !(days >= firstDay && days < lastDay)) return {};
    // Rounded, because most fractions of a day aren't exact in a double and cutting off could lose
    // a millisecond.
    return DayZero().addMSecs(std::llround(days * millisecondsPerDay));
}

void Archive::WriteDate(const QDateTime& date) {
    // An invalid date becomes status 2 with 0 days, which ReadDate turns back into an invalid one.
    WriteInt(date.isValid() ? validDate : nullDate);
    QDateTime plain = date;
    plain.setTimeSpec(Qt::UTC); // the same clock time, whatever the zone
    const double days = date.isValid() ? static_cast<double>(DayZero().msecsTo(plain)) / millisecondsPerDay : 0;
    Write(std::bit_cast<std::uint64_t>(days));
}

} // namespace desktop
