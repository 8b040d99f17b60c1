#include "core/printing/import/exported_line.h"

#include "core/datamodel/binder/standard_binder.h"
#include "core/forms/decimals.h"
#include "core/forms/field_text.h"
#include "core/platform/paths.h"
#include "core/printing/import/format_source.h"

namespace ravo {
namespace {

// As a print mask: the installed one, else its source.
FormatImport standardFormat()
{
    if (const auto installed = FormatImport::load("STANDARD"))
        return *installed;
    const QByteArray compiled =
        compiledImportFormat(readImportFormat(dataFolder() + "imports/STANDARD.txt"));
    return FormatImport::read(LecteurLignes(compiled, LecteurLignes::WithDescriptors))
        .value_or(FormatImport());
}

} // namespace

LignesExportees::LignesExportees() : format_(standardFormat()) {}

QString LignesExportees::ligneDe(const QString& liste, std::span<Byte> fiche,
                                 const AutresTextes& autres) const
{
    using Element = FormatImport::Element;
    const auto& elements = format_.elements();
    auto each = std::ranges::find_if(elements, [&](const Element& element) {
        return element.genre == Element::Selecteur && element.cle.trimmed() == liste;
    });
    if (each == elements.end())
        return {};
    QString ligne = liste.leftJustified(longueurCleImport);
    for (++each; each != elements.end() && each->genre != Element::FinDeFiche; ++each) {
        DescripteurChamp champ = each->champ;
        QString texte;
        if (each->genre == Element::Champ) {
            const NamedField& named = namedField(champ.NomDonnee);
            if (!isIntegerType(champ.TypeChamp))
                champ.Decimales = GenreDecimales::Definitions;
            champ.Signe = true;
            if (named.field)
                texte = displayText(champ, fieldValue(fiche, *named.field));
            else if (autres)
                texte = autres(each->cle);
        }
        ligne += texte.leftJustified(champ.LG, ' ', true);
    }
    return ligne;
}

QString membresDe(const ValueRef& ensemble)
{
    QStringList membres;
    const auto octets = ensemble.bytes();
    for (int membre = 0; membre < int(octets.size()) * 8; ++membre) {
        if (octets[membre / 8] >> membre % 8 & 1)
            membres << QString::number(membre);
    }
    return membres.isEmpty() ? QString("-") : membres.join(' ');
}

} // namespace ravo
