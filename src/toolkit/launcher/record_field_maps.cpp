#include "toolkit/launcher/record_field_maps.h"

#include "core/printing/output/print_output.h"

namespace ravo {

namespace {

// The offset in the record buffer of fields 1, 2, 3...
constexpr int Unmapped = 0;
constexpr std::array MapA{4,  6,  11,  13,  15,  17,  19,  222, 42,  236, 57,  250, 72,  264, 87,
                          92, 93, 101, 113, 121, 132, 183, 185, 189, 191, 195, 196, 200, 91,  91};
constexpr std::array MapB{4,   68,  76,  84,  92,  100,      108, 116, 124, 132, 140, 148, 156,
                          164, 172, 180, 188, 196, 204,      212, 225, 233, 241, 249, 257, 265,
                          273, 276, 278, 51,  62,  286,      288, 290, 294, 302, 310, 312, 314,
                          316, 318, 326, 6,   329, Unmapped, 333, 341, 349, 357};
constexpr std::array MapC{4,   10,  11,  19,  21,  29,  37,  39,  41,  43,  45,  47,  55,  63,  71,
                          79,  81,  83,  85,  87,  89,  97,  105, 113, 121, 123, 125, 127, 129, 131,
                          139, 147, 155, 163, 165, 167, 169, 171, 173, 181, 189, 197, 205, 207, 209,
                          211, 213, 215, 223, 231, 234, 236, 238, 242, 250, 258, 266};
constexpr std::array MapD{4,   5,   10,  61,  73,  105, 137, 138, 139, 140, 141, 146, 158, 166,
                          178, 189, 190, 191, 202, 204, 206, 207, 209, 210, 213, 215, 216, 217,
                          218, 219, 251, 282, 290, 298, 299, 300, 312, 313, 325, 326, 342, 346,
                          350, 351, 352, 364, 376, 377, 385, 393, 394, 396, 397};

int skippedReports = 0;

std::pair<ValueRef::Type, std::size_t> storageOf(const DescripteurChamp& champ)
{
    using Type = ValueRef::Type;
    switch (champ.TypeChamp) {
    case FieldKind::FixedText:
    case FieldKind::FixedMask:
        return {Type::FixedText, champ.LG};
    case FieldKind::Text:
    case FieldKind::Mask:
        return {Type::ShortString, champ.LG + 1};
    case FieldKind::Byte:
    case FieldKind::Boolean:
    case FieldKind::Enumeration:
        return {Type::Byte, sizeof(Byte)};
    case FieldKind::SmallInt:
    case FieldKind::Time:
        return {Type::Int16, sizeof(Int16)};
    case FieldKind::Word:
        return {Type::UInt16, sizeof(UInt16)};
    case FieldKind::LongInt:
        return {Type::Int32, sizeof(Int32)};
    case FieldKind::Single:
        return {Type::Real4, sizeof(Real4)};
    case FieldKind::Double:
        return {Type::Real, sizeof(Real)};
    case FieldKind::Date:
        return {Type::Day, sizeof(Day)};
    case FieldKind::Constant:
        return {Type::Operand, sizeof(Operand)};
    default:
        return {Type::None, 0};
    }
}

ValueRef mapped(std::span<const int> map, int number, const DescripteurChamp& champ,
                const FieldBinder& autres, RecordBytes fiche)
{
    if (number < 1 || number > int(map.size()) || map[number - 1] == Unmapped)
        return autres ? autres(champ) : champ.donnee;
    const std::size_t offset = map[number - 1];
    const auto [type, size] = storageOf(champ);
    return size > 0 && offset + size <= fiche.size() ? ValueRef(type, &fiche[offset], size)
                                                     : ValueRef();
}

} // namespace

ValueRef OBJETTRT_ChampsA(const DescripteurChamp& champ, const FieldBinder& autres,
                          RecordBytes fiche)
{
    return mapped(MapA, champ.CodeChamp, champ, autres, fiche);
}

ValueRef OBJETTRT_ChampsB(const DescripteurChamp& champ, const FieldBinder& autres,
                          RecordBytes fiche)
{
    return mapped(MapB, champ.CodeChamp, champ, autres, fiche);
}

ValueRef OBJETTRT_ChampsC(const DescripteurChamp& champ, const FieldBinder& autres,
                          RecordBytes fiche)
{
    return mapped(MapC, champ.CodeChamp, champ, autres, fiche);
}

ValueRef OBJETTRT_ChampsD(int numero, const DescripteurChamp& champ, RecordBytes fiche)
{
    return mapped(MapD, numero, champ, {}, fiche);
}

bool OBJETTRT_SortieFichier()
{
    return isDataFile(GenreDestination());
}

int OBJETTRT_Compteur()
{
    return skippedReports;
}

void OBJETTRT_IncrementeCompteur()
{
    ++skippedReports;
}

void OBJETTRT_RAZCompteur()
{
    skippedReports = 0;
}

} // namespace ravo
