// What an employee was in the trade, and his counters, each time that one of them changed.
#include "features/reports/hr/trade_reports.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/history_kinds.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/trade_category.h"
#include "core/runtime/interaction.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/launcher/run_report.h"

namespace ravo {

void TObjetEditionHistoriqueBTP::CreeEnvironnement()
{
    TObjetBTPEtatsSimples::CreeEnvironnement();
    const int year = parametresPaie().PP_AnneeEnCours - 1;
    setPeriode({JourDepuisDate(1, 1, year), JourDepuisDate(31, 12, year)});
}

void TObjetEditionHistoriqueBTP::EnregistreGestionnaires()
{
    TObjetBTPEtatsSimples::EnregistreGestionnaires();
    bindRecord(tranche_, "tranche");
}

bool TObjetEditionHistoriqueBTP::ValideEvenement(const F_SAL& candidat, bool)
{
    LIRE_SAL(apart_, candidat.SA_No_Salarie, LireSal::Fiche);
    return !tranchesDe(*apart_.add<F_RENSSAL>()).empty();
}

// The days of the period when he was employed, cut where his trade information changed. A record
// holds what was true until its date.
std::vector<F_HST_BTP> TObjetEditionHistoriqueBTP::tranchesDe(const F_RENSSAL& personne)
{
    std::vector<F_HST_BTP> slices;
    for (const F_RENSSAL& sejour : sejoursEntre(personne, periode()))
        std::ranges::move(tranchesDuSejour(sejour), std::back_inserter(slices));
    return slices;
}

std::vector<F_HST_BTP> TObjetEditionHistoriqueBTP::tranchesDuSejour(const F_RENSSAL& personne)
{
    std::vector<F_HST_BTP> slices;
    auto [from, to] = joursDe(personne.FP_Societe_, periode());
    const auto add = [&](F_HST_BTP values, DayNumber last) {
        if (isBefore(to, last))
            last = to;
        if (isBefore(last, from))
            return;
        values.ABT_DateDebut = from;
        values.ABT_Date = last;
        from = addDays(last, 1);
        const auto situation = [](const F_HST_BTP& slice) {
            return std::tuple(slice.ABT_NaturePeriodeTravail.text(),
                              int(slice.ABT_CategorieProfessionnelle),
                              slice.ABT_Etablissement.text(), DayNumber(slice.ABT_DateEmbauche));
        };
        if (!slices.empty() && situation(slices.back()) == situation(values)) {
            values.ABT_DateDebut = slices.back().ABT_DateDebut;
            slices.pop_back();
        }
        slices.push_back(values);
    };
    const auto category = [&personne](Byte kept) { return ancienneCategorieBTP(kept, personne); };
    const auto history = apart_.add<F_HST_BTP>();
    SVIDER(history);
    history->SA_Matricule = personne.SA_Matricule;
    history->ZR_ABT_Entite = TypeHistorique::BTP;
    history->ABT_Date = addDays(debut, 1);
    for (F_HST_BTP past : recordsFromKey(history, 1)) {
        if (past.SA_Matricule != personne.SA_Matricule || isBefore(to, from))
            break;
        past.ABT_CategorieProfessionnelle = category(past.ABT_CategorieProfessionnelle);
        add(past, addDays(past.ABT_Date, -1));
    }
    F_HST_BTP present;
    present.SA_Matricule = personne.SA_Matricule;
    const auto& now = personne.FP_InfosBTP_;
    present.ABT_TauxActiviteTempsPartiel = now.TauxActiviteTP;
    present.ABT_NaturePeriodeTravail = now.NaturePeriodeTrav;
    present.ABT_CategorieProfessionnelle = categorieBTP(personne).value_or(CategorieBTP::Ouvrier);
    present.ABT_QualificationProf = now.QualificationProf;
    present.ABT_Etablissement = now.Etablissement;
    present.ABT_DateEmbauche = now.DateEmbauche;
    add(present, to);
    return slices;
}

void TObjetEditionHistoriqueBTP::AvantColonneSalarie(Colonne& colonne)
{
    TObjetBTPEtatsSimples::AvantColonneSalarie(colonne);
    tranches_ = tranchesDe(*fiche);
}

bool TObjetEditionHistoriqueBTP::FicheSuivante(bool premiere)
{
    variante = true;
    rang_ = premiere ? 0 : rang_ + 1;
    if (rang_ >= tranches_.size())
        return false;
    tranche_ = tranches_[rang_];
    compteurs_ = compteursDe(*salarie, {tranche_.ABT_DateDebut, tranche_.ABT_Date});
    return true;
}

} // namespace ravo
