#include "core/printing/mask/mask_reader.h"

#include "core/printing/mask/binary.h"

namespace ravo {

using D = MaskDescriptor;

std::optional<MaskLine> MaskReader::next()
{
    const char first = peek(0);
    // The height of a band may read as a line end.
    if (first == '@' && ((!endsAt(2) && !endsAt(1)) || atRecordLine()))
        return nextDescriptor();
    const bool font = first == AbsoluteMarker && peek(1) == FontCommand;
    if (compactObjects_ && isGraphicMarker(first) && !font && endsAt(FormObject::HeadSize))
        return withObject({.type = MaskLine::Object, .text = *take(FormObject::HeadSize)});

    const std::optional<QByteArray> text =
        take(font && endsAt(2 + FormFont::Size) ? 2 + FormFont::Size : 0);
    if (!text)
        return std::nullopt;
    const bool end = first == '@' && text->size() == 2;
    return MaskLine{.type = end ? MaskLine::End : MaskLine::Text, .text = *text};
}

std::optional<MaskLine> MaskReader::nextOldObject(double version)
{
    const int head = FORM_TailleObjet(1, version), rest = FORM_TailleObjet(2, version);
    const qsizetype prefix = peek(0) == '@' && !endsAt(2) ? DescriptorEnd : 0;
    if (!isGraphicMarker(peek(prefix)) || peek(prefix + 1) == FontCommand ||
        !endsAt(prefix + head) || !endsAt(prefix + head + 2 + rest))
        return std::nullopt;
    const QByteArray first = *take(prefix + head);
    return MaskLine{.type = prefix ? MaskLine::Descriptor : MaskLine::Object,
                    .descriptor = prefix ? D::from(first.mid(1)) : D(),
                    .text = first.mid(prefix) + *take(rest)};
}

char MaskReader::peek(qsizetype offset) const
{
    return numberAt<char>(bytes_, position_ + offset);
}

bool MaskReader::endsAt(qsizetype length) const
{
    return peek(length) == '\r' && peek(length + 1) == '\n';
}

bool MaskReader::atRecordLine() const
{
    const auto kind = MaskKind(peek(1 + D::Kind));
    return (kind == MaskKind::Level || kind == MaskKind::Blocks || kind == MaskKind::Repeat) &&
           peek(1) == '\r' && peek(1 + D::HasHeight) == 1 && endsAt(RecordLineSize);
}

// The next line, known to have at least this length.
std::optional<QByteArray> MaskReader::take(qsizetype leastLength, qsizetype limit)
{
    const qsizetype end = bytes_.indexOf("\r\n", position_ + leastLength);
    if (end < 0)
        return std::nullopt;
    const qsizetype start = std::exchange(position_, end + 2);
    return bytes_.mid(start, std::min(end - start, limit));
}

std::optional<MaskLine> MaskReader::nextDescriptor()
{
    const auto descriptor = D::from(QByteArrayView(bytes_).sliced(position_ + 1));
    const bool object = compactObjects_ && isGraphicMarker(peek(DescriptorEnd)) &&
                        endsAt(DescriptorEnd + FormObject::HeadSize);
    const bool record =
        descriptor[D::HasHeight] && !endsAt(DescriptorEnd) && endsAt(RecordLineSize);
    const auto line = take(DescriptorEnd + (object   ? FormObject::HeadSize
                                            : record ? FormPage::Size
                                                     : 0));
    if (!line)
        return std::nullopt;
    if (line->size() == MaskTextOnlyLength)
        return MaskLine{.text = *line};
    MaskLine result{MaskLine::Descriptor, descriptor, line->mid(DescriptorEnd)};
    return object ? withObject(std::move(result)) : result;
}

std::optional<MaskLine> MaskReader::withObject(MaskLine line)
{
    const int length = quint8(peek(0));
    std::optional<QByteArray> text = take(1 + std::min(length, FormObject::TextLineLimit));
    if (text && length > FormObject::TextLineLimit)
        *text += take(length - FormObject::TextLineLimit).value_or(QByteArray());
    const qsizetype tailSize =
        qsizetype(numberAt<qint32>(line.text, FormObject::BodySizeOffset)) - 1 - length;
    const std::optional<QByteArray> tail = tailSize > 0 ? take(tailSize, tailSize) : std::nullopt;
    if (!text || !tail)
        return std::nullopt;
    line.objectText = text->mid(1);
    line.objectTail = *tail;
    return line;
}

} // namespace ravo
