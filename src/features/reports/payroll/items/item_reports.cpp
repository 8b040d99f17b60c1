#include "features/reports/payroll/items/item_reports.h"

#include "core/datamodel/tables/pay_items.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {

namespace {

constexpr int champValeursRubrique = 58;
enum ChampTaux { TauxSalarial = 21, TauxPatronal = 22, TauxGlobal = 23 };
constexpr int labelTotal = 109;
constexpr int tableTotaux = 5400; // by type of item
constexpr int tableTitres = 5401; // by kind of report
constexpr int tableMontants = 5405;

bool isTotalled(const F_RUB& item, Element element)
{
    return operandeDeRubrique(item, element).flags & IndicateurElement::Totalise;
}

} // namespace

void TObjetEditionRubriques::CreeEnvironnement()
{
    TObjetEditionConstanteOuRubrique::CreeEnvironnement();
    titre = LibelleCodeTable(tableTitres, genre + 1);
    index = DonneIndexParcours(true);
    derniereCaisse = 0; // to the last
    avecTotaux = avecTotalGeneral = pageParGroupe = true;
    exclus.emplace();
    if (genre == GenreEdition::Rubriques)
        montantsMontres.push_back(TypeValeur::Nombre);
}

void TObjetEditionRubriques::EnregistreGestionnaires()
{
    TObjetEditionConstanteOuRubrique::EnregistreGestionnaires();
    bind("filtre", filtre);
    choixRetenus << "filtre";
    // The titles of a column's amounts, which handler 52 leaves out where there is no column.
    int code = 0;
    for (const char* name : {"titreNombre", "titreBase", "titreSalarial", "titrePatronal"})
        bindComputed(name, [text = LibelleCodeTable(tableMontants, ++code)] { return text; });
    bindComputed("repere", [this] { return repereDe(*rubrique); });
    bindComputed("legende", [this] {
        // A heading comes before the first record of its pass.
        if (etat == Etat::Debut)
            composeLignes();
        const bool needed = std::ranges::any_of(lignesDeLaPasse_, [this](const Ligne& ligne) {
            return !repereDe(*ligne.item).isEmpty();
        });
        return needed ? programText(u"EDIREP") : QString();
    });
    // The payslip's own gross stands under a total of the lines that the user kept.
    bindComputed("totalDuType", [this] {
        const QString total = LibelleCodeTable(tableTotaux, sectionOf(*rubrique));
        return exclus->count() == 0 ? total : programText(u"PRV001").arg(total);
    });
    bindComputed("choisies", [this] {
        return exclus->count() == 0 ? QString() : programText(u"PRV001").arg(QString()).trimmed();
    });
    onField(champValeursRubrique, [this](FieldCall& call) { return EDICHP_ValeursRubrique(call); });
}

void TObjetEditionRubriques::PrepareSelection()
{
    TObjetEditionConstanteOuRubrique::PrepareSelection();
    rubriques.clear();
    for (const F_RUB& item : records(rubrique, index)) {
        if (retient(item))
            rubriques.push_back(item);
    }
    std::ranges::stable_sort(rubriques, {}, sectionOf);
    readCaisse(0);
}

bool TObjetEditionRubriques::retient(const F_RUB& item) const
{
    if (parCaisse() && (item.RU_type != RubriqueCotisation || item.RU_Caisse < premiereCaisse ||
                        (derniereCaisse != 0 && item.RU_Caisse > derniereCaisse)))
        return false;
    if (exclus->contains(item.NoEnreg))
        return false;
    return filtre == Filtre::Toutes ||
           (item.RU_activite && (filtre == Filtre::Actives || item.RU_imprimable != NonImprimee));
}

// Gains and contributions are positive; deductions and reliefs negative.
void TObjetEditionRubriques::takeRubrique(const F_RUB& item)
{
    *rubrique = item;
    cleLigne = {item.RU_Rubrique};
    avecSigne = item.RU_type != RubriqueCotisation;
    facteur = avecSigne == bool(item.RU_gain) ? 1 : -1;
}

bool TObjetEditionRubriques::hasMontant(Colonne& colonne)
{
    return std::ranges::any_of(montantsMontres, [&](int type) {
        return valeurDe({colonne, type}) != 0;
    });
}

// A base counts only with an amount, or its total would depend on who shares the page.
double TObjetEditionRubriques::ValeurCumul(const CelluleEdition& cellule)
{
    const bool isBase =
        cellule.type == TypeValeur::Base || cellule.type == TypeValeur::BaseCotisation;
    if (isBase && !lignesAZero && !hasMontant(cellule.colonne))
        return 0;
    const bool hasSeveralPrices = cellule.type == TypeValeur::Base &&
                                  baseIsPrice(rubrique->RU_Formule) &&
                                  rubriquesDe(cellule.colonne).bulletins(rubrique->RU_Rubrique) > 1;
    return hasSeveralPrices ? prixMoyen(cellule.colonne)
                            : TObjetEditionConstanteOuRubrique::ValeurCumul(cellule);
}

double TObjetEditionRubriques::prixMoyen(Colonne& colonne)
{
    constexpr double percent = 100;
    const auto value = [&](Element element) {
        return rubriquesDe(colonne).valeur(rubrique->RU_Rubrique, int(element));
    };
    const bool hasRate = roleInFormula(rubrique->RU_Formule, Element::TauxSalarial) == Role::Factor;
    const double units =
        value(Element::Nombre) * (hasRate ? value(Element::TauxSalarial) / percent : 1);
    return units == 0 ? 0 : std::abs(value(Element::MontantSalarial) / units);
}

std::vector<CleLigne> TObjetEditionRubriques::lignesDeLaRubrique()
{
    if (lignesAZero || std::ranges::any_of(colonnes, [this](Colonne& c) { return hasMontant(c); }))
        return {cleLigne};
    return {};
}

void TObjetEditionRubriques::composeLignes()
{
    lignesDeLaPasse_.clear();
    for (const F_RUB& item : rubriques) {
        takeRubrique(item);
        for (const CleLigne& cle : lignesDeLaRubrique())
            lignesDeLaPasse_.push_back({&item, cle});
    }
    ligne_ = 0;
}

bool TObjetEditionRubriques::FicheSuivante(bool premiere)
{
    if (premiere) {
        composeLignes();
    } else if (!retenue) {
        // The buffers stay on the group that ends, for its totals.
        retenue = finishGroupe(ligne_++);
        if (retenue)
            return ligne_ < lignesDeLaPasse_.size();
    }
    if (ligne_ >= lignesDeLaPasse_.size())
        return false;

    const Ligne& ligne = lignesDeLaPasse_[ligne_];
    takeRubrique(*ligne.item);
    cleLigne = ligne.cle;
    if (parCaisse() && caisse->KE_Code != ligne.item->RU_Caisse)
        readCaisse(ligne.item->RU_Caisse);
    return true;
}

// What is paid or withheld after the contributions has no total of its own.
bool TObjetEditionRubriques::finishGroupe(std::size_t ligne) const
{
    const F_RUB& item = *lignesDeLaPasse_[ligne].item;
    const F_RUB* next =
        ligne + 1 < lignesDeLaPasse_.size() ? lignesDeLaPasse_[ligne + 1].item : nullptr;
    if (parCaisse())
        return !next || next->RU_Caisse != item.RU_Caisse;
    return sectionOf(item) != RubriqueNet && (!next || sectionOf(*next) != sectionOf(item));
}

void TObjetEditionRubriques::readCaisse(int code)
{
    PoseCleNumero(*caisse, code);
    if (code != 0 && found(SCHERCHER(caisse, 1)))
        return;
    PoseCleNumero(*caisse, code);
    if (code == 0)
        caisse->KE_Intitule1 = programText(u"EDISCA");
}

// A total is never added to the lines that it sums. The ledger adds up what a payslip does.
bool TObjetEditionRubriques::CompteDansLesTotaux(const CelluleEdition& cellule)
{
    if (rubrique->RU_Formule == FormuleTotal || estDansUneAutre(*rubrique))
        return false;
    if (genre != GenreEdition::Rubriques && rubrique->RU_imprimable == Commentaire)
        return false;
    if (genre != GenreEdition::LivreDePaie && genre != GenreEdition::RubriquesParPeriode)
        return true;
    const bool employer = cellule.type == TypeValeur::MontantPatronal;
    return rubrique->RU_imprimable != NonImprimee &&
           isTotalled(*rubrique, employer ? Element::MontantPatronal : Element::MontantSalarial);
}

// "*" for a line that a payslip does not add up.
QString TObjetEditionRubriques::repereDe(const F_RUB& item) const
{
    const bool apart =
        item.RU_imprimable == NonImprimee || item.RU_imprimable == Commentaire ||
        item.RU_Formule == FormuleTotal || estDansUneAutre(item) ||
        !isTotalled(item, Element::MontantSalarial) ||
        (item.RU_type == RubriqueCotisation && !isTotalled(item, Element::MontantPatronal));
    return apart ? "*" : "";
}

// The rates: those of the line on a statement, else those that the item defines.
Answer TObjetEditionRubriques::EDICHP_ValeursRubrique(FieldCall& call)
{
    const int numero = call.field.CodeChamp;
    if (call.field.CodeFile == F_RUB::table().number() || numero < TauxSalarial ||
        numero > TauxGlobal)
        return Answer::Yes;
    if (roleInFormula(rubrique->RU_Formule, Element::TauxSalarial) == Role::Unused)
        return Answer::No;

    double sum = 0;
    for (const auto& [champ, own, defined] :
         {std::tuple{TauxSalarial, cleLigne.tauxSalarial, rubrique->RU_Elements_.TauxSalarial},
          std::tuple{TauxPatronal, cleLigne.tauxPatronal, rubrique->RU_Elements_.TauxPat}}) {
        if (numero != champ && numero != TauxGlobal)
            continue;
        if (detail && defined.isCode()) {
            call.value.setText(programText(u"EDICAL"));
            return yesIf(call.value.operand() || call.value.isText());
        }
        sum += detail ? defined.value() : own;
    }
    call.value.setNumber(sum);
    return yesIf(sum != 0);
}

// A fund that goes on over a page is named again.
void TObjetEditionRubriques::BlocsDebutImpression(Blocs& blocs)
{
    TObjetEditionConstanteOuRubrique::BlocsDebutImpression(blocs);
    if (parCaisse() && (etat == Etat::Fiche || etat == Etat::TotauxGroupe))
        blocs.set(BlocEdition::PremiereFiche);
}

void TObjetEditionRubriques::BlocsFiche(Blocs& blocs)
{
    if (premiereDuGroupe)
        blocs.set(BlocEdition::PremiereFiche);
    blocs.set(BlocEdition::Fiche);
}

void TObjetLivreDePaie::CreeEnvironnement()
{
    TObjetEditionRubriques::CreeEnvironnement();
    TRIS_AjouteCritereSansMarque(traitement, GenreCritere::Etablissement, 1, true, true);
}

void TObjetEditionPeriodes::CreeEnvironnement()
{
    modePeriode = ModePeriode::Dates;
    TObjetEditionRubriques::CreeEnvironnement();
    ecranDeSuivi = ecranImpression;
    avecTotaux = false;
    montantsMontres = {TypeValeur::MontantSalarial};
    bind("periodicite", periodicite);
}

void TObjetEditionPeriodes::AvantTri()
{
    std::vector<ColonnePeriode> periodes = colonnesDePeriode(periode(), periodicite);
    periodes.push_back({periode(), LibelleCodeC(labelTotal)});
    for (LigneSelection ligne : std::exchange(lignes, {})) {
        for (const ColonnePeriode& colonne : periodes) {
            ligne.periode = colonne.periode;
            ligne.libellePeriode = colonne.libelle;
            lignes.push_back(ligne);
            ++ligne.rang;
        }
    }
}

const AtStartUp atStartUp([] {
    enum Ecran { Livre = 5400, Periodes = 5402 };
    const auto registers = [](int commande, const DescriptionEdition& description) {
        registerReport({.numero = commande, .travaux = {Travail::LectureDuPlan}}, description);
    };
    using namespace GenreEdition;
    registers(150, {LivreDePaie, Livre, 0, "LIVRE", fabriqueDe<TObjetLivreDePaie>});
    registers(151, {Rubriques, Livre, 0, "ETATRUB", fabriqueDe<TObjetEditionRubriques>});
    registers(157, {RubriquesParPeriode,
                    Periodes,
                    0,
                    "PERIODES",
                    fabriqueDe<TObjetEditionPeriodes>,
                    {.exerciceParDossier = true}});
});

} // namespace ravo
