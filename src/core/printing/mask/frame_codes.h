// Code page 1252 has no box-drawing characters: in masks and spools, control codes stand for them.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace ravo {

struct FrameCode {
    enum Arm { Left = 1, Right = 2, Up = 4, Down = 8 };

    char code;
    char16_t character;
    std::string_view oem; // the characters of code page 850 that it stands for, the usual one first
    char plain;           // for an output that cannot draw frames
    int arms;             // the strokes that leave the middle of the cell
};

constexpr char HorizontalFrameCode = 18;

inline constexpr std::array<FrameCode, 12> FrameCodes{{
    {11, u'┤', "\xB4\xB5\xB6\xB9", '!', FrameCode::Up | FrameCode::Down | FrameCode::Left},
    {14, u'└', "\xC0\xC8\xD3\xD4", '-', FrameCode::Up | FrameCode::Right},
    {15, u'┴', "\xC1\xCA\xCF\xD0", '-', FrameCode::Up | FrameCode::Left | FrameCode::Right},
    {16, u'┬', "\xC2\xCB\xD1\xD2", '-', FrameCode::Down | FrameCode::Left | FrameCode::Right},
    {17, u'├', "\xC3\xC6\xC7\xCC", '!', FrameCode::Up | FrameCode::Down | FrameCode::Right},
    {18, u'─', "\xC4\xCD", '-', FrameCode::Left | FrameCode::Right},
    {19, u'┼', "\xC5\xCE\xD7\xD8", '+',
     FrameCode::Up | FrameCode::Down | FrameCode::Left | FrameCode::Right},
    {20, u'┘', "\xD9\xBC\xBD\xBE", '-', FrameCode::Up | FrameCode::Left},
    {22, u'┌', "\xDA\xC9\xD5\xD6", '-', FrameCode::Down | FrameCode::Right},
    {23, u'░', "\xB0\xB1\xB2", ' ', 0},
    {24, u'│', "\xB3\xBA", '!', FrameCode::Up | FrameCode::Down},
    {25, u'┐', "\xBF\xAA\xB7\xB8\xBB", '-', FrameCode::Down | FrameCode::Left},
}};

constexpr const FrameCode* findFrameCode(char code)
{
    if (std::uint8_t(code) >= ' ')
        return nullptr;
    for (const FrameCode& frame : FrameCodes) {
        if (frame.code == code)
            return &frame;
    }
    return nullptr;
}

} // namespace ravo
