// The working time of the demonstration company, in February 2026.
#include "core/datamodel/company/company.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/FWF_CONGE.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/forms/input_masks.h"
#include "core/maintenance/sample/sample_readers.h"
#include "core/maintenance/sample/sample_staff.h"
#include "core/maintenance/sample/sample_steps.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/events/input_grids.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/week_grid.h"
#include "core/runtime/exceptions.h"

namespace ravo::sample {

namespace {

QString restOf(const PlanClause& clause, int from)
{
    return clause.words.mid(from).join(' ');
}

void writeAssignment(PlanWriter& writer, const PlanEntry& entry)
{
    const int rang = entry.number(TableTemps::NombreAffectations) - 1;
    Class_PARFOR_GHR_PGEN& parametres = SocieteCourante->DonneParforGHR();
    parametres->PG_.GHR_ParametresGeneraux.TitresAffectations[rang] = entry.title;
    require(parametres.Sauve(), entry);
    read(entry, {{"code", [&](const PlanClause& clause) {
                      F_GHRTAB code;
                      code.GT_TypeAffectation = Byte(rang);
                      definitMasqueTableTemps(rang);
                      code.GT_Code = inMask(masqueDesCodes, clause.word(0));
                      code.GT_Intitule = restOf(clause, 1);
                      writer.create(entry, code);
                  }}});
}

void writeGrid(PlanWriter& writer, const PlanEntry& entry)
{
    F_PARFOR_GHR_PGRI fiche;
    PARFOR_PrepareCleGHRPGRI(fiche, entry.number(255));
    auto& grille = fiche.GG_.Gril_;
    grille.Intitule = entry.title;
    read(entry, {{"nature", into(grille.NatureEvenement)},
                 {"periode", [&](const PlanClause&) { grille.AvecPeriode = 1; }},
                 {"natures", [&](const PlanClause& clause) {
                      grille.InfosEntete = EnTeteSalarie;
                      for (const QString& code : clause.words) {
                          grille.Lig_.TabNatures[grille.Lig_.Nb] = code;
                          ++grille.Lig_.Nb;
                      }
                  }}});
    setColonnes(fiche, colonnesParDefaut(grille.InfosEntete));
    writer.create(entry, fiche);
}

void requestLeave(PlanWriter& writer, const PlanEntry& entry)
{
    read(entry, {{"conge", [&](const PlanClause& clause) {
                      FWF_CONGE demande;
                      demande.SA_Matricule = inMask(NumeroMasque::Matricule, entry.code);
                      demande.CON_MatriculeDemandeur = demande.SA_Matricule;
                      demande.NE_Code = clause.word(0);
                      demande.CON_DateDebut = dateAt(clause, 1);
                      demande.CON_DateFin = dateAt(clause, 2);
                      demande.CON_Nombre = demande.CON_NombreCorrige = clause.value(3).value();
                      demande.CON_Commentaire = entry.title;
                      writer.create(entry, demande);
                  }}});
}

// Types those hours from the Monday on.
bool typeWeek(ContexteEvaluation& contexte, const PlanClause& clause)
{
    GrilleHebdomadaire grille(GrilleHebdomadaire::Reelle);
    grille.load(contexte, dateAt(clause, 0));
    const auto heures = std::ranges::find(grille.lignes(), parametresTemps().NatureHTrav,
                                          &GrilleHebdomadaire::Ligne::nature);
    for (int jour = 0; jour + 1 < clause.words.size(); ++jour)
        grille.enter(contexte, int(heures - grille.lignes().begin()), jour,
                     clause.value(jour + 1).value());
    return grille.save(contexte);
}

// Everybody is planned, each after what his own entry says.
void planFebruary(const Build& build)
{
    std::map<QString, PlanEntry> entries;
    for (const PlanEntry& entry : build.writer.entries("temps/fevrier.txt"))
        entries[inMask(NumeroMasque::Matricule, entry.code)] = entry;

    FileOwner fichiers;
    LotDeTemps lot(fichiers);
    for ([[maybe_unused]] const F_SAL& salarie : records(ownerFile<F_SAL>(fichiers), 1)) {
        const auto entry = entries.find(salarie.SA_Matricule);
        const auto readers = [&](const QString& keyword, const Reader& reader) {
            if (entry == entries.end())
                return;
            for (const PlanClause& clause : entry->second.clauses)
                if (clause.keyword == keyword)
                    reader(clause);
        };
        const IssueTemps issue = lot.process([&](ContexteEvaluation& contexte) {
            readers("planning", [&](const PlanClause& clause) {
                contexte.fiche->FP_GHR_CodePAM = clause.word(0);
            });
            GHR_GenereEtValoriseTemps(contexte,
                                      {.periode = SocieteCourante->DonnePAI().DonneMoisDePaie(),
                                       .automatique = true,
                                       .valoriserTemps = false});
            bool done = true;
            readers("semaine",
                    [&](const PlanClause& clause) { done &= typeWeek(contexte, clause); });
            return done;
        });
        if (issue != IssueTemps::Fait)
            throw Error("Le planning de l'exemple ne peut être fait : " +
                        raisonDuRefus(issue, lot.anomalies()));
    }
    lot.commit();
}

} // namespace

void addTime(Build& build)
{
    if (build.moment == Moment::Parameters) {
        build.writeAll("temps/affectations.txt", writeAssignment);
        build.writeAll("temps/grilles.txt", writeGrid);
    } else if (build.inMonth(2) && !build.annual()) {
        planFebruary(build);
        build.writeAll("temps/conges.txt", requestLeave);
    }
}

} // namespace ravo::sample
