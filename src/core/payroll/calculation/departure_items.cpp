#include "core/payroll/calculation/departure_items.h"

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/seniority.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <QStringList>

#include <algorithm>

namespace ravo {
namespace {

enum class Contrat { Tous, Permanent, DureeDeterminee };

struct Droit {
    int rubrique;
    const char* motifs; // of the standard plan
    Contrat contrat = Contrat::Tous;
    // From how many months of seniority the law gives it: articles L1234-9, L1237-7, L1237-13 and
    // D1237-1.
    int mois = -1;
};

constexpr const char* inapteParAccident = "INA";
constexpr Droit droits[] = {
    {Rubrique::CongesAuDepart, "DEM LIC INA RUP FIN ACC FAU ESS RET MRE MAR DEC"},
    {Rubrique::Preavis, "DEM LIC INA ESS RET MRE"},
    {Rubrique::DepartEnRetraite, "RET", Contrat::Tous, 120},
    {Rubrique::RuptureConventionnelle, "RUP", Contrat::Permanent, 0},
    {Rubrique::MiseALaRetraite, "MRE", Contrat::Tous, 8},
    {Rubrique::FinDeContrat, "FIN ACC RUP LIC INA DEC", Contrat::DureeDeterminee},
    {Rubrique::Licenciement, "LIC", Contrat::Tous, 8},
    {Rubrique::Licenciement, inapteParAccident, Contrat::Tous, 0},
};
constexpr const char* motifsDuPlan = "DEM LIC INA RUP FIN ACC POU FAU ESS RET MRE TRA MAR DEC";

bool contains(const char* motifs, const QString& motif)
{
    return QString(motifs).split(' ').contains(motif);
}

// Who retires has the seniority of the end of his contract (article L1237-9), who is dismissed that
// of the day on which he is told.
bool isRetraite(const Droit& droit)
{
    return droit.rubrique == Rubrique::DepartEnRetraite ||
           droit.rubrique == Rubrique::MiseALaRetraite;
}

// On the certificate of the departure, which has its own amounts.
bool declares(const F_RUB& rubrique, int indemnite)
{
    return rubrique.RU_type != RubriqueCotisation &&
           sensDeclare(rubrique, Declaration::Divers, indemnite) > 0;
}

} // namespace

bool paieLePreavis(const F_RUB& rubrique)
{
    constexpr int preavis = 3;
    return declares(rubrique, preavis);
}

bool indemniseUnDepart(const F_RUB& rubrique)
{
    constexpr int ruptures = 5;
    return paieLePreavis(rubrique) || declares(rubrique, ruptures);
}

bool paieLesCongesNonPris(const F_RUB& rubrique)
{
    constexpr int congesNonPris = 4;
    return declares(rubrique, congesNonPris);
}

bool estPayeeAuDepart(const F_RUB& rubrique)
{
    return indemniseUnDepart(rubrique) || paieLesCongesNonPris(rubrique);
}

int indemniteLegale(const F_RENSSAL& fiche)
{
    const auto& presence = fiche.FP_Societe_;
    const DayNumber embauche = debutDeLAnciennete(fiche);
    const DayNumber rupture = fiche.FP_DateNotificationRupture != 0
                                  ? fiche.FP_DateNotificationRupture
                                  : presence.DateDepart;
    if (embauche == 0 || isFixedTerm(fiche))
        return 0;
    const DayNumber lendemain = addDays(finDeSonContrat(fiche), 1);
    for (const Droit& droit : droits) {
        if (droit.mois >= 0 && contains(droit.motifs, presence.MotifDepart.text().trimmed()) &&
            !isBefore(isRetraite(droit) ? lendemain : rupture, AjouteMois(embauche, droit.mois)))
            return droit.rubrique;
    }
    return 0;
}

bool estInapteParAccident(const F_RENSSAL& fiche)
{
    return fiche.FP_Societe_.MotifDepart.text().trimmed() == inapteParAccident;
}

bool peutEtreDue(int rubrique, const F_RENSSAL& fiche)
{
    const QString motif = fiche.FP_Societe_.MotifDepart.text().trimmed();
    if (std::ranges::count(droits, rubrique, &Droit::rubrique) == 0 ||
        !contains(motifsDuPlan, motif))
        return true;
    return std::ranges::any_of(droits, [&](const Droit& droit) {
        return droit.rubrique == rubrique && contains(droit.motifs, motif) &&
               (droit.contrat == Contrat::Tous ||
                isFixedTerm(fiche) == (droit.contrat == Contrat::DureeDeterminee));
    });
}

} // namespace ravo
