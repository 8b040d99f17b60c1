// What the records of the four kinds of parameter groups share: a number that is given, never
// typed.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGRI.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/reservations.h"
#include "toolkit/screens/standard/record_context.h"

#include <set>

namespace ravo {

// The fields that a group has under a name of its own.
struct TeteDeGroupe {
    int type;
    Byte& typeFiche;
    Byte& numero;
    Byte& indicateurs;
    ValueRef titre;
};

inline TeteDeGroupe teteDe(F_PARFOR_GHR_PHS& f)
{
    return {TypeFiche::HeuresSupplementaires, f.GH_TypeFiche, f.GH_IndiceFiche,
            f.ZR_GH_FlagInfosGenerales, f.GH_.GHR_ParametresHS_.IntituleHS};
}

inline TeteDeGroupe teteDe(F_PARFOR_GHR_PGRI& f)
{
    return {TypeFiche::Grille, f.GG_TypeFiche, f.GG_IndiceFiche, f.ZR_GG_FlagInfosGenerales,
            f.GG_.Gril_.Intitule};
}

inline TeteDeGroupe teteDe(F_PARFOR_GHR_PSEM& f)
{
    return {TypeFiche::ModeleHebdomadaire, f.GS_TypeFiche, f.GS_IndiceFiche,
            f.ZR_GS_FlagInfosGenerales, f.GS_.P_.Libelle};
}

inline TeteDeGroupe teteDe(F_PARFOR_GHR_TCOEF& f)
{
    return {TypeFiche::Ponderation, f.GP_TypeFiche, f.GP_IndiceFiche, f.ZR_GP_FlagInfosGenerales,
            f.GP_.Coef_.Libelle};
}

// Calls `use` with a blank record of that type of group.
template <typename Use>
auto selonLeType(int type, const Use& use)
{
    switch (type) {
    case TypeFiche::HeuresSupplementaires:
        return use(F_PARFOR_GHR_PHS());
    case TypeFiche::Grille:
        return use(F_PARFOR_GHR_PGRI());
    case TypeFiche::ModeleHebdomadaire:
        return use(F_PARFOR_GHR_PSEM());
    default:
        return use(F_PARFOR_GHR_TCOEF());
    }
}

template <typename R>
std::set<int> numerosPris()
{
    std::set<int> taken{0};
    for (R& groupe : records(openFile<R>(), 1))
        taken.insert(teteDe(groupe).numero);
    return taken;
}

// The one after the last, then the lowest that is free; 0 when all are taken.
template <typename R>
int numeroLibre()
{
    constexpr int highest = 255;
    const std::set<int> taken = numerosPris<R>();
    int numero = *taken.rbegin() < highest ? *taken.rbegin() : 0;
    while (taken.contains(numero))
        ++numero;
    return numero <= highest ? numero : 0;
}

template <DictionaryRecord R>
class FicheDeGroupe : public Fiche<R> {
protected:
    FicheDeGroupe(const OptionsFiche& options, int fonction) : Fiche<R>(options)
    {
        this->bind("numero", tete_.numero);
        this->bind("titre", tete_.titre);
        this->reserveForWriting([fonction] { return ReserveFonction(fonction); });
        this->beforeSaving([this](CommandCall& call) {
            if (this->creating() && numeroLibre<R>() == 0) {
                MAIN_AfficheMessage(Boite::Information, MessageStandard::FichierPlein);
                return call.stay();
            }
            return complete() ? Check::GoOn : call.stay();
        });
    }

    int numero() const { return tete_.numero; }
    // That of the group being shown, or of the one that is being copied.
    int numeroLu() const { return this->creating() ? source_ : numero(); }

    // False, once the user is told why, keeps him on the screen.
    virtual bool complete() { return true; }
    virtual bool companionChanged() { return false; }

    // An override calls these.
    void newRecord() override
    {
        source_ = tete_.numero;
        tete_.typeFiche = Byte(tete_.type);
        tete_.numero = Byte(numeroLibre<R>());
    }
    void recordLoaded() override { this->setSubtitle(tete_.titre.text()); }

    // Another workstation may have taken the number meanwhile.
    void beforeWrite() override
    {
        if (this->creating() && numerosPris<R>().contains(tete_.numero))
            tete_.numero = Byte(numeroLibre<R>());
    }

private:
    bool otherChanges() final
    {
        return (this->creating() && this->copying() && !this->hasWritten()) || companionChanged();
    }

    const TeteDeGroupe tete_ = teteDe(this->fiche);
    int source_ = 0;
};

void openHeuresSup(const OptionsFiche& options);
void openGrilleDeSaisie(const OptionsFiche& options);
void openModeleHebdomadaire(const OptionsFiche& options);
void openPonderation(const OptionsFiche& options);

} // namespace ravo
