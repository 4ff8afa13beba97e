/*
 * Encodes an image as GIF, XWD or BMP in memory and then writes the finished bytes to disk in one
 * go. WritePicture() picks the format by the ending of the path; Qt makes the BMP, while the other
 * two are put together here. For a GIF the image is cut down to at most 256 colours, and
 * CompressPixels() turns the colour indexes into codes that CodeStream packs. As the path is
 * touched last, a picture that is refused or can't be encoded leaves it alone.
 */
#include "sketch/program/pictures.h"

#include "desktop/files.h"

#include <QBuffer>
#include <QDataStream>

#include <algorithm>
#include <limits>
#include <unordered_map>
#include <vector>

namespace {

// Packs codes of changing width into blocks of up to 255 bytes.
class CodeStream {
public:
    explicit CodeStream(QDataStream& out) : out_(out) {}
    // Lowest bits go first, and a code may straddle bytes. Put(256, 9) writes byte 0 and keeps a
    // single 1 bit; Put(5, 9) then makes 5 << 1 | 1 = 11, writes that byte and keeps two zero
    // bits. At most 7 bits stay behind, so a code of 12 bits fits easily into 32.
    void Put(int code, int width) {
        bits_ |= static_cast<quint32>(code) << filled_;
        for (filled_ += width; filled_ >= 8; filled_ -= 8, bits_ >>= 8) PutByte(static_cast<char>(bits_ & 0xff));
    }
    // Belongs after the last code: it pads the last byte with zero bits, writes the block begun,
    // and ends the data with a block of length 0.
    void Finish() {
        if (filled_ > 0) PutByte(static_cast<char>(bits_ & 0xff));
        WriteBlock();
        out_ << quint8(0);
    }

private:
    void PutByte(char byte) {
        block_.append(byte);
        // A block's length is told in one byte, so it can't grow beyond 255.
        if (block_.size() == 255) WriteBlock();
    }
    void WriteBlock() {
        // A length of 0 would end the data too early for the reader, so an empty block is never
        // written here.
        if (block_.isEmpty()) return;
        out_ << quint8(block_.size());
        out_.writeRawData(block_.constData(), static_cast<int>(block_.size()));
        block_.clear();
    }

    QDataStream& out_;
    QByteArray block_;
    quint32 bits_ = 0;
    int filled_ = 0;
};

// Runs of pixels that were seen before become one code; when all 4096 are taken, the table starts anew.
void CompressPixels(const QImage& picture, QDataStream& out) {
    // Codes below 256 are single pixels, those from 258 on are runs. Four pixels of 7 become 256,
    // 7, 258, 7, 257: the first pair is stored as 258, pixels two and three use it, and the fourth
    // goes alone.
    constexpr int clear = 256, end = 257, limit = 4096;
    CodeStream codes(out);
    std::unordered_map<int, int> table; // by run and next pixel
    int next = 258, width = 9, run = -1;
    codes.Put(clear, width);
    for (int y = 0; y < picture.height(); ++y) {
        // Qt pads rows to four bytes, so each row is fetched by itself. The run goes on from one
        // row into the next.
        const uchar* line = picture.constScanLine(y);
        for (int x = 0; x < picture.width(); ++x) {
            const int pixel = line[x];
            if (run < 0) {
                run = pixel;
                continue;
            }
            // The pixel takes the low 8 bits of the key: run 258 and pixel 7 give 66055.
            const auto [known, isNew] = table.try_emplace(run << 8 | pixel, next);
            if (!isNew) {
                run = known->second;
                continue;
            }
            codes.Put(run, width);
            run = pixel;
            if (next == limit - 1) {
                // The clear code still goes out at the old width; only then do table, numbering
                // and width start over. Code 4095 is dropped with the table, so 12 bits are always
                // enough.
                codes.Put(clear, width);
                table.clear();
                next = 258;
                width = 9;
            } else if (next++ == 1 << width) {
                // Giving out 512 takes the width from 9 to 10, as it is the first code that 9 bits
                // can't hold.
                ++width;
            }
        }
    }
    codes.Put(run, width);
    codes.Put(end, width);
    codes.Finish();
}

// The colours that cover most of the picture; the others become their neighbours.
QList<QRgb> ChooseColors(const QImage& picture) {
    std::unordered_map<QRgb, int> counts;
    for (int y = 0; y < picture.height(); ++y) {
        const auto* line = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        for (int x = 0; x < picture.width(); ++x) ++counts[line[x]];
    }
    std::vector<std::pair<int, QRgb>> order;
    // Negated counts let the plain sort put the commonest colour first. Equal counts are ordered
    // by colour, so the choice doesn't depend on the order of the hash table.
    for (const auto& [color, count] : counts) order.emplace_back(-count, color);
    std::sort(order.begin(), order.end());
    QList<QRgb> colors;
    for (std::size_t i = 0; i < std::min<std::size_t>(order.size(), 256); ++i) colors << order[i].second;
    return colors;
}

void WriteGif(const QImage& picture, QIODevice& file) {
    // ChooseColors() reads rows as QRgb, which needs four bytes for each pixel.
    const QImage opaque = picture.convertToFormat(QImage::Format_RGB32);
    const QImage indexed = opaque.convertToFormat(QImage::Format_Indexed8, ChooseColors(opaque), Qt::AvoidDither);
    QDataStream out(&file);
    out.setByteOrder(QDataStream::LittleEndian);
    out.writeRawData("GIF87a", 6);
    const auto width = static_cast<quint16>(indexed.width()), height = static_cast<quint16>(indexed.height());
    constexpr quint8 table256 = 0xf7;
    out << width << height << table256 << quint8(0) << quint8(0);
    const QList<QRgb> colors = indexed.colorTable();
    // The header promises 256 colours, so a shorter table is filled up with black.
    for (int i = 0; i < 256; ++i) {
        const QRgb color = i < colors.size() ? colors[i] : 0;
        out << quint8(qRed(color)) << quint8(qGreen(color)) << quint8(qBlue(color));
    }
    constexpr quint8 pixelBits = 8;
    out << quint8(',') << quint16(0) << quint16(0) << width << height << quint8(0) << pixelBits;
    CompressPixels(indexed, out);
    out << quint8(';');
}

// A window dump of version 7: true colour, four bytes for each pixel.
void WriteXwd(const QImage& picture, QIODevice& file) {
    const QImage pixels = picture.convertToFormat(QImage::Format_RGB32);
    const auto width = static_cast<quint32>(pixels.width()), height = static_cast<quint32>(pixels.height());
    // The explicit length keeps the closing zero byte, which the first number of the header counts
    // too: 100 + 7 = 107.
    const QByteArray name("Sketch\0", 7);
    constexpr quint32 headerSize = 25 * 4, version = 7, wholePixels = 2, highestFirst = 1, trueColor = 4;
    QDataStream out(&file);
    // The order is fixed by the format, and the count must agree with headerSize. QDataStream
    // writes the highest byte first unless told otherwise, which is what highestFirst declares.
    for (const quint32 number : {headerSize + static_cast<quint32>(name.size()),
                                 version,
                                 wholePixels,
                                 24U,
                                 width,
                                 height,
                                 0U,
                                 highestFirst,
                                 32U,
                                 highestFirst,
                                 32U,
                                 32U,
                                 4 * width,
                                 trueColor,
                                 0xff0000U,
                                 0xff00U,
                                 0xffU,
                                 8U,
                                 0U,
                                 0U,
                                 width,
                                 height,
                                 0U,
                                 0U,
                                 0U})
        out << number;
    out.writeRawData(name.constData(), static_cast<int>(name.size()));
    for (int y = 0; y < pixels.height(); ++y) {
        const auto* line = reinterpret_cast<const QRgb*>(pixels.constScanLine(y));
        // The mask clears the top byte, which lies outside the three colour masks of the header.
        for (int x = 0; x < pixels.width(); ++x) out << quint32(line[x] & 0xffffff);
    }
}

} // namespace

QString WritePicture(const QImage& picture, const QString& path) {
    // A GIF holds each side in 16 bits; the limit is applied to the other formats as well.
    if (std::max(picture.width(), picture.height()) > std::numeric_limits<quint16>::max())
        return QStringLiteral("The picture is too large.");
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    if (path.endsWith(QStringLiteral(".gif"), Qt::CaseInsensitive))
        WriteGif(picture, file);
    else if (path.endsWith(QStringLiteral(".xwd"), Qt::CaseInsensitive))
        WriteXwd(picture, file);
    else if (!picture.convertToFormat(QImage::Format_RGB32).save(&file, "BMP"))
        return QStringLiteral("The picture can't be written.");
    return desktop::WriteFile(path, file.data());
}
