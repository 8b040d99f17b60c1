// The wishes to be trained: their list, and the record of one with the history of its statuses.
#include "core/payroll/training/wishes.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/links/marked_records.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/participants.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/replaced_group.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "features/employees/documents/documents.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/editable_rows.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"

namespace ravo {
namespace {

using namespace TypeTableGRH;

enum Ecran { Liste = 828, FicheDuSouhait = 849 };
constexpr int traitement = CommandeFormation::Souhaits;
constexpr int droitSouhaits = 100 * traitement;
constexpr int traitementSouhaits = 2203;
constexpr int etatDesSouhaits = 270;
constexpr int commandeDocuments = 200;

enum Champ { Statut = 150, Motif, CadreDuStatut, FinancementDuStatut };

class FicheSouhait : public Fiche<F_SOUHAIT> {
public:
    // `origine` is the enrolment that a new one takes over.
    explicit FicheSouhait(const OptionsFiche& options, const F_PARTICIPANT& origine = {},
                          Reservation reservation = {})
        : Fiche(options), origine_(origine), reservation_(std::move(reservation))
    {
        declareCodes();
        declareSession();
        declareStatuts();
        bind("competence", competence_);
        onValidate(fiche.SO_DateDemande, [this](FieldCall& call) {
            F_SOUHAITHISTOSTATUTS& premier = statuts_.premiere();
            if (premier.SHS_DateAffectation == fiche.SO_DateDemande)
                premier.SHS_DateAffectation = DayNumber(call.value.integer());
            return Answer::YesRedisplay;
        });
        FIN_STD_DeclareCommande(commandeDocuments, [this] {
            documents_ |=
                PIECESJOINTES_GereDocuments({.proprietaire = ProprietaireDocuments::Souhait,
                                             .numero = fiche.IdSouhait,
                                             .designation = titre(),
                                             .consultation = !FIN_STD_FicheModifiable()});
            return ScreenAnswer::Redisplay;
        });
        beforeSaving([this](CommandCall& call) {
            if (creating() && !exigeSalarieVisible(fiche.SA_Matricule, droitSouhaits))
                return call.stay();
            if (enrols() && !canStillEnrol(session_, fiche.SA_Matricule))
                return call.stay();
            const auto vide = [](const auto&... textes) { return (textes.isBlank() && ...); };
            return fiche.SA_Matricule.isBlank() ||
                           vide(fiche.TG_Objectif, fiche.TG_DomaineSouhait, fiche.TG_ThemeSouhait,
                                fiche.ST_Stage, fiche.SO_Justificatif1, fiche.SO_Justificatif2)
                       ? Check::Confirm
                       : Check::GoOn;
        });
        whileSaving([this] {
            return writeStatuts() && enrolInSession() &&
                   reglePiecesJointes(documentsDuSouhait, fiche.IdSouhait, true);
        });
        afterClosing([this](CommandCall& call) {
            if (call.outcome == Outcome::Done)
                readAnnexes();
            else if (call.outcome == Outcome::NotWritten && std::exchange(documents_, false) &&
                     !reglePiecesJointes(documentsDuSouhait, fiche.IdSouhait, false))
                bip_erreur();
        });
    }

    void init() override
    {
        Fiche::init();
        MENU_ActiveCommande(!creating(), commandeDocuments);
    }

private:
    void declareCodes()
    {
        codes_.declare("nom", NatureCode::Salarie, fiche.SA_Matricule, 0, [this] {
            session_ = ""; // it was checked for somebody else
            codes_.reread();
        });
        codes_.restreins(fiche.SA_Matricule, [this] {
            return creating() && origine_.SA_Matricule.isBlank() ? Answer::Yes : Answer::Disabled;
        });
        const auto declare = [this](const char* nom, ShortString<10>& code, int type) {
            codes_.declare(nom, NatureCode::CodeTableGRH, code, type);
        };
        declare("objectif", fiche.TG_Objectif, Objectif);
        declare("domaine", fiche.TG_DomaineSouhait, Domaine);
        declare("theme", fiche.TG_ThemeSouhait, Theme);
        declare("typeAction", fiche.SO_TypeDAction, TypeAction);
        declare("classification", fiche.SO_ClassificationAF, ActionFormation);
        codes_.linkThemeAuDomaine(fiche.TG_DomaineSouhait, fiche.TG_ThemeSouhait);
        codes_.declare("stage", NatureCode::Stage, fiche.ST_Stage, 0, [this] { takeStage(); });
    }

    void takeStage()
    {
        const F_STAGE stage = stageDe(fiche.ST_Stage);
        if (stage.ST_Code.isBlank())
            return;
        fiche.TG_DomaineSouhait = stage.TG_Domaine;
        fiche.TG_ThemeSouhait = stage.TG_Theme;
        fiche.TG_Objectif = stage.TG_Objectif;
        fiche.SO_TypeDAction = stage.ST_TypeDAction;
        fiche.SO_ClassificationAF = stage.ST_ClassificationAF;
        codes_.reread();
    }

    // --- The session that answers the wish

    void declareSession()
    {
        codes_.declare("titreSession", NatureCode::SessionFormation, session_, 0, [this] {
            if (canEnrol())
                return;
            session_ = "";
            codes_.reread();
        });
        codes_.restreins(session_, [this] {
            return inscription_.IdPartic == 0 && !fiche.SA_Matricule.isBlank() &&
                           UFILED_FonctionAutorisee(DroitFormation::Inscrire)
                       ? Answer::Yes
                       : Answer::Disabled;
        });
        bind("session", session_);
    }

    bool canEnrol() const
    {
        const F_FORMATION session = formationDe(session_);
        const auto salaries = openFile<F_SAL>();
        if (session_.isBlank())
            return true;
        if (found(ChercheSalarie(salaries, fiche.SA_Matricule)) && !estClose(session))
            return canTakePart(session, salaries);
        bip_erreur();
        return false;
    }

    bool enrols() const { return inscription_.IdPartic == 0 && !session_.isBlank(); }

    bool enrolInSession()
    {
        if (!enrols())
            return true;
        const auto salaries = openFile<F_SAL>();
        if (!found(ChercheSalarie(salaries, fiche.SA_Matricule)))
            return false;
        const F_FORMATION session = formationDe(session_);
        Participation participation = inscrit(readSession(session), salaries);
        attachToSouhait(participation.fiche, fiche);
        return saveInscription(participation, session);
    }

    // --- Its statuses

    void declareStatuts()
    {
        for (const auto& [champ, type] : {std::pair(Statut, StatutSouhait),
                                          {Motif, MotifRefusReport},
                                          {CadreDuStatut, CadreFonctionnement},
                                          {FinancementDuStatut, TypeFinancement}})
            onField(champ,
                    {.enter =
                         [champ = champ, this](FieldCall&) {
                             return champ != Motif || hasMotif() ? Answer::Yes : Answer::LockCell;
                         },
                     .validate = siChange([champ = champ, type = type, this](FieldCall& call) {
                         const Answer answer =
                             checkCodeDeFormation(call, NatureCode::CodeTableGRH, type);
                         if (accepts(answer) && call.changed() &&
                             !call.value.text().trimmed().isEmpty())
                             followSaisie(champ, call.value.text());
                         return answer;
                     })});
    }

    // A refusal and a postponement always have a reason; another status may.
    bool hasMotif()
    {
        const auto regles = codeGRH(StatutSouhait, statuts_.courante().SHS_CodeStatut).TG_;
        return regles.TypeStatutSouhait != 0 || regles.SaisieMotif;
    }

    // A new status is of today, under the framework and the financing typed last.
    void followSaisie(int champ, const QString& code)
    {
        F_SOUHAITHISTOSTATUTS& statut = statuts_.courante();
        if (champ == CadreDuStatut)
            dernierCadre_ = code;
        if (champ == FinancementDuStatut)
            dernierFinancement_ = code;
        if (champ != Statut)
            return;
        if (statut.SHS_DateAffectation == 0)
            statut.SHS_DateAffectation = DonneDateDuJour();
        const auto regles = codeGRH(StatutSouhait, code).TG_;
        if (regles.NbMoisReport != 0)
            statut.SHS_NbMoisReport = regles.NbMoisReport;
        if (regles.SaisieDelai)
            statut.SHS_DateFinDelai =
                AjouteMois(statut.SHS_DateAffectation, statut.SHS_NbMoisReport);
        if (!dernierCadre_.isBlank())
            statut.SHS_CadreFonctionnement = dernierCadre_;
        if (!dernierFinancement_.isBlank())
            statut.SHS_TypeFinancement = dernierFinancement_;
    }

    bool writeStatuts() const
    {
        std::vector<F_SOUHAITHISTOSTATUTS> statuts = statuts_.lignes();
        for (F_SOUHAITHISTOSTATUTS& statut : statuts) {
            statut.IdSouhaitHistoStatuts = 0;
            statut.SO_IdSouhait = fiche.IdSouhait;
        }
        const auto fichier = openFile<F_SOUHAITHISTOSTATUTS>();
        PrepareCleStatutSouhait(*fichier, fiche.IdSouhait, Jour31Decembre1979, "", 0);
        return replaceGroupe(
            fichier, 1,
            [this](const auto& statut) { return statut.SO_IdSouhait == fiche.IdSouhait; }, statuts);
    }

    // --- Loading

    void newRecord() override
    {
        const F_FORMATION session = formationDe(origine_.FO_Formation);
        fiche.SA_Matricule = origine_.SA_Matricule;
        fiche.SO_DateDemande =
            origine_.PA_DateDemande != 0 ? DayNumber(origine_.PA_DateDemande) : DonneDateDuJour();
        fiche.SO_AInitiativeDe = origine_.PA_AInitiativeDe;
        fiche.SO_Priorite = origine_.PA_Priorite;
        fiche.SO_Justificatif1 = origine_.PA_Justificatif1;
        fiche.SO_Justificatif2 = origine_.PA_Justificatif2;
        fiche.ST_Stage = session.ST_Stage;
        fiche.TG_DomaineSouhait = session.GT_Domaine;
        fiche.TG_ThemeSouhait = session.GT_Theme;
        fiche.TG_Objectif = session.GT_Objectif;
        fiche.SO_TypeDAction = session.FO_TypeDAction;
        fiche.SO_ClassificationAF = session.FO_ClassificationAF;
    }

    void recordLoaded() override
    {
        // What a crash left of an earlier edit.
        if (!creating() && FIN_STD_FicheModifiable() &&
            !reglePiecesJointes(documentsDuSouhait, fiche.IdSouhait, false))
            bip_erreur();
        readAnnexes();
        dernierCadre_ = dernierFinancement_ = "";
        setSubtitle(titre());
    }

    void readAnnexes()
    {
        if (creating() && fiche.IdSouhait == 0)
            statuts_.set({premierStatut(fiche)});
        else
            statuts_.set(statutsDe(fiche));
        lus_ = statuts_.lignes();
        documents_ = false;
        inscription_ = participationDe(fiche);
        session_ = inscription_.FO_Formation;
        competence_ = libelleDeCompetenceDemandee(fiche.SO_CompDemandeeLiee);
        codes_.reread();
    }

    QString titre() const { return libelleDeFormation(NatureCode::Salarie, fiche.SA_Matricule); }

    // An enrolment that has just been deleted is worth keeping as it is.
    bool otherChanges() override
    {
        return documents_ || (creating() && !origine_.SA_Matricule.isBlank()) ||
               statuts_.lignes() != lus_ || session_ != inscription_.FO_Formation;
    }

    // Its interview is still being edited.
    Neighbour filter() override
    {
        return (fichier->ZR_SO_FlagInfosGenerales & souhaitProvisoire) ||
                       caches_.contains(fichier->SA_Matricule)
                   ? Neighbour::Skip
                   : Neighbour::Take;
    }

    const F_PARTICIPANT origine_;
    const Reservation reservation_;
    const SalariesCaches caches_{droitSouhaits};
    ShortString<10> session_;
    F_PARTICIPANT inscription_;
    QString competence_;
    QString intituleStatut_;
    ShortString<10> dernierCadre_;
    ShortString<10> dernierFinancement_;
    std::vector<F_SOUHAITHISTOSTATUTS> lus_;
    bool documents_ = false;
    CodesDeFormation codes_{*this, [this] { return FIN_STD_FicheModifiable(); }};
    LignesSaisies<F_SOUHAITHISTOSTATUTS> statuts_{
        *this, 1, 201,
        [this](F_SOUHAITHISTOSTATUTS& statut, int colonne) -> ValueRef {
            constexpr int intitule = 20;
            return colonne == intitule
                       ? ValueRef(intituleStatut_ =
                                      intituleGRH(StatutSouhait, statut.SHS_CodeStatut))
                       : ResoutChampStatutSouhait(statut, colonne);
        },
        [](const F_SOUHAITHISTOSTATUTS& statut) { return statut.SHS_CodeStatut.isBlank(); }};
};

void openSouhait(const OptionsFiche& options, const F_PARTICIPANT& origine = {})
{
    if (Reservation reservation = ReserveTraitement(traitementSouhaits))
        openFiche<FicheSouhait>(FicheDuSouhait, options, origine, std::move(reservation));
}

// Of everybody; or, to choose one, those of an employee that no enrolment answers.
struct ListeSouhaits : ContexteListe {
    File<F_SOUHAIT> souhait = files().add<F_SOUHAIT>();

    explicit ListeSouhaits(ModeListe mode, const ShortString<10>& matricule = {})
        : matricule_(matricule)
    {
        PrepareCleSouhait(*souhait, matricule, Jour31Decembre1979);
        FSS_L_InitContexteListe({.fichier = souhait, .mode = mode, .sansCreation = true});
        FSS_L_DeclareRecherche(souhait->SA_Matricule, {});
        bind("nom", nom_);
        bind("objet", objet_);
        bind("statut", statut_);
        bind("depuis", depuis_);
        bind("session", session_);
        if (mode != ModeListe::Gestion)
            return;
        onListCommand({Commande::Creer, Commande::Modifier},
                      [](const OptionsFiche& options) { openSouhait(options); });
        onListCommand(Commande::Supprimer, [this] {
            deleteFiche(
                *this, souhait,
                {.designation = libelleDeFormation(NatureCode::Salarie, souhait->SA_Matricule)});
        });
        onListCommand(Commande::Imprimer, [] { runCommand(etatDesSouhaits); });
    }

    RowAnswer acceptLigne() override
    {
        if (!matricule_.isBlank() && souhait->SA_Matricule != matricule_)
            return RowAnswer::Stop;
        return acceptIf(!(souhait->ZR_SO_FlagInfosGenerales & souhaitProvisoire) &&
                        !caches_.contains(souhait->SA_Matricule) &&
                        (matricule_.isBlank() || participationDe(souhait).IdPartic == 0));
    }

    bool prepareCle(Bord bord) override
    {
        if (matricule_.isBlank())
            return false;
        PrepareCleSouhait(*souhait, matricule_,
                          bord == Bord::Debut ? Jour31Decembre1979 : DateSansFin);
        return true;
    }

    void loadLigne() override
    {
        nom_ = libelleDeFormation(NatureCode::Salarie, souhait->SA_Matricule);
        objet_ = objetDuSouhait(souhait);
        const std::vector<F_SOUHAITHISTOSTATUTS> statuts = statutsDe(souhait);
        const F_SOUHAITHISTOSTATUTS dernier =
            statuts.empty() ? F_SOUHAITHISTOSTATUTS() : statuts.back();
        statut_ = intituleGRH(StatutSouhait, dernier.SHS_CodeStatut);
        depuis_ = dernier.SHS_DateAffectation;
        session_ = participationDe(souhait).FO_Formation;
    }

    const ShortString<10> matricule_;
    const SalariesCaches caches_{droitSouhaits};
    QString nom_;
    QString objet_;
    QString statut_;
    Day depuis_;
    QString session_;
};

void listeSouhaits()
{
    EXECUTE2_OuvreListe<ListeSouhaits>(traitement, Liste, ModeListe::Gestion);
}

} // namespace

void SOUHAI_G_SaisitSouhait(const F_PARTICIPANT& origine)
{
    if (Reservation reservation = ReserveTraitement(traitementSouhaits))
        OuvreEcran(FicheDuSouhait,
                   std::make_shared<FicheSouhait>(OptionsFiche{.mode = ModeFiche::Creation},
                                                  origine, std::move(reservation)),
                   {.alwaysModal = true});
}

F_SOUHAIT SOUHAI_L_ChoisitSouhait(const ShortString<10>& matricule)
{
    const auto liste = chooseInList<ListeSouhaits>(traitement, Liste, ModeListe::Choix, matricule);
    return liste ? *liste->souhait : F_SOUHAIT();
}

void registerTrainingWishes()
{
    registerCommand(
        {.numero = traitement, .prealables = {Prealable::Societe}, .run = listeSouhaits});
    declareScreenSample(Liste, listeSouhaits);
    declareScreenSample(FicheDuSouhait, [] {
        const auto participants = openFile<F_PARTICIPANT>();
        SPREMIERE(participants, 2);
        SOUHAI_G_SaisitSouhait(participants);
    });
}

} // namespace ravo
