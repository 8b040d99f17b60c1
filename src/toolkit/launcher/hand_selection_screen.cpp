// The list on which the user ticks the employees of a run, or looks at those that are ticked.
#include "toolkit/launcher/registration.h"

#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/tables/code_lookups.h"
#include "core/runtime/texts.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/criteria_screen.h"
#include "toolkit/launcher/exclusion_lists.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_screen.h"

namespace ravo {

namespace {

class ListeSelection : public ContexteListe {
public:
    explicit ListeSelection(SelectionManuelle& selection) : selection_(selection)
    {
        bind(200, 1, marque_);
        bind(200, 2, etat_);
        bind("etablissement", etablissement_);
        bindGroup(201, [this](int) {
            const int count = selection_.nombre();
            compte_ = programText(count > 1 ? u"SELPLU" : u"SELUN").arg(count);
            return ValueRef(compte_);
        });
        FSS_L_InitContexteListe({.fichier = salarie_});
        FSS_L_DeclareRecherche(salarie_->SA_Matricule, salarie_->SA_Nom);
        if (selection.mode() == SelectionManuelle::Mode::Choix)
            declareMarking();
    }

private:
    void declareMarking()
    {
        FIN_STD_DeclareRaccourci(Qt::Key_Plus, {Command::Field, Commande::Marquer});
        FIN_STD_DeclareRaccourci(Qt::Key_Minus, {Command::Field, Commande::Demarquer});
        onListCommand(Commande::Marquer, Needs::Rows, [this] { selection_.marquer(*salarie_); });
        onListCommand(Commande::Demarquer, Needs::Rows,
                      [this] { selection_.demarquer(*salarie_); });
        onListCommand(Commande::Modifier, Needs::Rows, [this] { selection_.basculer(*salarie_); });
        const auto shown = [this](const F_SAL& salarie) {
            const TList2* controle = checkListe();
            return !controle || controle->neighbour(salarie.NoEnreg, 0) != 0;
        };
        FIN_STD_DeclareCommande(Commande::MarquerLignes, [this, shown] {
            selection_.toutMarquer(shown);
            return ScreenAnswer::Redisplay;
        });
        FIN_STD_DeclareCommande(Commande::DemarquerLignes, [this, shown] {
            selection_.toutDemarquer(shown);
            return ScreenAnswer::Redisplay;
        });
    }

    RowAnswer acceptLigne() override { return acceptIf(selection_.estAffiche(*salarie_)); }

    void loadLigne() override
    {
        marque_ = selection_.marque(*salarie_);
        etat_ = libelleEtatPaie(DonneEtatPaieAffiche(*salarie_));
        etablissement_ = titreEtablissement(salarie_->ET_Etablissement);
    }

    SelectionManuelle& selection_;
    File<F_SAL> salarie_ = files().add<F_SAL>();
    QString marque_;
    QString etat_;
    QString etablissement_;
    QString compte_;
};

void showSample(SelectionManuelle::Mode mode)
{
    ContexteEdition contexte;
    contexte.AfficheEvenementsEdition(mode);
}

} // namespace

void registerReportLauncher()
{
    registerCriteriaScreen();
    declareExclusionSamples();
    EcranSelectionManuelle = [](int ecran, SelectionManuelle& selection) {
        return OuvreEcran(ecran, std::make_shared<ListeSelection>(selection),
                          {.alwaysModal = true});
    };
    declareScreenSample(ecranChoixSalaries, [] { showSample(SelectionManuelle::Mode::Choix); });
    declareScreenSample(ecranRevueSalaries, [] { showSample(SelectionManuelle::Mode::Revue); });
    for (const int ecran : {ecranProgression, ecranImpression, ecranPreparation, ecranBilanSocial,
                            ecranImpressionSansDefilement}) {
        declareScreenSample(ecran, [ecran] {
            ContexteEdition contexte;
            contexte.onField(champTravail, [](FieldCall&) { return Answer::No; });
            WINSTD_OuvreEcranStandard(contexte, ecran);
        });
    }
    declareScreenSample(ecranJournalEdition,
                        [] { AfficheJournalEdition({LibelleCodeC(int(LigneJournal::Fin))}); });
}

} // namespace ravo
