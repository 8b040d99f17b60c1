// The sample's training: periods, providers, courses, sessions with their participants, wishes.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_ORGFOR.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_SOUHAITHISTOSTATUTS.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/maintenance/sample/sample_readers.h"
#include "core/maintenance/sample/sample_steps.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/exceptions.h"

namespace ravo::sample {

namespace {

using namespace TypeTableGRH;

// Executives, supervisors, clerks and workers count apart in the declaration.
void setCategories()
{
    constexpr int uniteCategorie = 3;
    enum : Byte { Ouvrier = 1, Employe, Agent, Cadre };
    TBaseF files;
    const auto unites = openFile<F_ORG>();
    const auto salaries = files.add<F_SAL>();
    for (const F_SAL& salarie : records(salaries, 1)) {
        if (!UTILGA_ChercheTable(unites, uniteCategorie, salarie.OR_Categorie) ||
            !LIRE_SAL(files, salarie.SA_No_Salarie, LireSal::Fiche))
            continue;
        const int type = unites->OR_CategorielConvention;
        files.add<F_RENSSAL>()->FP_FORM_CategorieDeclaration =
            type == TypeCategorie::Ouvrier         ? Ouvrier
            : type == TypeCategorie::Employe       ? Employe
            : type == TypeCategorie::Intermediaire ? Agent
                                                   : Cadre;
        if (!ecrire_Sal_0(files, salarie.SA_No_Salarie, LireSal::Fiche))
            throw Error("Les catégories de l'exemple ne peuvent être écrites.");
    }
}

Reader codeGRHInto(int type, ShortString<10>& field)
{
    return [=, &field](const PlanClause& clause) { field = codeGRHComplet(type, clause.word(0)); };
}

void writePeriod(PlanWriter& writer, const PlanEntry& entry)
{
    F_PARFOR_PER periode;
    PARFOR_PrepareClePeriode(periode, Byte(entry.code.toInt()));
    auto& p = periode.FT_.FORM_;
    p.IntitulePeriode = entry.title;
    read(entry, {{"du", into(p.DateDebutPeriode)},
                 {"au", into(p.DateFinPeriode)},
                 {"minimum", into(p.MinimumGaranti)},
                 {"fois", into(p.NbFoisMiniGaranti)}});
    writer.create(entry, periode);
}

void writeProvider(PlanWriter& writer, const PlanEntry& entry)
{
    F_ORGFOR organisme;
    organisme.OF_Organisme = entry.code;
    organisme.OF_Nom = entry.title;
    read(entry, withAddress(organisme.OF_Adr, {{"numero", into(organisme.OF_NumeroExistence)},
                                               {"contact", into(organisme.OF_Contact)}}));
    writer.create(entry, organisme);
}

void writeCourse(PlanWriter& writer, const PlanEntry& entry)
{
    F_STAGE stage;
    stage.ST_Code = entry.code;
    stage.ST_Intitule = entry.title;
    stage.ST_TypeConvention = codeGRHComplet(TypeConvention, "002");
    stage.ST_CadreFonctionnement = codeGRHComplet(CadreFonctionnement, "001");
    stage.ST_TypeDAction = codeGRHComplet(TypeAction, "001");
    stage.ST_ClassificationAF = codeGRHComplet(ActionFormation, "ADAPTATION");
    LignesDeCout couts;
    std::size_t prevues = 0;
    read(entry, {{"domaine", codeGRHInto(Domaine, stage.TG_Domaine)},
                 {"theme", codeGRHInto(Theme, stage.TG_Theme)},
                 {"objectif", codeGRHInto(Objectif, stage.TG_Objectif)},
                 {"action", codeGRHInto(TypeAction, stage.ST_TypeDAction)},
                 {"cadre", codeGRHInto(CadreFonctionnement, stage.ST_CadreFonctionnement)},
                 {"organisme", into(stage.OF_Organisme)},
                 {"interne",
                  [&](const PlanClause& clause) {
                      stage.ST_StageInterne = 1;
                      stage.SA_Matricule = clause.word(0);
                  }},
                 {"heures", into(stage.ST_[0].Heures)},
                 {"jours", into(stage.ST_[0].Jours)},
                 {"participants",
                  [&](const PlanClause& clause) {
                      stage.ST_NbreParticipantsMoyen = Byte(clause.integer(0, 1, 99));
                      stage.ST_NbreParticipantsMax = Byte(clause.integer(1, 1, 99));
                  }},
                 {"prevue",
                  [&](const PlanClause& clause) {
                      auto& session = stage.ST_Session_.at(prevues++);
                      session.Intitule = QString("Session %1").arg(prevues);
                      session.DateDebut = dateAt(clause, 0);
                      session.DateFin = dateAt(clause, 1);
                  }},
                 {"cout", [&](const PlanClause& clause) {
                      LigneDeCout& ligne = couts.emplace_back();
                      takeOneNature(
                          ligne, codeGRH(NatureCout, codeGRHComplet(NatureCout, clause.word(0))));
                      ligne.typeFinancement = codeGRHComplet(TypeFinancement, clause.word(2));
                      ligne.organisme = codeGRHComplet(OrganismeFinancement, clause.word(3));
                      const auto montant = ligne.collectif ? Cout::Budget : Cout::BudgetIndividuel;
                      require(enterMontant(ligne, montant, clause.value(1).value(), {}), entry);
                  }}});
    if (const F_ORGFOR organisme =
            [&] {
                const auto organismes = openFile<F_ORGFOR>();
                PrepareCleOrganismeFormation(*organismes, stage.OF_Organisme);
                return found(SCHERCHER(organismes, 1)) ? *organismes : F_ORGFOR();
            }();
        !organisme.OF_Nom.isBlank()) {
        stage.ST_NomLieu = organisme.OF_Nom.text();
        stage.ST_Adr = organisme.OF_Adr;
    }
    writer.create(entry, stage);
    require(writeCoutsDuStage(stage.ST_Code, couts), entry);
}

void writeSession(PlanWriter& writer, const PlanEntry& entry)
{
    SessionDeFormation session{.effectifs = categoriesDeSalaries()};
    F_FORMATION& fiche = session.fiche;
    fiche.FO_Code = entry.code;
    fiche.FO_Exercice = 2026;
    fiche.FO_StatutAbsence = 1;
    QStringList inscrits;
    Periode dates;
    read(entry,
         {{"stage", [&](const PlanClause& clause) { takeStage(session, stageDe(clause.word(0))); }},
          {"etape", into(fiche.FO_Statut)},
          {"dates",
           [&](const PlanClause& clause) {
               dates = {dateAt(clause, 0), dateAt(clause, 1)};
           }},
          {"inscrits", [&](const PlanClause& clause) { inscrits = clause.words; }}});
    if (fiche.FO_Statut == "REA")
        fiche.FO_ElementPresent.fill(1);
    fiche.FO_DossierComplet = dossierComplet(fiche);
    fiche.FO_Intitule = entry.title;
    fiche.FO_DateDebut = session.dates.front().FDS_DateDebut = dates.debut;
    fiche.FO_DateFin = session.dates.front().FDS_DateFin = dates.fin;
    // Whoever is enrolled was expected.
    const auto salaries = openFile<F_SAL>();
    for (const QString& matricule : inscrits) {
        require(found(ChercheSalarie(salaries, matricule)), entry);
        ++std::ranges::find(session.effectifs, salaries->OR_Categorie, &EffectifPrevu::categorie)
              ->effectif;
    }
    computeCouts(session.couts, reglesDe(session));
    for (LigneDeCout& ligne : session.couts) {
        if (ligne.collectif)
            require(
                enterMontant(ligne, Cout::Reel, ligne.montants[Cout::Budget], reglesDe(session)),
                entry);
        else if (ligne.typeCalcul == TypeCalculCout::Saisi)
            require(enterMontant(ligne, Cout::ReelIndividuel,
                                 ligne.montants[Cout::BudgetIndividuel], reglesDe(session)),
                    entry);
    }
    writer.create(entry, fiche);
    require(writeDetailsDeSession(session), entry);
    for (const QString& matricule : inscrits) {
        ChercheSalarie(salaries, matricule);
        require(saveInscription(inscrit(session, *salaries), fiche), entry);
    }
}

void writeWish(PlanWriter& writer, const PlanEntry& entry)
{
    F_SOUHAIT souhait;
    souhait.SA_Matricule = entry.code;
    souhait.SO_Justificatif1 = entry.title;
    read(entry, {{"stage", into(souhait.ST_Stage)}, {"demande-le", into(souhait.SO_DateDemande)}});
    const F_STAGE stage = stageDe(souhait.ST_Stage);
    souhait.TG_DomaineSouhait = stage.TG_Domaine;
    souhait.TG_ThemeSouhait = stage.TG_Theme;
    souhait.TG_Objectif = stage.TG_Objectif;
    souhait.SO_TypeDAction = stage.ST_TypeDAction;
    souhait.SO_ClassificationAF = stage.ST_ClassificationAF;
    const auto souhaits = openFile<F_SOUHAIT>();
    *souhaits = souhait;
    require(written(SCREER(souhaits)), entry);
    F_SOUHAITHISTOSTATUTS statut;
    statut.SO_IdSouhait = souhaits->IdSouhait;
    statut.SHS_CodeStatut = codeGRHComplet(StatutSouhait, "DEM");
    statut.SHS_DateAffectation = souhait.SO_DateDemande;
    writer.create(entry, statut);
}

} // namespace

void addTraining(Build& build)
{
    if (build.moment != Moment::End)
        return;
    setCategories();
    if (build.annual())
        return;
    build.writeAll("training/periodes.txt", writePeriod);
    Class_PARFOR_PG& parametres = SocieteCourante->DonneParforPG();
    parametres.FixeFormatCodeStage("AAAAAAAAAA");
    parametres.FixeFormatCodeFormation("AAAAAAAAAA");
    parametres.FixeLongueurCodeStage(10);
    parametres.FixeLongueurCodeFormation(10);
    auto dossiers = parametres.DonneDossiers();
    const std::tuple<const char*, bool, const char*> elements[] = {
        {"Convention signée", false, "ENG"},
        {"Convocations", true, "ENG"},
        {"Feuilles de présence", true, "REA"},
        {"Facture", false, "REA"}};
    for (std::size_t i = 0; i < std::size(elements); ++i) {
        const auto& [titre, interne, etape] = elements[i];
        dossiers[i] = {.IntituleDossier = titre,
                       .FormationInterne = interne,
                       .FormationExterne = true,
                       .ControleElement = true,
                       .EtapeControle = etape};
    }
    parametres.FixeDossiers(dossiers);
    parametres.FixeEvaluation({"Contenu", "Pédagogie", "Organisation", "Utilité", "Ambiance"});
    if (!parametres.Sauve())
        throw Error("Les paramètres de la formation ne peuvent être écrits.");
    build.writeAll("training/organismes.txt", writeProvider);
    build.writeAll("training/stages.txt", writeCourse);
    build.writeAll("training/sessions.txt", writeSession);
    build.writeAll("training/souhaits.txt", writeWish);
}

} // namespace ravo::sample
