// The stay of a loadable module in a company, from connection to disconnection. Each step answers a
// code, 0 for success, and undoes what it did when it fails.
//
// The caller has the company open already, and holds it for both. A module that is alone
// (`autonome`) checks the user and registers the company by itself.
#pragma once

#include "core/database/company/bases.h"
#include "core/workstation/workstation.h"

namespace ravo {

// What the parameter records of all modules begin with. Both sides are built together, so it keeps
// the order of its fields, and native pointers.
struct EnteteLibrairie {
    StoredPath<255> nomBase;
    ShortString<4> utilisateur;
    ShortString<50> motPasseUtilisateur;
    ShortString<50> motPasseSociete;
    Byte autonome = 0;
    const TDescripteurBase* baseHote = nullptr; // of a caller that gives no `nomBase`
    Byte anneeSur4 = 0;
};

// The head for a module that works on the open company.
EnteteLibrairie enteteDeLaSociete();

namespace CodeLibrairie {
enum : int {
    Succes = 0,
    UtilisateurRefuse = 2,
    DroitsIllisibles = 5,
    BaseNonDesignee = 11,
    BaseNonOuverte = 12,
    ReservationsFermees = 13,
    SocieteOccupee = 14,
    AutreVersion = 18,
    BaseAbsente = 19,
    MotPasseRefuse = 40,
};
// Added to the code of the step that failed, by an entry that runs them all.
constexpr int Connexion = 0x400;
constexpr int Ouverture = 0x800;
} // namespace CodeLibrairie

class SessionLibrairie {
public:
    // ConnexionPAIE. A missing program file is a fatal error: see moduleEntry().
    int connecte(const EnteteLibrairie& entete);
    // OuvertureBase. A failure disconnects.
    int openBase(const EnteteLibrairie& entete);
    // FermetureBase
    void closeBase();
    // DeconnexionPAIE
    void deconnecte();

private:
    int open(const EnteteLibrairie& entete);

    std::optional<Workstation> poste_;
    Reservation societe_;
};

// The program's version as a number: 209 for "2.09".
int GetNoVersionLibrairie();

} // namespace ravo
