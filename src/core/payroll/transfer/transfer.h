// Copies chosen payroll parameters of a company, or of a payroll plan, into another. A target gets
// all that its checks accept, in one transaction, or nothing; its report says what was refused.
//
//     DemandeTransfert demande;
//     demande.marques(GenreTransfert::Rubriques).add(rubrique->NoEnreg);
//     const ResultatTransfert resultat = TRANSFERT_TraiteCible({chemin}, demande, {});
#pragma once

#include "core/datamodel/company/company_access.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/forms/marks/marked_set.h"

#include <algorithm>
#include <compare>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <vector>

namespace ravo {

struct TDescripteurBase;

enum class GenreTransfert {
    Caisses,
    Rubriques,
    Constantes,
    Groupes,
    Modeles,
    Natures,
    Questions,
    Actions,
    Conventions,
    Montants,
    Table,    // of F_TAB
    TableGRH, // of F_TABGRH
    TableGCC, // of F_TABGCC
};

struct CategorieTransfert {
    GenreTransfert genre{};
    int type = 0; // of the table

    auto operator<=>(const CategorieTransfert&) const = default;
};

// In the order in which they are copied.
std::span<const CategorieTransfert> categoriesTransfert();
QString titreCategorie(const CategorieTransfert& categorie);

// What the open company offers in a category, by code.
struct ElementTransfert {
    RecordNumber numero = 0;
    QString code;
    QString titre;
    bool propre = false; // describes one company: it is marked by itself, never with all the others
};
std::vector<ElementTransfert> elementsTransfert(const CategorieTransfert& categorie);

// The records to copy, by their numbers in the source.
class DemandeTransfert {
public:
    EnsembleMarques& marques(const CategorieTransfert& categorie) { return marques_[categorie]; }
    EnsembleMarques& marques(GenreTransfert genre) { return marques_[{genre}]; }
    bool contient(const CategorieTransfert& categorie, RecordNumber numero) const
    {
        const auto marked = marques_.find(categorie);
        return marked != marques_.end() && marked->second.contains(numero);
    }
    int nombre(const CategorieTransfert& categorie) const
    {
        const auto marked = marques_.find(categorie);
        return marked == marques_.end() ? 0 : marked->second.count();
    }
    bool estVide() const
    {
        return std::ranges::all_of(marques_, [](const auto& m) { return m.second.isEmpty(); });
    }

private:
    std::map<CategorieTransfert, EnsembleMarques> marques_;
};

// Constants that are facts of one company, such as its headcount and its accident rate.
bool decritLaSociete(const QString& constante);
// Those, and what each company chooses: a transfer leaves the choice of its target alone.
bool estPropreALaSociete(const QString& constante);

// What a change of a record is about. The user answers for each by itself.
enum class ObjetTransfert {
    Valeurs,
    Cotisations, // of a fund: they go to the one that has its number in the target
    Caisse,      // of a contribution that closed payslips have
    Reprise,     // of an item that the target has switched off
};

// A record of the source; of a payslip model, also its line of an item.
struct FicheTransfert {
    CategorieTransfert categorie;
    RecordNumber numero = 0;
    int rubrique = 0; // of the source; also that of an item's own record
    ObjetTransfert objet = ObjetTransfert::Valeurs;
    int modele = 0; // that only the target has; there is no `numero` then

    auto operator<=>(const FicheTransfert&) const = default;
};

// A value of the target's own that the transfer replaces, or a line that its model gains.
struct ValeurRemplacee {
    FicheTransfert fiche;
    QString code;
    QString titre;
    QString valeur; // its name
    QString ancienne;
    QString nouvelle;
    // Done only if the user says so: the target loses what the source has given up, or gets what it
    // may well do without.
    bool surDemande = false;

    bool operator==(const ValeurRemplacee&) const = default;
    std::strong_ordering operator<=>(const ValeurRemplacee&) const = default;
};

enum class CiblesTransfert { Plans = 0, Societes = 1 };
// The right that the user needs here, and at the target's confidentiality level.
constexpr int droitTransfert(CiblesTransfert cibles)
{
    return cibles == CiblesTransfert::Societes ? 17700 : 27900;
}

struct OptionsTransfert {
    CiblesTransfert cibles = CiblesTransfert::Societes;
    // A model goes across even when the target lacks some of its items.
    bool modelesIncomplets = true;
    // Items and constants that take effect after the target's month, or before its own, stay out.
    bool controleDates = false;
    // Only those that take effect after the target's month do.
    bool attendLeurMois = false;

    // Says what the transfer would do, and leaves the target as it is.
    bool essai = false;
    // The target keeps these as they are.
    std::set<FicheTransfert> ecartees = {};
    // What is done only if the user says so, and he does.
    std::set<FicheTransfert> demandees = {};
    // What the user has seen. A target of which anything else would be replaced is left as it is.
    std::optional<std::set<ValeurRemplacee>> vus = {};
};

// What a line of the report is; also the blocks of its mask.
enum class LigneDeTransfert {
    Cible = 1,
    Categorie = 2,
    Message = 9,
    Erreur = 10,
};

struct LigneTransfert {
    LigneDeTransfert genre{};
    QString texte;
    QString code = {};
    QString titre = {};
};

struct ResultatTransfert {
    bool fait = false; // otherwise the target is as it was
    QString societe;   // its name
    QString fichier;
    QString raison; // why nothing was done
    std::vector<LigneTransfert> lignes;
    std::vector<ValeurRemplacee> remplacements;
    int bulletinsCalcules = 0; // may have other amounts afterwards
    Periode mois;
    std::set<QString> enAvance; // the marked items and constants that take effect after that month
    std::set<FicheTransfert> sansDate; // those whose change doesn't say when it takes effect
};

// Why a base cannot be a target, in the order of the checks.
enum class RefusCible { Aucun, Fermee, Source, Illisible, Version, EnReprise, Droit };
// On an open set, compared with the open company.
RefusCible TRANSFERT_RefusDeLaCible(const TDescripteurBase& cible, CiblesTransfert cibles);
// Whether both keep their payroll in the same currency; null is the open company.
bool TRANSFERT_MemeMonnaie(const TDescripteurBase& cible, const TDescripteurBase* source = nullptr);

// From the open company or plan to that one.
ResultatTransfert TRANSFERT_TraiteCible(const SocieteMarquee& marquee,
                                        const DemandeTransfert& demande,
                                        const OptionsTransfert& options);
// From a plan to the open company, which gives no fund to the items that it receives.
ResultatTransfert TRANSFERT_DepuisLePlan(const TDescripteurBase& plan,
                                         const DemandeTransfert& demande,
                                         OptionsTransfert options = {});

} // namespace ravo
