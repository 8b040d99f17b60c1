// The sample's loans, work stoppages, alerts and indicators.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/maintenance/sample/sample_readers.h"
#include "core/maintenance/sample/sample_staff.h"
#include "core/maintenance/sample/sample_steps.h"
#include "core/payroll/alerts/alerts.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/indicators/indicators.h"
#include "core/payroll/loans/decisions.h"
#include "core/payroll/loans/loan_entry.h"
#include "core/runtime/exceptions.h"

namespace ravo::sample {

namespace {

Reader hrCodeInto(int type, ShortString<10>& field)
{
    return [=, &field](const PlanClause& clause) { field = codeGRHComplet(type, clause.word(0)); };
}

void writeLoan(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Fiche);
    F_PRET pret;
    pret.SA_Matricule = writer.file<F_SAL>()->SA_Matricule;
    pret.PR_LibellePret = entry.title;
    DemandeDecision deblocage{.decision = DecisionPret::Deblocage};
    read(entry, {{"type", hrCodeInto(TypeTableGRH::TypeDePret, pret.TG_TypeDePret)},
                 {"objet", hrCodeInto(TypeTableGRH::ObjetDuPret, pret.TG_ObjetDuPret)},
                 {"preteur", hrCodeInto(TypeTableGRH::EtablissementPreteur, pret.TG_Etabpreteur)},
                 {"decision", into(pret.PR_NoDecision)},
                 {"decide-le", into(pret.PR_DateDecision)},
                 {"montant", into(pret.PR_MontantPret)},
                 {"taux", into(pret.PR_TauxInteret)},
                 {"mois", into(pret.PR_DureePret)},
                 {"periodicite", into(pret.PR_PeriodiciteEcheance)},
                 {"premiere", into(pret.PR_DatePremierEcheance)},
                 {"rubrique", into(pret.RU_RubriqueRembourse)},
                 {"debloque-le", into(deblocage.effet)}});
    compteEcheances(pret);
    proposeMontantEcheance(pret);
    require(createPret(pret), entry);
    if (deblocage.effet == 0)
        return;
    if (const QStringList refuses = decidePrets({pret.PR_NoPret}, deblocage); !refuses.isEmpty())
        entry.refuse(refuses.join(", "));
}

void writeStoppage(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Tout);
    F_ArretDeTravail arret;
    arret.SA_NumeroSal = writer.file<F_SAL>()->SA_No_Salarie;
    read(entry,
         {{"nature", into(arret.NE_CodeNature)},
          {"du", into(arret.ARR_DateDeDebut)},
          {"au", into(arret.ARR_DateDeFin)},
          {"carence", into(arret.ARR_JoursDeCarence)},
          {"indemnises", into(arret.ARR_JoursIndemnises)},
          {"transmis", [&](const PlanClause&) { arret.ARR_Statut |= StatutArret::Transmis; }}});
    arret.ARR_DateDeDebutArretInitial = arret.ARR_DateDeDebut;
    FileOwner owner;
    *owner.files().add<F_SAL>() = *writer.file<F_SAL>();
    LotDeTemps lot(owner);
    lot.process([&](ContexteEvaluation& contexte) { return saveArret(contexte, arret, {}); });
    const QStringList anomalies = lot.anomalies();
    lot.commit();
    if (lot.nbFaits() != 1)
        entry.refuse(anomalies.join(", "));
}

void writeAlert(PlanWriter& writer, const PlanEntry& entry)
{
    F_ALRT alerte;
    alerte.AL_Etat = DefinitionAlerte;
    alerte.AL_TypeDAlerte = AlerteCalculee;
    alerte.AL_Commentaire = entry.title;
    alerte.AL_UserDestinataire = ToutUtilisateur;
    read(entry, {{"constante",
                  [&](const PlanClause& clause) {
                      alerte.AL_DateDebutCst = Operand::ofCode(clause.word(0));
                  }},
                 {"importance", into(alerte.AL_Importance)},
                 {"apres", into(alerte.AL_Decalage)},
                 {"jours", into(alerte.AL_NbreJoursAff)}});
    writer.create(entry, alerte);
}

void calculateIndicators()
{
    FileOwner owner;
    CalculDesIndicateurs calcul(owner);
    bool done = true;
    for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
        done &= calcul.compute();
    if (!calcul.commit() || !done)
        throw Error("Les indicateurs de l'exemple ne peuvent être calculés.");
}

} // namespace

void addLoans(Build& build)
{
    if (build.inMonth(1)) {
        build.writeAll("loans/arrets.txt", writeStoppage);
        if (!build.annual()) {
            build.writeAll("loans/prets.txt", writeLoan);
            build.writeAll("loans/alertes.txt", writeAlert);
        }
    }
    if (build.inMonth(2) && !build.annual())
        build.writeAll("loans/arrets-fevrier.txt", writeStoppage);
    if (build.moment == Moment::Calculated && build.month == 1)
        calculateIndicators();
}

} // namespace ravo::sample
