// Turning the pages of the employee record, and which of them each tabbed form has.
#include "core/runtime/interaction.h"
#include "core/session/rights.h"
#include "features/employees/record/employee_record.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/screen_services.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {
namespace {

using namespace CommandeFiche;

constexpr int ecranAutresPages = 535;
constexpr int champCommandesDeLaFiche = 150;

struct Onglet {
    int page;
    int droit;
};

struct EcranAOnglets {
    int premier; // the first screen of its form
    int commande;
    int numero;
    std::vector<Onglet> onglets;
};

const std::vector<EcranAOnglets>& ecransAOnglets()
{
    using namespace PageSalarie;
    constexpr int classique = EcranFicheClassique;
    constexpr int compacte = EcranFicheCompacte;
    static const std::vector<EcranAOnglets> ecrans{
        {classique, 210, 175, {{EtatCivil, 11770}, {Coordonnees, 11771}, {EntreeSortie, 11772}}},
        {classique, 211, 176, {{Contrat, 11773}, {Poste, 11774}, {Salaire, 11775}}},
        {classique,
         212,
         177,
         {{Banque, 11776}, {Conges, 11777}, {Prevoyance, 11778}, {BTP, 11779}}},
        {classique, 213, 178, {{DADSU, 11780}, {Sante, 11781}, {Hierarchie, 11782}}},
        {classique,
         214,
         179,
         {{Formation, 11783}, {ZonesLibres, 11784}, {Epargne, 11785}, {Rubriques, 11786}}},
        {classique, 215, 180, {{Questionnaire, 11787}, {Competences, 11788}, {Temps, 11789}}},
        {classique, 158, 1054, {{Temps, 11789}}},
        {classique, 159, 668, {{Questionnaire, 11787}}},
        {classique, 160, 661, {{Formation, 11783}}},
        {classique, 161, 662, {{Prevoyance, 11778}}},
        {FicheDesAcomptes, 159, 1104, {{Banque, 11776}}},
        {compacte, 210, 155, {{EtatCivil, 11770}, {Coordonnees, 11771}}},
        {compacte, 211, 157, {{EntreeSortie, 11772}, {Contrat, 11773}}},
        {compacte, 212, 147, {{Poste, 11774}}},
        {compacte, 213, 139, {{Salaire, 11775}}},
        {compacte, 214, 146, {{Banque, 11776}}},
        {compacte,
         PremiereSousPage,
         ecranAutresPages,
         {{Conges, 11777},
          {Prevoyance, 11778},
          {DADSU, 11780},
          {Sante, 11781},
          {Hierarchie, 11782},
          {Formation, 11783},
          {ZonesLibres, 11784},
          {Epargne, 11785}}},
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

void selectTab(TMDIChildDeBase& ecran, const EcranAOnglets& montre, int rang)
{
    TCustomOngletFP* onglets = static_cast<TMyMDIChild&>(ecran).onglets(montre.numero);
    if (onglets && onglets->OngletCourant() != rang && isOffered(montre.onglets[rang]))
        onglets->SelectionneOnglet(rang);
}

} // namespace

int SAL_G_EcranDePage(int premierEcran, int commande)
{
    for (const EcranAOnglets& ecran : ecransAOnglets()) {
        if (ecran.premier == premierEcran && ecran.commande == commande)
            return ecran.numero;
    }
    return 0;
}

int SAL_G_PageDEcran(int premierEcran, int ecran)
{
    const EcranAOnglets* connu = ecranAOnglets(ecran);
    return connu && connu->premier == premierEcran ? connu->commande : 0;
}

std::optional<int> premierePageOfferte(int ecran)
{
    const EcranAOnglets* connu = ecranAOnglets(ecran);
    if (!connu)
        return std::nullopt;
    const auto onglet = std::ranges::find_if(connu->onglets, isOffered);
    return onglet == connu->onglets.end() ? std::nullopt : std::optional(onglet->page);
}

std::vector<int> ecransDesFichesAOnglets()
{
    std::vector<int> numeros;
    for (const EcranAOnglets& ecran : ecransAOnglets())
        numeros.push_back(ecran.numero);
    return numeros;
}

bool FicheSalarie::changeEcran(int numero)
{
    if (!exigeMatricule())
        return false;
    if (ecranAOnglets(numero) && !premierePageOfferte(numero)) {
        reportMissingRight();
        return false;
    }
    ecran().ChangeEcran(numero);
    showTitre();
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
    // The classic form has every command of the others, but for the sub-pages.
    for (const EcranAOnglets& classique : ecransAOnglets()) {
        if (classique.premier != EcranFicheClassique)
            continue;
        FIN_STD_DeclareCommande(classique.commande, [this, vaA, commande = classique.commande] {
            const EcranAOnglets* courant = ecranAOnglets(ecran().NumeroEcran());
            return vaA(courant ? SAL_G_EcranDePage(courant->premier, commande) : 0);
        });
    }
    FIN_STD_DeclareCommande(Commande::EcranPere, [vaA] { return vaA(SUNT_EcranLie(true)); });
    FIN_STD_DeclareCommande(Commande::EcranFils, [vaA] { return vaA(SUNT_EcranLie(false)); });
    montrePage = [this](int page) {
        const EcranAOnglets* courant = ecranAOnglets(ecran().NumeroEcran());
        for (const EcranAOnglets& cible : ecransAOnglets()) {
            const auto onglet = std::ranges::find(cible.onglets, page, &Onglet::page);
            if (!courant || cible.premier != courant->premier || onglet == cible.onglets.end())
                continue;
            if (&cible == courant || changeEcran(cible.numero))
                selectTab(ecran(), cible, int(onglet - cible.onglets.begin()));
            return;
        }
    };

    attachField(FieldKind::None, champCommandesDeLaFiche);
    onField(champCommandesDeLaFiche, {.display = [this](FieldCall&) {
                showTitre();
                etatDesCommandes();
                return Answer::No;
            }});
}

// The pages that the compact form keeps behind its last screen.
void FicheSalarie::declareSousPages()
{
    const EcranAOnglets& autres = *ecranAOnglets(ecranAutresPages);
    for (int rang = 0; rang < std::ssize(autres.onglets); ++rang) {
        FIN_STD_DeclareCommande(PremiereSousPage + rang, [this, &autres, rang] {
            if (!isOffered(autres.onglets[rang])) {
                reportMissingRight();
                return ScreenAnswer::Stay;
            }
            if (!changeEcran(autres.numero))
                return ScreenAnswer::Stay;
            selectTab(ecran(), autres, rang);
            return ScreenAnswer::RedisplayFirstField;
        });
    }
}

// The tabs have rights of their own, beside those of the pages.
bool FicheSalarie::canSee(int page)
{
    const bool tabbed = ecranAOnglets(ecran().NumeroEcran());
    for (const EcranAOnglets& autre : ecransAOnglets()) {
        const auto onglet = std::ranges::find(autre.onglets, page, &Onglet::page);
        if (tabbed && onglet != autre.onglets.end())
            return isOffered(*onglet);
    }
    return PageAutorisee(commandeDePage(page));
}

void FicheSalarie::etatDesCommandes()
{
    const EcranAOnglets* courant = ecranAOnglets(ecran().NumeroEcran());
    for (const EcranAOnglets& autre : ecransAOnglets()) {
        if (courant && autre.premier == courant->premier && autre.numero != ecranAutresPages)
            MENU_CocheCommande(&autre == courant, autre.commande);
    }
    for (const DetailDeFiche& detail : detailsDeLaFiche) {
        if (detail.page)
            MENU_RetireCommande(!pagePresente(commandeDePage(*detail.page)), detail.commande);
    }
    MENU_ActiveCommande(FIN_STD_FicheModifiable(), Photo);
    MENU_ActiveCommande(FIN_STD_FicheModifiable() && !creating(), ChangementDeSituation);
    MENU_ActiveCommande(personnel_.FP_Etab_.LieuDifferent, LieuDeTravail);
    MENU_ActiveCommande(!personnel_.FP_AutresDADSU_.EnRegBaseOblig, Risques);
    MENU_ActiveCommande(personnel_.FP_NiveauHierarchique != 0 && !creating(), Subordonnes);
}

} // namespace ravo
