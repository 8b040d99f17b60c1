#include "features/generator/template_report.h"

#include "core/platform/paths.h"
#include "core/printing/compiler/mask_compiler.h"
#include "core/report-objects/counted_payslips.h"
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

std::optional<ImpressionModele> printOf(const FETATS& etat, double autour = 0)
{
    return etat.ET_Genre == GenreDocumentGA::Lettre ? impressionDeLettre(etat.ET_Nom, autour)
                                                    : impressionDeFormulaire(etat.ET_Nom);
}

// A form is drawn from the edge of the sheet.
QString maskOf(const FETATS& etat, const ImpressionModele& print, const CadreGA& cadre = {},
               bool incomplete = false)
{
    const std::optional<ListeGA> liste =
        print.liste.isEmpty() ? std::nullopt : GAEDITE_ChargeListe(print.liste);
    return QString("forms page\n%1margins %2\n")
               .arg(print.paysage ? "landscape\n" : "",
                    etat.ET_Genre == GenreDocumentGA::Lettre ? "20 20 20 20" : "0 0 0 0") +
           cadre.sectionEntete() + CadreGA::section("footer", cadre.pied) + "block 2\n" +
           (incomplete ? "  text 70 0 100 4 right size=7 color=#B3261E | {nonCalcule text 120}\n"
                       : "") +
           (print.enMorceaux ? "level 1\n" + (liste ? GA_TableauDuMasque(*liste) : QString()) +
                                   print.masque + "end\n"
                             : print.masque);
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

// Of its field of that rank, from 1.
void changeType(ImpressionModele& print, int rang, const char* type)
{
    print.masque.replace(GA_ChampDuMasque(print.champs.colonnes[rang - 1], rang).chopped(1),
                         QString("{c%1 %2").arg(rang).arg(type));
}

} // namespace

void TObjetEditionGAModele::CreeEnvironnement()
{
    TObjetEditionGASimple::CreeEnvironnement();
    avecTotaux = avecTotalGeneral = false;
    pageParGroupe = true;
    // A letter says that he belongs to the company.
    bindComputed("nonCalcule", [this] { return nonCalcule(*salarie); });
    avecPartis = !etat_ || etat_->ET_Genre != GenreDocumentGA::Lettre;
}

std::optional<ListeGA> TObjetEditionGAModele::loadListe(const FETATS& etat)
{
    std::optional<ImpressionModele> print = printOf(etat);
    if (!print)
        return std::nullopt;
    if (print->champs.colonnes.empty())
        print->champs.colonnes.emplace_back(); // a text without fields still prints
    return std::move(print->champs);
}

QString TObjetEditionGAModele::buildMasque()
{
    const CadreGA cadre = documentsAutour();
    const std::optional<ImpressionModele> print = printOf(*etat_, cadre.hauteur);
    if (!print)
        return {};
    if (!print->manque.isEmpty())
        manque_ = print->manque;
    if (!print->liste.isEmpty()) {
        const FETATS liste = *etatNomme(print->liste);
        listeDeLettre_ = createEdition(genreDeLaListe(liste), int(liste.NoEnreg));
    }
    if (print->enMorceaux) {
        const NiveauEdition pieces = tableauDeLettre_.emplace(*print).niveau();
        onLevel(1, pieces.lectureFiche, pieces.choixBlocs);
    }
    return install(maskOf(*etat_, *print, cadre, !missingPay().isEmpty()));
}

void TObjetEditionGAModele::ApresLigne(Colonne& colonne)
{
    TObjetEditionGASimple::ApresLigne(colonne);
    if (auto* liste = dynamic_cast<TObjetEditionGASimple*>(listeDeLettre_.get()))
        tableauDeLettre_->lignes = liste->tableauDe(salarie.recordNumber(), colonne.periode);
}

ValueRef TObjetEditionGAModele::resolve(const DescripteurChamp& champ)
{
    const ValueRef text =
        tableauDeLettre_ ? tableauDeLettre_->resolve(champ.NomDonnee) : ValueRef();
    return text ? text : TObjetEditionGASimple::resolve(champ);
}

void printSpecimenGA(const FETATS& etat)
{
    constexpr int messageIllisible = 7615;
    std::optional<ImpressionModele> print = printOf(etat);
    if (!print) {
        MAIN_AfficheMessage(Boite::Information, messageIllisible, etat.ET_Titre);
        return;
    }
    QStringList values;
    TableauDeLettre tableau(*print);
    std::map<int, NiveauEdition> levels;
    if (!print->liste.isEmpty()) {
        LigneDeTableau& line = tableau.lignes.emplace_back();
        const std::optional<ListeGA> liste = GAEDITE_ChargeListe(print->liste);
        for (const ColonneGA& colonne : liste->colonnes)
            line.textes.emplace_back(colonne.largeur, u'X');
        levels[1] = tableau.niveau();
    }
    for (const ColonneGA& champ : print->champs.colonnes) {
        values << QString(champ.largeur, u'X');
        changeType(*print, int(values.size()), "text");
    }
    const auto value = [&](const DescripteurChamp& champ) {
        if (const ValueRef text = tableau.resolve(champ.NomDonnee))
            return text;
        const int rank = champ.NomDonnee.mid(1).toInt();
        return rank >= 1 && rank <= values.size() ? ValueRef(values[rank - 1]) : ValueRef();
    };
    IMPRESS_LanceEdition(install(maskOf(etat, *print)), value, {.levels = std::move(levels)});
}

namespace {

// The fields of a form for one employee, as his open payslip has them.
std::vector<ValeurImprimeeGA> valuesOf(const ListeGA& champs, const F_SAL& salarie)
{
    GeneratorFields fields;
    fields.setEmployee(salarie);
    const auto read = [&](const ColonneGA& colonne) {
        return colonne.champ->CR_Groupe == GroupeGA::Textes
                   ? ValeurGA{0, colonne.titre}
                   : fields.value(champDe(*colonne.champ), colonne.options);
    };
    const auto term = [&](const QString& text) -> std::optional<double> {
        const ColonneGA* named = champs.colonne(text.mid(1).toInt());
        const ValeurGA lue = named && named->champ ? read(*named) : ValeurGA{.inconnue = true};
        return lue.inconnue ? std::nullopt : std::optional(lue.nombre);
    };
    std::vector<ValeurImprimeeGA> values;
    for (const ColonneGA& colonne : champs.colonnes) {
        ValeurImprimeeGA& value = values.emplace_back();
        if (colonne.champ)
            value = ValeurImprimeeGA::de(read(colonne));
        else
            value.lue.nombre = compute(colonne.calcul, term).value_or(0);
    }
    return values;
}

} // namespace

bool writeBulletinDessine(const F_SAL& salarie, const QString& formulaire, const QString& spool)
{
    const std::optional<FETATS> etat = etatNomme(formulaire);
    auto print = etat ? impressionDeFormulaire(etat->ET_Nom) : std::nullopt;
    if (!print)
        return false;
    // Filled in when the pages are drawn, as on the other payslips.
    print->masque.prepend("  text 110 4 90 8 bold size=14 color=#B3261E right | $MENTION$\n");
    std::vector<ValeurImprimeeGA> values = valuesOf(print->champs, salarie);
    for (std::size_t rang = 0; rang < values.size(); ++rang) {
        if (values[rang].lue.estUneDate)
            changeType(*print, int(rang) + 1, "date");
    }
    const QString masque = install(maskOf(*etat, *print));
    if (masque.isEmpty())
        return false;
    const auto value = [&](const DescripteurChamp& champ) {
        const auto rang = std::size_t(champ.NomDonnee.mid(1).toInt()) - 1;
        return rang < values.size() ? values[rang].reference(print->champs.colonnes[rang])
                                    : ValueRef();
    };
    return IMPRESS_LanceEdition(masque, value,
                                {.levels = {{0, {uneFiche, [] { return Blocs{2}; }}}},
                                 .output = pagesTo(ModeSortie::Spool, spool)}) ==
           ResultatEdition::Faite;
}

void registerTemplateReport()
{
    saveEdition({.genre = GenreEdition::DocumentGA,
                 .ecran = ecranOptions,
                 .fonction = rightOfPrinting,
                 .masque = {},
                 .fabrique = fabriqueDe<TObjetEditionGAModele>,
                 .traits = {.triDuGenerateur = true}});
    declareScreenSample(ecranOptions, [] { LanceEditionParNumero(GenreEdition::DocumentGA, 1); });
}

} // namespace ravo
