#include "core/database/own-format/header.h"

#include "core/database/own-format/big_endian.h"
#include "core/database/own-format/structure.h"

#include <algorithm>

namespace ravo::own {
namespace {

constexpr int headerWordsSize = 13;
constexpr int indexAreaSize = 11;
constexpr int maxPages = 0xFFFF;
constexpr int maxHeight = 15;

long long pagesFor(int capacity, int entrySize)
{
    const int inLeaf = (blockSize - 2) / entrySize;
    const int inBranch = (blockSize - 4) / (entrySize + 2);
    if (inLeaf >= capacity)
        return 1;
    long long level = capacity / (inLeaf / 2);
    long long pages = level + 1;
    while (level > inBranch) {
        level /= std::max(inBranch / 2, 2);
        pages += level;
    }
    return pages;
}

long long dataEndBlock(const Structure& structure, int dataOffset, long long capacity)
{
    return blocksFor(dataOffset) + blocksFor(capacity * structure.storedLength());
}

} // namespace

Preamble Preamble::of(const Structure& structure)
{
    Preamble preamble;
    preamble.structureOffset = blockSize;
    preamble.structureLength = int(structure.description().size());
    preamble.headerOffset = int(1 + blocksFor(preamble.structureLength)) * blockSize;
    preamble.headerLength = headerWordsSize + indexAreaSize * (structure.indexCount() + 1);
    preamble.dataOffset = int(blocksFor(preamble.headerOffset + preamble.headerLength)) * blockSize;
    return preamble;
}

Preamble Preamble::parse(std::string_view bytes)
{
    const auto word = [&](int offset) { return int(numberAt(bytes, offset, 2)); };
    return {word(14), word(16), word(18), word(20), word(22)};
}

std::string Preamble::bytes() const
{
    std::string bytes(signature);
    for (const int word :
         {dataOffset, structureOffset, structureLength, headerOffset, headerLength})
        bytes += bigEndian(word, 2);
    return bytes;
}

std::optional<Header> Header::of(const Structure& structure, int dataOffset, int capacity)
{
    const int numberBits = 8 * std::min(structure.recordNumberWidth(), 3);
    if (capacity < 0 || capacity >> numberBits != 0)
        return std::nullopt;
    Header header{.capacity = RecordNumber(capacity)};
    header.indexes.resize(structure.indexCount() + 1);
    std::uint32_t base = 1;
    for (int index = structure.indexCount(); index >= 0; --index) {
        const long long pages =
            pagesFor(capacity, structure.keyLength(index) + structure.recordNumberWidth());
        if (pages > maxPages)
            return std::nullopt;
        header.indexes[index] = {.base = base, .maxPages = int(pages)};
        base += std::uint32_t(pages);
    }
    header.fileBlocks = std::uint32_t(dataEndBlock(structure, dataOffset, capacity) + base - 1);
    return header;
}

Header Header::parse(std::string_view bytes, bool olderForm)
{
    const int blockWidth = olderForm ? 2 : 4;
    std::size_t offset = 0;
    const auto next = [&](int width) {
        const std::uint32_t value = numberAt(bytes, std::min(offset, bytes.size()), width);
        offset += width;
        return value;
    };
    Header header{next(blockWidth), next(3), next(3), next(3)};
    while (offset + blockWidth + 7 <= bytes.size())
        header.indexes.push_back(
            {next(blockWidth), int(next(1)), int(next(2)), int(next(2)), int(next(2))});
    return header;
}

std::string Header::bytes() const
{
    std::string bytes = bigEndian(fileBlocks, 4) + bigEndian(highest, 3) + bigEndian(freeCount, 3) +
                        bigEndian(capacity, 3);
    for (const IndexArea& area : indexes)
        bytes += bigEndian(area.base, 4) + bigEndian(area.height, 1) + bigEndian(area.maxPages, 2) +
                 bigEndian(area.pagesUsed, 2) + bigEndian(area.firstFreePage, 2);
    return bytes;
}

bool Header::suits(const Structure& structure, int dataOffset) const
{
    const long long indexBlocks = fileBlocks - dataEndBlock(structure, dataOffset, capacity);
    const auto liesInside = [&](const IndexArea& area) {
        return area.base >= 1 && area.base - 1LL + area.maxPages <= indexBlocks &&
               area.pagesUsed < area.maxPages && area.firstFreePage <= area.pagesUsed &&
               area.height <= maxHeight;
    };
    return std::ssize(indexes) == structure.indexCount() + 1 && highest <= capacity &&
           freeCount <= highest && std::ranges::all_of(indexes, liesInside);
}

long long Header::blocksOnDisk() const
{
    return fileBlocks + (capacity + std::ssize(indexes) + blockSize) / blockSize;
}

} // namespace ravo::own
