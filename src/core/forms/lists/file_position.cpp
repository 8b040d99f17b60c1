#include "core/forms/lists/file_position.h"

#include <algorithm>

namespace ravo {

FileBookmark::FileBookmark(const RecordFile& file) : file_(file)
{
    if (!file)
        return;
    number_ = file.recordNumber();
    bytes_.assign(file.buffer().begin(), file.buffer().end());
}

FileBookmark::~FileBookmark()
{
    if (!file_ || bytes_.size() != file_.buffer().size())
        return;
    readAt(file_, number_);
    std::ranges::copy(bytes_, file_.buffer().begin());
}

} // namespace ravo
