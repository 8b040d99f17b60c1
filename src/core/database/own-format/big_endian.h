// Every number in the program's own files has its most significant byte first.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace ravo::own {

inline std::uint32_t numberAt(std::string_view bytes, std::size_t offset, int width)
{
    std::uint32_t value = 0;
    for (const char byte : bytes.substr(offset, width))
        value = value << 8 | static_cast<unsigned char>(byte);
    return value;
}

inline std::string bigEndian(std::uint32_t value, int width)
{
    std::string bytes(width, '\0');
    for (int i = width - 1; i >= 0; --i, value >>= 8)
        bytes[i] = char(value);
    return bytes;
}

} // namespace ravo::own
