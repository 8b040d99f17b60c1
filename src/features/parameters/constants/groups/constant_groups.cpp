#include "features/parameters/constants/groups/constant_groups.h"

#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_GROUPEBMOD.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "features/parameters/constants/groups/cumul_chooser.h"
#include "features/parameters/constants/groups/cumul_rows.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"

namespace ravo {
namespace {

constexpr int traitement = 492;
enum Ecran { Liste = 967, FicheGroupe = 1279 };

constexpr int commandeChoisir = 50;
constexpr int commandeRetirer = 51;
constexpr int fonctionSuppression = 2000;
constexpr int fonctionModification = 2001;

// ZR_GRP_FlagInfosGenerales.
constexpr Byte groupeMasque = 0x01;
constexpr Byte groupeProtege = 0x04;
constexpr int messageProtege = 118;

class Groupe : public FicheCodee<F_GROUPE> {
public:
    explicit Groupe(const OptionsFiche& options, const QString& code = {})
        : FicheCodee(
              options, [](F_GROUPE& groupe) { return ValueRef(groupe.GRP_Code); }, code)
    {
        markStubsIn(fiche.ZR_GRP_FlagInfosGenerales);
        bind(200, 1, fiche.GRP_Code);
        bind(200, 2, fiche.GRP_Intitule);
        bind(201, 1, shown_.code);
        bind(201, 2, shown_.intitule);
        MemoryRows::declare(*this, 1, membres_, [this](const LigneCumul& row) { shown_ = row; });
        FIN_STD_DeclareCommande(commandeChoisir, [this] {
            CUMCST_ModifieEnsembles(ensemble());
            return listMembers();
        });
        FIN_STD_DeclareCommande(commandeRetirer, [this] {
            for (const std::size_t row : lignesChoisies(1))
                BSEL_D_RetireCumulEnsemble(ensemble(), membres_[row].numero);
            return listMembers();
        });
        declareChanging({commandeChoisir, commandeRetirer});
        if (!creating())
            reserveForWriting([] { return ReserveTraitementListe(fonctionModification); });
    }

private:
    EnsembleCumuls& ensemble() { return fiche.GRP_EnsConstantes.Ensembles; }

    ScreenAnswer listMembers()
    {
        membres_ = constantesDeCumul();
        std::erase_if(membres_, [this](const LigneCumul& cumul) {
            return !BSEL_D_CumulDansEnsemble(ensemble(), cumul.numero);
        });
        return ScreenAnswer::Redisplay;
    }

    void recordLoaded() override
    {
        setSubtitle(fiche.GRP_Code);
        listMembers();
    }

    std::vector<LigneCumul> membres_;
    LigneCumul shown_;
};

class ListeGroupes : public ContexteListe {
public:
    const File<F_GROUPE> groupe = files().add<F_GROUPE>();

    ListeGroupes(ModeListe mode, const QString& code, ChoixGroupe choix) : choix_(std::move(choix))
    {
        PrepareCleGroupe(*groupe, code);
        FSS_L_InitContexteListe(
            {.fichier = groupe, .mode = mode, .marques = choix_.selection, .choixCoche = true});
        FSS_L_DeclareRecherche(groupe->GRP_Code, groupe->GRP_Intitule);
        bind(135, 1, groupe->GRP_Code);
        bind(135, 2, groupe->GRP_Intitule);
        onListCommand({Commande::Creer, Commande::Modifier},
                      [](const OptionsFiche& options) { openFiche<Groupe>(FicheGroupe, options); });
        onListCommand(Commande::Imprimer, [] { ImprimeCumulsGroupes(); });
        onListCommand(Commande::Supprimer, [this] {
            if (groupe->ZR_GRP_FlagInfosGenerales & groupeProtege) {
                MAIN_AfficheMessage(Boite::Information, messageProtege);
                return;
            }
            const RecordNumber position = groupe.recordNumber();
            FSS_S_OuvreFiche(
                *this, groupe,
                {.test = [this] { return mayDelete(); },
                 .end = [=, this] { SELECT_RetireMarque(choix_.selection, position); },
                 .reserve = [] { return ReserveTraitementListe(fonctionSuppression); },
                 .designation = groupe->GRP_Code.text() + " - " + groupe->GRP_Intitule.text(),
                 .testFirst = true});
        });
    }

private:
    RowAnswer acceptLigne() override
    {
        return acceptIf(!(groupe->ZR_GRP_FlagInfosGenerales & groupeMasque) &&
                        groupe->GRP_Code.text() != "UTILISATEU" &&
                        !SELECT_EstMarque(choix_.exclus, groupe.recordNumber()) &&
                        !codeBefore(groupe->GRP_Code, choix_.depart));
    }

    bool mayDelete() const
    {
        const auto code = groupe->GRP_Code;
        return !anyRecord<F_GROUPEBMOD>([&](const auto& lien) { return lien.GRP_Code == code; }) &&
               !anyRecord<F_QUESTION>([&](const auto& q) { return q.QUEST_Groupe == code; });
    }

    ChoixGroupe choix_;
};

} // namespace

bool ChoisitElementParametre(QString& code, const ChoixGroupe& choix)
{
    const auto liste = chooseInList<ListeGroupes>(traitement, Liste, ModeListe::Choix, code, choix);
    if (liste)
        code = liste->groupe->GRP_Code;
    return bool(liste);
}

void GRP_G_GereGroupe(QString& code)
{
    manageFiche<Groupe>(FicheGroupe, code, OptionsFiche{.mode = ModeFiche::Creation}, code);
}

void GRP_L_GereGroupes()
{
    EXECUTE2_OuvreListe<ListeGroupes>(traitement, Liste, ModeListe::Gestion, QString(),
                                      ChoixGroupe());
}

void registerConstantGroups()
{
    registerCommand(
        {.numero = traitement, .besoin = Besoin::SocieteOuPlan, .run = GRP_L_GereGroupes});
    declareScreenSample(ecranEditionGroupes, [] { ImprimeCumulsGroupes(); });
    declareScreenSample(Liste, GRP_L_GereGroupes);
    declareScreenSample(FicheGroupe, [] {
        TBaseF files;
        const auto groupe = files.add<F_GROUPE>();
        SPREMIERE(groupe, 1);
        openFiche<Groupe>(FicheGroupe, OptionsFiche{.record = groupe.recordNumber()});
    });
}

} // namespace ravo
