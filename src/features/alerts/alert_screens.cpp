#include "features/alerts/alert_screens.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/maintenance/conversion/anonymisation.h"
#include "core/payroll/alerts/alerts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/standard_messages.h"
#include "core/session/commands.h"
#include "core/session/users.h"
#include "features/employees/record/employee_entry.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran { Definitions = 5809, AlertesOuvertes = 5810, Definition = 5811 };
enum Commandes { MesAlertes = 506, Definir = 10 };
enum CommandeAlerte { Fait = 300, OuvrirFiche = 301 };
enum Message { AlerteIncomplete = 5811, UtilisateurInconnu = 5812 };
constexpr int listeAlertes = 1;
constexpr int parIdentifiant = 3;

class MesAlertesOuvertes : public ContexteStandard {
public:
    explicit MesAlertesOuvertes(const ShortString<10>& matricule) : matricule_(matricule)
    {
        bindRecord(alerte_.definition);
        bindRecord(alerte_.detail);
        bindRecord(alerte_.salarie);
        rows_ = &MemoryRows::declare(*this, listeAlertes, alertes_,
                                     [this](const AlerteOuverte& alerte) { alerte_ = alerte; });
        rows_->onSelection = [this] {
            for (const int commande : {Fait, OuvrirFiche})
                MENU_ActiveCommande(rows_->hasCurrent(), commande);
        };
        FIN_STD_DeclareCommande(OuvrirFiche, [this] {
            if (rows_->hasCurrent())
                openFicheSalarie({.record = alertes_[rows_->current()].salarie.NoEnreg});
            return ScreenAnswer::Stay;
        });
        FIN_STD_DeclareCommande(Fait, [this] {
            for (const std::size_t row : lignesChoisies(listeAlertes))
                if (!changeEtatAlerte(alertes_[row].detail, AlerteFaite))
                    MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
            read();
            return ScreenAnswer::Redisplay;
        });
        const auto salarie = openFile<F_SAL>();
        if (!matricule_.isEmpty() && found(ChercheSalarie(salarie, matricule_)))
            setSubtitle(identiteSalarie(*salarie));
        read();
    }

private:
    // Having been shown, they are no longer new.
    void read()
    {
        alertes_ = alertesOuvertes(matricule_);
        for (const AlerteOuverte& alerte : alertes_) {
            if (alerte.detail.ALD_Etat == AlerteNouvelle &&
                !changeEtatAlerte(alerte.detail, AlerteVue))
                break;
        }
    }

    ShortString<10> matricule_;
    std::vector<AlerteOuverte> alertes_;
    AlerteOuverte alerte_;
    MemoryRows* rows_;
};

class FicheAlerte : public Fiche<F_ALRT> {
public:
    FicheAlerte(const OptionsFiche& options, const ShortString<10>& matricule)
        : Fiche(options), matricule_(matricule)
    {
        bind("salarie", salarie_);
        bind("etablissement", etablissement_);
        onValidate(fiche.SA_Matricule, [this](FieldCall& call) {
            const Answer answer = controlCode(call, NatureCode::Salarie);
            if (accepts(answer))
                salarie_ = nomDuSalarie(call.value.text());
            return answer;
        });
        onValidate(fiche.ET_Etablissement, [this](FieldCall& call) {
            const Answer answer = controlCode(call, NatureCode::Etablissement);
            if (accepts(answer))
                etablissement_ = libelleCode(NatureCode::Etablissement, call.value.text());
            return answer;
        });
        onValidate(fiche.AL_UserDestinataire, [](FieldCall& call) {
            const QString code = call.value.text();
            if (!call.changed() || code == ToutUtilisateur || findUser(code))
                return Answer::Yes;
            MAIN_AfficheMessage(Boite::Information, UtilisateurInconnu);
            return Answer::No;
        });
        onValidate(fiche.AL_DateDebutCst, [](FieldCall& call) {
            const bool coded = call.zoom() || call.value.operand()->isCode();
            return coded ? controlCode(call, NatureCode::Constante) : Answer::Yes;
        });
        onValidate(fiche.AL_TypeDAlerte, [](FieldCall&) { return Answer::YesRedisplay; });
        visibleIf(fiche.AL_DateDebut, [this] { return fiche.AL_TypeDAlerte == AlerteADate; });
        visibleIf(fiche.AL_Decalage, [this] { return fiche.AL_TypeDAlerte == AlerteCalculee; });

        beforeSaving([this](CommandCall& call) {
            const bool datee = fiche.AL_TypeDAlerte == AlerteADate
                                   ? fiche.AL_DateDebut != 0
                                   : fiche.AL_DateDebutCst != Operand();
            if (datee && !fiche.AL_Commentaire.isEmpty())
                return Check::GoOn;
            MAIN_AfficheMessage(Boite::Information, AlerteIncomplete);
            return call.stay();
        });
        // The alerts that nobody has dealt with yet follow the new definition.
        afterClosing([](CommandCall& call) {
            if (call.outcome == Outcome::Done && !generateAlertes())
                MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        });
    }

private:
    static QString nomDuSalarie(const QString& matricule)
    {
        const auto salaries = openFile<F_SAL>();
        PrepareCleSalarie(*salaries, matricule);
        return !matricule.isEmpty() && found(SCHERCHER(salaries, 1)) ? nomComplet(*salaries)
                                                                     : QString();
    }

    void newRecord() override
    {
        fiche.AL_Etat = DefinitionAlerte;
        fiche.AL_Importance = 1;
        fiche.AL_NbreJoursAff = 30;
        fiche.AL_UserExpediteur = currentUserCode();
        fiche.AL_UserDestinataire = ToutUtilisateur;
        fiche.SA_Matricule = matricule_;
    }

    void recordLoaded() override
    {
        salarie_ = nomDuSalarie(fiche.SA_Matricule);
        etablissement_ = libelleCode(NatureCode::Etablissement, fiche.ET_Etablissement);
    }

    void beforeWrite() override { fiche.AL_DateDernierTraitement = 0; }
    Neighbour filter() override
    {
        return fichier->AL_Etat == DefinitionAlerte ? Neighbour::Take : Neighbour::Skip;
    }

    ShortString<10> matricule_;
    QString salarie_;
    QString etablissement_;
};

void openDefinition(OptionsFiche options, const ShortString<10>& matricule = {})
{
    options.serie = false;
    options.navigationIndex = parIdentifiant;
    OuvreEcran(Definition, std::make_shared<FicheAlerte>(options, matricule), {.workspace = true});
}

class ListeDefinitions : public ContexteListe {
public:
    const File<F_ALRT> definition = files().add<F_ALRT>();

    explicit ListeDefinitions(const ShortString<10>& matricule) : matricule_(matricule)
    {
        FSS_L_InitContexteListe({.fichier = definition, .index = parIdentifiant});
        FSS_L_DeclareRecherche({}, definition->AL_Commentaire);
        bind("destinataire", destinataire_);
        bind("salarie", salarie_);
        bind("etablissement", etablissement_);
        onListCommand(Commande::Creer,
                      [this](const OptionsFiche& options) { openDefinition(options, matricule_); });
        onListCommand(Commande::Modifier,
                      [](const OptionsFiche& options) { openDefinition(options); });
        onListCommand(Commande::Supprimer, [this] {
            const int identifiant = definition->IdAlerte;
            FSS_S_OuvreFiche(*this, definition,
                             {.after = [=] { return deleteAlertesDe(identifiant); },
                              .designation = definition->AL_Commentaire});
        });
    }

private:
    RowAnswer acceptLigne() override
    {
        return acceptIf(definition->AL_Etat == DefinitionAlerte &&
                        (matricule_.isEmpty() || definition->SA_Matricule == matricule_));
    }

    void loadLigne() override
    {
        const QString code = definition->AL_UserDestinataire;
        destinataire_ = code == ToutUtilisateur ? "Tous" : code;
        salarie_ = titreOuCode(NatureCode::Salarie, definition->SA_Matricule);
        etablissement_ = titreOuCode(NatureCode::Etablissement, definition->ET_Etablissement);
    }

    ShortString<10> matricule_;
    QString destinataire_;
    QString salarie_;
    QString etablissement_;
};

} // namespace

void ALRT_L_LanceAlertes(const ShortString<10>& matricule)
{
    CONVERSION_X_ConvertitDossier();
    if (!generateAlertes())
        MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    OuvreEcran(AlertesOuvertes, std::make_shared<MesAlertesOuvertes>(matricule),
               {.workspace = true});
}

void ALRT_L_ListeDefinitions(const ShortString<10>& matricule)
{
    CONVERSION_X_ConvertitDossier();
    EXECUTE2_OuvreListe<ListeDefinitions>(Definir, Definitions, matricule);
}

void ALRT_L_SaisitAlerte(const ShortString<10>& matricule)
{
    openDefinition({.mode = ModeFiche::Creation}, matricule);
}

void registerAlerts()
{
    using namespace ActionSalarie;
    registerCommand(
        {.numero = MesAlertes, .run = [] { ALRT_L_LanceAlertes(); }, .droit = 100 * MesAlertes});
    registerCommand({.numero = Definir, .run = [] { ALRT_L_ListeDefinitions(); }});
    const std::pair<int, void (*)(const ShortString<10>&)> actions[] = {
        {Alertes, ALRT_L_LanceAlertes},
        {DefinitionsAlertes, ALRT_L_ListeDefinitions},
        {SaisirAlerte, ALRT_L_SaisitAlerte}};
    for (const auto& [action, run] : actions)
        registerEmployeeAction(action, [run = run](const DemandeSalarie& demande) {
            run(demande.salarie->SA_Matricule);
        });

    declareScreenSample(AlertesOuvertes, [] { ALRT_L_LanceAlertes(); });
    declareScreenSample(Definitions, [] { ALRT_L_ListeDefinitions(); });
    declareScreenSample(Definition, [] { ALRT_L_SaisitAlerte({}); });
}

} // namespace ravo
