#include "core/payroll/documents/paid_items.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/calculation/absences_by_month.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <map>

namespace ravo {
namespace {

double rounded(double amount)
{
    return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, amount);
}

bool isTaken(const F_RUB& item)
{
    const BitSet<4> none;
    return std::ranges::any_of(std::array{item.RU_Divers_EnPlus, item.RU_Divers_EnMoins,
                                          item.RU_Divers_EnPlus2, item.RU_Divers_EnMoins2,
                                          item.RU_Crc_EnPlus, item.RU_Crc_EnMoins},
                               [&](const BitSet<4>& set) { return set != none; });
}

// Whether these hours are the ones that the payslips total by that definition.
bool isDefinedBy(const std::array<TDefinitionHeures, 3>& definition,
                 const std::function<int(int numero)>& sens)
{
    for (int classe = 0; classe < int(definition.size()); ++classe) {
        const auto& [plus, moins] = definition[classe];
        for (int indice = 0; indice < CumulsParClasse; ++indice) {
            const int sign = plus.test(indice) ? 1 : moins.test(indice) ? -1 : 0;
            if (sens(BSEL_D_NumeroCumul(classe, indice)) != sign)
                return false;
        }
    }
    return true;
}

double cumulOf(const BulletinPaye& bulletin, int numero)
{
    const auto found = bulletin.cumuls.find(numero);
    return found == bulletin.cumuls.end() ? 0 : found->second;
}

} // namespace

bool absentToutLeMois(ContexteEvaluation& contexte, const BulletinPaye& bulletin)
{
    const double contrat = cumulOf(bulletin, Cumul::HoraireContrat);
    const double absence = cumulOf(bulletin, Cumul::HeuresAbsence);
    // His planning may have changed since. A month has at least 4 weeks of the 52 / 12 that its
    // payslip pays: an absence of all of it leaves no more than their difference.
    const double ofAverageMonth = contrat / 13 + 0.5;
    return contrat - absence <= ofAverageMonth &&
           cumulOf(bulletin, Cumul::HeuresPeriode) == contrat &&
           prennentToutLeMois(contexte, bulletin.affectation.HA_DebutPaiement, absence, contrat);
}

double heuresDuBulletin(FileOwner& fichiers, const BulletinPaye& bulletin,
                        const std::function<int(int numero)>& sens)
{
    double hours = 0;
    bool lessAbsences = false;
    for (const auto& [numero, valeur] : bulletin.cumuls) {
        const int sign = sens(numero);
        hours += sign * valeur;
        lessAbsences |= sign < 0 && valeur > 0;
    }
    if (lessAbsences) {
        ContexteEvaluation contexte(fichiers);
        if (absentToutLeMois(contexte, bulletin)) {
            // What is beyond its hours are absences of closed months, which counted them.
            const double month = std::max(
                heuresDuMois(contexte, bulletin.affectation.HA_DebutPaiement),
                cumulOf(bulletin, Cumul::HoraireContrat)); // his planning may have changed since
            return std::min(0.0, month - cumulOf(bulletin, Cumul::HeuresAbsence));
        }
        // Typed hours leave his absences out.
        if (hours < 0 && cumulOf(bulletin, Cumul::SalaireMensuel) != 0)
            return hours;
    }
    // The payslip's own total knows more: typed hours leave absences and paid leave out, and
    // overtime may have been typed on its line. One that is nil isn't kept.
    for (const auto& [total, definition] :
         {std::pair(Cumul::HeuresRemunerees, &parametresPaie().PP_DefHeuresRemunerees_),
          std::pair(Cumul::HeuresTravaillees, &parametresPaie().PP_DefTotalHTrav_)}) {
        const bool isKept = bulletin.cumuls.contains(total) || !isRepris(bulletin.affectation);
        const double known = cumulOf(bulletin, total);
        if (isKept && rounded(known - hours) != 0 && isDefinedBy(*definition, sens))
            return known;
    }
    return hours;
}

DayNumber dernierePaie(DossierSalarie& dossier)
{
    const int numero = dossier.salarie().SA_No_Salarie;
    const auto payslips = dossier.files().add<F_HAFF>();
    PrepareCleHistoAffectation(*payslips, numero, DateSansFin, 0);
    SCHERCHER(payslips, 1);
    return hasRecord(SRECULER(payslips, 1)) && payslips->SA_No_Salarie == numero
               ? payslips->HA_Date.get()
               : DayNumber(0);
}

PaieDesDocuments::PaieDesDocuments(DossierSalarie& dossier, DayNumber depuis, DayNumber rappels,
                                   Absences absences)
    : dossier_(dossier)
{
    for (const F_RUB& item : records(dossier.files().add<F_RUB>(), 1)) {
        if (isTaken(item))
            rubriques_.push_back(item);
    }
    paie_.read(dossier.salarie(), {depuis, DayNumber(DateSansFin - 1)});
    ContexteEvaluation contexte(dossier);
    ParBulletin rendus = rappels == 0 ? ParBulletin() : rendLesRappels(contexte, paie_, rappels);
    if (absences == Absences::DeLeurMois) {
        for (const auto& [bulletin, montant] : rendLesAbsences(contexte, paie_))
            rendus[bulletin] += montant;
    }
    for (const BulletinPaye& paid : paie_.bulletins()) {
        BulletinDeDocument& bulletin = bulletins_.emplace_back(paid.affectation, &paid);
        if (const auto rendu = rendus.find({bulletin.HA_Date, bulletin.HA_TypeDuBulletin});
            rendu != rendus.end())
            bulletin.rappels = rendu->second;
        if (!paid.ouvert)
            continue;
        datePaieDuBulletin(bulletin, dossier.fiche());
        bulletin.HA_Devise = parametresPaie().PP_MonnaieTenuePaie.Code;
    }
}

std::vector<BulletinDeDocument> PaieDesDocuments::entre(DayNumber debut, DayNumber fin) const
{
    std::vector<BulletinDeDocument> within;
    std::ranges::copy_if(bulletins_, std::back_inserter(within),
                         [=](const BulletinDeDocument& bulletin) {
                             return bulletin.HA_Date >= debut && bulletin.HA_Date <= fin;
                         });
    return within;
}

template <typename Takes>
double PaieDesDocuments::sum(const ZoneDeDocument& zone, const BulletinDeDocument& bulletin,
                             Takes takes) const
{
    double total = 0;
    for (const F_RUB& item : rubriques_) {
        const int sign = sensDeclare(item, zone.ensemble, zone.element);
        if (sign == 0 || !takes(item))
            continue;
        const LignePayee* line = bulletin.paye->ligne(item.RU_Rubrique);
        if (!line)
            continue;
        const auto value = [line](Element element) {
            return rounded(line->valeurs[std::size_t(element)]);
        };
        if (!line->cotisation)
            total += zone.gains ? sign * value(zone.valeur) : 0;
        else if (zone.cotisations != ZoneDeDocument::Aucune)
            total +=
                sign * value(std::array{Element::MontantSalarial, Element::MontantSalarial,
                                        Element::Base, Element::BaseCotisation}[zone.cotisations]);
    }
    return rounded(total);
}

double PaieDesDocuments::somme(const ZoneDeDocument& zone, const BulletinDeDocument& bulletin) const
{
    return sum(zone, bulletin, [](const F_RUB&) { return true; });
}

double PaieDesDocuments::somme(const ZoneDeDocument& zone,
                               const std::vector<BulletinDeDocument>& bulletins) const
{
    double total = 0;
    for (const BulletinDeDocument& bulletin : bulletins)
        total += somme(zone, bulletin);
    return rounded(total);
}

std::optional<double> PaieDesDocuments::brut(const ZoneDeDocument& zone,
                                             const BulletinDeDocument& bulletin) const
{
    if (estUnTotal(bulletin))
        return std::nullopt;
    const double known = somme(zone, bulletin);
    const double cumule = cumul(Cumul::Brut, bulletin);
    const bool onlyCumuls = bulletin.paye->lignes.empty() || isRepris(bulletin);
    if (known != 0 || cumule == 0 || (!onlyCumuls && donne(zone)))
        return known;
    const bool isAlone = MoisEcart(bulletin.HA_DebutPaiement, bulletin.HA_Date) == 1;
    return onlyCumuls && isAlone ? std::optional(cumule) : std::nullopt;
}

double PaieDesDocuments::rappels(const ZoneDeDocument& zone, int periodicite,
                                 const BulletinDeDocument& bulletin) const
{
    return sum(zone, bulletin,
               [=](const F_RUB& item) { return item.RU_AATPeriodicite == periodicite; });
}

bool PaieDesDocuments::donne(const ZoneDeDocument& zone, int periodicite) const
{
    return std::ranges::any_of(rubriques_, [&](const F_RUB& item) {
        return item.RU_activite && sensDeclare(item, zone.ensemble, zone.element) != 0 &&
               (periodicite == 0 || item.RU_AATPeriodicite == periodicite);
    });
}

double PaieDesDocuments::cumul(int numero, const BulletinDeDocument& bulletin) const
{
    return cumulOf(*bulletin.paye, numero);
}

double PaieDesDocuments::heuresDuContrat(const BulletinDeDocument& bulletin) const
{
    const double contrat = cumul(Cumul::HoraireContrat, bulletin);
    if (contrat == 0 && isRepris(bulletin)) {
        const double given = cumul(Cumul::HeuresPeriode, bulletin);
        if (given != 0)
            return given;
        ContexteEvaluation contexte(dossier_);
        return CALCCST_CalculUneConstante(contexte, contratDe(bulletin).second.HoraireBase);
    }
    ContexteEvaluation contexte(dossier_);
    const double absence = cumul(Cumul::HeuresAbsence, bulletin);
    if (absence <= 0 || cumul(Cumul::HeuresPeriode, bulletin) != contrat ||
        typeDeSalaire(bulletin) == TypeSalaire::Horaire)
        return contrat;
    const double planned = heuresDuMois(contexte, bulletin.HA_DebutPaiement);
    return planned - absence > contrat ? contrat : planned;
}

double PaieDesDocuments::heuresTravaillees(int numero, const BulletinDeDocument& bulletin) const
{
    const double heures = cumul(numero, bulletin);
    if (numero != Cumul::HeuresTravaillees || isRepris(bulletin))
        return heures;
    ContexteEvaluation contexte(dossier_);
    if (absentToutLeMois(contexte, *bulletin.paye))
        return 0;
    const double ecart = heuresDuContrat(bulletin) - cumul(Cumul::HoraireContrat, bulletin);
    return ecart == 0 ? heures : std::max(0.0, ArrondiDecimales(2, heures + ecart));
}

bool PaieDesDocuments::sansHeures(const BulletinDeDocument& bulletin) const
{
    return isRepris(bulletin) && cumul(Cumul::Brut, bulletin) != 0 &&
           cumul(Cumul::HeuresTravaillees, bulletin) == 0 &&
           !estAuForfait(contratDe(bulletin).first);
}

std::pair<F_RENSSAL, ValeursSalaire>
PaieDesDocuments::contratDe(const BulletinDeDocument& bulletin) const
{
    F_RENSSAL fiche = dossier_.fiche();
    ValeursSalaire salaire =
        readValeursDuContrat(Get_PCumulSalarie(dossier_), fiche.FP_Salaire_.Type).salaire;
    EnsembleHistoriques kinds;
    kinds.set(TypeHistorique::Salaire).set(TypeHistorique::DADSU);
    HST_RestaureALaDate(dossier_, fiche, addDays(bulletin.HA_FinPaiement, -1), kinds, &salaire);
    return {fiche, salaire};
}

} // namespace ravo
