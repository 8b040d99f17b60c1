// The base of every report (docs/batches.md): options, the rows that they give, and a mask that
// prints them. It is the context of its options screen, whose command 1 prints, and needs none.
//
//     struct EditionBanques : TObjetEdition {
//         QString nom_;
//         EditionBanques() { bind("nom", nom_); }
//
//         bool composeRangs() override
//         {
//             masque = "BANQUES";
//             for (const F_BANQUE& banque : records(openFile<F_BANQUE>(), 1))
//                 addRang(1, [this, nom = banque.BQ_Nom.text()] { nom_ = nom; });
//             return true;
//         }
//     };
//     OuvreEcran(ecran, std::make_shared<EditionBanques>());
//     EditionBanques().execute();   // with no screen, in a batch or a test
//
// Those on employees derive from TObjetEditionGA, which selects them (employee_report.h).
#pragma once

#include "core/forms/screen_context.h"
#include "core/printing/print_job.h"
#include "core/report-objects/progress_screens.h"
#include "core/report-objects/record_rows.h"

namespace ravo {

struct F_SAL;

// What a window adds to a run. Without one, nothing shows and nobody stops it.
struct FenetreEdition {
    std::function<SuiviEdition(int ecran)> suitImpression;
    std::function<void(const std::function<void()>& travail, int ecran)> sousProgression;
    std::function<bool(const F_SAL& salarie, int total)> avance; // false stops
    // Opens a modal screen on the report's values and handlers, and answers its button.
    std::function<int(int ecran)> ouvreEcran;
};

class TObjetEdition : public ContexteEcran {
public:
    TObjetEdition();
    // For a screen that prints what it shows: the mask reads its values.
    explicit TObjetEdition(ContexteEcran& valeurs);

    QString titre;
    QString sousTitre; // after the title of the screen's file
    QString masque;
    int ecranDeSuivi = 0; // the progress screen
    FenetreEdition fenetre;
    OutputChoice output; // of one run
    // Learns whether the pages were really printed, maybe later, from the preview.
    FabriqueImpression ecoute;

    // The mask that the message I<table><letter> names, from 0 for A.
    void setMasque(int table, int numero = 0);
    // `montre` puts the row's values where the mask reads them; `bloc` of the mask prints them.
    void addRang(int bloc, std::function<void()> montre = {}, bool surNouvellePage = false);
    // Records that are read while they print, in place of rows, or the levels within one, from 1.
    // Without a block callback every block prints.
    void onLevel(int niveau, LectureFiche lecture, ravo::ChoixBlocs choix = {});

    // Makes the rows and prints them.
    virtual ResultatEdition execute();
    ResultatEdition resultat = ResultatEdition::NonLancee;
    ScreenAnswer reponse = ScreenAnswer::Stay; // what the options screen does next

    // A command of the options screen, before its usual meaning; true when it was handled.
    virtual bool EvenementCommande(int /*commande*/) { return false; }

    void init() override;
    ValueRef resolve(const DescripteurChamp& champ) override;

protected:
    // Checks the options, chooses the mask and makes the rows. False, once the user is told why,
    // prints nothing.
    virtual bool composeRangs() { return true; }
    bool sansRang() const { return rangs_.empty(); }
    // The current page, from 1 at each row that starts one.
    int pageDuGroupe_ = 0;

    // As bind(), for a value that is computed each time a field asks for it.
    template <std::invocable Compute>
    void bindComputed(const QString& name, Compute compute)
    {
        computed_[name] = [compute,
                           value = decltype(compute())()](const DescripteurChamp&) mutable {
            return ValueRef(value = compute());
        };
    }
    // A numbered message. A run over several companies says nothing until its end.
    void tell(int message, const QString& parametre = {}) const;

    bool export_ = false; // to a file that other programs read

    ResultatEdition printRows();
    int readRang(DemandeFiche demande);
    Blocs blocDuRang() const { return {rangs_[courant_].bloc}; }
    void oublieRangs() { rangs_.clear(); }

    std::map<QString, FieldBinder> computed_;

private:
    bool composes();

    struct PrintedRow {
        int bloc;
        std::function<void()> montre;
        bool surNouvellePage;
    };

    ContexteEcran* valeurs_ = nullptr;
    std::map<int, NiveauEdition> levels_;
    std::vector<PrintedRow> rangs_;
    std::size_t courant_ = 0;
};

} // namespace ravo
