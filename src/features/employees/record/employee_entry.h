// Opens an employee's record: in the window with an explorer bar, or in the older tabbed forms.
#pragma once

#include "toolkit/common/employee_numbers.h"
#include "toolkit/screens/standard/record_options.h"

namespace ravo {

class TMDIChildDeBase;

struct F_SAL;

constexpr int EcranSalarieMulti = 1278;
constexpr int EcranFicheClassique = 175;
constexpr int EcranFicheCompacte = 155;
// The form that the list of advances opens. It is no screen: its only page is that of command 159.
constexpr int FicheDesAcomptes = 479;

struct OuvertureSalarie {
    ModeFiche mode = ModeFiche::Modification; // or Creation, or Copy
    RecordNumber record = 0;                  // of F_SAL, to show or to copy
    int commande = 0;                         // of the first page; 0 for the first of all
    bool consultation = false;
    bool serie = false;
    bool modal = false; // otherwise in the workspace, unless the running screen is modal
    // Whether "previous" and "next" may stop on this employee, besides the user's rights.
    std::function<bool(const F_SAL&)> accepte = {};
};

// These check the user's right on the employee, and say so when it is missing. A list that is the
// running screen gives the order of "previous" and "next", and follows the employee shown.

// The explorer window, or the classic form when the program was started with /OLDFP.
void openFicheSalarie(const OuvertureSalarie& ouverture);
void OuvreSalarieMulti(const OuvertureSalarie& ouverture);
void SAL_G_SaisitSalarie(const OuvertureSalarie& ouverture, int ecran = EcranFicheClassique);
// The same form, to change him, in the place and at the size of a workspace window, to which the
// user comes back when he closes it.
void SAL_G_IncrusteEcran(TMDIChildDeBase& hote, const OuvertureSalarie& ouverture, int ecran);

// The screen of a page command in the tabbed form that starts with `premierEcran`; 0 when there is
// none. And back.
int SAL_G_EcranDePage(int premierEcran, int commande);
int SAL_G_PageDEcran(int premierEcran, int ecran);
// The first page of such a screen that the user may see.
std::optional<int> premierePageOfferte(int ecran);

// The window that is already open on that F_SAL record, if any.
TMDIChildDeBase* fenetreOuverteSur(RecordNumber record);

// At his level of confidentiality.
bool droitSurHistoriques(const F_SAL& salarie);
// Whether the user has the right of the page of this command.
bool PageAutorisee(int commande);
// Whether that page exists in this program and for this company.
bool pagePresente(int commande);

} // namespace ravo
