#include "features/generator/letter_editor.h"

#include "core/runtime/interaction.h"
#include "features/generator/documents.h"
#include "features/generator/template_editor.h"
#include "features/generator/template_report.h"
#include "toolkit/fields/word-processor/word_processor.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <QTextBlock>

namespace ravo {

namespace {

constexpr int ecranLettre = 7624;
constexpr int messageIllisible = 7615;

class EditeurDeLettre : public EditeurDeModele {
public:
    EditeurDeLettre(const File<FETATS>& etat, LettreGA lettre, bool consultation)
        : EditeurDeModele(etat, consultation), ouverte_(std::move(lettre.texte))
    {
        champs = std::move(lettre.champs);
        source = lettre.source;
        for (const int commande : TTraitementTexte::commandes()) {
            declare(commande, [this, commande] {
                champ().Commande(commande);
                if (const std::optional<bool> checked = champ().cochee(commande))
                    fenetre().commands().setChecked(commande, *checked);
            });
        }
        declare(commande_modele::SupprimeChamp, [this] {
            if (QTextCursor mark = texte().markAtCursor(); !mark.isNull())
                mark.removeSelectedText();
            else
                bip_erreur();
        });
    }

    void init() override
    {
        EditeurDeModele::init();
        if (!ouverte_)
            return;
        visiteMarques(*ouverte_, [this](QTextCursor&, const MarqueChamp& mark) {
            reperes_[mark.numero] = mark.repere;
            dernierRepere_ = std::max(dernierRepere_, mark.repere);
        });
        champ().display(std::move(ouverte_));
        texte().marqueOuverte = [this] {
            ecran().postCommand({Command::Screen, commande_modele::ModifieChamp});
        };
        texte().adopteMarque = [this](const MarqueChamp& mark) -> std::optional<MarqueChamp> {
            const std::optional<int> copy = copyChamp(mark.numero, mark.source);
            if (copy && (listeDuChamp(champs.at(*copy)).isEmpty() || !hasList()))
                return marque(*copy);
            bip_erreur(); // another program's, or a second list: the text then loses it
            return std::nullopt;
        };
    }

private:
    TMyMDIChild& fenetre() const { return static_cast<TMyMDIChild&>(ecran()); }
    TTraitementTexte& champ() const { return *fenetre().find<TTraitementTexte>(); }
    TexteDeLettre& texte() const { return champ().texte(); }

    MarqueChamp marque(int numero)
    {
        const ColonneGA& field = champs.at(numero);
        if (!reperes_.contains(numero))
            reperes_[numero] = ++dernierRepere_;
        const std::optional<FETATS> liste = etatNomme(listeDuChamp(field));
        return {numero, liste ? liste->ET_Titre.text() : field.titre.text(), decritPourCopie(field),
                reperes_[numero]};
    }

    bool documentModifie() const override { return champ().lettre().isModified(); }
    bool write(const QString& nom) override
    {
        return saveLettreGA(nom, champ().lettre(), champs, source);
    }
    void noteEnregistrement() override { champ().lettre().setModified(false); }
    void insert(int numero) override
    {
        const bool isList = !listeDuChamp(champs.at(numero)).isEmpty();
        const auto breakLine = [&] {
            if (isList && !texte().textCursor().block().text().isEmpty())
                texte().textCursor().insertBlock();
        };
        breakLine();
        texte().insertMarque(marque(numero));
        breakLine();
    }

    bool hasList() const override
    {
        bool has = false;
        visiteMarques(champ().lettre(), [&](QTextCursor&, const MarqueChamp& mark) {
            const auto field = champs.find(mark.numero);
            has |= field != champs.end() && !listeDuChamp(field->second).isEmpty();
        });
        return has;
    }

    std::vector<int> champsChoisis() const override
    {
        const QTextCursor mark = texte().markAtCursor();
        return mark.isNull() ? std::vector<int>() : std::vector{markOf(mark.charFormat())->numero};
    }

    void replace(const std::map<int, int>& nouveaux) override
    {
        QTextCursor together = texte().textCursor(); // where Undo comes back
        together.beginEditBlock();
        visiteMarques(champ().lettre(), [&](QTextCursor& selection, const MarqueChamp& each) {
            if (const auto nouveau = nouveaux.find(each.numero); nouveau != nouveaux.end())
                selection.setCharFormat(
                    formatDeMarque(marque(nouveau->second), selection.charFormat()));
        });
        together.endEditBlock();
    }

    std::unique_ptr<QTextDocument> ouverte_; // until the screen shows it
    std::map<int, int> reperes_;             // by number
    int dernierRepere_ = 0;
};

} // namespace

bool GA_LanceLettre(const File<FETATS>& etat, bool consultation)
{
    std::optional<LettreGA> lettre;
    if (etat->ET_Nom.isBlank())
        lettre.emplace(LettreGA{.texte = nouvelleLettre(), .champs = {}});
    else
        lettre = loadLettreGA(etat->ET_Nom);
    if (!lettre) {
        MAIN_AfficheMessage(Boite::Information, messageIllisible, etat->ET_Titre);
        return false;
    }
    const auto editor = std::make_shared<EditeurDeLettre>(etat, std::move(*lettre), consultation);
    OuvreEcran(ecranLettre, editor, {.alwaysModal = true});
    return editor->enregistre;
}

void registerLetterEditor()
{
    saveDocumentGA(GenreDocumentGA::Lettre, GA_LanceLettre, GenreEdition::DocumentGA);
    declareScreenSample(ecranLettre, [] {
        const File<FETATS> etat = openCatalogueGA();
        const std::optional<FETATS> livree = etatNomme("DOW00001");
        if (!livree || !found(readRecord(etat, livree->NoEnreg)))
            etat->ET_Genre = GenreDocumentGA::Lettre;
        GA_LanceLettre(etat);
    });
    declareScreenSample(ecranProprietes, ecranLettre, {.number = commande_modele::Proprietes});
}

} // namespace ravo
