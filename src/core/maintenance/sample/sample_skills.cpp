// The sample's skills and posts, who holds them, and the interviews.
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_HST_POSTE.h"
#include "core/maintenance/sample/sample_readers.h"
#include "core/maintenance/sample/sample_staff.h"
#include "core/maintenance/sample/sample_steps.h"
#include "core/payroll/skills/interviews.h"
#include "core/payroll/skills/posts.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/runtime/dates.h"

namespace ravo::sample {

namespace {

using P = ProprietaireCompetences;

QString skillCode(const QString& code, int table = TableCompetences::Competences)
{
    return codeDeCompetenceComplet(table, code);
}

Reader postCodeInto(GenrePoste genre, ShortString<10>& field)
{
    return [=, &field](const PlanClause& clause) {
        field = codeDePosteComplet(genre, clause.word(0));
    };
}

void writeSkillCode(PlanWriter& writer, const PlanEntry& entry)
{
    F_TABGCC code;
    code.TCC_Intitule = entry.titleWithin(code.TCC_Intitule.capacity);
    read(entry, {{"memo", into(code.TCC_Memo)},
                 {"commentaire", into(code.TCC_Commentaire)},
                 {"profil", [&](const PlanClause&) { code.TCC_Type = TableCompetences::Profils; }},
                 {"genre", [&](const PlanClause& clause) {
                      code.TCC_TypeCompetence =
                          Byte(clause.choice(0, {"simple", "langue", "permis", "diplome"}));
                  }}});
    code.TCC_Code = skillCode(entry.code, code.TCC_Type);
    writer.create(entry, code);
}

void writeLine(PlanWriter& writer, const PlanEntry& entry, const PlanClause& clause,
               const P& proprietaire)
{
    F_DESCOMP ligne;
    PrepareCleDescriptionCompetence(ligne, proprietaire.fiche, proprietaire.entite,
                                    proprietaire.code,
                                    skillCode(clause.word(0), proprietaire.table()));
    ligne.CCC_Niveau = Byte(clause.integer(1, 0, 9));
    ligne.CCC_Ponderation = Int16(clause.integer(2, 0, 99));
    if (clause.words.size() > 3)
        ligne.CCC_Date = dateAt(clause, 3);
    writer.create(entry, ligne);
}

void writePost(PlanWriter& writer, const PlanEntry& entry)
{
    const bool isPost = std::ranges::any_of(
        entry.clauses, [](const PlanClause& clause) { return clause.keyword == "type"; });
    const GenrePoste genre = isPost ? GenrePoste::Poste : GenrePoste::EmploiType;
    F_POSTE poste;
    poste.PCC_Type = Byte(genre);
    poste.PCC_Poste = codeDePosteComplet(genre, entry.code);
    poste.PCC_Intitule = entry.titleWithin(poste.PCC_Intitule.capacity);
    poste.PCC_DateCreation = JourDepuisDate(1, 1, 2024);
    const auto exigences = exigencesDe(genre, poste.PCC_Poste);
    read(entry,
         {{"type", postCodeInto(GenrePoste::EmploiType, poste.PCC_EmploiType)},
          {"pere", postCodeInto(GenrePoste::Poste, poste.PCC_CodePere)},
          {"departement", codeInto(NumeroMasque::Departement, poste.PCC_Departement)},
          {"service", codeInto(NumeroMasque::Service, poste.PCC_Service)},
          {"a-pourvoir", [&](const PlanClause&) { poste.PCC_Statut = StatutPoste::APourvoir; }},
          {"requiert",
           [&](const PlanClause& clause) { writeLine(writer, entry, clause, exigences[0]); }},
          {"profil",
           [&](const PlanClause& clause) { writeLine(writer, entry, clause, exigences[1]); }}});
    writer.create(entry, poste);
    if (!isPost)
        return;
    const auto duType = exigencesDe(GenrePoste::EmploiType, poste.PCC_EmploiType);
    for (std::size_t feuille = 0; feuille < exigences.size(); ++feuille)
        require(copyCompetences(duType[feuille], exigences[feuille]) &&
                    validateCompetences(exigences[feuille], true),
                entry);
}

void placeEmployee(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Fiche);
    F_SAL& salarie = writer.file<F_SAL>();
    F_RENSSAL& fiche = writer.file<F_RENSSAL>();
    const P sien{P::Acquises, P::Salarie, salarie.SA_Matricule};
    read(entry,
         {{"poste", postCodeInto(GenrePoste::Poste, fiche.PCC_Poste)},
          {"acquis", [&](const PlanClause& clause) { writeLine(writer, entry, clause, sien); }}});
    const auto poste = readPoste(GenrePoste::Poste, fiche.PCC_Poste);
    require(poste.has_value(), entry);
    fiche.FP_EmploiType = poste->PCC_EmploiType;
    require(bool(saveSalarie(writer.files(), LireSal::Fiche)), entry);
}

void writeFormerPost(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Fiche);
    F_HST_POSTE ancien;
    ancien.SA_Matricule = writer.file<F_SAL>()->SA_Matricule;
    ancien.PCC_Poste = codeDePosteComplet(GenrePoste::Poste, entry.title);
    read(entry, {{"du", into(ancien.APO_DateDebut)}, {"au", into(ancien.APO_Date)}});
    writer.create(entry, ancien);
}

void holdInterview(PlanWriter& writer, const PlanEntry& entry)
{
    readEmployee(writer, entry, LireSal::Fiche);
    F_ENTREVAL entretien;
    require(commenceEntretien(entretien, writer.file<F_SAL>()), entry);
    entretien.ECC_CommentaireManager = entry.title;
    F_COMPETENCESDEMANDEES demande;
    read(entry,
         {{"le", into(entretien.ECC_DateEntretien)},
          {"avec", codeInto(NumeroMasque::Matricule, entretien.ECC_MatriculeManager)},
          {"minutes", into(entretien.ECC_Duree)},
          {"professionnel", [&](const PlanClause&) { entretien.ECC_EntretienProfessionnel = 1; }},
          {"avis",
           [&](const PlanClause& clause) {
               entretien.ECC_AppreciationManager = Byte(clause.integer(0, 0, 9));
               entretien.ECC_AppreciationCollaborateur = Byte(clause.integer(1, 0, 9));
           }},
          {"demande",
           [&](const PlanClause& clause) {
               demande.TCC_CodeCompetence = skillCode(clause.word(0));
               demande.CD_IntituleObjet = clause.words.mid(1).join(' ');
           }},
          {"formation", [&](const PlanClause&) { demande.CD_BesoinFormation = 1; }}});
    if (!demande.TCC_CodeCompetence.isBlank()) {
        demande.ECC_CompteurEntretien = entretien.ECC_CompteurNumero;
        demande.CD_DateDemande = entretien.ECC_DateEntretien;
        demande.CD_AInitiativeDe = 1;
        demande = writer.create(entry, demande);
        require(accordeSouhait(demande, entretien.SA_Matricule, demande), entry);
    }
    require(validateEntretien(entretien), entry);
}

} // namespace

void addSkills(Build& build)
{
    if (build.annual())
        return;
    if (build.moment == Moment::Parameters) {
        build.writeAll("skills/codes.txt", writeSkillCode);
        build.writeAll("skills/postes.txt", writePost);
    } else if (build.moment == Moment::End) {
        build.writeAll("skills/salaries.txt", placeEmployee);
        build.writeAll("skills/anciens-postes.txt", writeFormerPost);
        build.writeAll("skills/entretiens.txt", holdInterview);
    }
}

} // namespace ravo::sample
