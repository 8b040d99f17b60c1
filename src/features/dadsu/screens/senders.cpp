// Whom the administration may call about a declaration.
#include "core/database/company/bases.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/session/commands.h"
#include "features/dadsu/screens/dadsu_screens.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"

namespace ravo {
namespace {

constexpr int commande = 6800;
constexpr int traitement = 441; // its rights are those of the declarations

class ContactEmetteur : public Fiche<F_CEMET> {
public:
    explicit ContactEmetteur(const OptionsFiche& options) : Fiche(options)
    {
        onValidate(fiche.CEM_CodeContact, [this](FieldCall& call) {
            const Answer answer = controlCode(call, NatureCode::Contact);
            if (!accepts(answer) || !call.changed())
                return answer;
            const auto contacts = openFile<F_CONTACT>();
            PrepareCleContact(contacts, call.value.text());
            if (found(SCHERCHER(contacts, 1)))
                copyContact(fiche, *contacts);
            return Answer::YesRedisplay;
        });
        enabledIf(SiSansContact, [this] { return fiche.CEM_CodeContact.isBlank(); });
        beforeSaving([this](CommandCall&) {
            return fiche.CEM_Emetteur.isBlank() ? Check::Confirm : Check::GoOn;
        });
    }

private:
    static constexpr int SiSansContact = 12;

    // After the others.
    void newRecord() override
    {
        for (const F_CEMET& each : records(openFile<F_CEMET>(), 1))
            fiche.CEM_Numero =
                std::int16_t(std::max(fiche.CEM_Numero.get(), each.CEM_Numero.get()));
        fiche.CEM_Numero = std::int16_t(fiche.CEM_Numero + 1);
    }
    void recordLoaded() override { setSubtitle(fiche.CEM_Emetteur); }
};

struct ListeContactsEmetteur : ContexteListe {
    File<F_CEMET> contact = files().add<F_CEMET>();

    explicit ListeContactsEmetteur(ModeListe mode)
    {
        FSS_L_InitContexteListe({.fichier = contact, .mode = mode});
        onListCommand({Commande::Creer, Commande::Modifier}, [](const OptionsFiche& options) {
            openFiche<ContactEmetteur>(EcranDADSU::ContactEmetteur, options);
        });
        onListCommand(Commande::Supprimer, [this] {
            FSS_S_OuvreFiche(*this, contact, {.designation = contact->CEM_Emetteur});
        });
    }
};

} // namespace

void registerSenders()
{
    const auto open = [] {
        EXECUTE2_OuvreListe<ListeContactsEmetteur>(traitement, EcranDADSU::ContactsEmetteur,
                                                   ModeListe::Gestion);
    };
    registerCommand({.numero = commande, .run = open, .droit = traitement * 100});
    declareScreenSample(EcranDADSU::ContactsEmetteur, open);
    declareScreenSample(EcranDADSU::ContactEmetteur, [] {
        openFiche<ContactEmetteur>(EcranDADSU::ContactEmetteur,
                                   OptionsFiche{.mode = ModeFiche::Creation});
    });
}

} // namespace ravo
