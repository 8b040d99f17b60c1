// The field that holds a word processor: <Champ TypeChamp="lettre"/>, with its tools, its ruler and
// its status line. It has no value: its screen gives it a letter, and takes it back.
#pragma once

#include "toolkit/fields/word-processor/letter_dialogs.h"
#include "toolkit/fields/word-processor/letter_edit.h"
#include "toolkit/windows/field_control.h"

class QLabel;
class QTimer;
class QToolBar;

namespace ravo {

class RegleDeLettre;

namespace commande_lettre {
constexpr int Couper = 3, Copier = 4, Coller = 6, SautDePage = 26, Marques = 52, Police = 68;
constexpr int ToutSelectionner = 78, SansFormat = 79, Informations = 80, Image = 81;
constexpr int Paragraphe = 83, Ajouter = 85, Refrappe = 89;
constexpr int Chercher = 90, Remplacer = 91, Suivant = 92, Annuler = 93;
} // namespace commande_lettre

class TTraitementTexte : public TEditChamps {
public:
    TTraitementTexte(TMyMDIChild& ecran, const ScreenItem& item);

    TexteDeLettre& texte() const { return *texte_; }
    QTextDocument& lettre() const { return *texte_->document(); }
    void display(std::unique_ptr<QTextDocument> lettre);

    static std::vector<int> commandes();
    void Commande(int commande);
    // None for a command that is no switch.
    std::optional<bool> cochee(int commande) const;

    // Tab and Return belong to the text.
    bool usesKey(const QKeyEvent& event) const override;

protected:
    void setEditable(bool editable) override;

private:
    struct Tool;

    void buildBar();
    void addFonts();
    // One that shows a state of the text at the caret when `shown` is given.
    void addTool(const Tool& tool, const std::function<void(bool)>& run,
                 const std::function<bool()>& shown = {});
    void addCharacterTools();
    void addAlignments();
    void follow();
    void showStatus();
    void changeText(const QTextCharFormat& changes);
    void changeParagraphs(const QTextBlockFormat& changes);

    void choosePolice();
    void changeParagraphe();
    void showInformations();
    void changeImage();
    void addFichier();
    void proposeSelection();
    // From the caret on, then from the top. False after a message.
    bool findNext();
    void replace();
    void remplaceTout();

    TexteDeLettre* texte_;
    RegleDeLettre* regle_;
    QToolBar* barre_;
    QLabel* etat_;
    QTimer* repos_;                             // the status waits until the typing pauses
    std::vector<std::function<void()>> suivis_; // what each tool shows of the text at the caret
    TexteCherche cherche_;
};

} // namespace ravo
