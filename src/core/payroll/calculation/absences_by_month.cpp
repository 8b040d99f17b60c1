#include "core/payroll/calculation/absences_by_month.h"

#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/calculation/other_gains.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/planned_overtime.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

namespace ravo {
namespace {

constexpr double cent = 0.01;

// What a payslip withheld of the days of one payslip; below 0 when it gave them back.
struct Retenue {
    DayNumber jour = 0; // the first of them
    double heures = 0;
    double salaire = 0;
    double maintenu = 0;  // the salary that may have been kept, or taken back: of all its events
    double heuresSup = 0; // planned overtime, which earlier payslips had paid
    std::map<DayNumber, double> jours = {}; // what part of each
    std::map<int, double> cumuls = {};      // of absence, that its events feed
};
using Retenues = std::map<DayNumber, Retenue>; // by the first day of that payslip, or of the month

Periode joursPayes(const BulletinPaye& bulletin)
{
    return {bulletin.affectation.HA_DebutPaiement, bulletin.affectation.HA_FinPaiement};
}

const BulletinPaye* bulletinDuJour(const HistoriqueDePaie& paie, DayNumber jour)
{
    const auto sien = std::ranges::find_if(paie.bulletins(), [=](const BulletinPaye& bulletin) {
        return contient(joursPayes(bulletin), jour);
    });
    return sien == paie.bulletins().end() ? nullptr : &*sien;
}

void ajoute(ContexteEvaluation& contexte, Retenue& retenue, const F_GHRSAL& evenement,
            const Periode& jours)
{
    const double heures = valeurEvenement(evenement);
    retenue.jour = jours.debut;
    retenue.heures += heures;
    const double salaire = (heures - heuresSupDeLAbsence(contexte, evenement, jours)) *
                           prixDeLHeure(contexte, jours.debut);
    retenue.salaire += salaire;
    retenue.maintenu += std::abs(salaire);
    retenue.heuresSup += heuresSupPerdues(contexte, evenement, jours);
    for (const F_ACUMULERGHR& cible : contexte.donnees->accumulations(evenement.NE_CodeNature)) {
        if (cible.ACG_Type == VersCumul && isOfAbsence(cible.ACG_Constante))
            retenue.cumuls[cible.ACG_Constante] += heures;
    }
    const HeuresPrevues prevues(contexte, jours);
    const double toutes = prevues.somme(jours, HeuresPrevues::CommeLesAutresJours);
    for (const DayNumber jour : joursDe(jours)) {
        if (toutes > 0 && prevues(jour, HeuresPrevues::CommeLesAutresJours) > 0)
            retenue.jours[jour] += heures / toutes;
    }
}

Retenues retenuesDe(ContexteEvaluation& contexte, const HistoriqueDePaie& paie,
                    const BulletinPaye& bulletin)
{
    const Periode payes = joursPayes(bulletin);
    DonneesDePaie& donnees = *contexte.donnees;
    Retenues retenues;
    for (const F_GHRSAL& e : evenementsValides(
             donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, payes.debut, payes.fin)) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        if (!nature || isCancelled(e) || !compteEnHeures(donnees, *nature) ||
            estPayeeCommeTravail(donnees, *nature))
            continue;
        const Periode jours = joursComptes(e);
        const BulletinPaye* sien = bulletinDuJour(paie, jours.debut);
        ajoute(contexte,
               retenues[sien ? sien->affectation.HA_DebutPaiement.get()
                             : DonneDebutDeMois(jours.debut)],
               e, jours);
    }
    return retenues;
}

double valeurDe(const LignePayee* ligne, Element element)
{
    return ligne ? ligne->valeurs[std::size_t(element)] : 0;
}

// Hours that somebody typed leave his absences out: the payslip withholds nothing for them.
bool aDesHeuresTapees(const BulletinPaye& bulletin)
{
    const auto cumul = [&](int numero) {
        const auto known = bulletin.cumuls.find(numero);
        return known == bulletin.cumuls.end() ? 0 : known->second;
    };
    return cumul(Cumul::SalaireMensuel) == 0 &&
           cumul(Cumul::HeuresPeriode) != cumul(Cumul::HoraireContrat);
}

struct SalaireRetenu {
    double montant = 0; // less the salary that was kept
    bool rendu = false; // of some line
};

SalaireRetenu salaireRetenu(DonneesDePaie& donnees, const BulletinPaye& bulletin)
{
    SalaireRetenu retenu;
    for (const F_CST_RUBRIQUE& somme : donnees.rubriquesSommees("RG_ABSENCE")) {
        const F_RUB* rubrique = donnees.rubrique(somme.CRB_CodeRubrique);
        const int sens = rubrique ? sensDuCumul(*rubrique, Cumul::Brut) : 0;
        const double montant =
            valeurDe(bulletin.ligne(somme.CRB_CodeRubrique), Element::MontantSalarial);
        retenu.montant -= sens * montant;
        retenu.rendu |= sens < 0 && montant < 0;
    }
    return retenu;
}

// The salary that is kept, and the allowances, follow what was withheld.
void partageLeMaintien(DonneesDePaie& donnees, const BulletinPaye& bulletin, Retenues& retenues)
{
    double reste = salaireRetenu(donnees, bulletin).montant, poids = 0;
    if (const auto sienne = retenues.find(bulletin.affectation.HA_DebutPaiement);
        sienne != retenues.end() && aDesHeuresTapees(bulletin))
        sienne->second.salaire = sienne->second.maintenu = 0;
    for (const auto& [jour, retenue] : retenues) {
        reste -= retenue.salaire;
        poids += retenue.maintenu;
    }
    for (auto& [jour, retenue] : retenues)
        retenue.salaire += poids == 0 ? 0 : reste * retenue.maintenu / poids;
}

struct Gain {
    const F_RUB* rubrique = nullptr;
    double montant = 0;
    double base = 0; // of each, for what is counted
};

// What absences take of the payslip that settles them, line by line.
std::vector<Gain> gainsRetenus(ContexteEvaluation& contexte, const BulletinPaye& bulletin,
                               const Retenue& retenue)
{
    constexpr double whole = 100; // percent: that bonus doesn't follow the salary
    DonneesDePaie& donnees = *contexte.donnees;
    std::vector<Gain> gains{{donnees.rubrique(Rubrique::MajorationDesFeries),
                             majorationsDesParts(contexte, retenue.jours, retenue.jour)},
                            {donnees.rubrique(Rubrique::HeuresSup25), retenue.heuresSup}};
    const double duMois = heuresDuMois(contexte, retenue.jour);
    for (const F_CST_RUBRIQUE& prime : donnees.rubriquesSommees("PRIME_BASE")) {
        const LignePayee* ligne = bulletin.ligne(prime.CRB_CodeRubrique);
        if (duMois > 0 && std::abs(valeurDe(ligne, Element::TauxSalarial) - whole) > cent)
            gains.push_back({donnees.rubrique(prime.CRB_CodeRubrique),
                             valeurDe(ligne, Element::Base) * retenue.heures / duMois});
    }
    const LignePayee* repas = bulletin.ligne(Rubrique::Repas);
    if (valeurDe(repas, Element::Nombre) > 0)
        gains.push_back({donnees.rubrique(Rubrique::Repas),
                         repasDesParts(contexte, bulletin, retenue.jours),
                         valeurDe(repas, Element::Base)});
    std::erase_if(gains, [](const Gain& gain) { return !gain.rubrique || gain.montant == 0; });
    return gains;
}

void ajoute(BulletinPaye& bulletin, const Gain& gain, int sens)
{
    const double montant = sens * gain.montant;
    LignePayee* ligne = ajouteAuBrut(bulletin, *gain.rubrique, montant);
    if (!ligne || gain.base == 0)
        return;
    ligne->valeurs[std::size_t(Element::Base)] = gain.base;
    ligne->valeurs[std::size_t(Element::Nombre)] += montant / gain.base;
}

// With a `sens` of 1 they are withheld no more.
void ajouteHeures(ContexteEvaluation& contexte, BulletinPaye& bulletin, const Retenue& retenue,
                  int sens)
{
    const double heures = sens * retenue.heures;
    if (aDesHeuresTapees(bulletin))
        bulletin.cumuls[Cumul::HeuresPeriode] += heures;
    for (const int cumul : {Cumul::HeuresTravaillees, Cumul::HeuresRemunerees})
        bulletin.cumuls[cumul] += heures;
    bulletin.cumuls[Cumul::HeuresAbsence] -= heures;
    for (const auto& [cumul, valeur] : retenue.cumuls)
        bulletin.cumuls[cumul] -= sens * valeur;
    double jours = 0;
    for (const auto& [jour, part] : retenue.jours)
        jours += part;
    bulletin.cumuls[numeroDuCumul(contexte, "J_TRAVAIL")] += sens * jours;
}

// Leave counts a stoppage as work (article L3141-5): its gross pay lacks none of that salary, or a
// part for an illness.
double salaireCompteEnConges(ContexteEvaluation& contexte, const Retenue& retenue)
{
    const auto heures = [&](const char* code) {
        const auto known = retenue.cumuls.find(numeroDuCumul(contexte, code));
        return known == retenue.cumuls.end() ? 0 : known->second;
    };
    return retenue.heures == 0
               ? 0
               : retenue.salaire / retenue.heures *
                     (heures("H_MALADIE") - Loi::partDUneMaladieHorsConges * heures("H_MAL_ORD"));
}

struct Reglement {
    BulletinPaye* paye;
    BulletinPaye* sien; // none when the history lacks it
    Retenue retenue;
    std::vector<Gain> gains; // the salary apart
};

} // namespace

ParBulletin rendLesAbsences(ContexteEvaluation& contexte, HistoriqueDePaie& paie)
{
    std::map<DayNumber, BulletinPaye*> parDebut;
    paie.change([&](BulletinPaye& bulletin) {
        parDebut.emplace(bulletin.affectation.HA_DebutPaiement, &bulletin);
    });
    std::vector<Reglement> reglements;
    DayNumber dernierArret =
        parDebut.empty() ? DayNumber(0) : AjouteMois(parDebut.begin()->first, -1);
    for (const auto& [debut, bulletin] : parDebut) {
        if (isRepris(bulletin->affectation))
            continue;
        Retenues retenues = retenuesDe(contexte, paie, *bulletin);
        if (retenues.contains(debut))
            dernierArret = debut;
        // The allowances of an earlier stoppage turned out to be others.
        if (const SalaireRetenu retenu = salaireRetenu(*contexte.donnees, *bulletin);
            retenues.empty() && retenu.rendu && retenu.montant < 0)
            retenues[dernierArret] = {.jour = dernierArret, .salaire = retenu.montant};
        if (std::ranges::all_of(retenues, [&](const auto& each) { return each.first == debut; }))
            continue;
        partageLeMaintien(*contexte.donnees, *bulletin, retenues);
        retenues.erase(debut);
        for (const auto& [jour, retenue] : retenues) {
            const auto sien = parDebut.find(jour);
            reglements.push_back({bulletin, sien == parDebut.end() ? nullptr : sien->second,
                                  retenue, gainsRetenus(contexte, *bulletin, retenue)});
        }
    }
    ParBulletin rendus;
    const auto deplace = [&](BulletinPaye& bulletin, const Reglement& reglement, int sens) {
        const int salaire =
            aDesHeuresTapees(bulletin) ? Rubrique::SalaireDeBase : Rubrique::AjustementDesAbsences;
        std::vector<Gain> gains = reglement.gains;
        if (const F_RUB* rubrique = contexte.donnees->rubrique(salaire))
            gains.push_back({rubrique, reglement.retenue.salaire});
        for (const Gain& gain : gains) {
            ajoute(bulletin, gain, sens);
            rendus[cleDe(bulletin)] += sens * gain.montant;
        }
        if (const F_RUB* hors = contexte.donnees->rubrique(Rubrique::ArretsHorsDesConges))
            ajouteAuBrut(bulletin, *hors,
                         sens * salaireCompteEnConges(contexte, reglement.retenue));
        ajouteHeures(contexte, bulletin, reglement.retenue, sens);
    };
    for (const Reglement& reglement : reglements) {
        deplace(*reglement.paye, reglement, 1);
        if (reglement.sien)
            deplace(*reglement.sien, reglement, -1);
    }
    return rendus;
}

} // namespace ravo
