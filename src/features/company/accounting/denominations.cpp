// The notes and coins in which pay may be given. The table in use is the set whose code is empty.
#include "features/company/accounting/accounting.h"

#include "core/datamodel/records/F_BILLET.h"
#include "core/datamodel/tables/lookups.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/commands.h"
#include "toolkit/common/range_print.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int traitement = 564;
enum Ecran { Liste = 5630, FicheBillet = 808, Edition = 809 };
constexpr int masqueBillets = 5;
constexpr double highest = 99999999999.0; // index 1 gives the highest value first
constexpr Byte horsListe = 0x01;

const QString jeuEnUsage;

class Billet : public Fiche<F_BILLET> {
public:
    explicit Billet(const OptionsFiche& options) : Fiche(options)
    {
        onField(
            fiche.BI_Valeur,
            {.display = [this](FieldCall&) { return creating() ? Answer::Yes : Answer::Disabled; },
             .enter = [this](FieldCall&) { return yesIf(creating()); },
             .validate = [this](FieldCall& call) { return takeValue(call); }});
        beforeSaving(
            [this](CommandCall&) { return fiche.BI_Valeur > 0 ? Check::GoOn : Check::Confirm; });
    }

private:
    void newRecord() override
    {
        fiche.BI_Billetage = jeuEnUsage;
        fiche.BI_AUtiliser = 1;
    }

    Answer takeValue(FieldCall& call)
    {
        if (!creating() || !call.changed())
            return Answer::Yes;
        if (call.value.number() <= 0)
            return Answer::No;
        FileOwner apart;
        const auto billets = apart.files().add<F_BILLET>();
        PrepareCleBillet(billets, jeuEnUsage, call.value.number());
        if (!found(SCHERCHER(billets, 1)))
            return Answer::YesRedisplay;
        MAIN_AfficheMessage(Boite::Information, MessageStandard::CodeUtilise);
        return Answer::No;
    }
};

struct EditionBillets : TObjetEdition {
    File<F_BILLET> billets = files().add<F_BILLET>();

    EditionBillets()
    {
        bind("export", export_);
        onLevel(0, lectureDuFichier(billets, 1, listed()));
    }

    bool composeRangs() override
    {
        setMasque(tableDesMasques, masqueDEdition(masqueBillets, export_));
        return ChercheFicheFiltree(billets, 1, true, listed()) || nothingToPrint();
    }

    FiltreFiche listed() const
    {
        return [this] {
            return billets->BI_Billetage == ShortString<10>(jeuEnUsage) && billets->BI_Valeur != 0;
        };
    }
};

void editBillets()
{
    OuvreEcran(Edition, std::make_shared<EditionBillets>());
}

struct ListeBillets : ContexteListe {
    File<F_BILLET> billet = files().add<F_BILLET>();

    explicit ListeBillets(ModeListe mode)
    {
        prepareCle(Bord::Debut);
        FSS_L_InitContexteListe({.fichier = billet, .mode = mode});
        onListCommand(Commande::Creer, [this](const OptionsFiche& options) {
            if (FichierBilletNonVide(*this))
                return open(options);
            MAIN_AfficheMessage(Boite::Information, MessageStandard::FichierPlein);
        });
        onListCommand(Commande::Modifier, open);
        onListCommand(Commande::Supprimer, [this] { FSS_S_OuvreFiche(*this, billet); });
        onListCommand(Commande::Imprimer, editBillets);
    }

    static void open(const OptionsFiche& options)
    {
        OuvreEcran(FicheBillet, std::make_shared<Billet>(options), {.workspace = true});
    }

    RowAnswer acceptLigne() override
    {
        if (billet->BI_Billetage != ShortString<10>(jeuEnUsage))
            return RowAnswer::Stop;
        return acceptIf(billet->BI_Valeur != 0 && !(billet->ZR_BI_FlagInfosGenerales & horsListe));
    }

    bool prepareCle(Bord bord) override
    {
        PrepareCleBillet(billet, jeuEnUsage, bord == Bord::Debut ? highest : 0);
        return true;
    }
};

void manageBillets()
{
    EXECUTE2_OuvreListe<ListeBillets>(traitement, Liste, ModeListe::Gestion);
}

} // namespace

void registerDenominations()
{
    registerCommand({.numero = traitement, .run = manageBillets});
    declareScreenSample(Liste, manageBillets);
    declareScreenSample(FicheBillet, [] {
        OuvreEcran(FicheBillet,
                   std::make_shared<Billet>(OptionsFiche{.mode = ModeFiche::Creation}));
    });
    declareScreenSample(Edition, editBillets);
}

} // namespace ravo
