#include "reports/generator/template_report.h"

#include "platform/paths.h"
#include "print/job/compiler/mask_compiler.h"
#include "reports/framework/report_screen.h"
#include "reports/generator/documents.h"
#include "reports/generator/template_files.h"
#include "runtime/program.h"
#include "ui/screens/screen_audit.h"

namespace ravo {

namespace {

constexpr int ecranOptions = 7628;
constexpr int rightOfPrinting = 19300;

} // namespace

void TObjetEditionGAModele::CreeEnvironnement()
{
    TObjetEditionGASimple::CreeEnvironnement();
    avecTotaux = avecTotalGeneral = false;
    pageParGroupe = true;
}

std::optional<ListeGA> TObjetEditionGAModele::chargeListe(const FETATS& etat)
{
    letter_ = etat.ET_Genre == GenreDocumentGA::Lettre;
    std::optional<ImpressionModele> print =
        letter_ ? impressionDeLettre(etat.ET_Nom) : impressionDeFormulaire(etat.ET_Nom);
    if (!print)
        return std::nullopt;
    statements_ = std::move(print->masque);
    if (print->champs.colonnes.empty())
        print->champs.colonnes.emplace_back(); // a text without fields still prints
    return std::move(print->champs);
}

QString TObjetEditionGAModele::construitMasque()
{
    const QString name = "GAMODEL" + userFileTag();
    const QString source =
        QString("forms page\nmargins %1\nblock 2\n").arg(letter_ ? "20 20 20 20" : "0 0 0 0") +
        statements_;
    try {
        installMask(name, compileMask(source, name), productPath({}));
    } catch (const std::exception&) {
        return {};
    }
    return name;
}

void registerTemplateReport()
{
    enregistreEdition({.genre = GenreEdition::DocumentGA,
                       .ecran = ecranOptions,
                       .fonction = rightOfPrinting,
                       .masque = {},
                       .fabrique = fabriqueDe<TObjetEditionGAModele>});
    declareScreenSample(ecranOptions, [] { LanceEditionParNumero(GenreEdition::DocumentGA, 1); });
}

} // namespace ravo
