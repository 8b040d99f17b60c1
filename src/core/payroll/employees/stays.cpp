#include "core/payroll/employees/stays.h"

#include "core/database/company/bases.h"
#include "core/database/file_set.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/pay_state.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {
namespace {

EnsembleHistoriques kindsOfAStay()
{
    using namespace TypeHistorique;
    EnsembleHistoriques kinds;
    for (const int kind : {SecuriteSociale, Etablissement, Affectation, Contrat, Salaire, Conges,
                           InfosSociete, DADSU, Poste, BTP})
        kinds.set(kind);
    return kinds;
}

// The months that count for his seniority from the month after `jour` to that of `fin`, or to now.
float monthsAfter(DayNumber jour, DayNumber fin)
{
    const auto since = [](DayNumber day) {
        return day == 0 ? 0 : ancienneteEnMois(addDays(DonneFinDeMois(day), 1));
    };
    return float(since(jour) - since(fin));
}

void restore(F_RENSSAL& fiche, DayNumber jour)
{
    const auto securite = fiche.FP_Secu_;
    const auto organisme = fiche.FP_Secu_NoOrganisme;
    const auto emploi = fiche.FP_Affectation_.EmploiOccupe;
    FileOwner histories;
    HST_RestaureALaDate(histories, fiche, addDays(jour, -1), kindsOfAStay());
    fiche.FP_Secu_ = securite;
    fiche.FP_Secu_NoOrganisme = organisme;
    // A job that was typed since was missing.
    if (fiche.FP_Affectation_.EmploiOccupe.isBlank())
        fiche.FP_Affectation_.EmploiOccupe = emploi;
}

F_RENSSAL inStay(F_RENSSAL fiche, const TPresenceSociete& presence)
{
    if (presence.DateDEmbauche == fiche.FP_Societe_.DateDEmbauche)
        return fiche;
    restore(fiche, presence.DateDepart);
    fiche.FP_Societe_ = presence;
    fiche.FP_Conges_.AncienneteSociete =
        float(ancienneteEnMois(presence.DateAnciennete)) - monthsAfter(presence.DateDepart, 0);
    // No history has the notice. The reason of his departure tells whether he had one.
    fiche.FP_DateNotificationRupture = 0;
    fiche.FP_DateDebutTypeDePreavis = fiche.FP_DateFinTypeDePreavis = 0;
    fiche.FP_TypeReaEtPaiementPreavis = Byte(Preavis::Effectue);
    fiche.FP_Societe_.MotifDepart.clear();
    putMotifDeDepart(fiche, presence.MotifDepart);
    return fiche;
}

F_RENSSAL asOf(F_RENSSAL stay, DayNumber jour)
{
    const TPresenceSociete presence = stay.FP_Societe_;
    if (presence.DateDEmbauche == 0 || (presence.DateDepart != 0 && presence.DateDepart <= jour))
        return stay;
    restore(stay, jour);
    stay.FP_Societe_ = presence;
    auto& months = stay.FP_Conges_.AncienneteSociete;
    months = std::max(0.0F, months - monthsAfter(jour, presence.DateDepart));
    return stay;
}

} // namespace

std::vector<TPresenceSociete> presencesDe(const F_RENSSAL& fiche, Periode jours)
{
    std::vector<TPresenceSociete> stays;
    if (fiche.FP_Societe_.DateDEmbauche != 0)
        stays.push_back(fiche.FP_Societe_);
    if (!stays.empty() && stays.back().DateDEmbauche > jours.debut) {
        std::vector<TPresenceSociete> known;
        const auto history = openFile<F_HST_INFOSSOCIETE>();
        HST_PrepareCleInfosSociete(history, fiche.SA_Matricule, 0);
        for (const F_HST_INFOSSOCIETE& each :
             recordsOf(history, 1, &F_HST_INFOSSOCIETE::SA_Matricule))
            known.push_back(each.AI_Societe_);
        // What was known last of each comes last.
        for (const TPresenceSociete& past : known | std::views::reverse) {
            const DayNumber next = stays.back().DateDEmbauche;
            if (past.DateDepart != 0 && past.DateDepart < next && past.DateDEmbauche < next)
                stays.push_back(past);
        }
    }
    std::erase_if(stays,
                  [&](const TPresenceSociete& presence) { return !estPresent(presence, jours); });
    std::ranges::reverse(stays);
    return stays;
}

F_RENSSAL sejourDu(const F_RENSSAL& fiche, DayNumber jour)
{
    if (fiche.FP_Societe_.DateDEmbauche <= jour)
        return fiche;
    for (const TPresenceSociete& presence : presencesDe(fiche) | std::views::reverse) {
        if (presence.DateDEmbauche <= jour)
            return inStay(fiche, presence);
    }
    F_RENSSAL before = fiche;
    before.FP_Societe_ = {};
    return before;
}

F_RENSSAL ficheAuJour(const F_RENSSAL& fiche, DayNumber jour)
{
    return asOf(sejourDu(fiche, jour), jour);
}

std::vector<F_RENSSAL> sejoursEntre(const F_RENSSAL& fiche, Periode jours)
{
    std::vector<F_RENSSAL> stays;
    for (const TPresenceSociete& presence : presencesDe(fiche, jours))
        stays.push_back(asOf(inStay(fiche, presence), jours.fin));
    return stays;
}

F_RENSSAL sejourQuitte(const F_RENSSAL& fiche)
{
    if (fiche.FP_Societe_.DateDepart != 0)
        return fiche;
    const std::vector<TPresenceSociete> stays = presencesDe(fiche);
    return stays.size() < 2 ? fiche : inStay(fiche, *std::prev(stays.end(), 2));
}

bool estPresent(const TPresenceSociete& presence, DayNumber jour)
{
    return estPresent(presence, {jour, jour});
}

bool estPresent(const TPresenceSociete& presence, Periode jours)
{
    return presence.DateDEmbauche != 0 && presence.DateDEmbauche <= jours.fin &&
           (presence.DateDepart == 0 || presence.DateDepart >= jours.debut);
}

} // namespace ravo
