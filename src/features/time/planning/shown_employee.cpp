#include "features/time/planning/shown_employee.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/events/open_days.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/period_rules.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/launcher/run_report.h"

namespace ravo {

namespace {

}

SalarieMontre::SalarieMontre(ContexteStandard& ecran, const DemandeSalarie& demande)
    : salarie(ecran.files().add<F_SAL>()), fiche(ecran.files().add<F_RENSSAL>()),
      consultation(demande.consultation), ecran_(ecran), accepte_(demande.accepte)
{
    if (demande.marques)
        marques_ = *demande.marques;
    rereadPlan();
    readRecord(salarie, demande.salarie.recordNumber());
    reread();
    // A window that fills the workspace has no title bar to say whose time it shows.
    constexpr int groupeIdentite = 218;
    bindTexts(ecran, groupeIdentite, [this](int) { return identiteSalarie(salarie); });
    ecran.FIN_STD_DeclareCommande(Commande::Precedente, [this] { return avance(false); });
    ecran.FIN_STD_DeclareCommande(Commande::Suivante, [this] { return avance(true); });
    ecran.FIN_STD_DeclareCommande(Commande::Fermer, [this] {
        return !peutQuitter || peutQuitter() ? ScreenAnswer::Close : ScreenAnswer::Stay;
    });
}

void SalarieMontre::reread()
{
    LIRE_SAL(employeeSet(ecran_), salarie->SA_No_Salarie, LireSal::Tout);
    ecran_.setSubtitle(identiteSalarie(*salarie));
}

const F_GHR* SalarieMontre::nature(const ShortString<4>& code) const
{
    return plan_->nature(code);
}

DayNumber SalarieMontre::premierJourMontre(const ShortString<4>& code) const
{
    return std::min(addDays(fiche->FP_GHR_DateDerEnreg, 1),
                    premierJourOuvert(nature(code), *fiche));
}

void SalarieMontre::rereadPlan()
{
    partage_.reset();
    partage_.emplace(ecran_);
    plan_ = donneesDePaie(ecran_);
}

void SalarieMontre::avecContexte(const std::function<void(ContexteEvaluation&)>& lecture)
{
    ContexteEvaluation contexte(ecran_);
    const Periode mois = EVT_PeriodeEnregistrement();
    EVT_InitContexteEvaluation(contexte, mois.fin, mois);
    lecture(contexte);
}

bool SalarieMontre::travaille(const TravailDeTemps& travail)
{
    const bool done = editTemps(ecran_, travail);
    reread();
    if (done)
        if (auto* liste = dynamic_cast<ContexteStandard*>(ecran_.parent()))
            liste->followRecord(salarie);
    return done;
}

EnsembleMarques SalarieMontre::autresMarques(int boite, QStringView question) const
{
    EnsembleMarques autres = marques_;
    autres.remove(salarie.recordNumber());
    const bool wanted =
        !autres.isEmpty() &&
        MAIN_AfficheBoite(boite, programText(question).arg(autres.count())) == Reponse::Oui;
    return wanted ? autres : EnsembleMarques();
}

ScreenAnswer SalarieMontre::avance(bool suivant)
{
    if (peutQuitter && !peutQuitter())
        return ScreenAnswer::Stay;
    auto* liste = dynamic_cast<ContexteStandard*>(ecran_.parent());
    const RecordNumber start = salarie.recordNumber();
    RecordNumber at = start;
    while (liste && at != 0) {
        at = liste->neighbour(salarie, at, suivant).value_or(0);
        if (at == 0 || !found(readRecord(salarie, at)) || (accepte_ && !accepte_(*salarie)))
            continue;
        reread();
        liste->followRecord(salarie);
        if (change)
            change();
        return ScreenAnswer::Redisplay;
    }
    readRecord(salarie, start);
    bip_erreur();
    // What the user gave up must not stay on the screen.
    if (change)
        change();
    return ScreenAnswer::Redisplay;
}

bool askBeforeLosing(const std::function<bool()>& enregistre)
{
    const int answer = MAIN_AfficheBoite(Boite::Enregistrer);
    return answer == Reponse::Enregistrer ? enregistre() : answer == Reponse::Abandonner;
}

void handleMarques(const EnsembleMarques& marques, const TravailDeTemps& travail)
{
    FileOwner fichiers;
    const auto salarie = ownerFile<F_SAL>(fichiers);
    QStringList refus;
    LotDeTemps lot(fichiers);
    {
        Progress progress(programText(u"TPSMAR"), marques.count());
        for (const PositionMarque position : marques.positions()) {
            if (!progress.step())
                break;
            if (!found(readRecord(salarie, position)))
                continue;
            const IssueTemps issue = lot.process(travail);
            if (issue != IssueTemps::Fait || !lot.anomalies().isEmpty())
                refus << identiteSalarie(*salarie) + " — " + raisonDuRefus(issue, lot.anomalies());
        }
        lot.commit();
    }
    for (const QString& matricule : lot.perdus())
        refus << matricule + " — " + programText(u"TPSECH");
    MAIN_AfficheBoite(Boite::Information, programText(u"TPSNBS").arg(lot.nbFaits()),
                      listeAbregee(refus));
}

} // namespace ravo
