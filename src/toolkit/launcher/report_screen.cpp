#include "toolkit/launcher/report_screen.h"

#include "core/platform/settings.h"
#include "core/runtime/interaction.h"
#include "core/session/function_list.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/exclusion_lists.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"

#include <algorithm>
#include <map>

namespace ravo {

std::function<void(TObjetEditionGA&)> ChoisitNaturesExclues;

namespace {

constexpr int rightsPerCommand = 100;
constexpr int gestionnaireDeLEcran = 1;

// How many commands open a screen of options.
std::map<int, int>& usesOfScreens()
{
    static std::map<int, int> uses;
    return uses;
}

// Salaries and advances are paid on one screen: its title says which the user is in.
QString titleOf(const TObjetEditionGA& report, const QString& ofTheScreen)
{
    const DescriptionEdition* description = descriptionEdition(report.genre);
    if (!description || usesOfScreens()[description->ecran] < 2)
        return ofTheScreen;
    const auto function =
        std::ranges::find(functionList(), description->fonction, &Fonction::number);
    return function == functionList().end() ? ofTheScreen : function->label();
}

// A base, so that the report is made before the screen's context and ends after it.
struct ReportHolder {
    std::unique_ptr<TObjetEditionGA> report;
};

class EcranEdition : private ReportHolder, public ContexteEdition {
public:
    explicit EcranEdition(std::unique_ptr<TObjetEditionGA> made)
        : ReportHolder{std::move(made)}, ContexteEdition(&report->traitement)
    {
        handlers().inherit({&report->ownHandlers()});
        setFiltre([this](const F_SAL& candidat, bool seul) {
            return report->ValideEvenement(candidat, seul);
        });
        report->fenetre = {
            .suitImpression = [this](int ecran) { return progression.suivi(ecran); },
            .sousProgression = [this](const auto& travail,
                                      int ecran) { progression.pendant(travail, ecran); },
            .avance = [this](const F_SAL& courant, int total) { return avance(courant, total); },
            .ouvreEcran = [this](int ecran) { return WINSTD_OuvreEcranStandard(*this, ecran); }};
        seulSalarie = report->seulSalarie;
        proposeChoixRetenus();
        declareExclusions();
        onRequest(gestionnaireDeLEcran, [this](ScreenCall& call) {
            return report->EvenementCommande(call.request) ? ScreenAnswer::Redisplay
                                                           : FIN_STD_ExecuteCommande(call);
        });
        atRelease([this] { report->Termine(); });
    }

    ValueRef resolve(const DescripteurChamp& champ) override
    {
        const ValueRef own = report->resolve(champ);
        return own ? own : ContexteEdition::resolve(champ);
    }

    void init() override
    {
        ContexteEdition::init();
        if (report->titre.isEmpty())
            report->titre = titleOf(*report, ecran().title());
        WINSTD_FixeTitreEcranActif(report->titre);
        // Here it is not the review of the employees, which the base may have taken away.
        MENU_RetireCommande(false, Commande::ExclureRubriques);
    }

private:
    QString reglage(const QString& choix) const
    {
        return QString("Etats/%1/%2").arg(report->genre).arg(choix);
    }

    ValueRef valeurDe(const QString& choix) const
    {
        return report->resolve(DescripteurChamp{.NomDonnee = choix});
    }

    void proposeChoixRetenus()
    {
        for (const QString& choix : report->choixRetenus) {
            const QVariant retenu = userSettings().value(reglage(choix));
            if (retenu.isValid())
                valeurDe(choix).setNumber(retenu.toInt());
        }
    }

    void retientChoix() const
    {
        for (const QString& choix : report->choixRetenus)
            userSettings().setValue(reglage(choix), int(valeurDe(choix).integer()));
    }

    void declareExclusions()
    {
        auto& exclus = report->exclus;
        auto& secondaires = report->exclusSecondaires;
        const auto declare = [this](int commande, const std::function<bool()>& offered,
                                    const std::function<void()>& choose) {
            FIN_STD_DeclareCommande(commande, [=] {
                offered() ? choose() : bip_erreur();
                return ScreenAnswer::Redisplay;
            });
        };
        declare(
            Commande::ExclureRubriques, [&] { return exclus.has_value(); },
            [&] { chooseRubriquesExclues(*exclus); });
        declare(
            Commande::ExclureConstantes, [&] { return secondaires.has_value(); },
            [&] { chooseCumulsExclus(*secondaires); });
        declare(
            Commande::ExclureEcritures, [&] { return exclus && secondaires; },
            [&] {
                SELECR_OuvreSelection(&*exclus, &*secondaires, report->traits.ecrituresDetaillees);
            });
        declare(
            Commande::ExclureNatures, [&] { return exclus && ChoisitNaturesExclues; },
            [this] { ChoisitNaturesExclues(*report); });
    }

    bool buildSelection() override { return report->ConstruitSelection(); }

    ScreenAnswer runOnCompany() override
    {
        report->selectionManuelle = pickedByHand_;
        const ResultatEdition resultat = report->execute();
        if (resultat == ResultatEdition::Faite)
            retientChoix();
        else
            AjouteLigneJournalEdition(resultat == ResultatEdition::NonLancee
                                          ? LigneJournal::RienATraiter
                                          : LigneJournal::EditionInterrompue);
        return report->reponse;
    }
};

} // namespace

void LanceEditionParNumero(int genre, int sousGenre, int commande)
{
    const DescriptionEdition* description = descriptionEdition(genre);
    if (!description)
        return bip_erreur();
    const int fonction = commande != 0 ? commande * rightsPerCommand : description->fonction;
    LanceEcranEdition(description->ecran, fonction, [&] {
        return std::make_shared<EcranEdition>(createEdition(genre, sousGenre, fonction));
    });
}

void registerReport(int commande, DescriptionEdition description)
{
    registerReport(MainCommand{.numero = commande}, std::move(description));
}

void registerReport(MainCommand command, DescriptionEdition description)
{
    command.run = [genre = description.genre] { LanceEditionParNumero(genre); };
    if (command.prealables.empty())
        command.prealables = {Prealable::Societe};
    if (!hasScreenSample(description.ecran))
        declareScreenSample(description.ecran, command.run);
    description.fonction = command.numero * rightsPerCommand;
    ++usesOfScreens()[description.ecran];
    registerCommand(std::move(command));
    saveEdition(std::move(description));
}

} // namespace ravo
