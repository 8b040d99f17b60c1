#include "core/payroll/entry/departure_items.h"

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/calculation/formulas.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/parameters/item_totals.h"

#include <QStringList>

#include <algorithm>

namespace ravo {
namespace {

enum class Contrat { Tous, Permanent, DureeDeterminee };

struct Droit {
    int rubrique;
    const char* motifs; // of the standard plan
    Contrat contrat = Contrat::Tous;
};

constexpr Droit droits[] = {
    {520, "DEM LIC RUP FIN ACC FAU ESS RET MRE DEC"},
    {530, "DEM LIC ESS RET MRE"},
    {535, "RET"},
    {540, "RUP", Contrat::Permanent},
    {545, "MRE"},
    {610, "FIN ACC RUP LIC DEC", Contrat::DureeDeterminee},
    {8050, "LIC"},
};
constexpr const char* motifsDuPlan = "DEM LIC RUP FIN ACC POU FAU ESS RET MRE TRA DEC";

bool contains(const char* motifs, const QString& motif)
{
    return QString(motifs).split(' ').contains(motif);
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

bool peutEtreDue(int rubrique, const F_RENSSAL& fiche)
{
    const auto* droit = std::ranges::find(droits, rubrique, &Droit::rubrique);
    const QString motif = fiche.FP_Societe_.MotifDepart.text().trimmed();
    if (droit == std::end(droits) || !contains(motifsDuPlan, motif))
        return true;
    return contains(droit->motifs, motif) &&
           (droit->contrat == Contrat::Tous ||
            isFixedTerm(fiche) == (droit->contrat == Contrat::DureeDeterminee));
}

} // namespace ravo
