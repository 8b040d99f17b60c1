#include "features/import/rules/kinds/pay/past_months.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/employee/payslip_flags.h"
#include "core/datamodel/helpers/modification_stamp.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/pay_day.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "features/import/rules/kinds/pay/past_values.h"
#include "features/import/rules/kinds/records/record_kinds.h"
#include "features/import/rules/report.h"

namespace ravo {

using namespace ErreurImportation;

int rangDuBulletin(const F_HAFF& bulletin)
{
    return parametresPaie().PP_TypeDeCloture ? bulletin.HA_TypeDuBulletin : 0;
}

int rangDuBulletin(const LigneDeFiche& affectation)
{
    return rangDuBulletin(*reinterpret_cast<const F_HAFF*>(affectation.octets.data()));
}

Periode joursDe(const F_HAFF& bulletin)
{
    return {bulletin.HA_DebutPaiement, std::max(bulletin.HA_FinPaiement, bulletin.HA_Date)};
}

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

int refusDuMois(ContexteEvaluation& contexte, DayNumber date, const Periode& jours)
{
    if (date == 0 || date > SocieteCourante->DonnePAI().DonneMoisDePaie().fin)
        return DateAVenir;
    const bool payeIci = std::ranges::any_of(
        bulletinsClotures(*contexte.donnees, contexte.salarie->SA_No_Salarie),
        [&](const F_HAFF& each) { return !isRepris(each) && seRecoupent(joursDe(each), jours); });
    return payeIci ? int(PayeIci) : 0;
}

namespace {

void markMoisClos(const ContexteEvaluation& contexte)
{
    constexpr Byte closed = IndicateurCloture::DejaCloture | IndicateurCloture::DansLAnnee;
    contexte.fiche->FP_Salaire_.Clot |= closed;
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
    bulletins->HA_FinPaiement = date;
    bulletins->HA_DatePaiement = date == DonneFinDeMois(date) ? bankDay(date) : date;
    bulletins->HA_Devise = parametresPaie().PP_MonnaieTenuePaie.Code;
    bulletins->HA_FlagsBulletin = bulletinTransfere; // the other program has booked it
    bulletins->HA_ModiFiche_ = modificationActuelle();
    lue.putInto(bulletins.buffer());
    bulletins->HA_TypeDuBulletin = Byte(rang);
    return written(SCREER(bulletins));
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

} // namespace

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

} // namespace ravo
