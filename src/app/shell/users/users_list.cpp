#include "app/shell/users/users_list.h"

#include "app/shell/users/colours_screen.h"
#include "app/shell/users/connections_screen.h"
#include "app/shell/users/rights_screen.h"
#include "app/shell/users/user_screen.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/records/F_SEL.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/standard_messages.h"
#include "core/session/rights_files.h"
#include "core/session/users.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"

#include <QDir>

namespace ravo {
namespace {

constexpr int groupe = 200;
constexpr int errorNoRights = 52;
enum CommandeUtilisateur { Colorer = 200, Droits = 201, Copier = 202, Liberer = 203 };
enum Message { Connecte = 201 };

// Those of the open company.
void deleteSelectionsOnServer(const QString& code)
{
    if (!GSOC_BasesOuvertes() || !GSOC_ModeSQL())
        return;
    const auto selections = openFile<F_SEL>();
    for (const int type : {1, 2, 4}) {
        selections->SE_TypeSelect = Byte(type);
        selections->SE_Utilisateur = code;
        if (found(SCHERCHER(selections, 2)) && !written(SDETRUIRE(selections)))
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }
    if (isValidUserCode(code))
        DeleteF(DonneRepertoireSociete() + PrefixeProgramme() + "TP" + code.trimmed() + ".SOC");
}

// What he typed in the input grids of the open company and did not validate: the next user of that
// code would find it.
void deleteGridLines(const QString& code)
{
    if (!GSOC_BasesOuvertes() || !isValidUserCode(code))
        return;
    QDir folder(DonneRepertoireSociete());
    for (const QString& name : folder.entryList({"SG???GHR." + code.trimmed()}, QDir::Files))
        folder.remove(name);
}

class ListeUtilisateurs : public ContexteListe {
public:
    ListeUtilisateurs()
    {
        bind(groupe, 1, users_->US_Connexion);
        bind(groupe, 2, users_->US_Nom);
        bind(groupe, 3, users_->US_Code);
        bind(groupe, 4, state_);
        SPREMIERE(users_, ParCode);
        FSS_L_InitContexteListe({.fichier = users_, .index = ParCode});
        FSS_L_DeclareRecherche(users_->US_Code, users_->US_Nom);

        onListCommand(Commande::Creer, [] { createUtilisateur(nullptr); });
        onListCommand(Copier, [this] { createUtilisateur(&*users_); });
        onAbsentUser(Commande::Modifier,
                     [this] { editUtilisateur(*users_, EcranFicheUtilisateur); });
        onAbsentUser(Commande::Supprimer, [this] { remove(); });
        onAbsentUser(Droits, [this] { editDroits(); });
        onAbsentUser(Colorer, [this] { editCouleurs(); });
        onListCommand(Liberer, [this] { freeAccount(); });
    }

private:
    bool isConnected() const
    {
        return usersWithEntries(fichierTraitements()).contains(users_->US_Code.text());
    }

    void loadLigne() override
    {
        state_ = connectionState(fichierTraitements(), {}, users_->US_Code);
    }

    // The administrator has his own screen, and every right.
    void ligneChoisie() override
    {
        for (const int commande :
             {Commande::Modifier, Commande::Supprimer, int(Droits), int(Colorer)})
            MENU_ActiveCommande(!users_->US_Code.isBlank(), commande);
        MENU_ActiveCommande(!users_->US_Code.isBlank() && isConnected(), Liberer);
    }

    void onAbsentUser(int commande, std::function<void()> action)
    {
        onListCommand(commande, [this, action] {
            if (users_->US_Code.isBlank())
                bip_erreur();
            else if (isConnected())
                MAIN_AfficheMessage(Boite::Information, Connecte);
            else
                action();
        });
    }

    void remove()
    {
        const auto forgetHim = [code = users_->US_Code.text()] {
            deleteUserFiles(code);
            deleteSelectionsOnServer(code);
            deleteGridLines(code);
        };
        // He may have connected while the question was shown.
        const auto state = [this] {
            return connectionState(fichierTraitements(), {}, users_->US_Code);
        };
        FSS_S_OuvreFiche(*this, users_, {.usage = state, .end = forgetHim});
    }

    void editDroits()
    {
        const F_USER user = *users_;
        const RecordLock lock(users_);
        std::optional<RightsTable> rights = readRights(user.US_Code);
        if (!lock)
            MAIN_AfficheMessage(Boite::Information, Connecte);
        else if (!rights)
            MERREUR(errorNoRights);
        else if (EcranConfidentialite(*rights, user.US_Nom) && !writeRights(user.US_Code, *rights))
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    // His record has room for the first ten.
    void editCouleurs()
    {
        const RecordLock lock(users_);
        if (!lock)
            return void(MAIN_AfficheMessage(Boite::Information, Connecte));
        auto& attributs = users_->US_Attributs;
        auto& teintes = users_->US_Couleurs;
        Couleurs couleurs = couleursDeLaSession();
        std::ranges::copy(teintes, std::ranges::copy(attributs, couleurs.begin()).out);
        if (!DialogueCouleurs(couleurs))
            return;
        std::copy_n(couleurs.begin(), attributs.size(), attributs.begin());
        std::copy_n(couleurs.begin() + attributs.size(), teintes.size(), teintes.begin());
        if (!written(SMODIFIER(users_)))
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    void freeAccount()
    {
        if (!users_->US_Code.isBlank() && isConnected() &&
            confirmFreeing(fichierTraitements(), {}, users_->US_Code) &&
            PRCI_RetireUtilisateur(users_->US_Code))
            MAIN_AfficheMessage(Boite::Information, MessageStandard::ConnexionsLiberees);
    }

    File<F_USER> users_ = OPUT_OuvreFichierUtilisateurs();
    QString state_;
};

} // namespace

void USR_ListeUtilisateurs()
{
    OuvreEcran(EcranListeUtilisateurs, std::make_shared<ListeUtilisateurs>());
}

} // namespace ravo
