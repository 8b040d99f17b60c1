#include "features/reports/payroll/staff/profit_sharing.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/runtime/amounts.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"

namespace ravo {

namespace {

// The amounts of a share, which are also the handlers of their fields.
enum Montant { Brut = 120, CSG = 121, RDS = 122 };

} // namespace

void TObjetParticipation::CreeEnvironnement()
{
    TObjetEditionPaiements::CreeEnvironnement();
    ecranDeSuivi = ecranImpression;
    avecTotaux = avecTotalGeneral = true;
    historique = false;
    lecture = LireSal::Fiche | LireSal::Cumuls;
}

void TObjetParticipation::EnregistreGestionnaires()
{
    TObjetEditionPaiements::EnregistreGestionnaires();
    for (const int montant : {Brut, CSG, RDS})
        onField(montant, [this](FieldCall& call) { return printCellule(call); });
}

bool TObjetParticipation::ValideEvenement(const F_SAL& candidat, bool)
{
    LIRE_SAL(apart_, candidat.SA_No_Salarie, LireSal::Participation);
    const std::optional<Participation> part = SAL_L_LitCumul271(apart_);
    return part && part->ValeurRepartition > 0;
}

double TObjetParticipation::ValeurCumul(const CelluleEdition& cellule)
{
    const auto amount = [this](double value) {
        return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, value);
    };
    const auto constant = [&](const char* code) {
        return amount(CALCCST_CalculConstanteParCode(evaluation(), nullptr, code, 0));
    };
    const std::optional<Participation> part = SAL_L_LitCumul271(files());
    const double gross = part ? amount(part->ValeurRepartition) : 0;
    switch (cellule.type) {
    case Brut:
        return gross;
    case CSG:
        return constant("PPARTCSG");
    case RDS:
        return constant("PPARTRDS");
    case TypeValeur::MontantSalarial:
        return sansBruit(gross - constant("PPARTCSG") - constant("PPARTRDS"));
    default:
        return 0;
    }
}

const AtStartUp atStartUp([] {
    constexpr int ecran = 5405;
    registerReport(214, {GenreEdition::Participation, ecran, 0, "PARTICIPATION",
                         fabriqueDe<TObjetParticipation>});
    saveEdition({GenreEdition::ReductionDesCotisations, ecran, 0, "PARTICIPATION",
                 fabriqueDe<TObjetReductionCBS>});
});

} // namespace ravo
