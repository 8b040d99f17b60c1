#include "core/payroll/instalments/debt.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/forms/decimals.h"
#include "core/payroll/instalments/loan_items.h"

namespace ravo {

namespace {

DayNumber debutDuMoisDePaie()
{
    return SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
}

// The payslips that took an instalment say so on it. What no payslip takes is repaid on its date.
class Remboursements {
public:
    Remboursements(const F_PRET& pret, std::optional<DayNumber> au)
        : pret_(pret), au_(au), debut_(debutDuMoisDePaie())
    {
    }

    // A decision takes effect in the open month, whatever date it bears.
    bool isDecided(Byte taken, DayNumber date) const
    {
        return taken && (!au_ || *au_ >= debut_ || (date != 0 && date <= *au_));
    }

    bool isReached(const F_AMORTIS& e) const { return !au_ || e.AP_DateEcheance <= *au_; }

    bool isRepaid(const F_AMORTIS& e) const
    {
        if (e.AP_FlagagePret == EcheanceSoldee)
            return isReached(e);
        if (!pret_.PR_Pretdebloque)
            return false;
        if (pret_.RU_RubriqueRembourse != 0)
            return isPreleve(pret_) && au_ && isReached(e) && e.AP_DateEcheance >= debut_ &&
                   e.AP_FlagagePret != EcheanceManquee;
        return (au_ ? isReached(e) : e.AP_DateEcheance < debut_) &&
               (!pret_.PR_Pretarrete || e.AP_DateEcheance < pret_.PR_DateArret);
    }

private:
    const F_PRET& pret_;
    const std::optional<DayNumber> au_;
    const DayNumber debut_;
};

} // namespace

SituationPret situationDuPret(const F_PRET& pret, const std::vector<F_AMORTIS>& echeances,
                              std::optional<DayNumber> au)
{
    const Remboursements remboursements(pret, au);
    const bool enPartie =
        remboursements.isDecided(pret.PR_PretRemboursePartiel, pret.PR_DRemboursementPartiel);
    SituationPret situation;
    double rembourse = 0;
    // A loan that recomputes itself after a partial repayment goes on from less than it had left.
    double deduit = 0;
    double capital = pret.PR_MontantPret;
    for (const F_AMORTIS& e : echeances) {
        if (enPartie || remboursements.isReached(e))
            deduit += capital - e.AP_MontantCapitalDu;
        capital = e.AP_MontantCapitalDu - e.AP_CapitalAmorti;
        if (remboursements.isRepaid(e)) {
            rembourse += e.AP_CapitalAmorti;
            situation.interets += e.AP_MontantDesInterets;
        } else {
            situation.restantes.push_back(e);
        }
    }
    rembourse += enPartie ? std::max<double>(deduit, pret.PR_MontantRemboursePartiel) : deduit;

    double due = pret.PR_MontantPret - rembourse;
    // No payslip tells since when nothing is repaid, but what was left then still is.
    if (pret.PR_Pretarrete && pret.RU_RubriqueRembourse == 0)
        due = std::max<double>(due, pret.PR_MontantRestant);
    if (remboursements.isDecided(pret.PR_Pretsolde, pret.PR_DRemboursementAnticipe)) {
        due = 0;
        situation.restantes.clear();
    }
    situation.due = ArrondiSelonDecimales(GenreDecimales::Montants, due);
    situation.rembourse = pret.PR_MontantPret - situation.due;
    if (!pret.PR_Pretarrete && !situation.restantes.empty())
        situation.prochaine = situation.restantes.front();
    return situation;
}

bool estEnRetard(const F_AMORTIS& restante)
{
    return restante.AP_FlagagePret == EcheanceManquee ||
           restante.AP_DateEcheance < debutDuMoisDePaie();
}

} // namespace ravo
