#include "features/import/rules/kinds/pay/past_pay.h"

#include "core/database/generated.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/modification_stamp.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/calculation/departure_items.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/employee_closing.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "features/import/rules/kinds/records/record_kinds.h"
#include "features/import/rules/report.h"

#include <cmath>

namespace ravo {
namespace {

using namespace ErreurImportation;

// Replaces a stored value by one that was given, and answers by how much it changed.
double replace(Real& stored, double given)
{
    if (std::isnan(given))
        return 0;
    const double change = given - stored;
    stored = given;
    return change;
}

struct Periodes {
    double mois = 0;
    double trimestre = 0;
    double annee = 0;
};

TotauxDuJour totalsOf(const ContexteEvaluation& contexte, DayNumber date, int mode)
{
    return totauxDuJour(date, mode, contexte.donnees->moisClotureConges(*contexte.fiche),
                        contexte.fiche->FP_Salaire_.EtaPaie);
}

template <typename Sums>
void remplaceTout(Sums& stored, const Sums& given)
{
    replace(stored.Mois, given.Mois);
    replace(stored.Trimestre, given.Trimestre);
    replace(stored.Annee, given.Annee);
}

// Totals that come from a closing are not replaced: the months that made them are on file.
bool hasClosedMonths(const ContexteEvaluation& contexte)
{
    return contexte.fiche->FP_Salaire_.Clot & IndicateurCloture::DejaCloture;
}

void markMoisClos(const ContexteEvaluation& contexte)
{
    constexpr Byte closed = IndicateurCloture::DejaCloture | IndicateurCloture::DansLAnnee;
    contexte.fiche->FP_Salaire_.Clot |= closed;
}

template <typename Sums>
void add(Sums& sums, const Periodes& ecarts)
{
    sums.Mois += ecarts.mois;
    sums.Trimestre += ecarts.trimestre;
    sums.Annee += ecarts.annee;
}

bool ajouteAuCumul(ContexteEvaluation& contexte, int numero, const Periodes& ecarts)
{
    F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(*contexte.cumuls, numero);
    if (!cumul)
        return false;
    add(cumul->VB_.ValeurCum_, ecarts);
    return CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *cumul);
}

// Whether the cumul was given apart, and not made up by the items that feed it. It stands then,
// whichever list was imported first.
bool isDonneApart(const ContexteEvaluation& contexte, int numero)
{
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
    if (!cumul)
        return false;
    const bool patronal = isCumulPatronal(numero);
    double ofItems = 0;
    const auto add = [&](int code, double montant) {
        if (const F_RUB* rubrique = contexte.donnees->rubrique(code))
            ofItems += sensDuCumul(*rubrique, numero) * montant;
    };
    for (const F_BNSSAL* line : contexte.bulletin->lignes<F_BNSSAL>())
        add(line->RB_Numero, patronal ? 0 : line->RB_Rub_.Val_Monsal_annee.get());
    for (const F_COTSAL* line : contexte.bulletin->lignes<F_COTSAL>()) {
        const auto& rub = line->CB_Rub_;
        add(line->CB_Numero, (patronal ? rub.Montantpar_ : rub.Montantsal_).Annee);
    }
    constexpr double cent = 0.01;
    return std::abs(cumul->VB_.ValeurCum_.Annee - ofItems) >= cent;
}

// A regularised employee pays on the year so far: with the past bases alone, the next payslip would
// give back what was paid on them.
bool manqueLePlafond(const ContexteEvaluation& contexte, const F_RUB& rubrique, double base,
                     double plafond, double assiette)
{
    const bool plafonnee = rubrique.RU_plafond.isCode() || rubrique.RU_plafond.value() != 0;
    return contexte.fiche->FP_Salaire_.RegulSystematique && plafonnee && !std::isnan(base) &&
           base != 0 && (std::isnan(plafond) || std::isnan(assiette));
}

// Unless they are given, the upper brackets end as those of a payslip do: at multiples of the
// ceiling.
void completeTranches(ContexteEvaluation& contexte, const F_RUB& rubrique, double plafond, Real& tb,
                      Real& tc)
{
    const auto complete = [&](Real& limite, Element element, double defaut) {
        const Operand& own = operandeDeRubrique(rubrique, element);
        if (std::isnan(limite))
            limite = plafond * CALCCST_CalculUneConstante(
                                   contexte, own.isEntered() ? own : Operand::ofValue(defaut));
    };
    if (std::isnan(plafond) || rubrique.RU_RapportsTBTC)
        return;
    complete(tb, Element::RapportTB, parametresPaie().PP_RapportTB);
    complete(tc, Element::RapportTC, parametresPaie().PP_RapportTC);
}

// The other lines of his payslip that go by the same ceiling. A printed payslip leaves out those
// with no amount, but the pay of the year is shared out by the ceilings and bases of them all.
std::vector<const F_RUB*> autresDuPlafond(const ContexteEvaluation& contexte, const F_RUB& rubrique)
{
    std::vector<const F_RUB*> others;
    if (!contexte.fiche->FP_Salaire_.RegulSystematique || !rubrique.RU_plafond.isCode())
        return others;
    for (const F_COTSAL* line : contexte.bulletin->lignes<F_COTSAL>()) {
        const F_RUB* other = contexte.donnees->rubrique(line->CB_Numero);
        if (other && other->RU_Rubrique != rubrique.RU_Rubrique && other->RU_plafond.isCode() &&
            other->RU_plafond.code() == rubrique.RU_plafond.code())
            others.push_back(other);
    }
    return others;
}

// Its ceiling alone may be that of another line, which may be corrected.
template <typename Totaux>
bool aDesMontants(const Totaux& rub)
{
    return rub.Basecal_.Annee != 0 || rub.Montantsal_.Annee != 0 || rub.Montantpar_.Annee != 0;
}

// --- The totals of a payslip line, and of the cumuls that the item feeds

int takeOverLigne(ContexteEvaluation& contexte, const F_COTSAL& lue)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(lue.CB_Numero);
    if (!rubrique)
        return RubriqueInconnue;
    if (hasClosedMonths(contexte))
        return DejaCloture;
    constexpr int dernierCumul = 255;
    std::vector<int> nourris;
    for (int cumul = 1; cumul <= dernierCumul; ++cumul) {
        if (sensDuCumul(*rubrique, cumul) != 0 && !isDonneApart(contexte, cumul))
            nourris.push_back(cumul);
    }
    auto given = lue.CB_Rub_;
    Periodes salariale;
    Periodes patronale;
    if (rubrique->RU_type == RubriqueCotisation) {
        if (manqueLePlafond(contexte, *rubrique, given.Basecal_.Annee, given.Plafond_.Annee,
                            given.Assiette))
            return SansPlafond;
        F_COTSAL* line = contexte.bulletin->LigneLibre<F_COTSAL>(lue.CB_Numero);
        if (!line)
            return BulletinPlein;
        for (const auto periode :
             {&TValeursPeriodes::Mois, &TValeursPeriodes::Trimestre, &TValeursPeriodes::Annee})
            completeTranches(contexte, *rubrique, given.Plafond_.*periode,
                             given.RapportTB_.*periode, given.RapportTC_.*periode);
        auto& stored = line->CB_Rub_;
        remplaceTout(stored.Basecal_, given.Basecal_);
        remplaceTout(stored.Plafond_, given.Plafond_);
        remplaceTout(stored.Plancher_, given.Plancher_);
        remplaceTout(stored.RapportTB_, given.RapportTB_);
        remplaceTout(stored.RapportTC_, given.RapportTC_);
        replace(stored.Assiette, given.Assiette);
        salariale = {replace(stored.Montantsal_.Mois, given.Montantsal_.Mois),
                     replace(stored.Montantsal_.Trimestre, given.Montantsal_.Trimestre),
                     replace(stored.Montantsal_.Annee, given.Montantsal_.Annee)};
        patronale = {replace(stored.Montantpar_.Mois, given.Montantpar_.Mois),
                     replace(stored.Montantpar_.Trimestre, given.Montantpar_.Trimestre),
                     replace(stored.Montantpar_.Annee, given.Montantpar_.Annee)};
        contexte.bulletin->MarqueModifiee(*line);
        if (!std::isnan(given.Plafond_.Annee) && !std::isnan(given.Assiette)) {
            const auto of = stored;
            for (const F_RUB* other : autresDuPlafond(contexte, *rubrique)) {
                F_COTSAL* beside = contexte.bulletin->LigneLibre<F_COTSAL>(other->RU_Rubrique);
                if (!beside || aDesMontants(beside->CB_Rub_))
                    continue;
                beside->CB_Rub_.Plafond_ = of.Plafond_;
                beside->CB_Rub_.RapportTB_ = of.RapportTB_;
                beside->CB_Rub_.RapportTC_ = of.RapportTC_;
                beside->CB_Rub_.Assiette = of.Assiette;
                contexte.bulletin->MarqueModifiee(*beside);
            }
        }
    } else {
        F_BNSSAL* line = contexte.bulletin->LigneLibre<F_BNSSAL>(lue.CB_Numero);
        if (!line)
            return BulletinPlein;
        auto& stored = line->RB_Rub_;
        salariale = {replace(stored.Val_Monsal_Mois, given.Montantsal_.Mois),
                     replace(stored.Val_Monsal_Trim, given.Montantsal_.Trimestre),
                     replace(stored.Val_Monsal_annee, given.Montantsal_.Annee)};
        contexte.bulletin->MarqueModifiee(*line);
    }
    for (const int cumul : nourris) {
        const int sens = sensDuCumul(*rubrique, cumul);
        const Periodes& from = isCumulPatronal(cumul) ? patronale : salariale;
        if (!ajouteAuCumul(contexte, cumul,
                           {sens * from.mois, sens * from.trimestre, sens * from.annee}))
            return BulletinPlein;
    }
    return 0;
}

int takeOverCumul(ContexteEvaluation& contexte, const F_CUMSAL& lue)
{
    F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(*contexte.cumuls, lue.VB_Numero);
    if (!contexte.donnees->constanteDuCumul(lue.VB_Numero))
        return ElementInconnu;
    if (hasClosedMonths(contexte))
        return DejaCloture;
    if (!cumul)
        return BulletinPlein;
    TValeursPeriodes& stored = cumul->VB_.ValeurCum_;
    const TValeursPeriodes& given = lue.VB_.ValeurCum_;
    replace(stored.Intermediaire, given.Intermediaire);
    replace(stored.Mois, given.Mois);
    replace(stored.Trimestre, given.Trimestre);
    replace(stored.Annee, given.Annee);
    return CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *cumul) ? 0 : int(BulletinPlein);
}

// --- A closed month

// A day may have more than one payslip, where a new closing makes another one.
int rangDuBulletin(const F_HAFF& bulletin)
{
    return parametresPaie().PP_TypeDeCloture ? bulletin.HA_TypeDuBulletin : 0;
}

int rangDuBulletin(const LigneDeFiche& affectation)
{
    return rangDuBulletin(*reinterpret_cast<const F_HAFF*>(affectation.octets.data()));
}

// The payslip of that day, which says where he worked.
bool writeAffectation(ContexteEvaluation& contexte, DayNumber date, const LigneDeFiche& lue)
{
    const auto bulletins = contexte.donnees->file<F_HAFF>();
    const int rang = rangDuBulletin(lue);
    PrepareCleHistoAffectation(bulletins, contexte.salarie->SA_No_Salarie, date, rang);
    if (found(SCHERCHER(bulletins, 1))) {
        const F_HAFF stored = *bulletins;
        lue.putInto(bulletins.buffer());
        bulletins->HA_TypeDuBulletin = Byte(rang);
        return *bulletins == stored || written(SMODIFIER(bulletins));
    }
    const F_SAL& salarie = *contexte.salarie;
    PrepareCleHistoAffectation(bulletins, salarie.SA_No_Salarie, date, rang);
    bulletins.setRecordNumber(0);
    bulletins->SA_Matricule = salarie.SA_Matricule;
    bulletins->OR_Departement = salarie.OR_Departement;
    bulletins->OR_Service = salarie.OR_Service;
    bulletins->OR_Unite = salarie.OR_Unite;
    bulletins->OR_Categorie = salarie.OR_Categorie;
    bulletins->ET_Etablissement = salarie.ET_Etablissement;
    bulletins->HA_TauxAT = contexte.fiche->FP_DAS_.Taux_AT;
    bulletins->HA_ModePaiement = contexte.fiche->FP_Salaire_.ModeDePayement;
    bulletins->HA_DateEnregistrementHeures = contexte.fiche->FP_GHR_DateDerEnreg;
    bulletins->HA_DebutPaiement = DonneDebutDeMois(date);
    bulletins->HA_FinPaiement = bulletins->HA_DatePaiement = date;
    bulletins->HA_Devise = parametresPaie().PP_MonnaieTenuePaie.Code;
    bulletins->HA_FlagsBulletin = bulletinTransfere; // the other program has booked it
    bulletins->HA_ModiFiche_ = modificationActuelle();
    lue.putInto(bulletins.buffer());
    bulletins->HA_TypeDuBulletin = Byte(rang);
    return written(SCREER(bulletins));
}

Periode joursDe(const F_HAFF& bulletin)
{
    return {bulletin.HA_DebutPaiement, std::max(bulletin.HA_FinPaiement, bulletin.HA_Date)};
}

// Those of the payslip that the line is about.
Periode joursDonnes(DayNumber date, const LigneDeFiche& affectation)
{
    const auto& lue = *reinterpret_cast<const F_HAFF*>(affectation.octets.data());
    const DayNumber debut = lue.HA_DebutPaiement, fin = lue.HA_FinPaiement;
    return {debut != 0 ? debut : DonneDebutDeMois(date), fin != 0 ? fin : date};
}

bool seRecoupent(const Periode& a, const Periode& b)
{
    return a.debut <= b.fin && b.debut <= a.fin;
}

// Why the line can't be history that another program made; 0 if it can.
int refusDuMois(ContexteEvaluation& contexte, DayNumber date, const Periode& jours)
{
    if (date == 0 || date > SocieteCourante->DonnePAI().DonneMoisDePaie().fin)
        return DateAVenir;
    const bool payeIci = std::ranges::any_of(
        bulletinsClotures(*contexte.donnees, contexte.salarie->SA_No_Salarie),
        [&](const F_HAFF& each) { return !isRepris(each) && seRecoupent(joursDe(each), jours); });
    return payeIci ? int(PayeIci) : 0;
}

// Writes the record that is in the file's buffer, or deletes it when it holds nothing any more.
template <typename R>
bool store(const File<R>& file, bool exists, bool empty)
{
    if (empty)
        return !exists || written(SDETRUIRE(file));
    return written(exists ? SMODIFIER(file) : SCREER(file));
}

template <typename R, typename PrepareKey>
int takeOverMoisDeRubrique(ContexteEvaluation& contexte, const F_HCOT& lue,
                           const LigneDeFiche& affectation, const F_RUB& rubrique,
                           PrepareKey prepareKey)
{
    const auto months = contexte.donnees->file<R>();
    const auto key = [&] {
        prepareKey(months, contexte.salarie->SA_No_Salarie, lue.HC_Rubrique, lue.HC_Date,
                   rangDuBulletin(affectation));
    };
    key();
    const bool exists = found(SCHERCHER(months, 1));
    if (!exists) {
        if (rubrique.RU_type == RubriqueCotisation &&
            manqueLePlafond(contexte, rubrique, lue.HC_Base, lue.HC_.Plafond, lue.HC_.ValeurBase))
            return SansPlafond;
        key();
        months.setRecordNumber(0);
        months->SA_Matricule = contexte.salarie->SA_Matricule;
    }
    F_HCOT given = lue;
    if (rubrique.RU_type == RubriqueCotisation)
        completeTranches(contexte, rubrique, given.HC_.Plafond, given.HC_.Rapport_TB,
                         given.HC_.Rapport_TC);
    bool empty = true;
    EcartsDeLigne ecarts;
    for (int i = 0; i <= int(Element::BaseCotisation); ++i) {
        const Element element = Element(i);
        Real* stored = valeurHistorique(*months, element);
        const Real* typed = valeurHistorique(given, element);
        if (stored && typed)
            ecarts[element] = replace(*stored, *typed);
        empty &= !stored || *stored == 0;
    }
    if (!store(months, exists, empty) || !writeAffectation(contexte, lue.HC_Date, affectation))
        return EcritureRefusee;
    markMoisClos(contexte);

    return carryEcarts(*contexte.bulletin, rubrique, ecarts,
                       totalsOf(contexte, lue.HC_Date, rubrique.RU_Cloture))
               ? 0
               : int(BulletinPlein);
}

// A month that a former file completed has none: its ceiling follows the corrected one.
bool aDesMontants(const F_HCOT& mois)
{
    return std::ranges::any_of(std::array{mois.HC_Nombre, mois.HC_Base, mois.HC_Taux_Salarial,
                                          mois.HC_Montant_Salarial, mois.HC_Taux_Patronal,
                                          mois.HC_Montant_Patronal},
                               [](double valeur) { return valeur != 0; });
}

// An item that the payslip of that day left out had its ceiling all the same.
int completeMois(ContexteEvaluation& contexte, const F_HCOT& lue, const LigneDeFiche& affectation,
                 const F_RUB& rubrique)
{
    if (std::isnan(lue.HC_.Plafond) || std::isnan(lue.HC_.ValeurBase))
        return 0;
    const auto months = contexte.donnees->file<F_HCOT>();
    for (const F_RUB* other : autresDuPlafond(contexte, rubrique)) {
        PrepareCleHistoCotisation(months, contexte.salarie->SA_No_Salarie, other->RU_Rubrique,
                                  lue.HC_Date, rangDuBulletin(affectation));
        if (found(SCHERCHER(months, 1)) && aDesMontants(*months))
            continue;
        F_HCOT sansMontant = lue;
        sansMontant.HC_Rubrique = other->RU_Rubrique;
        sansMontant.HC_Nombre = sansMontant.HC_Base = sansMontant.HC_Taux_Salarial =
            sansMontant.HC_Montant_Salarial = sansMontant.HC_Taux_Patronal =
                sansMontant.HC_Montant_Patronal = 0;
        if (const int error = takeOverMoisDeRubrique<F_HCOT>(
                contexte, sansMontant, affectation, *other,
                [](auto&&... key) { PrepareCleHistoCotisation(key...); }))
            return error;
    }
    return 0;
}

int takeOverMoisRubrique(ContexteEvaluation& contexte, const F_HCOT& lue,
                         const LigneDeFiche& affectation)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(lue.HC_Rubrique);
    if (!rubrique)
        return RubriqueInconnue;
    if (const int refus = refusDuMois(contexte, lue.HC_Date, joursDonnes(lue.HC_Date, affectation)))
        return refus;
    if (rubrique->RU_type == RubriqueCotisation) {
        const int error = takeOverMoisDeRubrique<F_HCOT>(
            contexte, lue, affectation, *rubrique,
            [](auto&&... key) { PrepareCleHistoCotisation(key...); });
        return error != 0 ? error : completeMois(contexte, lue, affectation, *rubrique);
    }
    return takeOverMoisDeRubrique<F_HBNS>(contexte, lue, affectation, *rubrique,
                                          [](auto&&... key) { PrepareCleHistoRubrique(key...); });
}

// The gross pay that his leave has earned may have been typed as a total, in his record or in the
// staff list. It stands then, and his months are its details.
bool isTotalTape(const ContexteEvaluation& contexte, const F_CST& brutConges)
{
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::BrutConges);
    if (!cumul || cumul->VB_.ValeurCum_.Annee == 0 || !isPremierMois())
        return false;
    double ofMonths = 0;
    const auto months = contexte.donnees->file<F_HCUM>();
    PrepareCleHistoConstante(months, contexte.salarie->SA_No_Salarie, Cumul::BrutConges, 0, 0);
    for (const F_HCUM& month :
         recordsOf(months, 1, &F_HCUM::SA_No_Salarie, &F_HCUM::HU_Constante)) {
        if (totalsOf(contexte, month.HU_Date, lowByte(brutConges.CT_Operande3)).annee)
            ofMonths += month.HU_ValeurCumul;
    }
    constexpr double cent = 0.01;
    return std::abs(cumul->VB_.ValeurCum_.Annee - ofMonths) >= cent;
}

int takeOverMoisCumul(ContexteEvaluation& contexte, const F_HCUM& lue,
                      const LigneDeFiche& affectation)
{
    const F_CST* constante = contexte.donnees->constanteDuCumul(lue.HU_Constante);
    if (!constante)
        return ElementInconnu;
    if (const int refus = refusDuMois(contexte, lue.HU_Date, joursDonnes(lue.HU_Date, affectation)))
        return refus;
    const bool isDetail =
        lue.HU_Constante == Cumul::BrutConges && isTotalTape(contexte, *constante);
    const auto months = contexte.donnees->file<F_HCUM>();
    F_HCUM key;
    PrepareCleHistoConstante(key, contexte.salarie->SA_No_Salarie, lue.HU_Constante, lue.HU_Date,
                             rangDuBulletin(affectation));
    key.SA_Matricule = contexte.salarie->SA_Matricule;
    *months = key;
    const bool exists = found(SCHERCHER(months, 1));
    if (!exists)
        *months = key;
    const double ecart = replace(months->HU_ValeurCumul, lue.HU_ValeurCumul);
    if (!store(months, exists, months->HU_ValeurCumul == 0) ||
        !writeAffectation(contexte, lue.HU_Date, affectation))
        return EcritureRefusee;
    markMoisClos(contexte);
    return isDetail || carryEcart(*contexte.cumuls, lue.HU_Constante, ecart,
                                  totalsOf(contexte, lue.HU_Date, lowByte(constante->CT_Operande3)))
               ? 0
               : int(BulletinPlein);
}

// --- A month that is given again

constexpr std::array genresDeMois{ReprisePaie::MoisRubrique, ReprisePaie::MoisCumul};

int cleDuBulletin(DayNumber date, int rang)
{
    return date * 10 + rang;
}

int cleDuBulletin(const F_HAFF& bulletin)
{
    return cleDuBulletin(bulletin.HA_Date, rangDuBulletin(bulletin));
}

DayNumber dateDuBulletin(int cle)
{
    return DayNumber(cle / 10);
}

std::vector<LigneCloturee> contenu(DonneesDePaie& donnees, const F_HAFF& bulletin, int genre,
                                   bool toutes = true)
{
    return genre == ReprisePaie::MoisCumul ? cumulsDuBulletin(donnees, bulletin)
                                           : lignesDuBulletin(donnees, bulletin, toutes);
}

// As the lists name it.
QString nomDe(DonneesDePaie& donnees, const LigneCloturee& ligne)
{
    const F_CST* cumul =
        ligne.genre == LigneCloturee::Cumul ? donnees.constanteDuCumul(ligne.code) : nullptr;
    return cumul ? cumul->CT_Code.text().trimmed() : QString::number(ligne.code);
}

// Whether each payslip has the total so far in place of its own amount: four in a row rise by a
// pay.
bool sontDesTotaux(const std::vector<double>& montants)
{
    constexpr int enough = 4;
    int rising = 0;
    double first = 0, before = 0;
    for (const double montant : montants) {
        if (rising == 0 || montant < before + first / 2) {
            rising = 0;
            first = montant;
        }
        before = montant;
        if (montant > 0 && ++rising == enough)
            return true;
    }
    return false;
}

// How many months its days, or its hours, make.
int moisPayes(ContexteEvaluation& contexte, const F_HAFF& bulletin)
{
    constexpr double joursParMois = 21.7;
    const auto cumul = [&](int numero) {
        return cumulDuBulletin(*contexte.donnees, bulletin, numero);
    };
    if (const double jours = cumul(Cumul::JoursOuvres); jours != 0)
        return int(std::lround(jours / joursParMois));
    const Byte type = contexte.fiche->FP_Salaire_.Type;
    const double periode = cumul(Cumul::HeuresPeriode);
    const double heures = periode != 0 ? periode : cumul(Cumul::HeuresTravaillees);
    if (heures == 0 || type == TypeSalaire::Horaire) // whose months differ
        return 1;
    const double contrat = CALCCST_CalculUneConstante(
        contexte, readValeursDuContrat(*contexte.cumuls, type).salaire.HoraireBase);
    return contrat > 0 ? int(std::lround(heures / contrat)) : 1;
}

// The cumul of the plan that has that code; 0 if none.
int cumulNomme(DonneesDePaie& donnees, const QString& code)
{
    const F_CST* constante = donnees.BSEL_D_LitConstante(code);
    return constante && constante->CT_TypeCst == ConstanteCumul ? int(constante->CT_Operande1) : 0;
}

// Of the hours paid that the general reduction counts, those to leave out. A payslip prints the
// contract's less those of the absences; the law counts the part of them that the pay is of the
// salary (article D241-7), which differs in a short month or a long one.
int cumulHorsReduction(DonneesDePaie& donnees)
{
    return cumulNomme(donnees, "RG_H_VUES");
}

double heuresHorsReduction(ContexteEvaluation& contexte, const F_HAFF& bulletin)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const auto cumul = [&](int numero) {
        return numero != 0 ? cumulDuBulletin(donnees, bulletin, numero) : 0;
    };
    const double payees = cumul(Cumul::HeuresRemunerees), periode = cumul(Cumul::HeuresPeriode);
    const Byte type = contexte.fiche->FP_Salaire_.Type;
    if (payees == 0 || periode == 0 || type == TypeSalaire::Horaire)
        return 0;
    std::map<int, double> montants;
    for (const LigneCloturee& ligne : lignesDuBulletin(donnees, bulletin))
        montants[ligne.code] = ligne.valeurs[std::size_t(Element::MontantSalarial)];
    double perdu = 0;
    for (const F_CST_RUBRIQUE& somme : donnees.rubriquesSommees("RG_ABSENCE")) {
        const auto montant = montants.find(somme.CRB_CodeRubrique);
        if (montant != montants.end()) // what is withheld may be typed as it is printed, with its -
            perdu += somme.CRB_Operation == LigneSoustraite ? std::abs(montant->second)
                                                            : -montant->second;
    }
    const ValeursSalaire contrat = readValeursDuContrat(*contexte.cumuls, type).salaire;
    const double salaire = CALCCST_CalculUneConstante(contexte, contrat.SalaireBase);
    if (perdu <= 0 || salaire <= 0)
        return 0;
    double heures =
        periode - perdu * CALCCST_CalculUneConstante(contexte, contrat.HoraireBase) / salaire;
    for (const char* supplementaires : cumulsDHeuresSup)
        heures += cumul(cumulNomme(donnees, supplementaires));
    return payees - std::max(heures, 0.0);
}

// What his own work earned him beside his salary, as his commissions, which his leave has too. No
// payslip prints that cumul.
int cumulDesPrimes(DonneesDePaie& donnees)
{
    return cumulNomme(donnees, "HS_PRIMES");
}

// Of the items that feed it. Without a salary, leave divides it by the length of these months,
// which an older plan doesn't know.
double primesDe(ContexteEvaluation& contexte, const F_HAFF& bulletin)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const ValeursSalaire contrat =
        readValeursDuContrat(*contexte.cumuls, contexte.fiche->FP_Salaire_.Type).salaire;
    if (CALCCST_CalculUneConstante(contexte, contrat.SalaireBase) <= 0 &&
        !donnees.BSEL_D_LitConstante("CP_COM_REP"))
        return 0;
    return cumulDesLignes(donnees, lignesDuBulletin(donnees, bulletin), cumulDesPrimes(donnees))
        .value_or(0);
}

// It gives nothing of where he worked.
LigneDeFiche affectationDe(const F_HAFF& bulletin)
{
    const auto* octets = reinterpret_cast<const Byte*>(&bulletin);
    return {{octets, octets + sizeof bulletin}, std::vector<Byte>(sizeof bulletin)};
}

// The payslip goes with the last thing that it had. One that paid several months, and is now among
// their own, pays its month.
bool ajusteBulletin(ContexteEvaluation& contexte, const F_HAFF& bulletin)
{
    const auto bulletins = contexte.donnees->file<F_HAFF>();
    if (!found(readRecord(bulletins, bulletin.NoEnreg)))
        return false;
    if (std::ranges::all_of(genresDeMois, [&](int genre) {
            return contenu(*contexte.donnees, bulletin, genre).empty();
        }))
        return written(SDETRUIRE(bulletins));
    const DayNumber debutDuMois = DonneDebutDeMois(bulletin.HA_Date);
    bulletins->HA_DebutPaiement = std::max(bulletin.HA_DebutPaiement.get(), debutDuMois);
    return written(SMODIFIER(bulletins));
}

// The one on file that the line says again, or corrects: 0 for a new one. Answers an error when it
// stands in the way.
int findArret(ContexteEvaluation& contexte, F_ArretDeTravail& arret)
{
    const auto arrets = contexte.donnees->file<F_ArretDeTravail>();
    SVIDER(arrets);
    arrets->SA_NumeroSal = arret.SA_NumeroSal;
    for (const F_ArretDeTravail& autre : recordsOf(arrets, 1, &F_ArretDeTravail::SA_NumeroSal)) {
        if ((autre.ARR_Statut & StatutArret::Annule) ||
            autre.ARR_DateDeDebut > arret.ARR_DateDeFin ||
            autre.ARR_DateDeFin < arret.ARR_DateDeDebut)
            continue;
        const bool sameNature = autre.NE_CodeNature == arret.NE_CodeNature;
        if (sameNature && autre.ARR_DateDeDebut == arret.ARR_DateDeDebut &&
            autre.ARR_DateDeFin == arret.ARR_DateDeFin)
            return EvenementEnregistre;
        // The insurance says later what it was.
        const bool isCorrected = sameNature || autre.ARR_DateDeDebut == arret.ARR_DateDeDebut;
        if (!isCorrected || !(autre.ZR_ARR_InfosGenerales & ArretImporte) ||
            arret.IdArretDeTravail != 0)
            return ArretEnConflit;
        arret.IdArretDeTravail = autre.IdArretDeTravail;
        arret.NoEnreg = autre.NoEnreg;
        arret.ARR_Statut = autre.ARR_Statut;
    }
    return 0;
}

// An absence that was told otherwise makes way for it, unless somebody typed it or a payslip has
// taken some of its days.
int prendLaPlaceDesAbsences(ContexteEvaluation& contexte, const F_ArretDeTravail& arret)
{
    F_GHRSAL absence;
    giveNatureTo(absence, *contexte.donnees->nature(arret.NE_CodeNature));
    absence.SA_No_Salarie = arret.SA_NumeroSal;
    absence.EV_PeriodeDebut = arret.ARR_DateDeDebut;
    absence.EV_PeriodeFin = arret.ARR_DateDeFin;
    const AbsenceDite dite = confronteLAbsence(contexte, absence, [&](const F_GHRSAL& e) {
        return e.EV_TypeDeLaFicheDOrigine != OrigineEvenement::Arret ||
               e.EV_NumeroDeLaFicheDOrigine != arret.IdArretDeTravail;
    });
    if (dite.issue == AbsenceDite::DejaEnregistree)
        return EvenementEnregistre;
    const bool isWhole = dite.reste.size() == 1 &&
                         dite.reste.front().EV_PeriodeDebut == absence.EV_PeriodeDebut &&
                         dite.reste.front().EV_PeriodeFin == absence.EV_PeriodeFin;
    if (dite.issue != AbsenceDite::AEntrer || !isWhole)
        return ArretEnConflit;
    return retireLesRemplacees(contexte, dite) ? 0 : int(EcritureRefusee);
}

int createArret(ContexteEvaluation& contexte, const F_ArretDeTravail& lue)
{
    const F_GHR* nature = contexte.donnees->nature(lue.NE_CodeNature);
    if (!nature || nature->NE_ArretsDeTravail == 0)
        return nature ? PasUnArret : NatureEvenement;
    if (lue.ARR_DateDeDebut == 0 || lue.ARR_DateDeFin < lue.ARR_DateDeDebut)
        return DateEvenement;
    F_ArretDeTravail arret = lue;
    arret.SA_NumeroSal = contexte.salarie->SA_No_Salarie;
    arret.ARR_Statut = StatutArret::Saisi;
    arret.ZR_ARR_InfosGenerales |= ArretImporte;
    if (const int refus = findArret(contexte, arret))
        return refus;
    if (const int refus = prendLaPlaceDesAbsences(contexte, arret))
        return refus;
    if (arret.ARR_DateDeValidite == 0)
        arret.ARR_DateDeValidite = arret.ARR_DateDeFin;
    proposeJours(arret, nature);
    replace(arret.ARR_JoursDeCarence, lue.ARR_JoursDeCarence);
    replace(arret.ARR_JoursIndemnises, lue.ARR_JoursIndemnises);
    if (checkArret(contexte, arret) != RefusArret::Aucun)
        return ArretEnConflit;
    return saveArret(contexte, arret, {}) ? 0 : int(EcritureRefusee);
}

// Gives each month taken over its value of a cumul. Where `valeurDe` answers nothing, what the
// month has stands. False when a write was refused.
template <typename Valeur>
bool compteParMois(ContexteEvaluation& contexte, int cumul, const Valeur& valeurDe)
{
    if (cumul == 0)
        return true;
    for (const F_HAFF& bulletin :
         bulletinsClotures(*contexte.donnees, contexte.salarie->SA_No_Salarie)) {
        const std::optional<double> valeur = isRepris(bulletin) ? valeurDe(bulletin) : std::nullopt;
        if (!valeur)
            continue;
        F_HCUM mois;
        mois.HU_Constante = cumul;
        mois.HU_Date = bulletin.HA_Date;
        mois.HU_ValeurCumul = *valeur;
        if (takeOverMoisCumul(contexte, mois, affectationDe(bulletin)) == EcritureRefusee)
            return false;
    }
    return true;
}

template <typename R, typename... Affectation>
TravailDePaie travail(RecordBytes lue,
                      int (*reprend)(ContexteEvaluation&, const R&, const Affectation&...),
                      const Affectation&... affectation)
{
    const R copie = *reinterpret_cast<const R*>(lue.data());
    return [=](ContexteEvaluation& contexte) { return reprend(contexte, copie, affectation...); };
}

} // namespace

const TableDescription& ficheDeReprise(int genre)
{
    switch (genre) {
    case ReprisePaie::Ligne:
        return F_COTSAL::table();
    case ReprisePaie::Cumul:
        return F_CUMSAL::table();
    case ReprisePaie::MoisRubrique:
        return F_HCOT::table();
    case ReprisePaie::Arret:
        return F_ArretDeTravail::table();
    default:
        return F_HCUM::table();
    }
}

std::optional<ValeurDonnee> valeurDonnee(int genre, RecordBytes lue,
                                         const LigneDeFiche& affectation)
{
    const auto bulletin = [&](DayNumber date) {
        return cleDuBulletin(date, rangDuBulletin(affectation));
    };
    const auto* ligne = reinterpret_cast<const F_COTSAL*>(lue.data());
    const auto* cumul = reinterpret_cast<const F_CUMSAL*>(lue.data());
    const auto* moisRubrique = reinterpret_cast<const F_HCOT*>(lue.data());
    const auto* moisCumul = reinterpret_cast<const F_HCUM*>(lue.data());
    switch (genre) {
    case ReprisePaie::Ligne:
        return ValeurDonnee{genre, ligne->CB_Numero, 0};
    case ReprisePaie::Cumul:
        return ValeurDonnee{genre, cumul->VB_Numero, 0};
    case ReprisePaie::MoisRubrique:
        return ValeurDonnee{genre, moisRubrique->HC_Rubrique, bulletin(moisRubrique->HC_Date)};
    case ReprisePaie::MoisCumul:
        return ValeurDonnee{genre, moisCumul->HU_Constante, bulletin(moisCumul->HU_Date)};
    default:
        return std::nullopt;
    }
}

std::optional<MoisRepris::Ligne> MoisRepris::ligne(int genre, RecordBytes lue,
                                                   const LigneDeFiche& affectation)
{
    if (std::ranges::count(genresDeMois, genre) == 0)
        return std::nullopt;
    const ValeurDonnee valeur = *valeurDonnee(genre, lue, affectation);
    return Ligne{valeur, joursDonnes(dateDuBulletin(valeur.back()), affectation)};
}

bool MoisRepris::remplace(ContexteEvaluation& contexte, const std::vector<Ligne>& lignes)
{
    const std::set<Bulletin> avant = bulletins_;
    for (const Ligne& ligne : lignes) {
        donnees_.insert(ligne.valeur);
        bulletins_.emplace(ligne.valeur.front(), ligne.valeur.back());
    }
    for (const F_HAFF& bulletin :
         bulletinsClotures(*contexte.donnees, contexte.salarie->SA_No_Salarie)) {
        const int cle = cleDuBulletin(bulletin);
        const auto remplacePar = [&](const Ligne& ligne) {
            const int autre = ligne.valeur.back();
            return autre != cle && autre % 10 == cle % 10 &&
                   seRecoupent(ligne.jours, joursDe(bulletin)) &&
                   refusDuMois(contexte, dateDuBulletin(autre), ligne.jours) == 0;
        };
        // What is not given again stays: the new lines may only complete these months.
        std::set<std::pair<int, int>> redonnes;
        for (const Ligne& ligne : lignes) {
            const auto& [genre, code, autre] = ligne.valeur;
            if (isRepris(bulletin) && !avant.contains({genre, cle}) && remplacePar(ligne))
                redonnes.emplace(genre, code);
        }
        bool remplace = false;
        for (const int genre : genresDeMois) {
            for (const LigneCloturee& ligne : contenu(*contexte.donnees, bulletin, genre)) {
                if (!redonnes.contains({genre, ligne.code}) ||
                    donnees_.contains({genre, ligne.code, cle}))
                    continue;
                if (!retireLigneReprise(*contexte.donnees, *contexte.fiche, *contexte.bulletin,
                                        *contexte.cumuls, ligne))
                    return false;
                remplaces_.emplace(genre, cle);
                remplace = true;
            }
        }
        if (remplace && !ajusteBulletin(contexte, bulletin))
            return false;
    }
    return true;
}

QStringList MoisRepris::remarques(DonneesDePaie& donnees, int salarie) const
{
    QStringList remplaces, restes;
    std::map<int, std::vector<double>> bruts;
    for (const Bulletin& bulletin : remplaces_) {
        if (!bulletins_.contains(bulletin))
            remplaces << FormateDate(dateDuBulletin(bulletin.second));
    }
    for (const F_HAFF& bulletin : bulletinsClotures(donnees, salarie)) {
        const int cle = cleDuBulletin(bulletin);
        for (const int cumul : {Cumul::Brut, Cumul::BrutConges}) {
            if (donnees_.contains({ReprisePaie::MoisCumul, cumul, cle}))
                bruts[cumul].push_back(cumulDuBulletin(donnees, bulletin, cumul));
        }
        for (const int genre : genresDeMois) {
            if (!isRepris(bulletin) ||
                !(bulletins_.contains({genre, cle}) || remplaces_.contains({genre, cle})))
                continue;
            for (const LigneCloturee& ligne : contenu(donnees, bulletin, genre, false)) {
                const bool deduit =
                    genre == ReprisePaie::MoisCumul && (ligne.code == cumulHorsReduction(donnees) ||
                                                        ligne.code == cumulDesPrimes(donnees));
                if (!deduit && !donnees_.contains({genre, ligne.code, cle}))
                    restes << nomDe(donnees, ligne) + " (" + FormateDate(bulletin.HA_Date) + ')';
            }
        }
    }
    QStringList textes;
    if (!remplaces.isEmpty())
        textes << programText(u"IMDRPL").arg(remplaces.join(", "));
    if (!restes.isEmpty()) {
        constexpr int shown = 4;
        QString texte = restes.mid(0, shown).join(", ");
        if (const auto others = restes.size() - shown; others > 0)
            texte += accordeEnNombre(programText(u"IMDPAU").arg(others));
        textes << programText(u"IMDRST").arg(texte);
    }
    for (const auto& [cumul, montants] : bruts) {
        if (const F_CST* constante = donnees.constanteDuCumul(cumul);
            constante && sontDesTotaux(montants))
            textes << programText(u"IMDTOC").arg(constante->CT_Code.text().trimmed());
    }
    return textes;
}

bool soldeLeBrutDesConges(ContexteEvaluation& contexte)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const F_CST* brut = donnees.constanteDuCumul(Cumul::BrutConges);
    if (!brut)
        return true;
    double gagne = 0; // since the last of these payslips
    return compteParMois(contexte, Cumul::BrutConges, [&](const F_HAFF& bulletin) {
        std::optional<double> reste;
        if (!totalsOf(contexte, bulletin.HA_Date, lowByte(brut->CT_Operande3)).annee)
            return reste;
        const double sien = cumulDuBulletin(donnees, bulletin, Cumul::BrutConges);
        gagne += sien;
        const bool solde = std::ranges::any_of(
            lignesDuBulletin(donnees, bulletin), [&](const LigneCloturee& ligne) {
                const F_RUB* rubrique = donnees.rubrique(ligne.code);
                return rubrique && paieLesCongesNonPris(*rubrique);
            });
        if (solde && gagne != 0)
            reste = sien - std::exchange(gagne, 0);
        return reste;
    });
}

bool compteLesHeuresReduites(ContexteEvaluation& contexte, bool connues)
{
    const int cumul = cumulHorsReduction(*contexte.donnees);
    return compteParMois(contexte, cumul, [&](const F_HAFF& bulletin) {
        return std::optional(connues ? heuresHorsReduction(contexte, bulletin) : 0);
    });
}

bool compteLesPrimes(ContexteEvaluation& contexte, bool connues)
{
    const int cumul = cumulDesPrimes(*contexte.donnees);
    return compteParMois(contexte, cumul, [&](const F_HAFF& bulletin) {
        const double primes = primesDe(contexte, bulletin);
        const double stored = cumulDuBulletin(*contexte.donnees, bulletin, cumul);
        constexpr double cent = 0.01;
        const bool donnees = stored != 0 && std::abs(stored - primes) >= cent;
        return primes == 0 || donnees ? std::nullopt : std::optional(connues ? primes : 0);
    });
}

bool dateLesTotaux(ContexteEvaluation& contexte, QStringList& remarques)
{
    const auto bulletins = contexte.donnees->file<F_HAFF>();
    DayNumber paye = contexte.fiche->FP_Societe_.DateDEmbauche;
    for (const F_HAFF& bulletin :
         bulletinsClotures(*contexte.donnees, contexte.salarie->SA_No_Salarie)) {
        const DayNumber mois = DonneDebutDeMois(bulletin.HA_Date);
        const DayNumber lendemain = addDays(joursDe(bulletin).fin, 1);
        const DayNumber avant = std::exchange(paye, std::max(paye, lendemain));
        if (!isRepris(bulletin) || avant > mois)
            continue;
        const int months = bulletin.HA_DebutPaiement == mois ? moisPayes(contexte, bulletin) : 1;
        const DayNumber debut = std::max(avant, months > 1 ? AjouteMois(mois, 1 - months)
                                                           : bulletin.HA_DebutPaiement.get());
        if (debut == bulletin.HA_DebutPaiement)
            continue;
        if (!found(readRecord(bulletins, bulletin.NoEnreg)))
            return false;
        bulletins->HA_DebutPaiement = debut;
        if (!written(SMODIFIER(bulletins)))
            return false;
        if (months > 1)
            remarques << programText(u"IMDDEB").arg(FormateDate(bulletin.HA_Date),
                                                    QString::number(months), FormateDate(debut));
    }
    return true;
}

void emptyValeurs(RecordBytes fiche, const TableDescription& table)
{
    constexpr double blank = std::numeric_limits<double>::quiet_NaN();
    for (const FieldDescription& field : table.fields) {
        if (field.type == FieldType::Real)
            std::memcpy(&fiche[field.offset], &blank, sizeof blank);
    }
}

TravailDePaie reprisePaie(int genre, RecordBytes lue, const LigneDeFiche& affectation)
{
    switch (genre) {
    case ReprisePaie::Ligne:
        return travail<F_COTSAL>(lue, takeOverLigne);
    case ReprisePaie::Cumul:
        return travail<F_CUMSAL>(lue, takeOverCumul);
    case ReprisePaie::MoisRubrique:
        return travail<F_HCOT>(lue, takeOverMoisRubrique, affectation);
    case ReprisePaie::Arret:
        return travail<F_ArretDeTravail>(lue, createArret);
    default:
        return travail<F_HCUM>(lue, takeOverMoisCumul, affectation);
    }
}

} // namespace ravo
