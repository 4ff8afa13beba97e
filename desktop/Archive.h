#pragma once
// Reads and writes the binary records of workspace and calendar files: integers little-endian, texts with their
// length, dates as days since 30 December 1899. What is read comes from outside, so every length is checked.

#include <QByteArray>
#include <QDateTime>
#include <QString>

#include <cstdint>
#include <stdexcept>

class QIODevice;

namespace desktop {

class ArchiveError : public std::runtime_error {
public:
    enum class Cause {
        None,      // the reader gave up on one record; the file itself is sound
        EndOfFile, // the file ends too early
        BadIndex,  // this is no file of the expected format
        Write      // the data could not be stored
    };
    ArchiveError(Cause why, const std::string& text) : std::runtime_error(text), cause(why) {}
    Cause cause;
};

class Archive {
public:
    enum class Mode { Load, Store };
    Archive(QIODevice& device, Mode mode, QString fileName = {});

    bool IsStoring() const { return mode_ == Mode::Store; }
    const QString& FileName() const { return fileName_; }

    std::int32_t ReadInt();
    std::int16_t ReadShort();
    QByteArray ReadBytes(qint64 length);
    QByteArray ReadText(); // the bytes as they were stored
    QDateTime ReadDate();  // without time zone; invalid when stored so

    void WriteInt(std::int32_t value);
    void WriteShort(std::int16_t value);
    void WriteBytes(const QByteArray& bytes);
    void WriteText(const QByteArray& text);
    void WriteDate(const QDateTime& date);

private:
    template <class Integer>
    Integer Read();
    template <class Integer>
    void Write(Integer value);

    QIODevice& device_;
    Mode mode_;
    QString fileName_;
};

} // namespace desktop
