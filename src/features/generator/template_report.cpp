#include "features/generator/template_report.h"

#include "core/platform/paths.h"
#include "core/printing/compiler/mask_compiler.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "features/generator/documents.h"
#include "features/generator/list_mask.h"
#include "features/generator/template_files.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {

namespace {

constexpr int ecranOptions = 7628;
constexpr int rightOfPrinting = 19300;

std::optional<ImpressionModele> printOf(const FETATS& etat)
{
    return etat.ET_Genre == GenreDocumentGA::Lettre ? impressionDeLettre(etat.ET_Nom)
                                                    : impressionDeFormulaire(etat.ET_Nom);
}

// A form is drawn from the edge of the sheet.
QString maskOf(const FETATS& etat, const ImpressionModele& print)
{
    return QString("forms page\n%1margins %2\nblock 2\n")
               .arg(print.paysage ? "landscape\n" : "",
                    etat.ET_Genre == GenreDocumentGA::Lettre ? "20 20 20 20" : "0 0 0 0") +
           print.masque;
}

// Its name; empty on a failure.
QString install(const QString& source)
{
    const QString name = "GAMODEL" + userFileTag();
    try {
        installMask(name, compileMask(source, name), productPath({}));
    } catch (const std::exception&) {
        return {};
    }
    return name;
}

} // namespace

void TObjetEditionGAModele::CreeEnvironnement()
{
    TObjetEditionGASimple::CreeEnvironnement();
    avecTotaux = avecTotalGeneral = false;
    pageParGroupe = true;
}

std::optional<ListeGA> TObjetEditionGAModele::chargeListe(const FETATS& etat)
{
    std::optional<ImpressionModele> print = printOf(etat);
    if (!print)
        return std::nullopt;
    mask_ = maskOf(etat, *print);
    if (print->champs.colonnes.empty())
        print->champs.colonnes.emplace_back(); // a text without fields still prints
    return std::move(print->champs);
}

QString TObjetEditionGAModele::construitMasque()
{
    return install(mask_);
}

void imprimeSpecimenGA(const FETATS& etat)
{
    constexpr int messageIllisible = 7615;
    std::optional<ImpressionModele> print = printOf(etat);
    if (!print) {
        MAIN_AfficheMessage(Boite::Information, messageIllisible, etat.ET_Titre);
        return;
    }
    QStringList values;
    for (const ColonneGA& champ : print->champs.colonnes) {
        values << QString(champ.largeur, u'X');
        print->masque.replace(GA_ChampDuMasque(champ, int(values.size())).chopped(1),
                              QString("{c%1 text").arg(values.size()));
    }
    IMPRESS_LanceEdition(install(maskOf(etat, *print)), [&](const DescripteurChamp& champ) {
        const int rank = champ.NomDonnee.mid(1).toInt();
        return rank >= 1 && rank <= values.size() ? ValueRef(values[rank - 1]) : ValueRef();
    });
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
