#include "core/payroll/training/sessions.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/links/training_totals.h"
#include "core/datamodel/records/F_EFFECTIFPARCATEGORIE.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/decimals.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/training/replaced_group.h"
#include "core/payroll/training/wishes.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

namespace {

using namespace Cout;

const auto deLaSession = [](const ShortString<10>& session) {
    return [session](const auto& record) { return record.FO_Code == session; };
};

const auto duParticipant = [](int participant) {
    return [participant](const auto& record) { return record.PA_IdPartic == participant; };
};

template <typename Rows, typename Column>
double somme(const Rows& rows, Column column)
{
    double total = 0;
    for (const auto& row : rows)
        total += std::invoke(column, row);
    return total;
}

F_SAL salarieDe(const ShortString<10>& matricule)
{
    const auto salaries = openFile<F_SAL>();
    return !matricule.isBlank() && found(ChercheSalarie(salaries, matricule)) ? *salaries : F_SAL();
}

std::optional<TauxHoraires> tauxDe(const ShortString<10>& matricule, const Periode& periode)
{
    const F_SAL salarie = salarieDe(matricule);
    return salarie.SA_Matricule.isBlank() ? std::nullopt
                                          : std::optional(tauxHoraires(salarie, periode));
}

std::vector<F_PARTICCONVENTIONS> conventionsSelon(const F_FORMATION& session,
                                                  const LigneDeCout& financement)
{
    std::vector<F_PARTICCONVENTIONS> conventions;
    for (const auto& annee : session.FO_) {
        // A company may have no training period: the hours count all the same.
        if (annee.PeriodeDeCalcul == 0 && annee.Heures == 0 && annee.Jours == 0)
            continue;
        F_PARTICCONVENTIONS& c = conventions.emplace_back();
        c.PTC_PeriodeDeCalcul = annee.PeriodeDeCalcul;
        c.PTC_Annee = annee.Annee;
        c.PTC_NbHeures = annee.Heures;
        c.PTC_NbJours = annee.Jours;
        c.PTC_NbHeuresAbsenceSociete = annee.HeuresAbsenceSociete;
        c.PTC_CadreFonctionnement = session.FO_CadreFonctionnement;
        c.PTC_TypeFinancement = financement.typeFinancement;
        c.PTC_OrganismeFinancement = financement.organisme;
    }
    return conventions;
}

std::vector<DateDeParticipation> datesSelon(const SessionDeFormation& session,
                                            const LigneDeCout& financement)
{
    std::vector<DateDeParticipation> dates;
    for (const F_FORMDATESSESSIONS& jour : session.dates) {
        F_PARTICDATESSESSIONS d;
        d.PDS_DateDebut = jour.FDS_DateDebut;
        d.PDS_DateFin = jour.FDS_DateFin;
        d.PDS_HeureDebut = jour.FDS_HeureDebut;
        d.PDS_HeureFin = jour.FDS_HeureFin;
        d.PDS_NbHeures = jour.FDS_NbHeures;
        d.PDS_NbJours = jour.FDS_NbJours;
        d.PDS_NbHeuresAbsenceSociete = jour.FDS_NbHeuresAbsenceSociete;
        d.PDS_CadreFonctionnement = session.fiche.FO_CadreFonctionnement;
        d.PDS_TypeFinancement = financement.typeFinancement;
        d.PDS_OrganismeFinancement = financement.organisme;
        dates.push_back({d, absencesDeFormation(d, session.fiche.FO_StatutAbsence)});
    }
    return dates;
}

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

F_STAGE stageDe(const ShortString<10>& code)
{
    const auto stages = openFile<F_STAGE>();
    return ChercheStage(stages, code) ? *stages : F_STAGE();
}

int SessionDeFormation::effectif() const
{
    return int(somme(effectifs, &EffectifPrevu::effectif));
}

int SessionDeFormation::participants() const
{
    return int(somme(effectifs, &EffectifPrevu::participants));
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
    return int(somme(effectifsPrevus(session), &F_EFFECTIFPARCATEGORIE::FF_EffectifCategorie));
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
    const auto semblable = [](LignesDeCout& lignes, const LigneDeCout& ligne) {
        return std::ranges::find_if(lignes,
                                    [&](const LigneDeCout& autre) { return autre.memeQue(ligne); });
    };
    for (LigneDeCout& ligne : couts)
        ligne.identifiant = 0;
    for (const LigneDeCout& ancienne : anciennes) {
        const auto reels = ancienne.montants | std::views::drop(int(ReelIndividuel));
        if (!ancienne.estVide() && std::ranges::any_of(reels, [](double m) { return m != 0; }) &&
            semblable(couts, ancienne) == couts.end())
            std::fill_n(couts.emplace_back(ancienne).montants.begin(), int(ReelIndividuel), 0.0);
    }
    addAutomatiques(couts, CoutsAutomatiques::Sessions);
    propageFinancement(couts);
    for (const LigneDeCout& ancienne : anciennes) {
        const auto ligne = semblable(couts, ancienne);
        if (ancienne.estVide() || ligne == couts.end())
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

ReglesDeCout reglesDe(const SessionDeFormation& session)
{
    const F_FORMATION& fiche = session.fiche;
    ReglesDeCout regles{.effectif = session.effectif(),
                        .participants = session.participants(),
                        .heures = TotalHeuresConvention(fiche),
                        .jours = TotalJoursConvention(fiche)};
    if (const int periode = fiche.FO_[0].PeriodeDeCalcul)
        regles.taux = tauxPondere(periode, session.effectifs);
    regles.sansFormateur = !fiche.FO_StageInterne || fiche.SA_Matricule.isBlank();
    if (!regles.sansFormateur)
        regles.formateur = tauxDe(fiche.SA_Matricule, session.periode());
    return regles;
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

namespace {

std::vector<F_PARTICCONVENTIONS> conventionsDe(int participant)
{
    const auto conventions = openFile<F_PARTICCONVENTIONS>();
    PrepareCleConventionParticipant(*conventions, participant, 0, 0);
    return readGroupe(conventions, 1, duParticipant(participant));
}

// The costs of a participant, with his pay as his payslips now make it. Without a payslip in the
// months of the session, such as one that was purged, what they gave stays. Whoever had left by
// then wasn't paid for it.
LignesDeCout coutsAJour(const F_PARTICIPANT& fiche, const F_FORMATION& session,
                        const LignesDeCout& budgets)
{
    LignesDeCout couts = coutsDuParticipant(fiche.IdPartic);
    if (std::ranges::none_of(couts, &LigneDeCout::isOfSalaire))
        return couts;
    if (departAvantLaSession(fiche, session) != 0) {
        for (LigneDeCout& ligne : couts) {
            if (ligne.isOfSalaire())
                ligne.montants[ReelIndividuel] = ligne.montants[ReelIndividuelDeductible] = 0;
        }
        return couts;
    }
    const Participation participation{.fiche = fiche, .conventions = conventionsDe(fiche.IdPartic)};
    const ReglesDeCout regles = reglesDe(participation, session);
    if (!regles.taux || (regles.taux->salaire == 0 && regles.taux->charges == 0))
        return couts;
    // Who enrolled before he was paid has nothing yet by which to share between several financings.
    std::set<QString> payees;
    for (const LigneDeCout& ligne : couts) {
        if (ligne.montants[ReelIndividuel] != 0)
            payees.insert(ligne.nature.text());
    }
    for (LigneDeCout& ligne : couts) {
        const auto budget = std::ranges::find_if(
            budgets, [&](const LigneDeCout& autre) { return autre.memeQue(ligne); });
        if (ligne.isOfSalaire() && budget != budgets.end() && !payees.contains(ligne.nature.text()))
            ligne.montants[ReelIndividuel] = budget->montants[BudgetIndividuel];
    }
    computeSalaires(couts, regles);
    return couts;
}

// The pay of the employee who trains them, as his payslips now make it.
void followFormateur(LignesDeCout& couts, const F_FORMATION& fiche)
{
    if (!fiche.FO_StageInterne)
        return;
    const auto taux = tauxDe(fiche.SA_Matricule, {fiche.FO_DateDebut, fiche.FO_DateFin});
    if (!taux || (taux->salaire == 0 && taux->charges == 0))
        return;
    LignesDeCout payes = couts;
    computeSalaires(payes, {.heures = TotalHeuresConvention(fiche), .formateur = taux});
    for (std::size_t i = 0; i < couts.size(); ++i) {
        for (const int montant : {Reel, ReelDeductible})
            couts[i].montants[montant] = payes[i].montants[montant];
    }
}

// The real costs of the participants, added up in the lines of their session.
void accumulate(LignesDeCout& couts, const F_FORMATION& fiche,
                const std::vector<LignesDeCout>& participants)
{
    const auto connue = [](const LigneDeCout& ligne) {
        return !codeGRH(TypeTableGRH::NatureCout, ligne.nature).TG_Table.isBlank();
    };
    followFormateur(couts, fiche);
    LignesDeCout cumulees;
    std::vector<bool> servies;
    for (const LigneDeCout& ligne : couts) {
        const bool calculee = !ligne.estVide() && !ligne.collectif && connue(ligne);
        if (calculee && std::ranges::any_of(cumulees, [&](const LigneDeCout& autre) {
                return autre.memeQue(ligne);
            }))
            continue;
        LigneDeCout& gardee = cumulees.emplace_back(ligne);
        servies.push_back(!calculee);
        if (calculee)
            gardee.montants[Reel] = gardee.montants[ReelDeductible] = 0;
    }

    const auto ajoute = [](double& total, double montant) {
        total = ArrondiSelonDecimales(GenreDecimales::Montants, total + montant);
    };
    for (const LigneDeCout& sienne : participants | std::views::join) {
        if (!connue(sienne))
            continue;
        auto ligne = std::ranges::find_if(
            cumulees, [&](const LigneDeCout& autre) { return autre.memeQue(sienne); });
        if (ligne == cumulees.end()) {
            // A cost of his own: the others, and those who enrol later, have none of it.
            LigneDeCout& nouvelle = cumulees.emplace_back(sienne);
            nouvelle.identifiant = 0;
            nouvelle.cadre = "";
            nouvelle.montants = {};
            servies.push_back(true);
            ligne = std::prev(cumulees.end());
        }
        servies[ligne - cumulees.begin()] = true;
        ajoute(ligne->montants[Reel], sienne.montants[ReelIndividuel]);
        ajoute(ligne->montants[ReelDeductible], sienne.montants[ReelIndividuelDeductible]);
    }

    // A line that nobody has left stays only where something else wants it.
    const LignesDeCout duStage =
        fiche.ST_Stage.isBlank() ? LignesDeCout() : coutsDuStage(fiche.ST_Stage);
    const auto inutile = [&](const LigneDeCout& ligne) {
        const MontantsDeCout& m = ligne.montants;
        const double saisis =
            ligne.typeCalcul == TypeCalculCout::Saisi
                ? std::abs(m[ReelIndividuel]) + std::abs(m[ReelIndividuelDeductible])
                : 0;
        return m[BudgetIndividuel] == 0 && m[BudgetIndividuelDeductible] == 0 && saisis == 0 &&
               !codeGRH(TypeTableGRH::NatureCout, ligne.nature).TG_.CreationAutoSessions &&
               std::ranges::none_of(duStage,
                                    [&](const LigneDeCout& autre) { return autre.memeQue(ligne); });
    };
    couts.clear();
    for (std::size_t i = 0; i < cumulees.size(); ++i) {
        if (servies[i] || !inutile(cumulees[i]))
            couts.push_back(cumulees[i]);
    }
}

} // namespace

void accumulateParticipants(LignesDeCout& couts, const F_FORMATION& fiche)
{
    std::vector<LignesDeCout> siens;
    for (const F_PARTICIPANT& participant : participantsDe(fiche.FO_Code))
        siens.push_back(coutsAJour(participant, fiche, couts));
    accumulate(couts, fiche, siens);
}

bool PARTIC_G_ActualiseCoutsSession(const F_FORMATION& fiche)
{
    const LignesDeCout stockes = coutsDeLaSession(fiche.FO_Code);
    std::vector<LignesDeCout> siens;
    for (const F_PARTICIPANT& participant : participantsDe(fiche.FO_Code)) {
        const LignesDeCout avant = coutsDuParticipant(participant.IdPartic);
        siens.push_back(coutsAJour(participant, fiche, stockes));
        if (siens.back() != avant && !writeCoutsDuParticipant(participant.IdPartic, siens.back()))
            return false;
    }
    LignesDeCout couts = stockes;
    accumulate(couts, fiche, siens);
    return couts == stockes || writeCoutsDeLaSession(fiche.FO_Code, couts);
}

bool actualiseCoutsDesSessions(const std::function<bool(const F_FORMATION&)>& garde)
{
    Transaction transaction;
    for (const F_FORMATION& session : records(openFile<F_FORMATION>(), 1)) {
        if (!estClose(session) && garde(session) && !PARTIC_G_ActualiseCoutsSession(session))
            return false;
    }
    return transaction.commit();
}

bool paieLUnDe(const SalariesCaches& caches, const F_FORMATION& session)
{
    const auto isHidden = [&](const auto& record) { return caches.contains(record.SA_Matricule); };
    return !caches.isEmpty() && ((session.FO_StageInterne && isHidden(session)) ||
                                 std::ranges::any_of(participantsDe(session.FO_Code), isHidden));
}

double Participation::heures() const
{
    return somme(conventions, &F_PARTICCONVENTIONS::PTC_NbHeures);
}

double Participation::jours() const
{
    return somme(conventions, &F_PARTICCONVENTIONS::PTC_NbJours);
}

F_PARTICIPANT ficheDInscription(const F_FORMATION& fiche, const F_SAL& salarie)
{
    F_PARTICIPANT p;
    p.SA_Matricule = salarie.SA_Matricule;
    p.FO_Formation = fiche.FO_Code;
    p.PA_Exercice = fiche.FO_Exercice;
    p.PA_DateObtention = fiche.FO_DateFin;
    p.PA_DateInscription = DonneDateDuJour();
    p.PA_MAJCompetencesSalarie = 1;
    p.PA_TypeConvention = fiche.FO_TypeConvention;
    p.PA_TypeDAction = fiche.FO_TypeDAction;
    p.PA_ClassificationAF = fiche.FO_ClassificationAF;
    const F_STAGE stage = stageDe(fiche.ST_Stage);
    p.PA_IntituleDiplome = stage.ST_Intitule.text().left(20);
    p.TG_Objectif = stage.TG_Objectif;
    attachToSouhait(p, souhaitPour(p.SA_Matricule, fiche));
    TBaseF files;
    if (salarie.SA_No_Salarie != 0 && LIRE_SAL(files, salarie.SA_No_Salarie, LireSal::Fiche))
        p.PA_CategorieDeclaration =
            ficheAuJour(*files.add<F_RENSSAL>(), fiche.FO_DateDebut).FP_FORM_CategorieDeclaration;
    return p;
}

Participation inscrit(const SessionDeFormation& session, const F_SAL& salarie)
{
    const F_FORMATION& fiche = session.fiche;
    Participation participation;
    participation.fiche = ficheDInscription(fiche, salarie);

    // A new line of pay starts from the session's budget, which shares it between its financings.
    for (const LigneDeCout& ligne : session.couts) {
        if (ligne.estVide() || ligne.collectif)
            continue;
        LigneDeCout& sienne = participation.couts.emplace_back(ligne);
        sienne.identifiant = 0;
        if (ligne.isOfSalaire())
            sienne.montants[ReelIndividuel] = ligne.montants[BudgetIndividuel];
        for (const int montant : {BudgetIndividuel, Budget, BudgetIndividuelDeductible,
                                  BudgetDeductible, Reel, ReelDeductible})
            sienne.montants[montant] = 0;
    }
    addAutomatiques(participation.couts, CoutsAutomatiques::Participants);
    for (LigneDeCout& ligne : participation.couts)
        ligne.cadre = fiche.FO_CadreFonctionnement;
    propageFinancement(participation.couts);

    const LigneDeCout financement =
        participation.couts.empty() ? LigneDeCout() : participation.couts.front();
    participation.conventions = conventionsSelon(fiche, financement);
    participation.dates = datesSelon(session, financement);
    computeCouts(participation.couts, reglesDe(participation, fiche));
    return participation;
}

Participation readParticipation(const F_PARTICIPANT& fiche)
{
    Participation participation{.fiche = fiche};
    const int id = fiche.IdPartic;
    participation.conventions = conventionsDe(id);
    const auto absences = openFile<F_ABSENCE_PARTIC>();
    PrepareCleAbsenceParticipation(*absences, id, 0, 0, "");
    const std::vector<F_ABSENCE_PARTIC> toutes = readGroupe(absences, 1, duParticipant(id));
    const auto dates = openFile<F_PARTICDATESSESSIONS>();
    PrepareCleDateSessionParticipant(*dates, id, 0, 0);
    for (const F_PARTICDATESSESSIONS& date : readGroupe(dates, 1, duParticipant(id))) {
        DateDeParticipation& lue = participation.dates.emplace_back(DateDeParticipation{date, {}});
        std::ranges::copy_if(toutes, std::back_inserter(lue.absences),
                             [&](const F_ABSENCE_PARTIC& absence) {
                                 return absence.PDS_IdDateSession == date.IdParticDatesSessions;
                             });
    }
    participation.couts = coutsDuParticipant(id);
    return participation;
}

DayNumber departAvantLaSession(const F_PARTICIPANT& fiche, const F_FORMATION& session)
{
    TBaseF files;
    const auto salaries = files.add<F_SAL>();
    if (!found(ChercheSalarie(salaries, fiche.SA_Matricule)) ||
        !LIRE_SAL(files, salaries->SA_No_Salarie, LireSal::Fiche))
        return 0;
    const DayNumber depart =
        sejourDu(*files.add<F_RENSSAL>(), session.FO_DateDebut).FP_Societe_.DateDepart;
    const bool manquee = depart != 0 && session.FO_DateDebut != 0 &&
                         isBefore(depart, session.FO_DateDebut) &&
                         !isBefore(depart, fiche.PA_DateInscription);
    return manquee ? depart : 0;
}

std::vector<Inscription> inscriptionsDe(const ShortString<10>& matricule,
                                        const std::function<bool(const F_FORMATION&)>& garde)
{
    std::vector<Inscription> toutes;
    const auto fiches = openFile<F_PARTICIPANT>();
    SVIDER(fiches);
    fiches->SA_Matricule = matricule;
    for (const F_PARTICIPANT& fiche : recordsOf(fiches, 1, &F_PARTICIPANT::SA_Matricule)) {
        const F_FORMATION session = formationDe(fiche.FO_Formation);
        if (!session.FO_Code.isBlank() && garde(session) &&
            departAvantLaSession(fiche, session) == 0)
            toutes.push_back({fiche, session});
    }
    std::ranges::stable_sort(toutes, {}, [](const Inscription& inscription) {
        return DayNumber(inscription.session.FO_DateDebut);
    });
    return toutes;
}

bool quitteSesSessions(const ShortString<10>& matricule, const std::function<bool()>& supprime)
{
    const std::vector<Inscription> siennes =
        inscriptionsDe(matricule, [](const F_FORMATION& session) { return !estClose(session); });
    Transaction transaction;
    return supprime() &&
           std::ranges::all_of(siennes,
                               [](const Inscription& inscription) {
                                   return PARTIC_G_ActualiseCoutsSession(inscription.session);
                               }) &&
           transaction.commit();
}

std::vector<F_PARTICIPANT> participantsDe(const ShortString<10>& session)
{
    if (session.isBlank())
        return {};
    const auto participants = openFile<F_PARTICIPANT>();
    PrepareCleParticipantFormation(*participants, session, "");
    return readGroupe(participants, 2,
                      [&](const F_PARTICIPANT& p) { return p.FO_Formation == session; });
}

void followHeures(Real& auTravail, double avant, double heures)
{
    if (auTravail == 0 || auTravail == avant)
        auTravail = heures;
}

bool followAnnees(F_PARTICDATESSESSIONS& jour, const std::vector<F_PARTICCONVENTIONS>& annees)
{
    using Annee = F_PARTICCONVENTIONS;
    const bool unCadre = !annees.empty() && std::ranges::all_of(annees, [&](const Annee& annee) {
        return annee.PTC_CadreFonctionnement == annees.front().PTC_CadreFonctionnement;
    });
    if (!unCadre || (jour.ZR_PDS_FlagInfosGenerales & dateVerrouillee))
        return false;
    jour.PDS_NbHeures = somme(annees, &Annee::PTC_NbHeures);
    jour.PDS_NbJours = somme(annees, &Annee::PTC_NbJours);
    jour.PDS_NbHeuresHorsTravail = somme(annees, &Annee::PTC_NbHeuresHorsTravail);
    jour.PDS_NbJoursHorsTravail = somme(annees, &Annee::PTC_NbJoursHorsTravail);
    jour.PDS_NbHeuresAbsenceSociete = somme(annees, &Annee::PTC_NbHeuresAbsenceSociete);
    jour.PDS_CadreFonctionnement = annees.front().PTC_CadreFonctionnement;
    return true;
}

F_ABSENCE_PARTIC absenceDeNature(const ShortString<4>& code, const F_PARTICDATESSESSIONS& date)
{
    F_ABSENCE_PARTIC absence;
    absence.PA_IdPartic = date.PA_IdPartic;
    absence.PDS_IdDateSession = date.IdParticDatesSessions;
    absence.NE_CodeNature = code;
    absence.AB_PeriodeDebut = date.PDS_DateDebut;
    absence.AB_PeriodeFin = date.PDS_DateFin;
    const auto natures = openFile<F_GHR>();
    PrepareCleNatureEvenement(*natures, code);
    if (found(SCHERCHER(natures, 1)) &&
        natures->NE_BaseDeCalcul.test(OptionNature::AbsenceDeFormation))
        absence.AB_Nombre = natures->NE_NombreDefaut;
    return absence;
}

std::vector<F_ABSENCE_PARTIC> absencesDeFormation(const F_PARTICDATESSESSIONS& date,
                                                  Byte statutAbsence)
{
    constexpr Byte immediate = 0;
    constexpr Byte enAttente = 2;
    const F_TABGRH cadre = codeGRH(TypeTableGRH::CadreFonctionnement, date.PDS_CadreFonctionnement);
    std::vector<F_ABSENCE_PARTIC> absences;
    const auto ajoute = [&](const ShortString<4>& code, double heures) {
        if (code.isBlank() || heures == 0)
            return;
        absences.push_back(absenceDeNature(code, date));
        absences.back().AB_Statut = statutAbsence ? immediate : enAttente;
    };
    ajoute(cadre.TG_.NatureAbsenceSociete, date.PDS_NbHeures);
    ajoute(cadre.TG_.NatureHorsTempsTravail, date.PDS_NbHeuresHorsTravail);
    return absences;
}

ReglesDeCout reglesDe(const Participation& participation, const F_FORMATION& session)
{
    return {.effectif = 1,
            .participants = 1,
            .heures = participation.heures(),
            .jours = participation.jours(),
            .taux = tauxDe(participation.fiche.SA_Matricule,
                           {session.FO_DateDebut, session.FO_DateFin}),
            .individuel = true};
}

bool writeDependants(const Participation& participation)
{
    const int id = participation.fiche.IdPartic;
    std::vector<F_PARTICCONVENTIONS> conventions = participation.conventions;
    for (F_PARTICCONVENTIONS& convention : conventions) {
        convention.IdParticConventions = 0;
        convention.PA_IdPartic = id;
    }
    std::vector<F_PARTICDATESSESSIONS> dates;
    for (const DateDeParticipation& d : participation.dates) {
        dates.push_back(d.date);
        dates.back().IdParticDatesSessions = 0;
        dates.back().PA_IdPartic = id;
    }
    const auto fichierConventions = openFile<F_PARTICCONVENTIONS>();
    PrepareCleConventionParticipant(*fichierConventions, id, 0, 0);
    const auto fichierDates = openFile<F_PARTICDATESSESSIONS>();
    PrepareCleDateSessionParticipant(*fichierDates, id, 0, 0);
    if (!replaceGroupe(fichierConventions, 1, duParticipant(id), conventions) ||
        !replaceGroupe(fichierDates, 1, duParticipant(id), dates))
        return false;

    std::vector<F_ABSENCE_PARTIC> absences;
    for (std::size_t i = 0; i < dates.size(); ++i) {
        for (const F_ABSENCE_PARTIC& absence : participation.dates[i].absences) {
            absences.push_back(absence);
            absences.back().PA_IdPartic = id;
            absences.back().PDS_IdDateSession = dates[i].IdParticDatesSessions;
        }
    }
    const auto fichierAbsences = openFile<F_ABSENCE_PARTIC>();
    PrepareCleAbsenceParticipation(*fichierAbsences, id, 0, 0, "");
    return replaceGroupe(fichierAbsences, 1, duParticipant(id), absences) &&
           writeCoutsDuParticipant(id, participation.couts);
}

bool saveInscription(Participation participation, const F_FORMATION& session)
{
    const auto participants = openFile<F_PARTICIPANT>();
    Transaction transaction;
    *participants = participation.fiche;
    if (!written(SCREER(participants)))
        return false;
    participation.fiche = *participants;
    return writeDependants(participation) && PARTIC_G_ActualiseCoutsSession(session) &&
           transaction.commit();
}

bool PARTIC_G_GenereDependants(const F_PARTICIPANT& fiche, const F_FORMATION& session)
{
    Participation participation = inscrit(readSession(session), salarieDe(fiche.SA_Matricule));
    participation.fiche = fiche;
    Transaction transaction;
    return writeDependants(participation) && transaction.commit();
}

int TActualisationCout::CompteParticipants(const ShortString<10>& session)
{
    return int(participantsDe(session).size());
}

double TActualisationCout::TotalNaturesSession(const ShortString<10>& session, bool deductible,
                                               bool collectives)
{
    double total = 0;
    const auto couts = openFile<F_FORMNATURESCOUTS>();
    PrepareCleNatureCout(*couts, session, "", 0);
    for (const F_FORMNATURESCOUTS& ligne : recordsOf(couts, 1, &F_FORMNATURESCOUTS::FO_Code)) {
        if (!collectives || ligne.FNC_TypeIndColl)
            total += deductible ? ligne.FNC_MontantReelDeductible : ligne.FNC_MontantReel;
    }
    return total;
}

double TActualisationCout::TotalNaturesParticipant(int participant, bool deductible)
{
    const MontantsDeCout total = totalDe(coutsDuParticipant(participant));
    return total[deductible ? ReelIndividuelDeductible : ReelIndividuel];
}

// Those of all participants add up to the session's: the last one has the cents that don't divide.
double TActualisationCout::CoutParticipant(const F_PARTICIPANT& fiche, bool deductible)
{
    const std::vector<F_PARTICIPANT> tous = participantsDe(fiche.FO_Formation);
    const std::vector<double> parts =
        partage(TotalNaturesSession(fiche.FO_Formation, deductible, true),
                std::vector<double>(tous.size(), 1));
    const auto lui = std::ranges::find(tous, fiche.IdPartic, &F_PARTICIPANT::IdPartic);
    return TotalNaturesParticipant(fiche.IdPartic, deductible) +
           (lui == tous.end() ? 0 : parts[lui - tous.begin()]);
}

} // namespace ravo
