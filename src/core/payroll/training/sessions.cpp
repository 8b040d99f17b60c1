#include "core/payroll/training/sessions.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_EFFECTIFPARCATEGORIE.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/training/participants.h"
#include "core/payroll/training/replaced_group.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

const auto deLaSession = [](const ShortString<10>& session) {
    return [session](const auto& record) { return record.FO_Code == session; };
};

} // namespace

int dernierExerciceCloture()
{
    return SocieteCourante ? int(SocieteCourante->DonneParforPG().DonneDerCloture()) : 0;
}

bool estClose(const F_FORMATION& session)
{
    const int annee = session.FO_DateDebut == 0 ? 0 : DateDepuisJour(session.FO_DateDebut).annee;
    return exerciceClos(std::max<int>(session.FO_Exercice, annee));
}

int& ExerciceFormationCourant()
{
    static int aucun = 0;
    if (!SocieteCourante)
        return aucun = 0;
    Class_PARFOR_PG& parametres = SocieteCourante->DonneParforPG();
    if (parametres.exerciceMontre == 0)
        parametres.exerciceMontre = parametres.DonneEnCours();
    return parametres.exerciceMontre;
}

Periode anneeDeFormation(int exercice)
{
    return periodOfMonths(1, exercice, 12);
}

int SessionDeFormation::effectif() const
{
    return int(sumColumn(effectifs, &EffectifPrevu::effectif));
}

int SessionDeFormation::participants() const
{
    return int(sumColumn(effectifs, &EffectifPrevu::participants));
}

F_FORMATION formationDe(const ShortString<10>& code)
{
    const auto formations = openFile<F_FORMATION>();
    return !code.isBlank() && FormationExiste(formations, code) ? *formations : F_FORMATION();
}

static std::vector<F_EFFECTIFPARCATEGORIE> effectifsPrevus(const ShortString<10>& session)
{
    if (session.isBlank())
        return {};
    const auto prevus = openFile<F_EFFECTIFPARCATEGORIE>();
    PrepareCleEffectifFormation(*prevus, session, "");
    return readGroupe(prevus, 2, [&](const auto& prevu) { return prevu.FO_Formation == session; });
}

int effectifPrevu(const ShortString<10>& session)
{
    return int(sumColumn(effectifsPrevus(session), &F_EFFECTIFPARCATEGORIE::FF_EffectifCategorie));
}

SessionDeFormation readSession(const F_FORMATION& fiche)
{
    SessionDeFormation session{.fiche = fiche, .effectifs = categoriesDeSalaries()};
    for (const F_EFFECTIFPARCATEGORIE& prevu : effectifsPrevus(fiche.FO_Code)) {
        const auto sien =
            std::ranges::find(session.effectifs, prevu.OR_Categorie, &EffectifPrevu::categorie);
        if (sien != session.effectifs.end())
            sien->effectif = prevu.FF_EffectifCategorie;
    }
    if (fiche.FO_Code.isBlank())
        return session;

    for (const F_PARTICIPANT& participant : participantsDe(fiche.FO_Code)) {
        const auto sien =
            std::ranges::find(session.effectifs, salarieDe(participant.SA_Matricule).OR_Categorie,
                              &EffectifPrevu::categorie);
        if (sien != session.effectifs.end())
            ++sien->participants;
    }
    const auto dates = openFile<F_FORMDATESSESSIONS>();
    PrepareCleDateSession(*dates, fiche.FO_Code, 0, 0);
    session.dates = readGroupe(dates, 1, deLaSession(fiche.FO_Code));
    session.couts = coutsDeLaSession(fiche.FO_Code);
    totalLignes(session.couts, {.effectif = session.effectif()});
    return session;
}

bool dossierComplet(const F_FORMATION& session)
{
    const auto& elements = SocieteCourante->DonneParforPG().fiche().PF_.FORM_.Dossiers;
    const auto complet = [&](const ShortString<3>& etape) {
        for (std::size_t i = 0; i < elements.size(); ++i) {
            const auto& element = elements[i];
            const bool voulu =
                session.FO_StageInterne ? element.FormationInterne : element.FormationExterne;
            if (voulu && element.ControleElement && element.EtapeControle == etape &&
                !session.FO_ElementPresent[i])
                return false;
        }
        return true;
    };
    constexpr int nombreDEtapes = 7;
    std::array<F_PARFOR_ETA, nombreDEtapes> etapes;
    for (int i = 0; i < nombreDEtapes; ++i)
        Get_PARFOR(i, etapes[i]);
    ShortString<3> courante = session.FO_Statut;
    for (int pas = 0; pas < 2 * nombreDEtapes - 1 && complet(courante); ++pas) {
        const auto rang = std::ranges::find_if(etapes, [&](const F_PARFOR_ETA& etape) {
            return !courante.isBlank() && etape.FE_.FORM_.CodeEtape == courante;
        });
        // The first active step that says it follows this one.
        const auto suivante = std::ranges::find_if(etapes, [&](F_PARFOR_ETA& etape) {
            return rang != etapes.end() && etape.FE_.FORM_.Actif &&
                   ValueRef(etape.FE_.FORM_.EvenementDirection).bytes()[rang - etapes.begin()];
        });
        if (suivante == etapes.end() || suivante->FE_.FORM_.CodeEtape == session.FO_Statut)
            return true;
        courante = suivante->FE_.FORM_.CodeEtape;
    }
    return complet(courante);
}

bool writeDetailsDeSession(const SessionDeFormation& session)
{
    const ShortString<10>& code = session.fiche.FO_Code;
    std::vector<F_EFFECTIFPARCATEGORIE> prevus;
    for (const EffectifPrevu& effectif : session.effectifs) {
        F_EFFECTIFPARCATEGORIE& prevu = prevus.emplace_back();
        prevu.OR_Categorie = effectif.categorie;
        prevu.FO_Formation = code;
        prevu.FF_Exercice = session.fiche.FO_Exercice;
        prevu.FF_EffectifCategorie = Int16(effectif.effectif);
    }
    const auto effectifs = openFile<F_EFFECTIFPARCATEGORIE>();
    PrepareCleEffectifFormation(*effectifs, code, "");
    if (!replaceGroupe(
            effectifs, 2, [&](const auto& r) { return r.FO_Formation == code; }, prevus))
        return false;

    std::vector<F_FORMDATESSESSIONS> jours = session.dates;
    for (F_FORMDATESSESSIONS& jour : jours) {
        jour.IdFormDatesSessions = 0;
        jour.FO_Code = code;
    }
    const auto dates = openFile<F_FORMDATESSESSIONS>();
    PrepareCleDateSession(*dates, code, 0, 0);
    return replaceGroupe(dates, 1, deLaSession(code), jours) &&
           writeCoutsDeLaSession(code, session.couts);
}

} // namespace ravo
