#include "core/payroll/employees/told_stay.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/runtime/dates.h"

#include <algorithm>

namespace ravo {
namespace {

// Some payslip was closed for a stay that began on one of these days.
bool aUnBulletin(const F_RENSSAL& fiche, DayNumber debut, DayNumber fin)
{
    const JoursPayes payes(openFile<F_HAFF>(), fiche.SA_No_Salarie, debut);
    return std::ranges::any_of(payes.bulletins(), [=](const F_HAFF& bulletin) {
        return bulletin.HA_Embauche >= debut && bulletin.HA_Embauche <= fin;
    });
}

// It has an end or a payslip. A return that is taken back has neither as a rule, and gives him his
// former departure.
bool estEtabli(const F_RENSSAL& lue, bool isTakenBack)
{
    return isCalculated(lue.FP_Salaire_.EtaPaie) ||
           (!isTakenBack && (lue.FP_Societe_.DateDepart != 0 || lue.FP_Contrat_.DateFint != 0));
}

} // namespace

bool sejourAPayer(const F_RENSSAL& fiche)
{
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    if (depart == 0 || attendSonComplementaire(fiche))
        return true;
    if (isBefore(cloture, depart))
        return cloture != 0 || depart >= mois; // another program may have paid all of it
    // His last closing may be that of a later stay, which was told first.
    return depart >= mois && aUnBulletin(fiche, addDays(depart, 1), DateSansFin) &&
           !JoursPayes(openFile<F_HAFF>(), fiche.SA_No_Salarie, depart)
                .manquants({depart, depart})
                .empty();
}

bool revientAvantSonSolde(const F_RENSSAL& avant, DayNumber embauche)
{
    const DayNumber depart = avant.FP_Societe_.DateDepart;
    return depart != 0 && embauche != 0 && isBefore(depart, embauche) && sejourAPayer(avant);
}

bool sejourPaye(const F_RENSSAL& fiche, const TPresenceSociete& sejour)
{
    if (sejour.DateDepart == 0)
        return false;
    const DayNumber depart = sejour.DateDepart;
    return depart < premierMoisPaye() ||
           (aUnBulletin(fiche, sejour.DateDEmbauche, depart) &&
            JoursPayes(openFile<F_HAFF>(), fiche.SA_No_Salarie, depart)
                .manquants({depart, depart})
                .empty());
}

bool estDAvantLaReprise(const F_RENSSAL& lue, const F_RENSSAL& fiche)
{
    const auto &avant = lue.FP_Societe_, &dit = fiche.FP_Societe_;
    const DayNumber depart = dit.DateDepart;
    if (depart == 0 || depart == avant.DateDepart || depart >= premierMoisPaye())
        return false;
    const DayNumber former = dit.DateDEmbauche == avant.DateDEmbauche
                                 ? avantSonRetour(lue).FP_Societe_.DateDepart
                                 : avant.DateDepart;
    return former != 0 && former < dit.DateDEmbauche;
}

DayNumber finDite(const F_RENSSAL& lue, const F_RENSSAL& fiche)
{
    const auto &avant = lue.FP_Societe_, &dit = fiche.FP_Societe_;
    const DayNumber fin = fiche.FP_Contrat_.DateFint;
    const bool isOver = dit.DateDepart == avant.DateDepart && fin != lue.FP_Contrat_.DateFint &&
                        fin >= dit.DateDEmbauche && fin < avant.DateDEmbauche;
    return isOver ? fin : dit.DateDepart.get();
}

SejourDit sejourDit(const F_RENSSAL& lue, const F_RENSSAL& fiche, bool departDit)
{
    const auto& avant = lue.FP_Societe_;
    const DayNumber connue = avant.DateDEmbauche, embauche = fiche.FP_Societe_.DateDEmbauche;
    const DayNumber dernier = avant.DateDepart != 0 ? avant.DateDepart.get() : DateSansFin;
    const DayNumber fin = finDite(lue, fiche);
    if (connue == 0 || embauche == 0)
        return SejourDit::Sien;
    if (embauche == connue) {
        const bool isShorter = fin != 0 && fin < dernier && avant.DateDepart != 0;
        return isShorter && aUnBulletin(lue, addDays(std::max(fin, connue), 1), dernier)
                   ? SejourDit::Partage
                   : SejourDit::Sien;
    }
    if (embauche > connue)
        return SejourDit::Sien;
    if (fin == 0 || fin >= connue) {
        const bool isOpen = avant.DateDepart != 0 && fin == avant.DateDepart && !departDit;
        return isOpen ? SejourDit::SansFin : SejourDit::Sien;
    }
    const bool isPaid = aUnBulletin(lue, connue, dernier);
    if (!sejourAPayer(lue))
        return isPaid ? SejourDit::Ancien : SejourDit::Sien;
    if (isPaid)
        return SejourDit::Passe;
    const bool isTakenBack = !departDit && fiche.FP_Societe_.DateDepart != avant.DateDepart;
    return estEtabli(lue, isTakenBack) ? SejourDit::Remplace : SejourDit::Sien;
}

} // namespace ravo
