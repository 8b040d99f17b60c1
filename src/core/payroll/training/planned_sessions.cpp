#include "core/payroll/training/planned_sessions.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/links/training_totals.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/training/session_costs.h"

namespace ravo {

using namespace Cout;

F_STAGE stageDe(const ShortString<10>& code)
{
    const auto stages = openFile<F_STAGE>();
    return ChercheStage(stages, code) ? *stages : F_STAGE();
}

namespace {

std::vector<F_FORMATION> autresSessions(const F_FORMATION& session)
{
    const auto fichier = openFile<F_FORMATION>();
    PrepareCleFormationStage(*fichier, session.ST_Stage, 0, "");
    std::vector<F_FORMATION> autres;
    for (const F_FORMATION& autre : recordsFromKey(fichier, 3)) {
        if (autre.ST_Stage != session.ST_Stage || session.ST_Stage.isBlank())
            break;
        constexpr Byte reservation = 1;
        if (autre.FO_Exercice == session.FO_Exercice && autre.FO_Code != session.FO_Code &&
            !(autre.ZR_FO_FlagInfosGenerales & reservation))
            autres.push_back(autre);
    }
    return autres;
}

} // namespace

int sessionPrevue(const F_STAGE& stage, const F_FORMATION& session)
{
    const auto sienne = std::ranges::find_if(stage.ST_Session_, [&](const auto& prevue) {
        return prevue.DateDebut == session.FO_DateDebut && prevue.DateFin == session.FO_DateFin;
    });
    return sienne == stage.ST_Session_.end() ? 0 : int(sienne - stage.ST_Session_.begin()) + 1;
}

int sessionPrevueLibre(const F_STAGE& stage, const F_FORMATION& session)
{
    const Periode annee = anneeDeFormation(session.FO_Exercice);
    const auto dedans = [&](DayNumber jour) {
        return jour != 0 && !isBefore(jour, annee.debut) && !isBefore(annee.fin, jour);
    };
    const std::vector<F_FORMATION> autres = autresSessions(session);
    for (std::size_t i = 0; i < stage.ST_Session_.size(); ++i) {
        const auto& prevue = stage.ST_Session_[i];
        const bool prise = std::ranges::any_of(autres, [&](const F_FORMATION& autre) {
            return autre.FO_DateDebut == prevue.DateDebut && autre.FO_DateFin == prevue.DateFin;
        });
        if (!prise && (dedans(prevue.DateDebut) || dedans(prevue.DateFin)))
            return int(i) + 1;
    }
    return 0;
}

int numeroDeSession(const F_FORMATION& session)
{
    const F_FORMATION stockee = formationDe(session.FO_Code);
    if (stockee.ST_Stage == session.ST_Stage && stockee.FO_Exercice == session.FO_Exercice &&
        stockee.FO_NoSession != 0)
        return stockee.FO_NoSession;
    int dernier = 0;
    for (const F_FORMATION& autre : autresSessions(session))
        dernier = std::max<int>(dernier, autre.FO_NoSession);
    return dernier + 1;
}

F_FORMATION sessionAuxMemesDates(const F_FORMATION& session)
{
    if (session.FO_DateDebut == 0 && session.FO_DateFin == 0)
        return {};
    for (const F_FORMATION& autre : autresSessions(session)) {
        if (autre.FO_DateDebut == session.FO_DateDebut && autre.FO_DateFin == session.FO_DateFin)
            return autre;
    }
    return {};
}

namespace {

// The costs that a course plans, in place of those of another. What was typed or paid stays: its
// lines keep their identity, by which those of the participants follow them.
void takeOverCouts(LignesDeCout& couts, const ShortString<10>& stage)
{
    const LignesDeCout anciennes = std::exchange(couts, coutsDuStage(stage));
    for (LigneDeCout& ligne : couts)
        ligne.identifiant = 0;
    for (const LigneDeCout& ancienne : anciennes) {
        const auto reels = ancienne.montants | std::views::drop(int(ReelIndividuel));
        if (!ancienne.estVide() && std::ranges::any_of(reels, [](double m) { return m != 0; }) &&
            !semblable(couts, ancienne))
            std::fill_n(couts.emplace_back(ancienne).montants.begin(), int(ReelIndividuel), 0.0);
    }
    addAutomatiques(couts, CoutsAutomatiques::Sessions);
    propageFinancement(couts);
    for (const LigneDeCout& ancienne : anciennes) {
        LigneDeCout* ligne = semblable(couts, ancienne);
        if (ancienne.estVide() || !ligne)
            continue;
        ligne->identifiant = ancienne.identifiant;
        std::ranges::copy(ancienne.montants | std::views::drop(int(ReelIndividuel)),
                          ligne->montants.begin() + ReelIndividuel);
    }
}

} // namespace

void takeStage(SessionDeFormation& session, const F_STAGE& stage)
{
    F_FORMATION& f = session.fiche;
    const F_STAGE ancien = stageDe(f.ST_Stage);
    const bool datesTypees =
        (f.FO_DateDebut != 0 || f.FO_DateFin != 0) && sessionPrevue(ancien, f) == 0;
    if (f.FO_Intitule.isBlank() || f.FO_Intitule == ancien.ST_Intitule)
        f.FO_Intitule = stage.ST_Intitule;
    if (f.ST_Stage != stage.ST_Code) {
        f.GT_Domaine = stage.TG_Domaine;
        f.GT_Theme = stage.TG_Theme;
        f.GT_Objectif = stage.TG_Objectif;
        f.OF_Organisme = stage.OF_Organisme;
        f.FO_TypeDAction = stage.ST_TypeDAction;
        f.FO_ClassificationAF = stage.ST_ClassificationAF;
        f.FO_CadreFonctionnement = stage.ST_CadreFonctionnement;
        f.FO_TypeConvention = stage.ST_TypeConvention;
    }
    f.ST_Stage = stage.ST_Code;
    f.FO_NomIntervenant = stage.ST_NomIntervenant;
    f.FO_NomLieu = stage.ST_NomLieu;
    f.FO_Adr = stage.ST_Adr;
    f.FO_Batiment = stage.ST_Batiment;
    f.FO_EtageSalle = stage.ST_EtageSalle;
    f.FO_NiveauRequis = stage.ST_NiveauRequis;
    f.FO_Sanction = stage.ST_Sanction;
    f.FO_StageInterne = stage.ST_StageInterne;
    f.SA_Matricule = stage.SA_Matricule;
    for (std::size_t i = 0; i < f.FO_.size(); ++i) {
        if (stage.ST_[i].Heures == 0 && stage.ST_[i].Jours == 0)
            continue;
        f.FO_[i].PeriodeDeCalcul = Byte(SocieteCourante->DonneParforPG().DonnePeriodeRef());
        f.FO_[i].Annee = Int16(f.FO_Exercice + int(i));
        f.FO_[i].Heures = f.FO_[i].HeuresAbsenceSociete = stage.ST_[i].Heures;
        f.FO_[i].Jours = stage.ST_[i].Jours;
    }
    f.FO_NoSession = Int16(numeroDeSession(f));
    if (!datesTypees) {
        const int prevue = sessionPrevueLibre(stage, f);
        f.FO_DateDebut = prevue ? stage.ST_Session_[prevue - 1].DateDebut.get() : DayNumber(0);
        f.FO_DateFin = prevue ? stage.ST_Session_[prevue - 1].DateFin.get() : DayNumber(0);
    }

    F_FORMDATESSESSIONS jour;
    jour.FO_Code = f.FO_Code;
    jour.FDS_DateDebut = f.FO_DateDebut;
    jour.FDS_DateFin = f.FO_DateFin;
    jour.FDS_HeureDebut = f.FO_HeureDeDebut;
    jour.FDS_HeureFin = f.FO_HeureDeFin;
    jour.FDS_NbHeures = jour.FDS_NbHeuresAbsenceSociete = TotalHeuresConvention(f);
    jour.FDS_NbJours = TotalJoursConvention(f);
    session.dates = {jour};

    takeOverCouts(session.couts, stage.ST_Code);
    computeCouts(session.couts, reglesDe(session));
}

} // namespace ravo
