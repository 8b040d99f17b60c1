#include "features/company/contacts/contacts.h"

#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/tables/table_types.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "features/company/contacts/contact_record.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/range_print.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

constexpr int traitement = 487;
constexpr int droitCreer = 48701;
constexpr int requeteListe = 1149;
constexpr int tableDesMasques = 4;
enum Ecran { Liste = 966, FicheContact = 1336, Edition = 6200 };
enum Masque { Imprime = 16, Exporte = 17 };

struct EditionContacts : EditionIntervalle {
    File<F_CONTACT> contacts = files().add<F_CONTACT>();
    QString nom;
    QString pays;

    explicit EditionContacts(const QString& code)
    {
        std::vector<Borne> codes;
        for (const F_CONTACT& contact : records(contacts, 1)) {
            if (!isStub(contact.ZR_CNT_FlagInfosGenerales))
                codes.push_back({contact.CNT_CodeContact, contact.CNT_Nom});
        }
        declareRange(codes, [](QString& chosen, const QString& from) {
            if (chosen.isEmpty())
                chosen = from;
            return CONTACT_L_ChoisitContact(chosen);
        });
        if (!code.isEmpty())
            narrowTo(code);
        bind("nom", nom);
        bind("pays", pays);
        onLevel(0, lectureDuFichier(contacts, 1, [this] { return shows(); }));
    }

    bool shows()
    {
        nom = (nomDuContact(*contacts) + u' ' + contacts->CNT_Prenom.text()).trimmed();
        pays = libelleCode(NatureCode::CodeTable, contacts->CNT_Adr.Pays, TypeTable::Pays);
        return !isStub(contacts->ZR_CNT_FlagInfosGenerales) && inRange(contacts->CNT_CodeContact);
    }

    bool composeRangs() override
    {
        setMasque(tableDesMasques, export_ ? Exporte : Imprime);
        return hasRecord(SPREMIERE(contacts, 1)) || nothingToPrint();
    }
};

struct ListeContacts : ContexteListe {
    File<F_CONTACT> contact = files().add<F_CONTACT>();

    explicit ListeContacts(ModeListe mode, const QString& code = {})
    {
        contact->CNT_CodeContact = code;
        FSS_L_InitContexteListe({.fichier = contact, .mode = mode, .requete = requeteListe});
        FSS_L_DeclareRecherche(contact->CNT_CodeContact, contact->CNT_Nom);
        onListCommand({Commande::Creer, Commande::Modifier}, [](const OptionsFiche& options) {
            openFiche<ContactEdite>(FicheContact, options);
        });
        onListCommand(Commande::Imprimer, [] { ImprimeContacts({}); });
        onListCommand(Commande::Supprimer, [this] { deleteFiche(*this, contact); });
    }

    RowAnswer acceptLigne() override
    {
        return acceptIf(!isStub(contact->ZR_CNT_FlagInfosGenerales));
    }
};

bool findContact(const DemandeCode& demande)
{
    const File<F_CONTACT> contacts = demande.owner.files().add<F_CONTACT>();
    PrepareCleContact(contacts, demande.code.text());
    return found(SCHERCHER(contacts, 1)) && takeSpelling(demande, contacts->CNT_CodeContact);
}

} // namespace

void CONTACT_L_GereContacts()
{
    EXECUTE2_OuvreListe<ListeContacts>(traitement, Liste, ModeListe::Gestion);
}

bool CONTACT_L_ChoisitContact(QString& code)
{
    const auto liste = chooseInList<ListeContacts>(traitement, Liste, ModeListe::Choix, code);
    if (liste)
        code = liste->contact->CNT_CodeContact;
    return bool(liste);
}

void CONTACT_G_GereContact(QString& code)
{
    manageFiche<ContactEdite>(FicheContact, code, OptionsFiche{.mode = ModeFiche::Creation}, code);
}

void ImprimeContacts(const QString& code)
{
    OuvreEcran(Edition, std::make_shared<EditionContacts>(code));
}

void registerContacts()
{
    registerCommand(
        {.numero = traitement, .besoin = Besoin::SocieteSeule, .run = CONTACT_L_GereContacts});
    registerChooser(
        NatureCode::Contact,
        {.cherche = findContact,
         .choisit = onTextCode([](QString& code, int) { return CONTACT_L_ChoisitContact(code); }),
         .cree = onTextCode([](QString& code, int) { CONTACT_G_GereContact(code); }),
         .droitCreation = [](int) { return droitCreer; }});

    declareScreenSample(Liste, CONTACT_L_GereContacts);
    declareScreenSample(FicheContact, [] {
        QString code = "MARTIN";
        CONTACT_G_GereContact(code);
    });
    declareScreenSample(Edition, [] { ImprimeContacts({}); });
}

} // namespace ravo
