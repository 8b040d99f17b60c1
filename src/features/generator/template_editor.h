// What the editors of letters and of forms share: their fields, and the way they are saved.
#pragma once

#include "core/database/record_file.h"
#include "core/session/records/FETATS.h"
#include "features/generator/template_files.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

namespace commande_modele {
constexpr int Fermer = 5, Proprietes = 27, InsereChamp = 42, ModifieChamp = 43, SupprimeChamp = 44;
constexpr int InsereCalcul = 65, Calculatrice = 82, Enregistre = 84, EnregistreSous = 86;
constexpr int InsereTexte = 61, InsereLibelleDuTotal = 62, InsereLibelleDeRupture = 63,
              InsereCodeDeRupture = 64, InsereEffectif = 66;
constexpr int InsereListe = 167; // in a letter
} // namespace commande_modele

constexpr int ecranProprietes = 7625;

class EditeurDeModele : public ContexteStandard {
public:
    // `etat` has no name for a new template.
    EditeurDeModele(const File<FETATS>& etat, bool consultation);

    bool enregistre = false;

protected:
    virtual bool documentModifie() const = 0;
    virtual bool write(const QString& nom) = 0;
    virtual void noteEnregistrement() = 0;
    // Puts it where the user is.
    virtual void insert(int numero) = 0;
    // A page has room for one.
    virtual bool hasList() const { return false; }
    virtual std::vector<int> champsChoisis() const = 0;
    // Fields were changed, and have new numbers: former number, then the new one.
    virtual void replace(const std::map<int, int>& nouveaux) = 0;

    // Without closing or redisplaying the screen.
    void declare(int commande, const std::function<void()>& action);
    // A field that is copied, from this template or from another: its number here.
    std::optional<int> copyChamp(int numero, const QString& source);
    int prochainNumero() const { return champs.empty() ? 1 : champs.rbegin()->first + 1; }

    ChampsModele champs; // a field that is erased stays until the screen closes, for Undo
    int source = SourceGA::Salaries;

private:
    void addChamp(const F_CRT* champ);
    void editChamps();
    void changeChamp(const ColonneGA& change);
    bool editChamp(ColonneGA& champ) const;
    bool enterProprietes();
    bool proprietesModifiees() const;
    bool save();
    // Under a new name, as another document: the one that was open stays as it was saved.
    void sauveSous();

    const File<FETATS> etat_;
    FETATS fiche_; // with the title and the documents around, as they are now
};

// What a copied field carries with it, and the field that it makes elsewhere.
QString decritPourCopie(const ColonneGA& champ);
std::optional<ColonneGA> champDecrit(const QString& description);

} // namespace ravo
