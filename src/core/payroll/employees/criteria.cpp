#include "core/payroll/employees/criteria.h"

#include "core/database/sql/sql_verbs.h"
#include "core/database/transaction.h"
#include "core/forms/input_masks.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int userIndex = 2;
constexpr int userSelectionRequest = 60;
constexpr int boundLength = decltype(Critere::BorneSup)::capacity;

// A criterion that lets every code through.
Critere openCriterion(int genre)
{
    Critere critere;
    critere.No = genre;
    const bool byMatricule = genre == GenreCritere::Matricule || genre == GenreCritere::Nom ||
                             genre == GenreCritere::NomDeNaissance;
    if (genre == GenreCritere::Analytique)
        critere.BorneSup = QString(boundLength, u'Z');
    else if (genre <= masqueMatricule)
        critere.BorneSup = MASQUE_Applique(byMatricule ? masqueMatricule : genre, true, {});
    return critere;
}

} // namespace

std::span<const Critere> criteresDe(const F_SEL& selection)
{
    return std::span(selection.SE_Ventil)
        .first(std::min<std::size_t>(selection.SE_NbCriteres, selection.SE_Ventil.size()));
}

const Critere* TRIS_ChercheCritere(const F_SEL& selection, int genre)
{
    const auto criteres = criteresDe(selection);
    const auto critere = std::ranges::find(criteres, genre, &Critere::No);
    return critere == criteres.end() ? nullptr : &*critere;
}

Critere dernierCritere(const F_SEL& selection)
{
    if (selection.SE_NbCriteres != 0)
        return criteresDe(selection).back();
    Critere everybody;
    everybody.BorneSup = QString(boundLength, u'Z');
    return everybody;
}

void TRIS_RazCriteres(F_SEL& selection)
{
    selection.SE_Ventil = {openCriterion(GenreCritere::Matricule)};
    selection.SE_NbCriteres = 1;
}

Critere* TRIS_InsereCritere(F_SEL& selection, int genre, int position, bool rupture, bool total)
{
    const auto inUse = criteresDe(selection);
    std::vector<Critere> criteres(inUse.begin(), inUse.end());
    std::size_t at =
        position > 0 ? std::min<std::size_t>(position - 1, criteres.size()) : criteres.size();

    if (genre == GenreCritere::Nom || genre == GenreCritere::NomDeNaissance) {
        if (criteres.empty())
            criteres.push_back(openCriterion(genre));
        at = criteres.size() - 1;
    } else if (at == criteres.size() || criteres[at].No != genre) {
        std::erase_if(criteres, [&](const Critere& other) { return other.No == genre; });
        at = std::min(at, criteres.size());
        criteres.insert(criteres.begin() + at, openCriterion(genre));
    }
    if (criteres.size() > selection.SE_Ventil.size())
        return nullptr;

    criteres[at].No = genre;
    criteres[at].Rupture = rupture;
    criteres[at].Total = total;
    selection.SE_Ventil = {};
    std::ranges::copy(criteres, selection.SE_Ventil.begin());
    selection.SE_NbCriteres = criteres.size();
    return &selection.SE_Ventil[at];
}

QString borneSuperieure(const Critere& critere)
{
    constexpr int shortestForm = 3; // "99" may well have been typed
    const QString stored = critere.BorneSup.text();
    const bool greatest =
        std::ranges::all_of(stored, [](QChar c) { return c == u'9' || c == u'Z' || c == u'?'; });
    return greatest && stored.size() >= shortestForm ? QString(boundLength, u'Z') : stored;
}

QString valeurDuCritere(const F_SAL& salarie, int genre)
{
    using namespace GenreCritere;
    switch (genre) {
    case Matricule:
    case Nom:
    case NomDeNaissance:
        return salarie.SA_Matricule;
    case Departement:
        return salarie.OR_Departement;
    case Service:
        return salarie.OR_Service;
    case Unite:
        return salarie.OR_Unite;
    case Categorie:
        return salarie.OR_Categorie;
    case Etablissement:
        return salarie.ET_Etablissement;
    default:
        return {};
    }
}

bool TRIS_SalarieDansCriteres(const F_SAL& salarie, const F_SEL& selection)
{
    return std::ranges::all_of(criteresDe(selection), [&](const Critere& critere) {
        const QString value = foldText(valeurDuCritere(salarie, critere.No));
        return value >= foldText(critere.BorneInf.text()) &&
               value <= foldText(borneSuperieure(critere));
    });
}

void PoseCleSelection(F_SEL& selection, TypeSelection type)
{
    PoseCleTypeDeuxNumeros(selection, type, 0, 0);
    selection.SE_Utilisateur = currentUserCode();
}

void PoseCleTypeDeuxNumeros(F_SEL& selection, TypeSelection type, int lien, int ligne)
{
    clearData(selection);
    selection.SE_TypeSelect = Byte(type);
    selection.SE_NoLien = lien;
    selection.SE_NoLigne = ligne;
}

bool findSelectionUtilisateur(const File<F_SEL>& selections, TypeSelection type)
{
    PoseCleSelection(selections, type);
    GSOC_ExecuteRequeteStockee(nullptr, selections, userSelectionRequest,
                               {int(type), selections->SE_Utilisateur});
    return found(SCHERCHER(selections, userIndex));
}

LectureSelection ChargeSelectionUtilisateur(const File<F_SEL>& selections, TypeSelection type)
{
    if (findSelectionUtilisateur(selections, type))
        return LectureSelection::Lue;

    PoseCleSelection(selections, type);
    TRIS_RazCriteres(selections);
    if (written(SCREER(selections)))
        return LectureSelection::Creee;
    bip_erreur();
    return LectureSelection::Echec;
}

void InitialiseLigneSelection(F_SEL& selection, int lien, int ligne)
{
    PoseCleTypeDeuxNumeros(selection, TypeSelection::Lignes, lien, ligne);
    TRIS_RazCriteres(selection);
    selection.SE_Ventil[0].Rupture = 1;
    selection.SE_Axes.bytes[0] = 1;
}

bool RenumeroteLignesSelection(const File<F_SEL>& selections, int lien, int ligne,
                               int nouvelleLigne)
{
    if (nouvelleLigne == ligne && nouvelleLigne != 0)
        return true;
    Transaction transaction(selections);
    // Each record leaves the key, so the next is found by the same search.
    for (;;) {
        PoseCleTypeDeuxNumeros(selections, TypeSelection::Lignes, lien, ligne);
        if (!found(SCHERCHER(selections, 1)))
            return transaction.commit();
        selections->SE_NoLigne = nouvelleLigne;
        if (!written(nouvelleLigne == 0 ? SDETRUIRE(selections) : SMODIFIER(selections)))
            return false;
    }
}

} // namespace ravo
