#include "features/month/time/time_batch_screen.h"

#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/periods/employee_closing.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "features/time/parameters/natures.h"

namespace ravo {

namespace {

enum MasqueDeLot { GroupeDesMasques = 14, Temps = 4 };
constexpr int commandeNatures = 201;
constexpr int blocPeriode = 4; // of data/masks/reports/run_report.inc

bool isSavable(const F_SAL& salarie)
{
    return salarie.SA_Etat_Paie != EtatPaie::HorsPaie && salarie.SA_Etat_Paie != EtatPaie::Parti;
}

} // namespace

EcranDeTemps::EcranDeTemps(Population population, int libelleDeFin,
                           const std::function<bool(const F_SAL&)>& concerne)
    : EcranDeLot(GroupeDesMasques, Temps), libelleDeFin_(libelleDeFin)
{
    setFiltre([=](const F_SAL& candidat, bool message) {
        if (concerne && !concerne(candidat))
            return false;
        switch (population) {
        case Population::Tous:
            return true;
        case Population::DansLaPaie:
            return isSavable(candidat);
        case Population::Actifs:
            return isInPay(candidat, message);
        case Population::Enregistres:
            return isSavable(candidat) && candidat.SA_Etat_Paie != EtatPaie::Cloture &&
                   !(candidat.SA_Cloture & IndicateurCloture::Provisoire);
        }
        return false;
    });
}

Answer EcranDeTemps::showsDate(FieldCall&)
{
    return EstModeTraitementLot() ? Answer::Hidden : Answer::Yes;
}

void EcranDeTemps::askBefore(int message, const std::function<bool()>& si)
{
    confirme = [=] {
        return (si && !si()) || MAIN_AfficheMessage(Boite::Question, message) == Reponse::Oui;
    };
}

void EcranDeTemps::offreDExclureDesNatures(const FiltreNature& parmi)
{
    FIN_STD_DeclareCommande(commandeNatures, [=, this] {
        GHR_M_ExclutDesNatures(naturesExclues, parmi);
        return ScreenAnswer::Redisplay;
    });
}

bool EcranDeTemps::dejaEnregistre(ContexteEvaluation& contexte, int libelle, DayNumber jour)
{
    contexte.report(LibelleCodeC(libelle) + ' ' + FormateDate(jour));
    return false;
}

QString EcranDeTemps::surLaPeriode(DayNumber jusquAu)
{
    return programText(u"TPS103").arg(FormateDate(jusquAu));
}

QString EcranDeTemps::surLaPeriode(Periode jours)
{
    return programText(u"TPS104").arg(FormateDate(jours.debut), FormateDate(jours.fin));
}

void EcranDeTemps::execute(CommandCall&)
{
    if (EstModeTraitementLot())
        prendsLeMois();
    if (const QString periode = periodeTraitee(); !periode.isEmpty())
        compteRendu.ligne({blocPeriode}, periode);
    const ContexteEvaluation* courant = nullptr;
    ContexteLot lot;
    if (compteRendu)
        lot.imprime = [&](const QString& ligne) {
            const QString shown = courant ? ligneDuRapport(*courant, ligne) : ligne;
            detaille_ |= !shown.trimmed().isEmpty();
            return shown.trimmed().isEmpty() || compteRendu.detail(shown);
        };
    LotDeTemps temps(*this, &lot);
    sousProgression([&] {
        const auto step = [&] {
            detaille_ = false;
            const IssueTemps issue = temps.process([&](ContexteEvaluation& contexte) {
                courant = &contexte;
                const auto forget = qScopeGuard([&] { courant = nullptr; });
                return travaille(contexte);
            });
            rapporte(issue, temps.anomalies());
            return true;
        };
        parcourt(step, [&] { temps.commit(); });
        temps.commit();
    });

    QStringList lignes{LibelleCodeC(libelleDeFin_), programText(u"TPSNBS").arg(temps.nbFaits())};
    if (!temps.perdus().isEmpty())
        lignes << programText(u"TPSPER").arg(temps.perdus().join(", "));
    conclut(lignes);
}

void EcranDeTemps::rapporte(IssueTemps issue, const QStringList& anomalies)
{
    // The report already has what the work said.
    if (compteRendu && issue == IssueTemps::Ecarte && !anomalies.isEmpty())
        return;
    const QStringList aDire = compteRendu ? QStringList() : anomalies;
    if (issue != IssueTemps::Fait)
        noteProblem(raisonDuRefus(issue, aDire));
    else if (compteRendu && (detaille_ || !nommeLesFaits))
        return; // the report already says it
    else if (compteRendu)
        compteRendu.resultat(programText(u"TPSFAI"));
    else if (!aDire.isEmpty())
        retiens(aDire.join(" ; "));
}

} // namespace ravo
