// Cuts the bytes of a mask or of a drawn form into lines. Binary parts may hold CR LF, so they are
// taken by their length before a line end is looked for.
#pragma once

#include "core/printing/mask/form_object.h"
#include "core/printing/mask/mask.h"

namespace ravo {

class MaskReader {
public:
    static constexpr qsizetype DescriptorEnd = 1 + MaskDescriptor::Size;
    // A descriptor that carries a band record or a page record, without its CR LF.
    static constexpr qsizetype RecordLineSize = DescriptorEnd + FormPage::Size;

    // The bytes must outlive the reader.
    MaskReader(const QByteArray& bytes, bool compactObjects)
        : bytes_(bytes), compactObjects_(compactObjects)
    {
    }

    // Nothing at the end, and where a line is cut short.
    std::optional<MaskLine> next();
    bool atEnd() const { return position_ == bytes_.size(); }

    // The object of a form older than version 2 that starts here, if one does: both parts of its
    // record are put together in `text`.
    std::optional<MaskLine> nextOldObject(double version);

private:
    char peek(qsizetype offset) const;
    bool endsAt(qsizetype length) const;
    bool atRecordLine() const;
    std::optional<QByteArray> take(qsizetype leastLength, qsizetype limit = MaskLineLimit);
    std::optional<MaskLine> nextDescriptor();
    std::optional<MaskLine> withObject(MaskLine line);

    const QByteArray& bytes_;
    bool compactObjects_;
    qsizetype position_ = 0;
};

} // namespace ravo
