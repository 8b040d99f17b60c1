// Where things lie in an own-format file, in blocks of 1024 bytes:
//
//     signature and offsets | structure | header | records | index pages, from the end downwards
#pragma once

#include "core/database/dictionary.h"

#include <optional>
#include <string>
#include <vector>

namespace ravo::own {

class Structure;

constexpr int blockSize = 1024;
constexpr std::string_view signature = "UZORVA03080693";
constexpr std::string_view olderSignature = "UZORVA02191187";

constexpr long long blocksFor(long long bytes)
{
    return (bytes + blockSize - 1) / blockSize;
}

// The first bytes of the file.
struct Preamble {
    static constexpr int size = 24;

    int dataOffset = 0;
    int structureOffset = 0;
    int structureLength = 0;
    int headerOffset = 0;
    int headerLength = 0;

    static Preamble of(const Structure& structure);
    static Preamble parse(std::string_view bytes);
    std::string bytes() const;
};

// Page p of an index is the block `fileBlocks - base - p`; page 0 is its root.
struct IndexArea {
    std::uint32_t base = 0;
    int height = 0;
    int maxPages = 0;
    int pagesUsed = 0;
    int firstFreePage = 0;
};

struct Header {
    std::uint32_t fileBlocks = 0;
    RecordNumber highest = 0;
    RecordNumber freeCount = 0;
    RecordNumber capacity = 0;
    std::vector<IndexArea> indexes; // from index 0

    // The header of an empty file; nothing when the format cannot hold that many records.
    static std::optional<Header> of(const Structure& structure, int dataOffset, int capacity);

    // The older form has 2-byte block counts where the current one has 4.
    static Header parse(std::string_view bytes, bool olderForm = false);
    std::string bytes() const;

    // Whether the records and the index areas lie apart, inside the counted size.
    bool suits(const Structure& structure, int dataOffset) const;

    // The counted size and the zero blocks that follow it.
    long long blocksOnDisk() const;
};

} // namespace ravo::own
