// The context of every employee list.
//
// It always reads the employee file itself, so that marks, "previous" and "next", and the changes
// of other workstations need no copy to be kept in step; the user's criteria only filter and order
// its rows. list_screen.cpp has the rows and the filters, list_commands.cpp the work on an
// employee.
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/session/widgets/widget_filter.h"
#include "features/employees/list/list_kinds.h"
#include "features/employees/list/list_trees.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/standard/record_options.h"
#include "toolkit/screens/standard/several_windows.h"

#include <QSet>

namespace ravo {

// The handler of the optional columns that come from the personnel record.
constexpr int champColonnePersonnel = 152;
// The titles of where he works; the number of a field is its GenreCritere.
constexpr int groupeAffectations = 203;
// The fields that follow the selected row.
constexpr int familleDetail = 2;

// The page commands of the classic form, on whose screens the list may open a record. In its menus
// they have other numbers, since 210 and 211 also tick its rows.
constexpr std::array modesDAffichage{158, 159, 160, 161, 210, 211, 212, 213, 214, 215};
constexpr int commandeDuMode(int mode)
{
    return 5200 + mode - modesDAffichage.front();
}
// Of the menu "Ouvrir sur la page".
constexpr int commandeDOuverture(int page)
{
    return 5260 + page;
}

class ListeSalaries : public ContexteListe, public PlusieursFenetres {
public:
    // With `choix`, a chooser. It opens on `matricule`.
    explicit ListeSalaries(const ProfilListe& profil, const ChoixSalarie* choix = nullptr,
                           const QString& matricule = {});

    const File<F_SAL> salarie = files().add<F_SAL>();
    EnsembleMarques marques;

    void init() override;

protected:
    RowAnswer acceptLigne() override;
    void loadLigne() override;
    void ligneChoisie() override;
    bool canMark() override;
    // Ticks stay while a filter hides their rows: whoever no longer sees them is asked.
    bool confirmeLesMarques();
    // The ticked employees or, without any, the selected ones that the user may tick.
    EnsembleMarques employesChoisis();
    RowAnswer FSS_L_TraiteRequete(RowRequest requete) override;
    Answer FSS_L_ProcListe(FieldCall& call) override;

    GenreListe genre() const { return profil_.genre; }
    // On the employee in the buffer.
    bool autorise(int fonction) const;
    bool exige(int fonction) const;
    bool canConsult() const;
    bool canReadPayslip() const;
    // Declares a command on the selected row, or takes it off the menus.
    void offre(int commande, bool disponible, std::function<void()> action,
               Needs needs = Needs::Row);

    const File<F_RENSSAL> personnel = files().add<F_RENSSAL>();

private:
    struct Action;

    // --- Rows and filters
    bool isConcerned(const F_SAL& candidat) const;
    bool acceptActivite(const F_SAL& candidat) const;
    void declareColumns();
    bool pageAutorisee(const ValueRef& valeur);
    void declareFilters();
    void declarePanes();
    void filtreParAffectation(int genreCritere);
    void declareWidgets();
    void TRI_ChoisitTriSelection(bool selection);
    void loadCriteres();
    void removeFiltres();
    QString descriptionDesFiltres() const;
    void SAL_L_EtatMenus();

    // --- Commands
    void declareRecordCommands();
    void declareActions();
    void declareTimeViews();
    void openFiche(ModeFiche mode, int page = 0);
    void declareDisplayModes();
    void openInMode(int ecran);
    void openCarriere();
    void SAL_L_OuvreSelonNature();
    void SAL_L_CommandeSupprimer();
    void SAL_L_SaisitBulletin();
    bool reveille();
    void start(const Action& action);
    void appelle(int action, int commande, int droit, bool consultation,
                 EnsembleMarques* choisis = nullptr);

    const ProfilListe profil_;
    const std::optional<ChoixSalarie> choix_;
    ArbresSalaries arbres_;
    std::map<int, std::function<void()>> offertes_;
    std::vector<int> retirees_;

    FiltreEtat etat_ = FiltreEtat::Tous;
    FiltreActivite activite_ = FiltreActivite::Tous;
    Affectation affectation_;
    std::optional<F_SEL> criteres_; // the user's selection, else his order, if he has one
    bool selection_ = false;
    QSet<QString> enAlerte_;
    std::optional<TGBitmapWidgets> widget_; // only those whom that widget names
    bool ficheCompacte_ = false;
    int modeAffichage_;         // a screen of the classic form, or of a page
    int ouverture_;             // the command that Enter stands for
    bool consultation_ = false; // while it runs: the user may only look

    std::map<std::pair<int, QString>, QString> titres_; // by GenreCritere and code
    int codeEtat_ = 0;
    QString libelleEtat_;
    QString libelleFiltres_;
    bool personnelLu_ = false;
};

} // namespace ravo
