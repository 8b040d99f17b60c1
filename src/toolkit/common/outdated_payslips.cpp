#include "toolkit/common/outdated_payslips.h"

#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/payslips/outdated_payslips.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/launcher.h"

namespace ravo {

namespace {

constexpr int boiteBulletinsPerimes = 390; // Oui sends them back, Non keeps them, or Annuler

QStringList namesOf(const std::vector<F_SAL>& salaries)
{
    QStringList names;
    for (const F_SAL& salarie : salaries)
        names << identiteSalarie(salarie);
    return names;
}

// A run that can't check its payslips does nothing: they would go out as they are.
std::optional<BulletinsTries> giveUp()
{
    if (EstModeTraitementLot())
        AjouteLigneJournalEdition(LigneJournal::SocieteReservee);
    else
        MAIN_AfficheBoite(Boite::Information, programText(u"BULTOU"));
    return std::nullopt;
}

// Nobody is there to be asked.
BulletinsTries sortUnasked(BulletinsPerimes& essais, const std::vector<F_SAL>& perimes,
                           bool calcule)
{
    BulletinsTries tries;
    for (const F_SAL& salarie : perimes) {
        const bool remis = calcule && salarie.SA_Etat_Paie == EtatPaie::Calcule &&
                           essais.setBackToCalculate(salarie);
        (remis ? tries.remis : tries.ecartes).insert(salarie.SA_No_Salarie);
        if (!remis)
            AjouteLigneJournalEdition(LigneJournal::BulletinPerime, identiteSalarie(salarie));
    }
    for (const QString& name : namesOf(essais.nonVerifies()))
        AjouteLigneJournalEdition(LigneJournal::BulletinNonVerifie, name);
    return tries;
}

// Whoever is held elsewhere is left out, and named. A colleague who sends the same ones back holds
// each for a moment only, so they are tried twice.
BulletinsTries sendBack(BulletinsPerimes& essais, std::vector<F_SAL> perimes)
{
    std::erase_if(perimes, std::bind_front(&BulletinsPerimes::hasNewAmounts, &essais));
    BulletinsTries tries;
    const auto isSent = [&](const F_SAL& salarie) {
        return essais.setBackToCalculate(salarie) &&
               tries.remis.insert(salarie.SA_No_Salarie).second;
    };
    for (int attempt = 0; attempt < 2; ++attempt)
        std::erase_if(perimes, isSent);
    for (const F_SAL& salarie : perimes)
        tries.ecartes.insert(salarie.SA_No_Salarie);
    if (!perimes.empty())
        MAIN_AfficheBoite(Boite::Information,
                          programText(u"BULTEN") + '\n' + listeAbregee(namesOf(perimes)));
    return tries;
}

std::optional<BulletinsTries> decide(BulletinsPerimes& essais, const std::vector<F_SAL>& perimes,
                                     bool calcule = false)
{
    if (essais.turnMissed())
        return giveUp();
    if (EstModeTraitementLot())
        return sortUnasked(essais, perimes, calcule);
    BulletinsTries tries;
    const QStringList untried = namesOf(essais.nonVerifies());
    const QString nonVerifies =
        untried.isEmpty() ? QString() : programText(u"BULNVE") + '\n' + listeAbregee(untried);
    if (perimes.empty()) {
        if (!nonVerifies.isEmpty())
            MAIN_AfficheBoite(Boite::Information, nonVerifies);
        return tries;
    }
    const int answer = MAIN_AfficheBoite(
        boiteBulletinsPerimes, programText(u"BULPER") + '\n' + listeAbregee(namesOf(perimes)),
        nonVerifies);
    if (answer == Reponse::Annuler)
        return std::nullopt;
    return answer == Reponse::Oui ? sendBack(essais, perimes) : tries;
}

} // namespace

std::optional<BulletinsTries> sortBulletinsPerimes(ContexteEdition& edition, bool calcule)
{
    BulletinsPerimes essais;
    std::vector<F_SAL> perimes;
    bool whole = false;
    const auto essaie = [&] {
        if (essais.estPerime(edition.salarie))
            perimes.push_back(edition.salarie);
        return !essais.turnMissed();
    };
    edition.sousProgression([&] {
        whole = edition.parcourt(essaie, [&] { essais.finish(); });
        essais.finish();
    });
    return whole || essais.turnMissed() ? decide(essais, perimes, calcule) : std::nullopt;
}

bool checkBulletin(const File<F_SAL>& salarie)
{
    BulletinsPerimes essais;
    const bool perime = essais.estPerime(salarie);
    essais.finish();
    const auto tries = decide(essais, perime ? std::vector{*salarie} : std::vector<F_SAL>());
    return tries && (!perime || (tries->ecartes.empty() &&
                                 found(readRecord(salarie, salarie.recordNumber()))));
}

} // namespace ravo
