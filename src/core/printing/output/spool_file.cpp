#include "core/printing/output/spool_file.h"

#include "core/printing/mask/form_object.h"
#include "core/printing/output/line_writer.h"

#include <QFileInfo>

namespace ravo {

namespace {

constexpr QByteArrayView Signature = "SPOKELM";
constexpr QByteArrayView FormatDate = "020312";

SpoolCopy* activeCopy = nullptr;

// A spool may have been sent to a device, which is not ours to delete.
void removeRegularFile(const QString& path)
{
    if (QFileInfo(path).isFile())
        QFile::remove(path);
}

} // namespace

QByteArray EnteteSpool::encode() const
{
    QByteArray line = Signature.toByteArray().append(FormatDate);
    line += pageCounter
                ? QByteArray::number(std::min(*pageCounter, HighestCounter)).rightJustified(5)
                : "xxxxx";
    if (modelNumber && pageCounter)
        line += destination.toLatin1().leftJustified(2, ' ', true) +
                QByteArray::number(*modelNumber).rightJustified(4);
    else if (modelNumber)
        line += "yyzzzz";
    return line.leftJustified(Size - LineEnd.size()).append(LineEnd);
}

std::optional<EnteteSpool> EnteteSpool::decode(const QByteArray& line)
{
    if (!line.startsWith(Signature))
        return std::nullopt;
    const auto numberAt = [&](int start, int length) {
        bool valid = false;
        const int number = line.mid(start, length).trimmed().toInt(&valid);
        return valid ? std::optional(number) : std::nullopt;
    };
    constexpr int FirstOfLastCentury = 800000, LastOemDate = 990304;
    const int date = numberAt(7, 6).value_or(0);
    return EnteteSpool{.pageCounter = numberAt(13, 5),
                       .destination = QString::fromLatin1(line.mid(18, 2)),
                       .modelNumber = numberAt(20, 4),
                       .alwaysOem = date >= FirstOfLastCentury && date <= LastOemDate,
                       .version = line.mid(24, 5).trimmed().toDouble()};
}

SpoolFile& SpoolFile::operator=(SpoolFile&& other) noexcept
{
    std::swap(path_, other.path_);
    std::swap(temporary_, other.temporary_);
    return *this;
}

SpoolFile::~SpoolFile()
{
    if (temporary_)
        removeRegularFile(path_);
}

SpoolCopy::SpoolCopy(const QString& path) : file_(path)
{
    sound_ = file_.open(QIODevice::WriteOnly);
    write(EnteteSpool().encode());
    activeCopy = this;
}

SpoolCopy::~SpoolCopy()
{
    if (activeCopy == this)
        activeCopy = nullptr;
    if (!finished_ && file_.isOpen())
        removeRegularFile(file_.fileName());
}

bool SpoolCopy::finish()
{
    if (activeCopy == this)
        activeCopy = nullptr;
    sound_ = sound_ && pages_ > 0 && file_.seek(0);
    write(EnteteSpool{.pageCounter = pages_ + 1}.encode());
    finished_ = sound_ && file_.flush();
    return finished_;
}

SpoolCopy* SpoolCopy::following(const LineWriter& writer)
{
    if (activeCopy && !activeCopy->writer_) {
        // What the header of the job's own spool says, the copy must say in its body.
        activeCopy->writer_ = &writer;
        if (writer.modelNumber() != 0)
            activeCopy->write(modelLine(writer.modelNumber()).append(LineEnd));
        if (writer.orientation() == Orientation::Paysage)
            activeCopy->write(LandscapeCommand.toByteArray().append(LineEnd));
    }
    return activeCopy && activeCopy->writer_ == &writer ? activeCopy : nullptr;
}

void SpoolCopy::write(QByteArrayView bytes)
{
    sound_ = sound_ && file_.write(bytes.data(), bytes.size()) == bytes.size();
}

void SpoolCopy::endPage()
{
    write(SpoolPageEnd);
    ++pages_;
}

} // namespace ravo
