// Turning the pages of the employee record, and which of them each tabbed form has.
#include "runtime/interaction.h"
#include "screens/employees/record/employee_record.h"
#include "session/rights.h"
#include "ui/windows/command_states.h"
#include "ui/windows/screen_services.h"

namespace ravo {
namespace {

using namespace CommandeFiche;

constexpr int premiereCommandeDePage = 210;
constexpr int champCommandesDeLaFiche = 150;

struct Onglet {
    int page;
    int droit;
};

struct EcranAOnglets {
    int premier; // the first screen of its form
    int numero;
    std::vector<Onglet> onglets;
};

// In the order of their commands.
const std::vector<EcranAOnglets>& ecransAOnglets()
{
    using namespace PageSalarie;
    constexpr int classique = EcranFicheClassique;
    constexpr int compacte = EcranFicheCompacte;
    static const std::vector<EcranAOnglets> ecrans{
        {classique, 175, {{EtatCivil, 11770}, {Coordonnees, 11771}, {EntreeSortie, 11772}}},
        {classique, 176, {{Contrat, 11773}, {Poste, 11774}, {Salaire, 11775}}},
        {classique, 177, {{Banque, 11776}, {Conges, 11777}, {Prevoyance, 11778}, {BTP, 11779}}},
        {classique, 178, {{DADSU, 11780}, {Sante, 11781}, {Hierarchie, 11782}}},
        {classique,
         179,
         {{Formation, 11783}, {ZonesLibres, 11784}, {Epargne, 11785}, {Rubriques, 11786}}},
        {classique, 180, {{Questionnaire, 11787}, {Temps, 11789}}},
        {compacte, 155, {{EtatCivil, 11770}, {Coordonnees, 11771}}},
        {compacte, 157, {{EntreeSortie, 11772}, {Contrat, 11773}}},
        {compacte, 147, {{Poste, 11774}}},
        {compacte, 139, {{Salaire, 11775}}},
        {compacte, 146, {{Banque, 11776}}},
    };
    return ecrans;
}

const EcranAOnglets* ecranAOnglets(int numero)
{
    const auto ecran = std::ranges::find(ecransAOnglets(), numero, &EcranAOnglets::numero);
    return ecran == ecransAOnglets().end() ? nullptr : &*ecran;
}

// The right of the page holds in every frame.
bool isOffered(const Onglet& onglet)
{
    const int commande = commandeDePage(onglet.page);
    return pagePresente(commande) && PageAutorisee(commande) &&
           UFILED_FonctionAutorisee(onglet.droit);
}

} // namespace

int SAL_G_EcranDePage(int premierEcran, int commande)
{
    int rang = commande - premiereCommandeDePage;
    for (const EcranAOnglets& ecran : ecransAOnglets()) {
        if (ecran.premier == premierEcran && rang-- == 0)
            return ecran.numero;
    }
    return 0;
}

int SAL_G_PageDEcran(int premierEcran, int ecran)
{
    int commande = premiereCommandeDePage;
    while (SAL_G_EcranDePage(premierEcran, commande) != ecran) {
        if (SAL_G_EcranDePage(premierEcran, commande++) == 0)
            return 0;
    }
    return commande;
}

bool FicheSalarie::changeEcran(int numero)
{
    if (!exigeMatricule())
        return false;
    if (const EcranAOnglets* cible = ecranAOnglets(numero);
        cible && std::ranges::none_of(cible->onglets, isOffered)) {
        reportMissingRight();
        return false;
    }
    ecran().ChangeEcran(numero);
    afficheTitre();
    return true;
}

bool FicheSalarie::tabShown(int control, int index)
{
    const EcranAOnglets* ecran = ecranAOnglets(control);
    return !ecran || index >= std::ssize(ecran->onglets) || isOffered(ecran->onglets[index]);
}

void FicheSalarie::declarePages()
{
    const auto vaA = [this](int numero) {
        if (numero == 0)
            bip_erreur();
        return numero != 0 && changeEcran(numero) ? ScreenAnswer::RedisplayFirstField
                                                  : ScreenAnswer::Stay;
    };
    for (int commande = premiereCommandeDePage;
         SAL_G_EcranDePage(EcranFicheClassique, commande) != 0; ++commande) {
        FIN_STD_DeclareCommande(commande, [this, vaA, commande] {
            const EcranAOnglets* courant = ecranAOnglets(ecran().NumeroEcran());
            return vaA(courant ? SAL_G_EcranDePage(courant->premier, commande) : 0);
        });
    }
    FIN_STD_DeclareCommande(Commande::EcranPere, [vaA] { return vaA(SUNT_EcranLie(true)); });
    FIN_STD_DeclareCommande(Commande::EcranFils, [vaA] { return vaA(SUNT_EcranLie(false)); });
    montrePage = [this](int page) {
        const EcranAOnglets* courant = ecranAOnglets(ecran().NumeroEcran());
        for (const EcranAOnglets& cible : ecransAOnglets()) {
            if (courant && cible.premier == courant->premier && &cible != courant &&
                std::ranges::count(cible.onglets, page, &Onglet::page) != 0)
                changeEcran(cible.numero);
        }
    };

    attachField(FieldKind::None, champCommandesDeLaFiche);
    onField(champCommandesDeLaFiche, {.display = [this](FieldCall&) {
                afficheTitre();
                const EcranAOnglets* courant = ecranAOnglets(ecran().NumeroEcran());
                for (int commande = premiereCommandeDePage;
                     courant && SAL_G_EcranDePage(courant->premier, commande) != 0; ++commande)
                    MENU_CocheCommande(
                        commande == SAL_G_PageDEcran(courant->premier, courant->numero), commande);
                MENU_ActiveCommande(FIN_STD_FicheModifiable(), Photo);
                MENU_ActiveCommande(personnel_.FP_Etab_.LieuDifferent, LieuDeTravail);
                MENU_ActiveCommande(!personnel_.FP_AutresDADSU_.EnRegBaseOblig, Risques);
                MENU_ActiveCommande(personnel_.FP_NiveauHierarchique != 0 && !creating(),
                                    Subordonnes);
                return Answer::No;
            }});
}

} // namespace ravo
