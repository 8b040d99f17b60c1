#include "core/payroll/selection/field_dictionary.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/commands.h"
#include "features/generator/condition_screen.h"
#include "features/generator/field_chooser.h"
#include "features/generator/selections.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"

namespace ravo {

namespace {

constexpr int traitement = 194;
constexpr int ecranListe = 7601;

struct ListeSelections : ContexteListe {
    const File<F_SGA>& selection = listeSelectionsGA();

    static constexpr int PourCetteFois = 220;

    QString ecrite; // the selection of the moment, or the one that it became

    explicit ListeSelections(ModeListe mode)
    {
        constexpr int bouton = 220;
        visibleIf(bouton, [mode] { return mode == ModeListe::Choix; });
        FIN_STD_DeclareCommande(PourCetteFois, [this] {
            ecrite = SELGA_G_EditeSelection(selectionDuMoment());
            return ecrite.isEmpty() ? ScreenAnswer::Stay : ScreenAnswer::Close;
        });
        bindRecord(*selection);
        FSS_L_InitContexteListe({.fichier = selection, .mode = mode});
        FSS_L_DeclareRecherche(selection->SG_Nom, selection->SG_Intitule);
        onListCommand(Commande::Creer, [this] { edit({}); });
        onListCommand(Commande::Modifier, [this](const OptionsFiche& options) {
            edit(selection->SG_Nom, false, options.consultation);
        });
        onListCommand(Commande::Dupliquer, [this] { edit(selection->SG_Nom, true); });
        onListCommand(Commande::Supprimer, Needs::Rows, [this] { remove(); });
    }

private:
    // The first record, "everybody", has no name and no file.
    bool hasFile() const { return !selection->SG_Nom.isBlank(); }

    void edit(const QString& nom, bool copie = false, bool consultation = false)
    {
        const RecordNumber place = selection.recordNumber();
        const QString ecrite = SELGA_G_EditeSelection(nom.trimmed(), copie, consultation);
        if (ecrite.isEmpty())
            readRecord(selection, place);
        FSS_L_GardePosition();
    }

    void remove()
    {
        const QString nom = selection->SG_Nom.text().trimmed();
        if (!hasFile())
            return bip_erreur();
        if (MAIN_AfficheMessage(Boite::Confirmation, messageSuppression, nom) != Reponse::Oui)
            return;
        if (written(SDETRUIRE(selection)))
            DeleteF("GA/" + nom + ".SEL");
        else
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    static constexpr int messageSuppression = 7604;
};

} // namespace

void manageSelectionsGA()
{
    EXECUTE2_OuvreListe<ListeSelections>(traitement, ecranListe, ModeListe::Gestion);
}

bool chooseSelectionGA()
{
    std::shared_ptr<ListeSelections> liste;
    const auto create = [&liste] {
        return liste = std::make_shared<ListeSelections>(ModeListe::Choix);
    };
    const int answer = EXECUTE2_OuvreEcran(traitement, ecranListe, create, {.alwaysModal = true});
    if (answer == ListeSelections::PourCetteFois)
        listeSelectionsGA()->SG_Nom = liste->ecrite;
    else if (answer != Commande::Choisir)
        return false;
    SelectionGA& selection = SELGA_AlloueSelection();
    selection = {};
    const QString nom = nomSelectionGACourante();
    return nom.isEmpty() || SELGA_Lit(nom, selection);
}

void registerSelections()
{
    registerCommand({.numero = traitement,
                     .prealables = {Prealable::EspaceDisque},
                     .besoin = Besoin::Rien,
                     .portee = Portee::ToutesLesSocietes,
                     .run = manageSelectionsGA,
                     .droit = traitement * 100});
    ChoisitSelectionGA = chooseSelectionGA;
    declareScreenSample(ecranListe, manageSelectionsGA);
    declareScreenSample(7600, [] { GA_ChoisitChamp(); });
    declareScreenSample(420, [] { SELGA_G_EditeSelection("CADRES"); });
    const auto sample = [](int groupe, int numero) -> const F_CRT& {
        return *entreeDictionnaire(groupe, numero);
    };
    declareScreenSample(421, [=] {
        const F_CRT& champ = sample(GroupeGA::Rubriques, 243);
        ConditionGA condition = conditionOuverte(champ);
        condition.options.periode = OptionsGA::Mois;
        enterCondition(champ, condition);
    });
    declareScreenSample(423, [=] {
        TriGA tri;
        enterTri(sample(33, 11), tri);
    });
}

} // namespace ravo
