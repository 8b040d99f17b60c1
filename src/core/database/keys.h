// The one key builder. A key is a string of bytes whose plain comparison gives the order, the
// equality and the uniqueness of an index, whatever stores the file.
#pragma once

#include "core/database/dictionary.h"

#include <span>
#include <string>

namespace ravo {

// A character of code page 1252 as keys see it: in capitals, without its accent.
std::uint8_t foldKeyByte(std::uint8_t character);

// Indexes are numbered from 1. `record` is a whole buffer, record position included.
std::size_t keyLength(const TableDescription& table, int index);
void buildKey(const TableDescription& table, int index, std::span<const std::uint8_t> record,
              std::string& key);
std::string keyOf(const TableDescription& table, int index, std::span<const std::uint8_t> record);

// Cuts every short string whose length byte exceeds its field.
void cutLongStrings(const TableDescription& table, std::span<std::uint8_t> record);

// The value of an integer field of 1 to 4 bytes, such as a counter.
std::uint32_t unsignedValue(const FieldDescription& field, std::span<const std::uint8_t> record);
// False, and nothing changes, when the value does not fit.
bool setUnsignedValue(const FieldDescription& field, std::span<std::uint8_t> record,
                      std::uint64_t value);

} // namespace ravo
