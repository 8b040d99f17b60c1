#include "toolkit/common/outdated_payslips.h"

#include "core/datamodel/company/run_mode.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/payslips/outdated_payslips.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/launcher.h"

namespace ravo {

namespace {

constexpr int boiteBulletinsPerimes = 390; // Oui sends them back, Non keeps them, or Annuler

struct Perime {
    RecordNumber fiche;
    int numero;
    QString identite;
};

// Answers those who were left as they are.
std::set<int> sendBack(BulletinsPerimes& essais, const std::vector<Perime>& perimes)
{
    std::set<int> left;
    for (const Perime& perime : perimes) {
        if (!essais.remetACalculer(perime.fiche))
            left.insert(perime.numero);
    }
    return left;
}

std::optional<BulletinsTries> decide(BulletinsPerimes& essais, const std::vector<Perime>& perimes)
{
    BulletinsTries tries;
    if (perimes.empty())
        return tries;
    QStringList names;
    std::set<int> all;
    for (const Perime& perime : perimes) {
        names << perime.identite;
        all.insert(perime.numero);
    }
    if (EstModeTraitementLot()) {
        for (const QString& name : names)
            AjouteLigneJournalEdition(LigneJournal::BulletinPerime, name);
        tries.ecartes = all;
        return tries;
    }
    const int answer = MAIN_AfficheBoite(boiteBulletinsPerimes,
                                         programText(u"BULPER") + '\n' + listeAbregee(names));
    if (answer == Reponse::Annuler)
        return std::nullopt;
    if (answer == Reponse::Oui) {
        tries.ecartes = sendBack(essais, perimes);
        std::ranges::set_difference(all, tries.ecartes,
                                    std::inserter(tries.remis, tries.remis.end()));
    }
    return tries;
}

} // namespace

std::optional<BulletinsTries> trieLesBulletinsPerimes(ContexteEdition& edition)
{
    BulletinsPerimes essais;
    std::vector<Perime> perimes;
    bool whole = false;
    const auto essaie = [&] {
        const File<F_SAL>& salarie = edition.salarie;
        if (estCalcule(*salarie) && essais.estPerime(salarie.recordNumber()))
            perimes.push_back(
                {salarie.recordNumber(), salarie->SA_No_Salarie, identiteSalarie(*salarie)});
        return true;
    };
    edition.sousProgression([&] {
        whole = edition.parcourt(essaie, [&] { essais.termine(); });
        essais.termine();
    });
    return whole ? decide(essais, perimes) : std::nullopt;
}

bool controleLeBulletin(const File<F_SAL>& salarie)
{
    BulletinsPerimes essais;
    const RecordNumber fiche = salarie.recordNumber();
    if (!estCalcule(*salarie) || !essais.estPerime(fiche))
        return true;
    essais.termine();
    const auto tries = decide(essais, {{fiche, salarie->SA_No_Salarie, identiteSalarie(*salarie)}});
    return tries && tries->ecartes.empty() && found(readRecord(salarie, fiche));
}

} // namespace ravo
