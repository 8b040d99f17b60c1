#include "features/parameters/models/models.h"

#include "core/database/company/bases.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/forms/marks/marked_set.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "core/session/run_mode.h"
#include "features/parameters/models/model_line.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"

namespace ravo {
namespace {

constexpr int traitement = 130;
enum Ecran { Liste = 301, ListeDuPlan = 748, ListeMarquee = 1538 };

class ListeModeles : public ContexteListe {
public:
    File<F_BMOD> modele = files().add<F_BMOD>();

    explicit ListeModeles(ModeListe mode, int code = 0, int depart = 0,
                          EnsembleMarques* marques = nullptr)
        : depart_(depart)
    {
        PrepareCleBulletinModele(modele, code);
        FSS_L_InitContexteListe({.fichier = modele,
                                 .mode = mode,
                                 .marques = marques,
                                 .choixCoche = true,
                                 .requete = 11});
        FSS_L_DeclareRecherche(modele->BM_Code, modele->BM_Intitule);
        onListCommand({Commande::Creer, Commande::Dupliquer, Commande::Modifier},
                      BMOD_G_GereBulletinModele);
        onListCommand(Commande::Imprimer, BMOD_E_EditeBulletinsModeles);
        onListCommand(Commande::Supprimer, [this] { remove(); });
    }

private:
    RowAnswer acceptLigne() override
    {
        return acceptIf(!isStub(modele->ZR_BM_FlagInfosGenerales) && modele->BM_Code >= depart_);
    }

    void remove()
    {
        deleteFiche(
            *this, modele,
            {.designation =
                 QString("%1 - %2").arg(int(modele->BM_Code)).arg(modele->BM_Intitule.text())});
    }

    int depart_;
};

F_BMOD premierModele()
{
    const auto modeles = openFile<F_BMOD>();
    SPREMIERE(modeles, 1);
    return *modeles;
}

void manageModelesDuPlan()
{
    EXECUTE2_OuvreListe<ListeModeles>(traitement, ListeDuPlan, ModeListe::Gestion, 0, 0,
                                      &modelesMarques());
}

void declareSamples()
{
    declareScreenSample(ListeDuPlan, manageModelesDuPlan);
    declareScreenSample(Liste, BMOD_L_GereModeles);
    declareScreenSample(ListeMarquee, [] {
        EnsembleMarques marques;
        int code = 0;
        BMOD_L_ChoisitModele(code, 0, &marques);
    });
    declareScreenSample(EcranModele,
                        [] { BMOD_G_GereBulletinModele({.record = premierModele().NoEnreg}); });
    declareScreenSample(EcranEditionModeles, BMOD_E_EditeBulletinsModeles);
    for (const bool cotisation : {false, true}) {
        declareScreenSample(cotisation ? 304 : 303, [=] {
            Class_BulletinModele modele;
            modele.LireFichier(premierModele().BM_CompteurNumero);
            std::vector<LigneModele> lignes = lignesDuModele(modele);
            std::size_t courante =
                std::ranges::find(lignes, cotisation, &LigneModele::isCotisation) - lignes.begin() +
                1;
            editLignes(lignes, courante, [](const LigneModele&) {});
        });
    }
}

} // namespace

EnsembleMarques& modelesMarques()
{
    static EnsembleMarques marques;
    static QString base;
    if (base != GSOC_CheminBase()) {
        base = GSOC_CheminBase();
        marques = {};
    }
    return marques;
}

void BMOD_L_GereModeles()
{
    if (modeExecution() != ModeExecution::Normal)
        return manageModelesDuPlan();
    EXECUTE2_OuvreListe<ListeModeles>(traitement, Liste, ModeListe::Gestion);
}

bool BMOD_L_ChoisitModele(int& code, int depart, EnsembleMarques* marques)
{
    const auto liste = chooseInList<ListeModeles>(traitement, marques ? ListeMarquee : Liste,
                                                  ModeListe::Choix, code, depart, marques);
    if (liste)
        code = liste->modele->BM_Code;
    return bool(liste);
}

void registerModels()
{
    registerCommand({.numero = traitement,
                     .besoin = Besoin::SocieteOuPlan,
                     .periodeOuverte = true,
                     .travaux = {Travail::Seul},
                     .libreSurServeur = true,
                     .run = BMOD_L_GereModeles});
    registerChooser(
        NatureCode::BulletinModele,
        {.cherche =
             [](const DemandeCode& demande) {
                 const auto modeles = demande.owner.files().add<F_BMOD>();
                 PrepareCleBulletinModele(modeles, int(demande.code.integer()));
                 return found(SCHERCHER(modeles, 1));
             },
         .choisit = onNumberCode([](int& code, int) { return BMOD_L_ChoisitModele(code); }),
         .cree = onNumberCode([](int& code, int) { BMOD_G_CreeBulletinModele(code); }),
         .droitCreation = [](int) { return 13001; }});
    declareSamples();
}

} // namespace ravo
