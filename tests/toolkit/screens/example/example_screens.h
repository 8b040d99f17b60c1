// The list and the record screen that docs/screens.md describes.
#pragma once

#include "support/database/test_dictionary.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/processing_screen.h"
#include "toolkit/screens/standard/record_context.h"

namespace ravo::test {

constexpr int traitementSalaries = 12;
constexpr int ecranListe = 9910;
constexpr int ecranFiche = 9911;

// For a payroll file the standard binder does this, and a screen declares nothing.
inline ValueRef champSalarie(TestEmployee& salarie, int numero)
{
    const ValueRef champs[] = {{}, salarie.Matricule, salarie.Nom, salarie.Entree, salarie.Salaire};
    return numero < std::ssize(champs) ? champs[numero] : ValueRef();
}

inline bool litEnfant(const File<TestChild>& enfants, int salarie)
{
    SVIDER(enfants);
    enfants->Salarie = salarie;
    return hasRecord(SCHERCHER(enfants, 1)) && enfants->Salarie == salarie;
}

inline bool supprimeEnfant(const File<TestChild>& enfants, int salarie)
{
    return !litEnfant(enfants, salarie) || written(SDETRUIRE(enfants));
}

class FicheSalarie : public Fiche<TestEmployee> {
public:
    explicit FicheSalarie(const OptionsFiche& options) : Fiche(options)
    {
        bindGroup(55, [this](int numero) { return champSalarie(fiche, numero); });
        bind(200, 1, enfant_);
        onField(3, [this](FieldCall& call) { return FSS_G_SaisieDuCodeEnReseau(call); });
        beforeSaving([this](CommandCall&) {
            return fiche.Matricule.isBlank() ? Check::Confirm : Check::GoOn;
        });
        whileSaving([this] { return ecritEnfant(); });
    }

private:
    void newRecord() override { fiche.Salaire = 1800; }
    bool otherChanges() override { return enfant_ != enfantLu_; }

    void recordLoaded() override
    {
        setSubtitle(fiche.Nom);
        enfant_ = enfantLu_ = litEnfant(enfants_, fiche.Numero) ? enfants_->Prenom : "";
    }

    bool ecritEnfant()
    {
        if (!supprimeEnfant(enfants_, fiche.Numero))
            return false;
        *enfants_ = {{}, std::uint16_t(fiche.Numero), enfant_};
        return enfant_.isEmpty() || written(SCREER(enfants_));
    }

    File<TestChild> enfants_ = files().add<TestChild>();
    ShortString<20> enfant_;
    ShortString<20> enfantLu_;
};

class ListeSalaries : public ContexteListe {
public:
    ListeSalaries()
    {
        bindGroup(5, [this](int numero) { return champSalarie(*salarie_, numero); });
        FSS_L_InitContexteListe({.fichier = salarie_});
        FSS_L_DeclareRecherche(salarie_->Matricule, salarie_->Nom);
        onListCommand({Commande::Creer, Commande::Modifier}, [](const OptionsFiche& options) {
            OuvreEcran(ecranFiche, std::make_shared<FicheSalarie>(options), {.workspace = true});
        });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(
                *this, salarie_,
                {.test = [this] { return salarie_->Superieur == 0; },
                 .after = [this] { return supprimeEnfant(enfants_, salarie_->Numero); }});
        });
    }

private:
    File<TestEmployee> salarie_ = files().add<TestEmployee>();
    File<TestChild> enfants_ = files().add<TestChild>();
};

inline void ouvreListeSalaries()
{
    EXECUTE2_OuvreListe<ListeSalaries>(traitementSalaries, ecranListe);
}

} // namespace ravo::test
