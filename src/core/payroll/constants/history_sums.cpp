#include "core/payroll/constants/history_sums.h"

#include "core/datamodel/company/closing_modes.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_SEL.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/constants/payslip_line.h"

namespace ravo {

namespace {

struct TPaquetFichiers : TObjectOFIC {
    void Ouverture() override { files.RouvreItems(); }
    void Fermeture() override { files.FermeItems(); }

    TBaseF files;
};

TBaseF& historyFiles(FileOwner& owner)
{
    auto* pack = OFIC_DonneObjet<TPaquetFichiers>(owner, ObjectNumber::Files);
    if (!pack)
        pack = owner.files().AjouteObjet(std::make_unique<TPaquetFichiers>(), ObjectNumber::Files);
    return pack->files;
}

// Counted from January of the current calendar year, which is 1; earlier months are below 1.
int firstMonthOf(const DescripteurPeriode& periode, int premierMois)
{
    const F_PAI& pai = parametresPaie();
    const int current = pai.PP_MoisEnCours;
    const auto yearStart = [current](int month) { return current < month ? month - 12 : month; };
    const int n = periode.numero;

    if (periode.type == DescripteurPeriode::Mois) {
        if (n == 0 || n > 12)
            return n == 0 ? current : current - (n - 12);
        return yearStart(pai.PP_DebutAnnee) + (n - pai.PP_DebutAnnee + 12) % 12;
    }
    const int start = yearStart(premierMois);
    if (periode.type == DescripteurPeriode::Annee)
        return start;
    const int currentQuarter = (current - start) / 3;
    return start + 3 * (n == 0 ? currentQuarter : n > 4 ? currentQuarter - (n - 4) : n - 1);
}

std::array<QString, 5> organisationOf(const auto& record)
{
    return {record.OR_Departement, record.OR_Service, record.OR_Unite, record.OR_Categorie,
            record.ET_Etablissement};
}

// What the open payslip holds of an item or a cumul.
struct OpenValues {
    double current = 0;
    TotauxElement totals;
};

double sumOfTotals(const F_SAL& salarie, const DemandeCumul& demande, const OpenValues& open)
{
    const double current = demande.complet || isCalculated(salarie) ? open.current : 0;
    // The monthly closing has already moved the month into the quarter and the year.
    const double month = salarie.SA_Etat_Paie == EtatPaie::Cloture ? 0 : open.totals.mois;
    switch (demande.selecteur) {
    case SelecteurPeriode::Mois:
        return open.totals.mois + current;
    case SelecteurPeriode::Trimestre:
        return open.totals.trimestre + current + month;
    case SelecteurPeriode::Annee:
        return open.totals.annee + current + month;
    default:
        return current;
    }
}

// Calls `visit` on his payslips closed within the period, in order. False when there is a later
// one: the open payslip is then later still.
bool walkClosed(TBaseF& files, const F_SAL& salarie, const Periode& periode,
                const std::function<void(const F_HAFF&)>& visit)
{
    const auto bulletins = files.add<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, salarie.SA_No_Salarie, periode.debut, 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date > periode.fin)
            return bulletin.HA_Date == DateSansFin;
        visit(bulletin);
    }
    return true;
}

double sumOverPeriod(TBaseF& files, const F_SAL& salarie, const DemandeCumul& demande,
                     const OpenValues& open, const std::function<double(const F_HAFF&)>& closed)
{
    if (!readsHistory(demande))
        return sumOfTotals(salarie, demande, open);
    double sum = 0;
    const bool last = walkClosed(files, salarie, demande.periode, [&](const F_HAFF& bulletin) {
        if (!demande.filtre || demande.filtre(salarie, bulletin))
            sum += closed(bulletin);
    });
    return last && countsOpenPayslip(salarie, demande) ? sum + open.current : sum;
}

OpenValues openValuesOf(const LigneBulletin& ligne, const std::vector<Element>& elements)
{
    OpenValues open;
    for (const Element element : elements) {
        if (!ligne.has(element))
            continue;
        const TotauxElement totals = ligne.totaux(element).value_or(TotauxElement());
        open.current += ligne.valeur(element);
        open.totals.mois += totals.mois;
        open.totals.trimestre += totals.trimestre;
        open.totals.annee += totals.annee;
    }
    return open;
}

template <typename R>
double storedColumn(const File<R>& history, const std::vector<Element>& elements)
{
    if (!found(SCHERCHER(history, 1)))
        return 0;
    double sum = 0;
    for (const Element element : elements) {
        if (const Real* value = valeurHistorique(*history, element))
            sum += *value;
    }
    return sum;
}

// What the item comes to on a closed payslip.
double closedValue(TBaseF& files, const F_RUB& rubrique, const std::vector<Element>& elements,
                   const F_HAFF& bulletin)
{
    if (rubrique.RU_type == RubriqueCotisation) {
        const auto history = files.add<F_HCOT>();
        PrepareCleHistoCotisation(*history, bulletin.SA_No_Salarie, rubrique.RU_Rubrique,
                                  bulletin.HA_Date, bulletin.HA_TypeDuBulletin);
        return storedColumn(history, elements);
    }
    const auto history = files.add<F_HBNS>();
    PrepareCleHistoRubrique(*history, bulletin.SA_No_Salarie, rubrique.RU_Rubrique,
                            bulletin.HA_Date, bulletin.HA_TypeDuBulletin);
    return storedColumn(history, elements);
}

OpenValues openItem(FileOwner& owner, const F_RUB& rubrique, const std::vector<Element>& elements,
                    const DemandeCumul& demande)
{
    return openValuesOf(
        LigneBulletin(demande.bulletin ? *demande.bulletin : Get_PBulletinSalarie(owner), rubrique),
        elements);
}

// Item 0 is the owner's current one; null for an unknown item.
const F_RUB* itemOf(FileOwner& owner, int rubrique)
{
    if (rubrique == 0)
        return &*ownerFile<F_RUB>(owner);
    const auto rubriques = historyFiles(owner).add<F_RUB>();
    PrepareCleRubrique(*rubriques, rubrique);
    return found(SCHERCHER(rubriques, 2)) ? &*rubriques : nullptr;
}

// The days that the first and the last payslip with a value were paid for.
Periode daysPaid(FileOwner& owner, const F_SAL& salarie, int rubrique, int colonne,
                 const Periode& periode)
{
    Periode days;
    const F_RUB* item = itemOf(owner, rubrique);
    if (!item)
        return days;
    TBaseF& files = historyFiles(owner);
    const std::vector<Element> elements = elementsOfColumn(colonne);
    const auto add = [&](DayNumber debut, DayNumber fin) {
        days = {days.debut == 0 ? debut : days.debut, std::max(days.fin, fin)};
    };
    walkClosed(files, salarie, periode, [&](const F_HAFF& bulletin) {
        if (closedValue(files, *item, elements, bulletin) != 0)
            add(bulletin.HA_DebutPaiement, bulletin.HA_FinPaiement);
    });
    if (UTILGA_ValeurBulletinEnCours(owner, salarie, rubrique, colonne, {periode}) != 0) {
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        add(mois.debut, mois.fin);
    }
    return days;
}

} // namespace

F_HAFF currentAssignment(const F_SAL& salarie)
{
    F_HAFF affectation;
    affectation.OR_Departement = salarie.OR_Departement;
    affectation.OR_Service = salarie.OR_Service;
    affectation.OR_Unite = salarie.OR_Unite;
    affectation.OR_Categorie = salarie.OR_Categorie;
    affectation.ET_Etablissement = salarie.ET_Etablissement;
    return affectation;
}

bool readsHistory(const DemandeCumul& demande)
{
    return demande.selecteur == SelecteurPeriode::Dates ||
           (demande.periode.debut != 0 && demande.periode.fin != 0);
}

bool countsOpenPayslip(const F_SAL& salarie, const DemandeCumul& demande)
{
    return !demande.sansBulletinEnCours && demande.periode.debut != DateSansFin &&
           EstDansMoisDePaie(demande.periode.debut, demande.periode.fin) &&
           (demande.complet || isCalculated(salarie)) &&
           (!demande.filtre || demande.filtre(salarie, currentAssignment(salarie)));
}

std::vector<Element> elementsOfColumn(int colonne)
{
    if (colonne == ColonneRubrique::TauxGlobal)
        return {Element::TauxSalarial, Element::TauxPatronal};
    if (colonne == ColonneRubrique::MontantGlobal)
        return {Element::MontantSalarial, Element::MontantPatronal};
    const int column = colonne >= ColonneRubrique::Plafond
                           ? colonne - ColonneRubrique::Plafond + int(Element::Plafond)
                           : colonne;
    // The history has no column for the yearly base: the contribution base takes its place.
    return {column == int(Element::Assiette) ? Element::BaseCotisation : Element(column)};
}

Periode bornesDePeriode(const DescripteurPeriode& periode, int premierMois)
{
    if (periode.type < DescripteurPeriode::Mois || periode.type > DescripteurPeriode::Annee)
        return periode.bornes;
    const int months = std::array{1, 3, 12}[periode.type - DescripteurPeriode::Mois];
    const int first = firstMonthOf(periode, premierMois);
    const int year = parametresPaie().PP_AnneeEnCours - periode.anneesAvant;
    return {JourDepuisDate(1, first, year), JourDepuisDate(0, first + months, year)};
}

int premierMoisSelonCloture(int modeCloture, int moisClotureConges)
{
    const Class_PAI& pai = SocieteCourante->DonnePAI();
    if (modeCloture == ModeTotaux::SansFin)
        return pai->PP_MoisEnCours;
    const int mois = pai.DonneMoisDeReference(modeCloture, moisClotureConges);
    return mois != 0 ? mois : pai->PP_DebutAnnee.get();
}

DayNumber UTILGA_CalculeBornesPeriode(FileOwner& owner, DescripteurPeriode& periode,
                                      ReferencePeriode reference)
{
    int premierMois = parametresPaie().PP_DebutAnnee;
    if (reference != ReferencePeriode::AnneeDePaie) {
        const int mode = reference == ReferencePeriode::Rubrique
                             ? ownerFile<F_RUB>(owner)->RU_Cloture
                             : lowByte(ownerFile<F_CST>(owner)->CT_Operande3);
        premierMois = premierMoisSelonCloture(
            mode, SocieteCourante->DonnePAI().DonneMoisClotureConges(owner));
    }
    periode.bornes = bornesDePeriode(periode, premierMois);
    return periode.bornes.fin;
}

FiltreAffectation UTILGA_FiltreAffectation(FileOwner& owner)
{
    return [selection = ownerFile<F_SEL>(owner)](const F_SAL& salarie, const F_HAFF& bulletin) {
        const auto now = organisationOf(salarie);
        const auto then = organisationOf(bulletin);
        const int count = std::min<int>(selection->SE_NbCriteres, selection->SE_Ventil.size());
        for (int index = 0; index < count - 1; ++index) {
            const std::size_t level = selection->SE_Ventil[index].No - 1;
            if (level < now.size() && now[level] != then[level])
                return false;
        }
        return true;
    };
}

double UTILGA_CumulRubriquePeriode(FileOwner& owner, const F_SAL& salarie, int rubrique,
                                   int colonne, const DemandeCumul& demande)
{
    const F_RUB* item = itemOf(owner, rubrique);
    return item ? UTILGA_CumulRubriquePeriode(owner, salarie, *item, colonne, demande) : 0;
}

double UTILGA_CumulRubriquePeriode(FileOwner& owner, const F_SAL& salarie, const F_RUB& rubrique,
                                   int colonne, const DemandeCumul& demande)
{
    TBaseF& files = historyFiles(owner);
    const std::vector<Element> elements = elementsOfColumn(colonne);
    return sumOverPeriod(
        files, salarie, demande, openItem(owner, rubrique, elements, demande),
        [&](const F_HAFF& bulletin) { return closedValue(files, rubrique, elements, bulletin); });
}

double UTILGA_ValeurBulletinEnCours(FileOwner& owner, const F_SAL& salarie, int rubrique,
                                    int colonne, const DemandeCumul& demande, DayNumber premierJour)
{
    const F_RUB* item = itemOf(owner, rubrique);
    return item && demande.periode.fin >= premierJour && countsOpenPayslip(salarie, demande)
               ? openItem(owner, *item, elementsOfColumn(colonne), demande).current
               : 0;
}

DayNumber UTILGA_PremierePaieRubrique(FileOwner& owner, const F_SAL& salarie, int rubrique,
                                      int colonne, const Periode& periode)
{
    return daysPaid(owner, salarie, rubrique, colonne, periode).debut;
}

DayNumber UTILGA_DernierePaieRubrique(FileOwner& owner, const F_SAL& salarie, int rubrique,
                                      int colonne, const Periode& periode)
{
    return daysPaid(owner, salarie, rubrique, colonne, periode).fin;
}

double UTILGA_CumulCumulPeriode(FileOwner& owner, const F_SAL& salarie, int cumul,
                                const DemandeCumul& demande)
{
    OpenValues open;
    if (const F_CUMSAL* ligne = CSAL_X_Lire_Cum_sal(
            demande.cumuls ? *demande.cumuls : Get_PCumulSalarie(owner), cumul)) {
        const TValeursPeriodes& values = ligne->VB_.ValeurCum_;
        open = {values.Intermediaire, {values.Mois, values.Trimestre, values.Annee}};
    }
    TBaseF& files = historyFiles(owner);
    return sumOverPeriod(files, salarie, demande, open, [&](const F_HAFF& bulletin) {
        const auto history = files.add<F_HCUM>();
        PrepareCleHistoConstante(*history, bulletin.SA_No_Salarie, cumul, bulletin.HA_Date,
                                 bulletin.HA_TypeDuBulletin);
        return found(SCHERCHER(history, 1)) ? history->HU_ValeurCumul.get() : 0;
    });
}

} // namespace ravo
