#include "core/printing/import/import_format.h"

#include "core/forms/field_text.h"
#include "core/forms/format_files.h"
#include "core/platform/code_pages.h"
#include "core/printing/mask/field_printing.h"

namespace ravo {

namespace {

constexpr auto selectorKind = FieldKind('$');
constexpr qsizetype separatorLength = 2; // "@X"
constexpr qsizetype descriptorEnd = 1 + MaskDescriptor::Size;

} // namespace

std::optional<FormatImport> FormatImport::load(const QString& nom)
{
    const QString path = descriptionPaths({.nom = nom, .importation = true}).value(0);
    const auto lines = path.isEmpty()
                           ? std::nullopt
                           : LecteurLignes::fromFile(path, LecteurLignes::WithDescriptors);
    return lines ? read(*lines) : std::nullopt;
}

std::optional<FormatImport> FormatImport::read(LecteurLignes lignes)
{
    FormatImport format;
    while (const std::optional<QByteArray> line = lignes.LitLigne()) {
        if (!format.add(*line))
            return std::nullopt;
    }
    if (lignes.position() < lignes.size() ||
        std::ranges::count(format.elements_, Element::Champ, &Element::genre) == 0)
        return std::nullopt;
    return format;
}

bool FormatImport::add(const QByteArray& line)
{
    if (!line.startsWith('@')) {
        texte(int(line.size()));
        return true;
    }
    if (line.size() == separatorLength) {
        finDeFiche();
        return true;
    }
    const auto descriptor = MaskDescriptor::from(QByteArrayView(line).sliced(1));
    DescripteurChamp field = fieldOf(descriptor);
    if (line.size() < descriptorEnd || (field.TypeChamp == selectorKind && field.LG == 0))
        return false;
    const QString text = fromCp1252(line.mid(descriptorEnd));
    if (field.TypeChamp == selectorKind) {
        elements_.push_back({Element::Selecteur, field, text.section(separateur, 0, 0),
                             text.section(separateur, 1)});
        return true;
    }
    field.NomDonnee = text.section(separateur, 1);
    if (isIntegerType(field.TypeChamp)) // the rank of a choice
        field.CodeMulti = descriptor.word(MaskDescriptor::CodeTable);
    champ(field).elements_.back().cle = text.section(separateur, 0, 0);
    return true;
}

FormatImport& FormatImport::texte(int largeur)
{
    elements_.emplace_back().champ.LG = largeur;
    return *this;
}

FormatImport& FormatImport::champ(DescripteurChamp champ)
{
    if (champ.TypeChamp == FieldKind::Date)
        widenYearInFiles(champ);
    elements_.push_back({Element::Champ, std::move(champ)});
    return *this;
}

FormatImport& FormatImport::selecteur(const QString& cle)
{
    DescripteurChamp field;
    field.TypeChamp = selectorKind;
    field.LG = std::max(int(cle.size()), 1);
    field.Code = cle.left(2);
    elements_.push_back({Element::Selecteur, field, cle});
    return *this;
}

FormatImport& FormatImport::finDeFiche()
{
    elements_.push_back({Element::FinDeFiche});
    return *this;
}

int FormatImport::longueurFiche() const
{
    int longest = 0;
    int length = 0;
    for (const Element& element : elements_) {
        length = element.genre == Element::FinDeFiche ? 0 : length + element.champ.LG;
        longest = std::max(longest, length);
    }
    return longest;
}

bool FormatImport::parLignes() const
{
    return std::ranges::count(elements_, Element::FinDeFiche, &Element::genre) > 0;
}

} // namespace ravo
