#include "features/reports/hr/reference_reports.h"

#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/rate_cumuls.h"
#include "core/payroll/employees/salary_values.h"
#include "core/report-objects/period_pay.h"
#include "core/runtime/texts.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {

void TObjetEditionConstantes::CreeEnvironnement()
{
    TObjetEditionConstanteOuRubrique::CreeEnvironnement();
    titre = programText(u"EDICST");
    avecTotaux = avecTotalGeneral = pageParGroupe = true;
    exclusSecondaires.emplace();
}

void TObjetEditionConstantes::PrepareSelection()
{
    TObjetEditionConstanteOuRubrique::PrepareSelection();
    constantes_.clear();
    for (const F_CST& constante : records(constante_, 1)) {
        if (constante.CT_TypeCst == ConstanteCumul &&
            !exclusSecondaires->contains(constante.NoEnreg))
            constantes_.push_back(constante);
    }
}

// A cumul that nobody in the pass has is left out.
bool TObjetEditionConstantes::isShown(std::size_t ligne)
{
    *constante_ = constantes_[ligne];
    cleLigne = {constante_->CT_Operande1};
    return lignesAZero || std::ranges::any_of(colonnes, [this](Colonne& colonne) {
               return valeurDe({colonne, TypeValeur::MontantSalarial}) != 0;
           });
}

bool TObjetEditionConstantes::FicheSuivante(bool premiere)
{
    ligne_ = premiere ? 0 : ligne_ + 1;
    while (ligne_ < constantes_.size() && !isShown(ligne_))
        ++ligne_;
    return ligne_ < constantes_.size();
}

// A rate, or what his contract says of a month, is that of the last of his payslips.
double TObjetEditionConstantes::ValeurCumul(const CelluleEdition& cellule)
{
    const int cumul = constante_->CT_Operande1;
    const double sum = OBJETEDI_ValeurColonne(cellule.colonne, cumul);
    if (estUnTaux(cumul) && sum < 0) // that of the income tax, when he has none of his own
        return 0;
    const bool isSum = !estUnTaux(cumul) && (cumul == Cumul::PeriodesPayees ||
                                             !std::ranges::count(cumulsDuContrat, cumul));
    if (sum == 0 || isSum)
        return sum;
    const F_SAL& salarie = cellule.colonne.ligne.salarie;
    const std::vector<F_HAFF> paid = lecteurDePaie().bulletins(salarie, askFor(cellule.colonne));
    if (paid.size() <= 1)
        return sum;
    const CumulsPayes last = lecteurDePaie().paie(salarie, paid.back()).cumuls;
    const auto rate = last.find(cumul);
    return rate == last.end() ? 0 : rate->second;
}

bool TObjetEditionConstantes::sAdditionne(const CelluleEdition&) const
{
    return !estUnTaux(constante_->CT_Operande1);
}

void TObjetEditionPrets::CreeEnvironnement()
{
    TObjetEditionGA::CreeEnvironnement();
    titre = programText(u"EDITGR");
    surSelection = false;
    bind("objets", objets_);
}

bool TObjetEditionPrets::FicheSuivante(bool premiere)
{
    const int type = objets_ ? TypeTableGRH::ObjetDuPret : TypeTableGRH::TypeDePret;
    if (premiere)
        TABGRH_PrepareCle(*code_, type, {});
    const Status status = premiere ? SCHERCHER(code_, 1) : SAVANCER(code_, 1);
    return hasRecord(status) && TABGRH_EstDeType(code_, type);
}

const AtStartUp atStartUp([] {
    registerReport(
        {.numero = 152, .travaux = {Travail::LectureDuPlan}},
        {GenreEdition::Constantes, 5819, 0, "CUMULSCST", fabriqueDe<TObjetEditionConstantes>});

    constexpr int ecranDesTables = 5820;
    // Whoever may print the types of loans may print these tables.
    constexpr int droitTypesDePret = 1104;
    saveEdition({GenreEdition::TablesDesPrets,
                 ecranDesTables,
                 droitTypesDePret,
                 "TABLEPRET",
                 fabriqueDe<TObjetEditionPrets>,
                 {.datesLibres = true}});
    const auto ouvreTables = [] { LanceEditionParNumero(GenreEdition::TablesDesPrets); };
    registerCommand({.numero = 5803,
                     .prealables = {Prealable::Societe},
                     .run = ouvreTables,
                     .droit = droitTypesDePret});
    declareScreenSample(ecranDesTables, ouvreTables);
});

} // namespace ravo
