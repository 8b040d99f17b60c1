// Checks, picks or creates a code that refers to another file. The folder that owns an entity
// registers how; any field handler then calls ChoisitCodeParNature, whatever folder it is in.
#pragma once

#include "core/runtime/value_ref.h"

#include <QScopeGuard>

#include <functional>

namespace ravo {

class FileOwner;

enum class NatureCode {
    ConventionCollective = 1,
    UniteOrganisation = 2,
    Etablissement = 3,
    CodeTable = 4,
    BulletinModele = 5,
    CompteAuxiliaire = 6,
    CodeTableGRH = 7,
    OrganismeFormation = 8,
    Stage = 10,
    SessionFormation = 11,
    Salarie = 12,
    TableEvenements = 14,
    Poste = 15,
    TypeEmploi = 16,

    // Lists that only some screens offer, and that would otherwise be a call upward.
    Caisse = 100,
    Rubrique,
    Constante,
    NatureEvenement,
    TablePonderation,
    Contact,
    Question,
    ContratPrevoyance,
    // Type: 0 for the skills, 1 for the profiles; or 10 plus the kind of skill
    // (TCC_TypeCompetence).
    Competence,
    CompteGeneral,
    CompteAnalytique, // its type is the plan
    PlanAnalytique,
    CompteDAxe, // made of the sections of several plans; its type is the axis
    Journal,
    CompteSociete, // of any establishment; the owner's F_RIB is left on it
};

struct DemandeCode {
    FileOwner& owner; // its variable of the entity's file is left on the record found
    NatureCode nature;
    ValueRef code;                 // a text, or a number for a payslip model
    bool liste = false;            // the user asked for the list
    int type = 0;                  // of the table or the unit
    bool question = true;          // false: an unknown code is refused in silence
    std::function<bool()> accepte; // a further test of the record found, and of the list's rows
    QString intitule;              // proposed when the record is created
};

// Keys find PROD when "prod" was typed, but a comparison tells them apart: a code is kept as its
// own record spells it. For the end of a search.
template <typename Code>
bool takeSpelling(const DemandeCode& demande, const Code& code)
{
    return demande.code.setText(code.text());
}

struct Chooser {
    // A text code as the file holds it: "CDI " for "CDI", where codes have four characters.
    std::function<QString(const QString& code, int type)> complet = {};
    // Searches the code in the entity's file.
    std::function<bool(const DemandeCode&)> cherche;
    // Runs the list, modally. True when the user confirmed a row, whose code it has then stored.
    std::function<bool(const DemandeCode&)> choisit;
    // Runs the record screen, modally, to create the typed code. None: no creation is offered.
    std::function<void(const DemandeCode&)> cree;
    // The function that guards the creation; 0 for none, -1 when this type cannot be created.
    std::function<int(int type)> droitCreation;
    int messageInconnu = 102;
};

// Makes a chooser's step of a routine that changes a text code of some type.
template <typename Routine>
auto onTextCode(Routine routine)
{
    return [routine](const DemandeCode& demande) {
        QString code = demande.code.text();
        const auto store = qScopeGuard([&] { demande.code.setText(code); });
        return routine(code, demande.type);
    };
}

// The same for a code that is a number.
template <typename Routine>
auto onNumberCode(Routine routine)
{
    return [routine](const DemandeCode& demande) {
        int code = int(demande.code.integer());
        const auto store = qScopeGuard([&] { demande.code.setNumber(code); });
        return routine(code, demande.type);
    };
}

void registerChooser(NatureCode nature, Chooser chooser);
// Null when no folder has registered that entity.
const Chooser* findChooser(NatureCode nature);
// Searches the code as it is, then completed.
bool searchCode(const Chooser& chooser, const DemandeCode& demande);

enum class IssueCode {
    Refuse, // unknown, or the user closed the list
    Vide,   // no code, or a creation that was given up
    Trouve,
    Choisi, // the code was changed or created by the user: show it again
};

constexpr bool hasCode(IssueCode issue)
{
    return issue == IssueCode::Trouve || issue == IssueCode::Choisi;
}

IssueCode ChoisitCodeParNature(const DemandeCode& demande);

} // namespace ravo
