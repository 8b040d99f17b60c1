#include "core/payroll/calculation/arrears_by_month.h"

#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/salary_values.h"
#include "core/runtime/calendar.h"

namespace ravo {

ParBulletin::key_type cleDe(const BulletinPaye& bulletin)
{
    return {bulletin.affectation.HA_Date, bulletin.affectation.HA_TypeDuBulletin};
}

namespace {

double rappelDe(const BulletinPaye& bulletin)
{
    const LignePayee* ligne = bulletin.ligne(Rubrique::RappelDeSalaire);
    return ligne ? ligne->valeurs[std::size_t(Element::MontantSalarial)] : 0;
}

// What is known by now to have been agreed for these days. Later changes may have hidden what a
// payslip of then knew.
double salaireConnu(ContexteEvaluation& contexte, Periode jours)
{
    const auto connuLe = [&](DayNumber jour) {
        F_RENSSAL alors = *contexte.fiche;
        ValeursDuContrat valeurs = readValeursDuContrat(*contexte.cumuls, alors.FP_Salaire_.Type);
        HST_RestaureALaDate(contexte.fichiers, alors, addDays(jour, -1),
                            EnsembleHistoriques().set(TypeHistorique::Salaire), &valeurs.salaire);
        return CALCCST_CalculUneConstante(
            contexte, *valeurs.operande(cumulDuSalaire(contexte.fiche->FP_Salaire_.Type)));
    };
    const double dernier = connuLe(jours.fin);
    if (connuLe(jours.debut) == dernier)
        return dernier;
    double total = 0;
    for (const DayNumber jour : joursDe(jours))
        total += connuLe(jour);
    return total / (daysBetween(jours.debut, jours.fin) + 1);
}

// What the salary of that payslip lacks of it.
double manqueDe(ContexteEvaluation& contexte, const BulletinPaye& bulletin)
{
    const auto cumul = [&](int numero) {
        const auto known = bulletin.cumuls.find(numero);
        return known == bulletin.cumuls.end() ? 0 : known->second;
    };
    const F_HAFF& paye = bulletin.affectation;
    const double salaire = cumul(cumulDuSalaire(contexte.fiche->FP_Salaire_.Type));
    if (salaire <= 0 || paye.HA_DebutPaiement == 0)
        return 0;
    const double connu = salaireConnu(contexte, {paye.HA_DebutPaiement, paye.HA_FinPaiement});
    return cumul(Cumul::SalairePeriode) * (connu / salaire - 1);
}

// Takes their parts of these arrears from what the payslips lack. An absence or a premium of theirs
// had its part of the raise: arrears that are near to what the salary lacks settle it, and much
// larger ones have other reasons too.
ParBulletin partage(double rappel, ParBulletin& manques)
{
    constexpr double nearlyAll = 0.7, byFar = 1.5;
    constexpr double aEuro = 1; // means and percentages leave less
    const auto isMeant = [=](double manque) {
        return std::abs(manque) >= aEuro && (manque > 0) == (rappel > 0);
    };
    double total = 0;
    for (const auto& [bulletin, manque] : manques)
        total += isMeant(manque) ? manque : 0;
    ParBulletin parts;
    const double sur = rappel / total;
    for (auto& [bulletin, manque] : manques) {
        if (!isMeant(manque))
            continue;
        parts[bulletin] = manque * (sur > byFar ? 1 : sur);
        manque *= sur >= nearlyAll ? 0 : 1 - sur;
    }
    return parts;
}

// What the last of these payslips pays for those before it. Earlier arrears had theirs.
ParBulletin partsDuRappel(ContexteEvaluation& contexte, const BulletinPaye& paye)
{
    constexpr int months = 36; // for which salary can be claimed (article L3245-1)
    HistoriqueDePaie avant;
    const DayNumber date = paye.affectation.HA_Date;
    avant.readEarlier(*contexte.salarie, {AjouteMois(DonneDebutDeMois(date), -months), date});
    ParBulletin manques;
    for (const BulletinPaye& bulletin : avant.bulletins()) {
        if (cleDe(bulletin) >= cleDe(paye))
            break;
        if (const double rappel = rappelDe(bulletin); rappel != 0)
            partage(rappel, manques);
        manques[cleDe(bulletin)] = manqueDe(contexte, bulletin);
    }
    return partage(rappelDe(paye), manques);
}

} // namespace

LignePayee* ajouteAuBrut(BulletinPaye& bulletin, const F_RUB& rubrique, double montant)
{
    for (const int cumul : {Cumul::Brut, Cumul::BrutConges})
        bulletin.cumuls[cumul] += sensDuCumul(rubrique, cumul) * montant;
    if (std::ranges::all_of(bulletin.lignes, &LignePayee::cotisation))
        return nullptr;
    auto ligne = std::ranges::lower_bound(bulletin.lignes, int(rubrique.RU_Rubrique), {},
                                          &LignePayee::rubrique);
    if (ligne == bulletin.lignes.end() || ligne->rubrique != rubrique.RU_Rubrique)
        ligne = bulletin.lignes.insert(ligne, LignePayee{.rubrique = rubrique.RU_Rubrique});
    ligne->valeurs[std::size_t(Element::MontantSalarial)] += montant;
    return &*ligne;
}

ParBulletin rendLesRappels(ContexteEvaluation& contexte, HistoriqueDePaie& paie, DayNumber depuis)
{
    const F_RUB* rubrique = contexte.donnees->rubrique(Rubrique::RappelDeSalaire);
    ParBulletin rendus;
    if (!rubrique)
        return rendus;
    for (const BulletinPaye& bulletin : paie.bulletins()) {
        if (rappelDe(bulletin) == 0 || bulletin.affectation.HA_Date >= depuis)
            continue;
        for (const auto& [mois, part] : partsDuRappel(contexte, bulletin)) {
            rendus[mois] += part;
            rendus[cleDe(bulletin)] -= part;
        }
    }
    if (rendus.empty())
        return rendus;
    paie.change([&](BulletinPaye& bulletin) {
        if (const auto rendu = rendus.find(cleDe(bulletin)); rendu != rendus.end())
            ajouteAuBrut(bulletin, *rubrique, rendu->second);
    });
    return rendus;
}

} // namespace ravo
