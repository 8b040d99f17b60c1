#include "forms/lists/file_position.h"

#include <algorithm>

namespace ravo {

FileBookmark::FileBookmark(const RecordFile& file) : m_file(file)
{
    if (!file)
        return;
    m_number = file.recordNumber();
    m_bytes.assign(file.buffer().begin(), file.buffer().end());
}

FileBookmark::~FileBookmark()
{
    if (!m_file || m_bytes.size() != m_file.buffer().size())
        return;
    readAt(m_file, m_number);
    std::ranges::copy(m_bytes, m_file.buffer().begin());
}

} // namespace ravo
