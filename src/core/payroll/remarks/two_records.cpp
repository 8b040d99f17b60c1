#include "core/payroll/remarks/company_remarks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/law_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/payroll/remarks/overtime_premium.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/texts.h"

#include <map>

namespace ravo {
namespace {

// The records of the people who have several, with a payslip each.
std::map<QString, std::vector<int>> fichesParPersonne()
{
    constexpr int complet = 13;
    std::map<QString, std::vector<int>> fiches;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        const QString numero = fiche.FP_Secu_.Numero.text().trimmed();
        if (numero.size() >= complet && isCalculated(fiche.FP_Salaire_.EtaPaie))
            fiches[numero].push_back(fiche.SA_No_Salarie);
    }
    std::erase_if(fiches, [](const auto& each) { return each.second.size() < 2; });
    return fiches;
}

struct Emplois {
    QStringList noms;
    std::map<DayNumber, double> semaines; // what they worked in all, by its Monday
    std::map<DayNumber, double> comptees; // of it, what is beyond 35 hours in one of them
    double taux = 0;                      // of an hour, where it is lowest
    double paye = 0;
};

bool addEmploi(Emplois& emplois, const std::shared_ptr<DonneesDePaie>& donnees, int numero,
               Periode semaines)
{
    FileOwner apart;
    const auto salarie = apart.files().add<F_SAL>();
    PrepareCleSalarieCompteur(salarie, numero);
    if (!found(SCHERCHER(salarie, 2)) || !LIRE_SAL(apart.files(), numero, LireSal::Tout))
        return false;
    ContexteEvaluation contexte(apart, nullptr, donnees);
    emplois.noms << nomComplet(*contexte.fiche);
    std::map<DayNumber, double> siennes;
    for (const Poste& poste : postesTravailles(contexte, semaines))
        siennes[DonneLundiDeLaSemaine(poste.jour)] += poste.heures;
    for (const auto& [lundi, heures] : siennes) {
        emplois.semaines[lundi] += heures;
        emplois.comptees[lundi] += std::max(0.0, heures - Loi::heuresParSemaine);
    }
    const double taux = CALCCST_LitValeurCumul(contexte, Cumul::SalaireHoraire);
    emplois.taux = emplois.taux == 0 ? taux : std::min(emplois.taux, taux);
    if (const F_RUB* rappel = donnees->rubrique(Rubrique::RappelDeSalaire)) {
        const LigneBulletin ligne(*contexte.bulletin, *rappel);
        emplois.paye += ligne ? double(ligne.valeur(Element::MontantSalarial)) : 0;
    }
    return true;
}

} // namespace

QString deuxEmplois(const std::shared_ptr<DonneesDePaie>& donnees)
{
    constexpr double nearly = 0.99;
    const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
    // A week is paid with its Sunday.
    const Periode semaines{DonneLundiDeLaSemaine(mois.debut),
                           addDays(DonneLundiDeLaSemaine(addDays(mois.fin, 1)), -1)};
    const F_RUB* rappel = donnees->rubrique(Rubrique::RappelDeSalaire);
    QStringList lignes;
    for (const auto& [unused, fiches] : fichesParPersonne()) {
        Emplois emplois;
        if (!rappel || !std::ranges::all_of(fiches, [&](int numero) {
                return addEmploi(emplois, donnees, numero, semaines);
            }))
            continue;
        double heures = 0, majorees = 0;
        for (const auto& [lundi, ensemble] : emplois.semaines) {
            const double enPlus = ensemble - Loi::heuresParSemaine - emplois.comptees[lundi];
            if (enPlus <= 0)
                continue;
            heures += enPlus;
            majorees += MajorationHeuresSup().pour(enPlus);
        }
        const int decimals = decimalesDePaie().montant;
        const double due = ArrondiDecimales(decimals, majorees * emplois.taux);
        if (due > 0 && emplois.paye < due * nearly)
            lignes << programText(u"CALDEU").arg(emplois.noms.join(", "), formatAmount(heures),
                                                 formatAmount(due, decimals),
                                                 rappel->RU_Intitule.text());
    }
    return lignes.join('\n');
}

} // namespace ravo
