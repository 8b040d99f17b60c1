#include "core/printing/form/library_fonts.h"

#include "core/platform/code_pages.h"

namespace ravo {

namespace {

enum Ink { White, Coloured, Black };

struct Style {
    std::string_view face;
    Ink ink;
    bool rotated;
    bool italic;
    int weight;

    bool operator==(const Style&) const = default;
};

struct LibraryFont {
    Style style;
    int height; // as in FormFont
    const char* name;
};

constexpr std::string_view Narrow = "Arial Narrow", Times = "Times New Roman";

constexpr LibraryFont Fonts[] = {
    {{Narrow, Coloured, false, false, 400}, -48, "GS8"},
    {{Narrow, Coloured, false, false, 400}, -64, "GS10"},
    {{Narrow, Black, false, false, 400}, -11, "S3A"},
    {{Narrow, Black, false, false, 400}, -13, "S4A"},
    {{Narrow, Black, false, false, 400}, -21, "S6A"},
    {{Narrow, Black, false, true, 400}, -11, "IS3A"},
    {{Narrow, Black, false, true, 400}, -13, "IS4A"},
    {{Narrow, Black, false, false, 700}, -11, "BS3A"},
    {{Narrow, Black, false, false, 700}, -13, "BS34A"},
    {{Narrow, Black, false, false, 700}, -13, "BS4A"},
    {{Narrow, Black, false, false, 700}, -16, "BS5A"},
    {{Narrow, White, false, false, 700}, -11, "BWS3A"},
    {{Narrow, White, false, false, 700}, -13, "BWS4A"},
    {{Narrow, White, false, false, 700}, -16, "BWS5A"},
    {{Times, Black, true, false, 400}, -8, "VS0"},
    {{Times, Black, true, false, 700}, -4, "VBS0"},
    {{Times, Black, true, false, 700}, -5, "VBS0_1"},
    {{Times, Black, true, false, 700}, -7, "VBS1"},
    {{Times, Black, true, false, 700}, -8, "VBS3"},
    {{Times, Black, true, false, 700}, -13, "VBS4"},
    {{Times, Black, true, true, 700}, -16, "VIBS5"},
    {{Times, White, true, true, 700}, -8, "VBBS2"},
    {{Times, Black, false, false, 400}, -5, "S00"},
    {{Times, Black, false, false, 400}, -5, "S0"},
    {{Times, Black, false, false, 400}, -7, "S00"},
    {{Times, Black, false, false, 400}, -7, "S1"},
    {{Times, Black, false, false, 400}, -8, "S2"},
    {{Times, Black, false, false, 400}, -9, "S3"},
    {{Times, Black, false, false, 400}, -12, "S3_4"},
    {{Times, Black, false, false, 400}, -13, "S4"},
    {{Times, Black, false, false, 400}, -15, "S5"},
    {{Times, Black, false, true, 400}, -8, "IS2"},
    {{Times, Black, false, true, 400}, -9, "IS3"},
    {{Times, Black, false, false, 700}, -5, "BS0"},
    {{Times, Black, false, false, 700}, -7, "BS1"},
    {{Times, Black, false, false, 700}, -8, "BS2"},
    {{Times, Black, false, false, 700}, -8, "BS3"},
    {{Times, Black, false, false, 700}, -11, "BS34"},
    {{Times, Black, false, false, 700}, -13, "BS4"},
    {{Times, Black, false, false, 700}, -16, "BS6"},
    {{Times, Black, false, false, 700}, -21, "BS8"},
    {{Times, White, false, false, 700}, -7, "BWS1"},
    {{Times, White, false, false, 700}, -8, "BWS2"},
    {{Times, White, false, false, 700}, -8, "BWS3"},
    {{Times, White, false, false, 700}, -13, "BWS4"},
    {{Times, White, false, false, 700}, -16, "BWS6"},
    {{Times, White, false, false, 700}, -21, "BWS7"},
    {{Times, White, false, true, 700}, -11, "IBWS3"},
    {{Times, Black, false, true, 700}, -8, "IBS0"},
    {{Times, Black, false, true, 700}, -11, "IBS2"},
    {{Times, Black, false, true, 700}, -16, "IBS5"},
    {{Times, Black, false, false, 700}, -8, "BGS2"},
    {{Times, Black, false, false, 700}, -8, "BGS3"},
    {{"Courrier New", Black, false, false, 400}, -13, "Cour"},
};

} // namespace

bool isRotated(const FormObject& object)
{
    return object.angle >= 90;
}

QByteArray ChercheTablePolices(const FormObject& object)
{
    const Ink ink = object.colour == 0 ? Black : object.colour == FormWhite ? White : Coloured;
    const Style style{bytesOf(object.font.face), ink, isRotated(object), object.font.italic,
                      object.font.weight};
    QByteArray chosen;
    for (auto font = std::ranges::find(Fonts, style, &LibraryFont::style);
         font != std::end(Fonts) && font->style == style; ++font) {
        if (chosen.isEmpty() || font->height >= object.font.height)
            chosen = font->name;
    }
    return chosen;
}

} // namespace ravo
