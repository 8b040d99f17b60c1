// Training, careers and skills.
#include "core/datamodel/helpers/record_creation.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_ABSENCE_PARTIC.h"
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_DIP.h"
#include "core/datamodel/records/F_EFFECTIFPARCATEGORIE.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_FORMDATESSESSIONS.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_LANGUE_SALARIE.h"
#include "core/datamodel/records/F_PARFOR_PG.h"
#include "core/datamodel/records/F_PARTICCONVENTIONS.h"
#include "core/datamodel/records/F_PARTICDATESSESSIONS.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_PARTICNATURESCOUTS.h"
#include "core/datamodel/records/F_PER.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SOUHAIT.h"
#include "core/datamodel/records/F_SOUHAITHISTOSTATUTS.h"
#include "core/datamodel/records/F_STAGE.h"
#include "core/datamodel/records/F_STAGENATURESCOUTS.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/sheets/default_sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/decimals.h"
#include "core/maintenance/company/default_skills.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/maintenance/upgrade/steps.h"

namespace ravo::upgrade {
namespace {

// PA_TypeFiche
constexpr int souhait = 1;
constexpr int effectif = 2;

// In the flags of a session's cost: it waits for the amounts of the participants.
constexpr Byte enAttente = 1;

using Code = ShortString<10>;

Code codeGRH(int type, const char* code)
{
    return *code ? codeGRHComplet(type, code) : QString();
}

Code nature(const char* code)
{
    return codeGRH(TypeTableGRH::NatureCout, code);
}

double arrondi(double montant)
{
    return PRG_X_ArrondiFormat(2, montant);
}

// The three former ways of paying for a training.
Code organisme(int financement)
{
    static const char* const codes[] = {"002", "003", "006"};
    return codeGRH(TypeTableGRH::OrganismeFinancement,
                   financement >= 0 && financement < 3 ? codes[financement] : "");
}

Code typeFinancement()
{
    return codeGRH(TypeTableGRH::TypeFinancement, "003");
}

Code typeConvention(int ancien)
{
    static const char* const codes[] = {"002", "003", "002", "004", "002"};
    return codeGRH(TypeTableGRH::TypeConvention, ancien < 5 ? codes[ancien] : "");
}

// Two of the former kinds of agreement are now kinds of action.
Code typeAction(int convention, const Code& actuel)
{
    return convention == 2   ? codeGRH(TypeTableGRH::TypeAction, "008")
           : convention == 4 ? codeGRH(TypeTableGRH::TypeAction, "009")
                             : actuel;
}

Code cadre(int ancien)
{
    static const char* const codes[] = {"001", "002", "003", "007", "004", "005"};
    return codeGRH(TypeTableGRH::CadreFonctionnement, ancien < 6 ? codes[ancien] : "");
}

struct NatureDeCout {
    Code regroupement;
    Byte typeIndColl = 0;
};

NatureDeCout detailNature(const Code& code)
{
    const auto tables = openFile<F_TABGRH>();
    TABGRH_PrepareCle(tables, TypeTableGRH::NatureCout, code);
    return found(SCHERCHER(tables, 1))
               ? NatureDeCout{tables->TG_.CodeRegroupement, tables->TG_.TypeCout}
               : NatureDeCout();
}

// The cost record of that nature of a session, in the buffer when there is one.
bool findCout(const File<F_FORMNATURESCOUTS>& couts, const Code& session, const Code& code)
{
    PrepareCleNatureCout(couts, session, code, 0);
    return hasRecord(SCHERCHER(couts, 1)) && couts->FO_Code == session &&
           couts->FNC_CodeNatureCout == code;
}

bool findCout(const File<F_PARTICNATURESCOUTS>& couts, int participant, const Code& code)
{
    PrepareCleNatureCoutParticipant(couts, participant, code, 0);
    return hasRecord(SCHERCHER(couts, 1)) && couts->PA_IdPartic == participant &&
           couts->PNC_CodeNatureCout == code;
}

int financement(const F_FORMATION& session)
{
    return session.FO_TypeDeFinancement.text().toInt();
}

int effectifDe(const Code& session)
{
    int total = 0;
    const auto effectifs = openFile<F_EFFECTIFPARCATEGORIE>();
    PrepareCleEffectifFormation(effectifs, session, {});
    for (const F_EFFECTIFPARCATEGORIE& categorie :
         recordsOf(effectifs, 2, &F_EFFECTIFPARCATEGORIE::FO_Formation))
        total += categorie.FF_EffectifCategorie;
    return total;
}

F_FORMNATURESCOUTS nouveauCout(const F_FORMATION& session, const Code& code)
{
    const NatureDeCout detail = detailNature(code);
    F_FORMNATURESCOUTS cout;
    cout.FO_Code = session.FO_Code;
    cout.FNC_CodeNatureCout = code;
    cout.FNC_CodeRegroupementCout = detail.regroupement;
    cout.FNC_TypeIndColl = detail.typeIndColl;
    cout.FNC_TypeFinancement = typeFinancement();
    cout.FNC_OrganismeFinancement = organisme(financement(session));
    return cout;
}

// The amounts of a session were fields of its own.
bool createCoutsDeSession(const File<F_FORMNATURESCOUTS>& couts, const F_FORMATION& s)
{
    const int nombre = std::max(effectifDe(s.FO_Code), 1);
    const auto parTete = [nombre](double montant) { return arrondi(arrondi(montant) / nombre); };
    struct {
        const char* nature;
        double prevu, prevuDeductible, reel, reelDeductible;
    } const montants[] = {
        {"001", 0, 0, s.FO_Convention_Reel, s.FO_Convention_ReelD},
        {"004", 0, 0, s.FO_Rem_FormateurInterne_Reel, s.FO_Rem_FormateurInterne_ReelD},
        {"005", 0, 0, s.FO_AutresDepensesFI_Reel, s.FO_AutresDepensesFI_ReelD},
        {"006", s.FO_DFonctionnement_Prevu, s.FO_DFonctionnement_PrevuD, s.FO_DFonctionnement_Reel,
         s.FO_DFonctionnement_ReelD},
        {"007", 0, 0, s.FO_Transport_Reel, s.FO_Transport_ReelD},
        {"008", 0, 0, s.FO_Hebergement_Reel, s.FO_Hebergement_ReelD},
        {"009", parTete(s.FO_SalairesBruts_Prevu), parTete(s.FO_SalairesBruts_PrevuD),
         s.FO_SalairesBruts_Reel, s.FO_SalairesBruts_ReelD},
        {"010", parTete(s.FO_ChargesP_Prevu), parTete(s.FO_ChargesP_PrevuD), s.FO_ChargesP_Reel,
         s.FO_ChargesP_ReelD},
        {"011", s.FO_CoutPedagogique_Prevu, s.FO_CoutPedagogique_PrevuD, 0, 0},
        {"012", s.FO_FraisDeplacement_Prevu, s.FO_FraisDeplacement_PrevuD, 0, 0},
    };
    bool premiere = true; // the agreement always has a record
    for (const auto& montant : montants) {
        F_FORMNATURESCOUTS cout = nouveauCout(s, nature(montant.nature));
        cout.FNC_MontantBudgete = arrondi(montant.prevu);
        cout.FNC_MontantBudgeteDeductible = arrondi(montant.prevuDeductible);
        cout.FNC_MontantReel = arrondi(montant.reel);
        cout.FNC_MontantReelDeductible = arrondi(montant.reelDeductible);
        cout.ZR_FNC_FlagInfosGenerales = enAttente;
        const bool utile = cout.FNC_MontantBudgete != 0 || cout.FNC_MontantBudgeteDeductible != 0 ||
                           cout.FNC_MontantReel != 0 || cout.FNC_MontantReelDeductible != 0;
        if ((std::exchange(premiere, false) || utile) && !create(couts, cout))
            return false;
    }
    return true;
}

void oublieAnciensMontants(F_FORMATION& s)
{
    for (Real* montant : {&s.FO_CoutPedagogique_Prevu,
                          &s.FO_CoutPedagogique_PrevuD,
                          &s.FO_FraisDeplacement_Prevu,
                          &s.FO_FraisDeplacement_PrevuD,
                          &s.FO_DFonctionnement_Prevu,
                          &s.FO_DFonctionnement_PrevuD,
                          &s.FO_DFonctionnement_Reel,
                          &s.FO_DFonctionnement_ReelD,
                          &s.FO_ChargesP_Prevu,
                          &s.FO_ChargesP_PrevuD,
                          &s.FO_ChargesP_Reel,
                          &s.FO_ChargesP_ReelD,
                          &s.FO_SalairesBruts_Prevu,
                          &s.FO_SalairesBruts_PrevuD,
                          &s.FO_SalairesBruts_Reel,
                          &s.FO_SalairesBruts_ReelD,
                          &s.FO_Convention_Reel,
                          &s.FO_Convention_ReelD,
                          &s.FO_Rem_FormateurInterne_Reel,
                          &s.FO_Rem_FormateurInterne_ReelD,
                          &s.FO_AutresDepensesFI_Reel,
                          &s.FO_AutresDepensesFI_ReelD,
                          &s.FO_Transport_Reel,
                          &s.FO_Transport_ReelD,
                          &s.FO_Hebergement_Reel,
                          &s.FO_Hebergement_ReelD})
        *montant = 0;
    s.FO_TypeDeFinancement.clear();
    s.FO_CadreFormation = s.FO_TypeDeConvention = 0;
}

bool createCompetence(const File<F_DESCOMP>& competences, const Code& matricule, const Code& code,
                      DayNumber date)
{
    constexpr int salarie = 2;
    F_DESCOMP competence;
    competence.CCC_TypeEntite = salarie;
    competence.CCC_CodeEntite = matricule;
    competence.CCC_Code = code;
    competence.CCC_Date = date;
    return createIfMissing(competences, competence) || journalMiseAJour().refuse(competences);
}

// One cost of a participant, and its share in the session's.
bool takeOverCout(const F_PARTICIPANT& participant, const F_FORMATION& session, const Code& code,
                  double reel, double deductible, const Code& type, const Code& corps)
{
    const auto couts = openFile<F_FORMNATURESCOUTS>();
    const auto details = openFile<F_PARTICNATURESCOUTS>();
    F_PARTICNATURESCOUTS detail;
    detail.PA_IdPartic = participant.IdPartic;
    detail.PNC_CodeNatureCout = code;
    detail.PNC_CodeRegroupementCout = detailNature(code).regroupement;
    detail.PNC_MontantReel = arrondi(reel);
    detail.PNC_MontantReelDeductible = arrondi(deductible);
    detail.PNC_CadreFonctionnement = session.FO_CadreFonctionnement;
    detail.PNC_TypeFinancement = type;
    detail.PNC_OrganismeFinancement = corps;
    if (detail.PNC_MontantReel == 0 && detail.PNC_MontantReelDeductible == 0)
        return true;

    const bool existe = findCout(couts, session.FO_Code, code);
    F_FORMNATURESCOUTS cout = existe ? *couts : F_FORMNATURESCOUTS();
    const bool premier = !existe || (cout.ZR_FNC_FlagInfosGenerales & enAttente) ||
                         (cout.FNC_MontantIndReel == 0 && cout.FNC_MontantIndReelDeductible == 0);
    if (!existe) {
        cout.FO_Code = session.FO_Code;
        cout.FNC_CodeNatureCout = code;
        cout.FNC_CodeRegroupementCout = detail.PNC_CodeRegroupementCout;
        cout.FNC_TypeFinancement = type;
        cout.FNC_OrganismeFinancement = corps;
    }
    if (premier) {
        cout.FNC_MontantReel = cout.FNC_MontantIndReel = detail.PNC_MontantReel;
        cout.FNC_MontantReelDeductible = cout.FNC_MontantIndReelDeductible =
            detail.PNC_MontantReelDeductible;
    } else {
        cout.FNC_MontantReel += detail.PNC_MontantReel;
        cout.FNC_MontantReelDeductible += detail.PNC_MontantReelDeductible;
    }
    if (premier || code == nature("009"))
        cout.FNC_TypeIndColl = 0;
    cout.ZR_FNC_FlagInfosGenerales &= Byte(~enAttente);
    *couts = cout;
    return (written(existe ? SMODIFIER(couts) : SCREER(couts)) ||
            journalMiseAJour().refuse(couts)) &&
           create(details, detail);
}

bool createConvention(const F_PARTICIPANT& participant, const F_FORMATION& session,
                      const Code& type, const Code& corps)
{
    F_PARTICCONVENTIONS convention;
    convention.PA_IdPartic = participant.IdPartic;
    convention.PTC_PeriodeDeCalcul = session.FO_[0].PeriodeDeCalcul;
    convention.PTC_Annee = session.FO_[0].Annee;
    convention.PTC_NbHeures = session.FO_[0].Heures;
    convention.PTC_NbJours = session.FO_[0].Jours;
    convention.PTC_NbHeuresAbsenceSociete = participant.PA_DureeAbsence;
    convention.PTC_CadreFonctionnement = session.FO_CadreFonctionnement;
    convention.PTC_TypeFinancement = type;
    convention.PTC_OrganismeFinancement = corps;
    return create(openFile<F_PARTICCONVENTIONS>(), convention);
}

bool createDates(const F_PARTICIPANT& participant, const F_FORMATION& session, const Code& type,
                 const Code& corps)
{
    const auto dates = openFile<F_FORMDATESSESSIONS>();
    PrepareCleDateSession(dates, session.FO_Code, session.FO_DateDebut, 0);
    if (!hasRecord(SCHERCHER(dates, 1)) || !(dates->FO_Code == session.FO_Code) ||
        dates->FDS_DateDebut != session.FO_DateDebut)
        return true;
    F_PARTICDATESSESSIONS propres;
    propres.PA_IdPartic = participant.IdPartic;
    propres.PDS_DateDebut = dates->FDS_DateDebut;
    propres.PDS_DateFin = dates->FDS_DateFin;
    propres.PDS_HeureDebut = dates->FDS_HeureDebut;
    propres.PDS_HeureFin = dates->FDS_HeureFin;
    propres.PDS_NbHeures = dates->FDS_NbHeures;
    propres.PDS_NbJours = dates->FDS_NbJours;
    propres.PDS_NbHeuresAbsenceSociete = dates->FDS_NbHeuresAbsenceSociete;
    propres.PDS_CadreFonctionnement = session.FO_CadreFonctionnement;
    propres.PDS_TypeFinancement = type;
    propres.PDS_OrganismeFinancement = corps;
    return create(openFile<F_PARTICDATESSESSIONS>(), propres);
}

// An absence belongs to dates of the participant, made for it when none are its own.
bool linkAbsences()
{
    const auto participants = openFile<F_PARTICIPANT>();
    const auto sessions = openFile<F_FORMATION>();
    const auto dates = openFile<F_PARTICDATESSESSIONS>();
    return each<F_ABSENCE_PARTIC>([&](F_ABSENCE_PARTIC& absence) {
        PrepareCleParticipantId(participants, absence.PA_IdPartic);
        if (absence.PDS_IdDateSession != 0 || !found(SCHERCHER(participants, 4)) ||
            !FormationExiste(sessions, participants->FO_Formation, true))
            return true;
        PrepareCleDateSessionParticipant(dates, absence.PA_IdPartic, absence.AB_PeriodeDebut, 0);
        if (!hasRecord(SCHERCHER(dates, 1)) || dates->PA_IdPartic != absence.PA_IdPartic ||
            dates->PDS_DateDebut != absence.AB_PeriodeDebut ||
            dates->PDS_DateFin != absence.AB_PeriodeFin) {
            F_PARTICDATESSESSIONS propres;
            propres.PA_IdPartic = absence.PA_IdPartic;
            propres.PDS_DateDebut = absence.AB_PeriodeDebut;
            propres.PDS_DateFin = absence.AB_PeriodeFin;
            propres.PDS_CadreFonctionnement = sessions->FO_CadreFonctionnement;
            if (!create(dates, propres))
                return false;
        }
        absence.PDS_IdDateSession = dates->IdParticDatesSessions;
        return true;
    });
}

// Costs that no participant has a share of are the group's.
bool giveBackCollectif(const F_FORMATION& session, const char* code)
{
    const auto couts = openFile<F_FORMNATURESCOUTS>();
    if (!findCout(couts, session.FO_Code, nature(code)) || couts->FNC_TypeIndColl != 0 ||
        (couts->FNC_MontantReel == 0 && couts->FNC_MontantReelDeductible == 0))
        return true;
    const auto participants = openFile<F_PARTICIPANT>();
    const auto details = openFile<F_PARTICNATURESCOUTS>();
    PrepareCleParticipantFormation(participants, session.FO_Code, {});
    for (const F_PARTICIPANT& participant :
         recordsOf(participants, 2, &F_PARTICIPANT::FO_Formation)) {
        if (findCout(details, participant.IdPartic, nature(code)))
            return true;
    }
    couts->FNC_TypeIndColl = 1;
    return modify(couts);
}

bool assureCout(const F_FORMATION& session, const char* code)
{
    const auto couts = openFile<F_FORMNATURESCOUTS>();
    return findCout(couts, session.FO_Code, nature(code)) ||
           create(couts, nouveauCout(session, nature(code)));
}

bool assureCout(const F_PARTICIPANT& participant, const F_FORMATION& session, const char* code)
{
    const auto couts = openFile<F_FORMNATURESCOUTS>();
    const auto details = openFile<F_PARTICNATURESCOUTS>();
    if (findCout(details, participant.IdPartic, nature(code)) ||
        !findCout(couts, session.FO_Code, nature(code)))
        return true;
    F_PARTICNATURESCOUTS detail;
    detail.PA_IdPartic = participant.IdPartic;
    detail.PNC_CodeNatureCout = couts->FNC_CodeNatureCout;
    detail.PNC_CodeRegroupementCout = couts->FNC_CodeRegroupementCout;
    detail.PNC_CadreFonctionnement = session.FO_CadreFonctionnement;
    detail.PNC_TypeFinancement = couts->FNC_TypeFinancement;
    detail.PNC_OrganismeFinancement = couts->FNC_OrganismeFinancement;
    return create(details, detail);
}

} // namespace

bool VER_X_ParametresGCCParDefaut()
{
    return PARFOR_CreeParametresGCCDefaut() && PRG_X_CreeCodesParDefaut();
}

bool VER_X_CompetencesSalaries()
{
    const auto langues = openFile<F_LANGUE_SALARIE>();
    const auto competences = openFile<F_DESCOMP>();
    return PRG_X_CreeCodesParDefaut() && each<F_RENSSAL>([&](F_RENSSAL& fiche) {
               for (std::size_t i = 0; i < fiche.FP_Langue_.size(); ++i) {
                   auto& parlee = fiche.FP_Langue_[i];
                   if (!parlee.Parlee)
                       continue;
                   F_LANGUE_SALARIE langue;
                   langue.SA_Matricule = fiche.SA_Matricule;
                   langue.LA_Numero = Byte(i + 1);
                   langue.LA_Pratique = parlee.Pratique;
                   parlee = {};
                   if (!createIfMissing(langues, langue))
                       return journalMiseAJour().refuse(langues);
               }
               return true;
           }) &&
           each<F_PER>([&](F_PER& permis) {
               permis.TCC_CodeCompetence = codeCompetenceParDefaut('P', permis.PE_Numero);
               return createCompetence(competences, permis.SA_Matricule, permis.TCC_CodeCompetence,
                                       permis.PE_DateDObtention);
           }) &&
           each<F_DIP>([&](F_DIP& diplome) {
               diplome.TCC_CodeCompetence = codeCompetenceParDefaut('D', diplome.DI_Numero);
               return createCompetence(competences, diplome.SA_Matricule,
                                       diplome.TCC_CodeCompetence, diplome.DI_DateObtention);
           }) &&
           each<F_LANGUE_SALARIE>([&](F_LANGUE_SALARIE& langue) {
               langue.TCC_CodeCompetence = codeCompetenceParDefaut('L', langue.LA_Numero);
               return createCompetence(competences, langue.SA_Matricule, langue.TCC_CodeCompetence,
                                       0);
           });
}

// Wishes and head counts were participants of two other kinds.
bool VER_X_SouhaitsEtEffectifs()
{
    const auto souhaits = openFile<F_SOUHAIT>();
    const auto effectifs = openFile<F_EFFECTIFPARCATEGORIE>();
    bool repris = true;
    return each<F_PARTICIPANT>([&](F_PARTICIPANT& participant) {
               if (participant.PA_TypeFiche == souhait) {
                   F_SOUHAIT nouveau;
                   nouveau.SA_Matricule = participant.SA_Matricule;
                   nouveau.SO_AInitiativeDe = participant.PA_AInitiativeDe;
                   nouveau.SO_DateDemande = participant.PA_DateDemande;
                   nouveau.SO_Justificatif1 = participant.PA_Justificatif1;
                   nouveau.SO_Justificatif2 = participant.PA_Justificatif2;
                   nouveau.TG_Objectif = participant.TG_Objectif;
                   nouveau.TG_DomaineSouhait = participant.GT_DomaineSouhait;
                   nouveau.TG_ThemeSouhait = participant.TG_ThemeSouhait;
                   nouveau.ST_Stage = participant.ST_Stage;
                   nouveau.SO_CompDemandeeLiee = participant.PA_CompDemandeeLiee;
                   nouveau.ZR_SO_FlagInfosGenerales = participant.ZR_PA_FlagInfosGenerales;
                   repris = create(souhaits, nouveau) && repris;
                   return Sort::Supprime;
               }
               if (participant.PA_TypeFiche != effectif)
                   return Sort::Garde;
               F_EFFECTIFPARCATEGORIE nouveau;
               nouveau.OR_Categorie = participant.SA_Matricule;
               nouveau.FO_Formation = participant.FO_Formation;
               nouveau.FF_Exercice = participant.PA_Exercice;
               nouveau.FF_EffectifCategorie = participant.PA_EffectifCategorie;
               nouveau.ZR_FF_FlagInfosGenerales = participant.ZR_PA_FlagInfosGenerales;
               repris = create(effectifs, nouveau) && repris;
               return Sort::Supprime;
           }) &&
           repris;
}

bool VER_X_NaturesAbsenceFormation()
{
    const auto tables = openFile<F_TABGRH>();
    return each<F_PARFOR_PG>([&](F_PARFOR_PG& fiche) {
        auto& formation = fiche.PF_.FORM_;
        for (auto& [code, absence] : {std::pair{"001", &formation.AbsencePlanFormation},
                                      {"002", &formation.AbsenceCIF},
                                      {"003", &formation.AbsenceAlternance},
                                      {"007", &formation.AbsenceAutre}}) {
            TABGRH_PrepareCle(tables, TypeTableGRH::CadreFonctionnement,
                              codeGRH(TypeTableGRH::CadreFonctionnement, code));
            if (found(SCHERCHER(tables, 1))) {
                moveValue(tables->TG_.NatureAbsenceSociete, *absence);
                if (!modify(tables))
                    return false;
            }
            absence->clear();
        }
        return true;
    });
}

bool VER_X_NaturesCoutsStages()
{
    const auto couts = openFile<F_STAGENATURESCOUTS>();
    return each<F_STAGE>([&](F_STAGE& stage) {
        const auto creeCout = [&](const char* code, double budgete, double deductible,
                                  bool toujours) {
            const NatureDeCout detail = detailNature(nature(code));
            F_STAGENATURESCOUTS cout;
            cout.ST_Code = stage.ST_Code;
            cout.SNC_CodeNatureCout = nature(code);
            cout.SNC_CodeRegroupementCout = detail.regroupement;
            cout.SNC_TypeIndColl = detail.typeIndColl;
            cout.SNC_MontantBudgete = arrondi(budgete);
            cout.SNC_MontantDeductible = arrondi(deductible);
            cout.SNC_TypeFinancement = typeFinancement();
            cout.SNC_OrganismeFinancement = organisme(stage.ST_TypeDeFinancement);
            return (!toujours && cout.SNC_MontantBudgete == 0 && cout.SNC_MontantDeductible == 0) ||
                   create(couts, cout);
        };
        if (!creeCout("001", stage.ST_CoutPedagogiqueB, stage.ST_CoutPedagogiqueDeduct, true) ||
            !creeCout("007", stage.ST_FraisDeplacementB, stage.ST_FraisDeplacementD, false))
            return false;
        stage.ST_TypeConvention = typeConvention(stage.ST_TypeDeConvention);
        stage.ST_TypeDAction = typeAction(stage.ST_TypeDeConvention, stage.ST_TypeDAction);
        stage.ST_CadreFonctionnement = cadre(stage.ST_CadreDeFonctionnement);
        stage.ST_[0].Heures = stage.ST_DureeEnHeures;
        stage.ST_[0].Jours = stage.ST_DureeEnJours.get();
        stage.ST_TypeDeFinancement = stage.ST_CadreDeFonctionnement = stage.ST_TypeDeConvention = 0;
        stage.ST_DureeEnHeures = 0;
        stage.ST_DureeEnJours = 0;
        stage.ST_CoutPedagogiqueB = stage.ST_CoutPedagogiqueDeduct = 0;
        stage.ST_FraisDeplacementB = stage.ST_FraisDeplacementD = 0;
        return true;
    });
}

bool VER_X_NaturesCoutsFormations()
{
    const auto couts = openFile<F_FORMNATURESCOUTS>();
    const auto dates = openFile<F_FORMDATESSESSIONS>();
    return each<F_FORMATION>([&](F_FORMATION& session) {
        if (!createCoutsDeSession(couts, session))
            return false;
        session.FO_TypeConvention = typeConvention(session.FO_TypeDeConvention);
        if (session.FO_TypeDAction.isEmpty())
            session.FO_TypeDAction = typeAction(session.FO_TypeDeConvention, {});
        session.FO_CadreFonctionnement = cadre(session.FO_CadreFormation);
        auto& annee = session.FO_[0];
        annee.PeriodeDeCalcul = session.FO_PeriodeDeCalcul;
        annee.Annee = session.FO_Exercice;
        annee.Heures = session.FO_DureeEnHeures;
        annee.Jours = session.FO_DureeEnJours.get();
        annee.HeuresAbsenceSociete = session.FO_AbsencesEnHeures.get();

        F_FORMDATESSESSIONS reelles;
        reelles.FO_Code = session.FO_Code;
        reelles.FDS_DateDebut = session.FO_DateDebut;
        reelles.FDS_DateFin = session.FO_DateFin;
        reelles.FDS_HeureDebut = session.FO_HeureDeDebut;
        reelles.FDS_HeureFin = session.FO_HeureDeFin;
        reelles.FDS_NbHeures = annee.Heures;
        reelles.FDS_NbJours = annee.Jours;
        reelles.FDS_NbHeuresAbsenceSociete = annee.HeuresAbsenceSociete;
        oublieAnciensMontants(session);
        return create(dates, reelles);
    });
}

bool VER_XKQ_CoutsParticipants()
{
    const auto sessions = openFile<F_FORMATION>();
    const auto couts = openFile<F_FORMNATURESCOUTS>();
    return each<F_PARTICIPANT>([&](F_PARTICIPANT& p) {
               if (!FormationExiste(sessions, p.FO_Formation, true) ||
                   !findCout(couts, sessions->FO_Code, nature("001")))
                   return true;
               const F_FORMATION session = *sessions;
               const Code type = couts->FNC_TypeFinancement;
               const Code corps = couts->FNC_OrganismeFinancement;
               const auto reprend = [&](const char* code, Real& reel, Real& deductible) {
                   return takeOverCout(p, session, nature(code), std::exchange(reel, Real()),
                                       std::exchange(deductible, Real()), type, corps);
               };
               if (!reprend("007", p.PA_FraisTransportReels, p.PA_FraisTransportD) ||
                   !reprend("008", p.PA_FraisHebergementReels, p.PA_FraisHebergementD) ||
                   !reprend("009", p.PA_RemBrutesReelles, p.PA_RemunerationsBrutesD) ||
                   !reprend("010", p.PA_ChargesPReelles, p.PA_ChargesPDedictible) ||
                   !createConvention(p, session, type, corps) ||
                   !createDates(p, session, type, corps))
                   return false;
               p.PA_DureeAbsence = 0;
               p.PA_TypeDAction = session.FO_TypeDAction;
               p.PA_ClassificationAF = session.FO_ClassificationAF;
               return true;
           }) &&
           each<F_FORMNATURESCOUTS>([](F_FORMNATURESCOUTS& cout) {
               cout.ZR_FNC_FlagInfosGenerales &= Byte(~enAttente);
           }) &&
           linkAbsences();
}

bool VER_XKQ_HistoriqueSouhaits()
{
    const auto statuts = openFile<F_SOUHAITHISTOSTATUTS>();
    const Code demande = codeGRH(TypeTableGRH::StatutSouhait, "DEM");
    return each<F_SOUHAIT>([&](F_SOUHAIT& voeu) {
        F_SOUHAITHISTOSTATUTS statut;
        statut.SO_IdSouhait = voeu.IdSouhait;
        statut.SHS_CodeStatut = demande;
        statut.SHS_DateAffectation = voeu.SO_DateDemande;
        return create(statuts, statut);
    });
}

bool VER_XKQ_NaturesCoutsFormation()
{
    const auto sessions = openFile<F_FORMATION>();
    return each<F_FORMATION>([](F_FORMATION& session) {
               return giveBackCollectif(session, "007") && giveBackCollectif(session, "008") &&
                      (!session.FO_StageInterne || assureCout(session, "004")) &&
                      assureCout(session, "009") && assureCout(session, "010");
           }) &&
           each<F_PARTICIPANT>([&](F_PARTICIPANT& participant) {
               return !FormationExiste(sessions, participant.FO_Formation, true) ||
                      (assureCout(participant, *sessions, "009") &&
                       assureCout(participant, *sessions, "010"));
           });
}

} // namespace ravo::upgrade
