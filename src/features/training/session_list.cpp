// The training sessions of one exercise, by step.
#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/links/training_totals.h"
#include "core/datamodel/records/F_FORMNATURESCOUTS.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/employees/hidden_employees.h"
#include "core/payroll/training/gained_skills.h"
#include "core/payroll/training/planned_sessions.h"
#include "core/payroll/training/session_costs.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/texts.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/training/session_record.h"
#include "features/training/training.h"
#include "features/training/training_codes.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {
namespace {

constexpr int ecranListe = 826;
constexpr int traitement = CommandeFormation::Sessions;
constexpr int nombreDEtapes = 7;
enum Message { SessionVerrouillee = 211 };
enum Texte { ExerciceClos = 38, ToutesLesEtapes = 39 };
enum Commandes {
    PremierOnglet = 201,
    OuvrirParticipants = 209,
    DatesPrevues = 210,
    PremiereEtape = 211,
    ExercicePrecedent = 221,
    ExerciceSuivant = 222,
    Inscrire = 233
};

class ListeSessions : public ContexteListe {
public:
    File<F_FORMATION> session = files().add<F_FORMATION>();

    explicit ListeSessions(ModeListe mode, const QString& code = {}, const QString& aLEtape = {})
    {
        const F_FORMATION choisie = formationDe(code);
        if (!choisie.FO_Code.isBlank())
            exercice_ = choisie.FO_Exercice;
        PrepareCleFormationExercice(session, Int16(exercice_), choisie.FO_Code);
        for (int indice = 0; indice < nombreDEtapes; ++indice) {
            F_PARFOR_ETA etape;
            Get_PARFOR(indice, etape);
            etapes_.push_back(etape);
        }
        const auto voulues = actives();
        const auto voulue = std::ranges::find_if(voulues, [&](const F_PARFOR_ETA* active) {
            return active->FE_.FORM_.CodeEtape.text() == aLEtape;
        });
        if (voulue != voulues.end())
            onglet_ = int(voulue - voulues.begin()) + 1;
        FSS_L_InitContexteListe({.fichier = session, .mode = mode});
        FSS_L_DeclareRecherche(session->FO_Code, session->FO_Intitule);
        declareValeurs();
        declareCommandes();
    }

    void init() override
    {
        ContexteListe::init();
        showOnglets();
        for (int i = 0; i < nombreDEtapes; ++i) {
            const auto& etape = etapes_[i].FE_.FORM_;
            MENU_RetireCommande(!etape.Actif, PremiereEtape + i);
            MENU_RenommeCommande(
                QString("%1 (%2)").arg(etape.IntituleEtape.text(), etape.CodeEtape.text()),
                PremiereEtape + i);
        }
    }

private:
    void declareValeurs()
    {
        bind("exercice", titre_);
        bind("clos", clos_);
        onField(FieldKey::value(titre_), {.display = [this](FieldCall&) {
                    total();
                    return Answer::Yes;
                }});
        bind("nombre", nombre_);
        bind("heures", heures_);
        bind("total", total_);
        bind("payeCachee", sansPaye_ = programText(u"FORNIV"));
        visibleIf(sansPaye_, [this] { return payeCachee_; });
        bind("participants", participants_);
        bind("prevus", prevus_);
        bind("dureeDeLaSession", duree_);
        bind("reel", reel_);
        bind("deductible", deductible_);
        bind("etape", etape_);
        bind("stage", stage_);
        bind("dossier", dossier_);
    }

    void declareCommandes()
    {
        onListCommand({Commande::Creer, Commande::Dupliquer, Commande::Modifier},
                      [this](OptionsFiche options) {
                          options.consultation |= options.mode == ModeFiche::Modification
                                                      ? estClose(*session)
                                                      : exerciceClos(exercice_);
                          if (canOpen())
                              FORM_G_GereSession(options, exercice_, etapeChoisie());
                      });
        onListCommand(Commande::Imprimer, [this] { ImprimeSessionsFormation(etapeChoisie()); });
        onListCommand(Commande::Supprimer, [this] {
            deleteFiche(*this, session, {.test = [clos = estClose(*session)] { return !clos; }});
        });
        onListCommand(OuvrirParticipants, Needs::Row, [this] {
            if (requireRight(DroitFormation::Participants))
                PARTIC_L_ListeParticipants(*session);
        });
        onListCommand(Inscrire, Needs::Row, [this] {
            if (requireRight(DroitFormation::Inscrire))
                PARTIC_G_InscritSalaries(*session);
        });
        onListCommand(DatesPrevues, Needs::Row, [this] {
            if (!session->ST_Stage.isBlank())
                SESS_L_ChoisitSession(session->ST_Stage,
                                      sessionPrevue(stageDe(session->ST_Stage), *session));
        });
        for (int rang = 0; rang < nombreDEtapes; ++rang) {
            onListCommand(PremiereEtape + rang, Needs::Rows, [=, this] { passTo(rang); });
            needRightOf(Commande::Modifier, {PremiereEtape + rang});
        }

        for (int onglet = 0; onglet <= nombreDEtapes; ++onglet)
            FIN_STD_DeclareCommande(PremierOnglet + onglet, [=, this] {
                onglet_ = onglet;
                showOnglets();
                return ScreenAnswer::Redisplay;
            });
        for (const auto& [commande, pas] : {std::pair(ExercicePrecedent, -1), {ExerciceSuivant, 1}})
            FIN_STD_DeclareCommande(commande, [pas = pas, this] {
                exercice_ += pas;
                ExerciceFormationCourant() = exercice_;
                return ScreenAnswer::Redisplay;
            });
    }

    // Whoever may open none of its pages does not open a session.
    static bool canOpen()
    {
        for (int page = 0; page < DroitFormation::NombreDePages; ++page) {
            if (UFILED_FonctionAutorisee(DroitFormation::PremierePage + page))
                return true;
        }
        return requireRight(DroitFormation::PremierePage);
    }

    // Tab 0 has all the steps, and each of the others an active one.
    std::vector<const F_PARFOR_ETA*> actives() const
    {
        std::vector<const F_PARFOR_ETA*> actives;
        for (const F_PARFOR_ETA& etape : etapes_) {
            if (etape.FE_.FORM_.Actif)
                actives.push_back(&etape);
        }
        return actives;
    }

    QString etapeChoisie() const
    {
        return onglet_ == 0 ? QString() : actives()[onglet_ - 1]->FE_.FORM_.CodeEtape.text();
    }

    // "^" comes before the letter that opens the tab.
    static QString titreDe(const F_PARFOR_ETA& etape)
    {
        const auto& [titre, code] =
            std::pair(etape.FE_.FORM_.IntituleEtape.text(), etape.FE_.FORM_.CodeEtape.text());
        QString texte = (titre.trimmed().isEmpty() ? code : titre).trimmed();
        texte.replace("&", "&&");
        if (const qsizetype lettre = texte.indexOf('^'); lettre >= 0)
            texte[lettre] = '&';
        return texte;
    }

    void showOnglets()
    {
        TCustomOngletFP* onglets = TMyMDIChild::current()->onglets();
        if (!onglets)
            return;
        const auto etapes = actives();
        onglets->FixeTexteOnglet(0, LibelleCodeC(ToutesLesEtapes));
        for (int i = 1; i < onglets->NombreOnglets(); ++i) {
            if (i <= std::ssize(etapes))
                onglets->FixeTexteOnglet(i, titreDe(*etapes[i - 1]));
            else
                onglets->MasqueOnglet(i);
        }
        onglets->SelectionneOnglet(onglet_);
    }

    RowAnswer acceptLigne() override
    {
        if (session->FO_Exercice != exercice_)
            return RowAnswer::Stop;
        const QString etape = etapeChoisie();
        return acceptIf(!isStub(session->ZR_FO_FlagInfosGenerales) &&
                        (etape.isEmpty() || session->FO_Statut.text() == etape));
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleFormationExercice(session, Int16(exercice_),
                                    bord == Bord::Debut ? "" : "__________");
        return true;
    }

    // A pass of its own: the rows are only read as they come into sight.
    void total()
    {
        couts_.clear();
        for (const F_FORMNATURESCOUTS& ligne : records(openFile<F_FORMNATURESCOUTS>(), 1)) {
            auto& [reel, deductible] = couts_[ligne.FO_Code.text()];
            reel += ligne.FNC_MontantReel;
            deductible += ligne.FNC_MontantReelDeductible;
        }
        nombre_ = 0;
        heures_ = total_ = 0;
        payeCachee_ = false;
        titre_ = exercice_;
        clos_ = exerciceClos(exercice_) ? LibelleCodeC(ExerciceClos) : QString();
        const QString etape = etapeChoisie();
        const auto sessions = openFile<F_FORMATION>();
        PrepareCleFormationExercice(*sessions, Int16(exercice_), "");
        for (const F_FORMATION& une : recordsOf(sessions, 1, &F_FORMATION::FO_Exercice)) {
            if (isStub(une.ZR_FO_FlagInfosGenerales) ||
                (!etape.isEmpty() && une.FO_Statut.text() != etape))
                continue;
            if (paieLUnDe(caches_, une)) {
                const MontantsDeCout montres = totalDe(sansPaye(coutsDeLaSession(une.FO_Code)));
                couts_[une.FO_Code.text()] = {montres[Cout::Reel], montres[Cout::ReelDeductible]};
                payeCachee_ = true;
            }
            ++nombre_;
            heures_ += TotalHeuresConvention(une);
            total_ += couts_[une.FO_Code.text()].first;
        }
    }

    void loadLigne() override
    {
        duree_ = TotalHeuresConvention(session);
        participants_ = TActualisationCout::CompteParticipants(session->FO_Code);
        prevus_ = effectifPrevu(session->FO_Code);
        std::tie(reel_, deductible_) = couts_[session->FO_Code.text()];
        const auto etape = etapeCourante();
        etape_ = etape == etapes_.end() ? QString() : etape->FE_.FORM_.IntituleEtape.text();
        stage_ = libelleDeFormation(NatureCode::Stage, session->ST_Stage);
        dossier_ = dossierComplet(session) ? "" : "*";
    }

    void ligneChoisie() override
    {
        const bool choisie = nbLignes() > 0;
        const bool ouvert = !estClose(*session);
        MENU_ActiveCommande(!exerciceClos(exercice_), Commande::Creer);
        MENU_ActiveCommande(ouvert && choisie, Commande::Supprimer);
        MENU_ActiveCommande(choisie, OuvrirParticipants);
        MENU_ActiveCommande(ouvert && choisie, Inscrire);
        for (int rang = 0; rang < nombreDEtapes; ++rang)
            MENU_ActiveCommande(ouvert && choisie && canPassTo(rang), PremiereEtape + rang);
    }

    std::vector<F_PARFOR_ETA>::iterator etapeCourante()
    {
        return std::ranges::find_if(etapes_, [this](const F_PARFOR_ETA& etape) {
            return etape.FE_.FORM_.CodeEtape == session->FO_Statut;
        });
    }

    // What its own step says of those that may follow.
    bool canPassTo(int rang)
    {
        const auto courante = etapeCourante();
        return courante != etapes_.end() &&
               ValueRef(courante->FE_.FORM_.EvenementDirection).bytes()[rang];
    }

    void passTo(int rang)
    {
        if (!canPassTo(rang))
            return;
        const RecordLock lock(session);
        if (!lock) {
            MAIN_AfficheMessage(Boite::Information, SessionVerrouillee, session->FO_Code.text());
            return;
        }
        session->FO_Statut = etapes_[rang].FE_.FORM_.CodeEtape;
        session->FO_DateModifStatut = DonneDateDuJour();
        session->FO_DossierComplet = dossierComplet(session);
        const auto ecrit = [&] {
            Transaction transaction;
            return written(SMODIFIER(session)) && PARTIC_G_ActualiseCoutsSession(session) &&
                   apporteCompetences(session) && transaction.commit();
        };
        if (!ecrit())
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    int exercice_ = ExerciceFormationCourant();
    int onglet_ = 0;
    std::vector<F_PARFOR_ETA> etapes_;
    std::map<QString, std::pair<double, double>> couts_; // by session
    const SalariesCaches caches_{DroitFormation::Participants};
    QString sansPaye_;
    bool payeCachee_ = false;
    int titre_ = 0;
    QString clos_;
    int nombre_ = 0;
    double heures_ = 0;
    double total_ = 0;
    int participants_ = 0;
    int prevus_ = 0;
    double duree_ = 0;
    double reel_ = 0;
    double deductible_ = 0;
    QString etape_;
    QString stage_;
    QString dossier_;
};

} // namespace

bool FORM_L_ChoisitSession(QString& code, const QString& etape)
{
    const auto liste =
        chooseInList<ListeSessions>(traitement, ecranListe, ModeListe::Choix, code, etape);
    if (liste)
        code = liste->session->FO_Code;
    return bool(liste);
}

void ListeSessionsFormation()
{
    EXECUTE2_OuvreListe<ListeSessions>(traitement, ecranListe, ModeListe::Gestion);
}

void registerTrainingSessions()
{
    registerCommand(
        {.numero = traitement, .prealables = {Prealable::Societe}, .run = ListeSessionsFormation});
    registerChooser(
        NatureCode::SessionFormation,
        {.cherche =
             [](const DemandeCode& demande) {
                 const auto sessions = demande.owner.files().add<F_FORMATION>();
                 return FormationExiste(sessions, demande.code.text()) &&
                        takeSpelling(demande, sessions->FO_Code);
             },
         .choisit = onTextCode([](QString& code, int) { return FORM_L_ChoisitSession(code); }),
         .cree = onTextCode([](QString& code, int) { FORM_G_CreeSession(code); }),
         .droitCreation = [](int) { return traitement * 100 + 1; }});
    declareScreenSample(ecranListe, ListeSessionsFormation);
    declareSessionSamples();
}

} // namespace ravo
