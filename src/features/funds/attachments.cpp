#include "features/funds/attachments.h"

#include "core/database/company/bases.h"
#include "core/datamodel/links/references.h"
#include "core/runtime/interaction.h"
#include "core/session/reservations.h"
#include "features/funds/funds.h"
#include "toolkit/common/coded_record.h"
#include "toolkit/common/record_deletion.h"
#include "toolkit/common/standard_plan.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

enum Ecran { Liste = 970, FicheNumero = 1348, Choix = 1349, CaseOccupee = 1351 };
constexpr int messageSansCaisse = 738;

using Numero = F_RATTACHEMENTCAISSE;

class FicheRattachement : public FicheCodee<Numero> {
public:
    FicheRattachement(const OptionsFiche& options, int caisse)
        : FicheCodee(options, [](Numero& fiche) { return ValueRef(fiche.RC_NumRattachement); }, {}),
          caisse_(caisse)
    {
        markStubsIn(fiche.ZR_RC_FlagInfosGenerales);
        if (!creating())
            reserveForWriting([] { return ReserveTraitementListe(2001); });
    }

private:
    void newRecord() override { fiche.KE_Caisse = caisse_; }
    void recordLoaded() override { setSubtitle(nomDeLaCaisse(fiche.KE_Caisse)); }

    int caisse_;
};

class ListeNumeros : public ContexteListe {
public:
    File<Numero> numero = files().add<Numero>();

    ListeNumeros(ModeListe mode, int caisse, const QString& depart, bool modifiable = true)
        : caisse_(caisse)
    {
        RattachementCaisse_PoseCle(*numero, caisse, depart);
        FSS_L_InitContexteListe({.fichier = numero, .mode = mode});
        bind("caisse", caisse_);
        bind("nomCaisse", nomChoisi_);
        bind(200, 3, nomDeLaLigne_);
        onField(FieldKey::value(caisse_), [this](FieldCall& call) {
            if (call.displaying())
                nomChoisi_ = nomDeLaCaisse(caisse_);
            return KES_ControleCaisse(call);
        });
        if (modifiable)
            declareCommands();
    }

private:
    void declareCommands()
    {
        onListCommand(Commande::Creer, [this](const OptionsFiche& options) {
            if (caisse_ == 0) {
                MAIN_AfficheMessage(Boite::Information, messageSansCaisse);
                return;
            }
            openFiche<FicheRattachement>(FicheNumero, options, caisse_);
        });
        onListCommand(Commande::Modifier, [this](const OptionsFiche& options) {
            openFiche<FicheRattachement>(FicheNumero, options, caisse_);
        });
        onListCommand(Commande::Supprimer, [this] {
            deleteFiche(*this, numero, {.reserve = [] { return ReserveTraitementListe(2000); }});
        });
    }

    RowAnswer acceptLigne() override
    {
        if (caisse_ != 0 && numero->KE_Caisse != caisse_)
            return RowAnswer::Stop;
        return acceptIf(!(numero->ZR_RC_FlagInfosGenerales & IndicateurPlan::CodeReserve));
    }

    bool prepareCle(Bord bord) override
    {
        const int after = caisse_ == 0 ? plusGrandCodeCaisse : caisse_;
        RattachementCaisse_PoseCle(*numero, bord == Bord::Debut ? caisse_ : after,
                                   bord == Bord::Debut ? QString() : QString(20, u'Z'));
        return true;
    }

    void loadLigne() override { nomDeLaLigne_ = nomDeLaCaisse(numero->KE_Caisse); }

    int caisse_;
    QString nomChoisi_;
    QString nomDeLaLigne_;
};

enum class SuiteCase : Byte { Choisir, Retirer };

std::optional<SuiteCase> askAboutSlot()
{
    constexpr int confirmed = 100;
    SuiteCase suite = SuiteCase::Choisir;
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind(200, 1, suite);
    return OuvreEcran(CaseOccupee, contexte) == confirmed ? std::optional(suite) : std::nullopt;
}

} // namespace

void RattachementCaisse_L_GereRattachements(int caisse, bool modifiable)
{
    OuvreEcran(Liste,
               std::make_shared<ListeNumeros>(ModeListe::Gestion, caisse, QString(), modifiable));
}

std::optional<Numero> RattachementCaisse_L_ChoisitRattachement(int caisse, const QString& depart)
{
    const auto liste = chooseInList<ListeNumeros>(0, Choix, ModeListe::Choix, caisse, depart);
    return liste ? std::optional(*liste->numero) : std::nullopt;
}

bool rattachementsUtilises(int caisse)
{
    const auto numeros = openFile<Numero>();
    RattachementCaisse_PoseCle(*numeros, caisse, {});
    for (const Numero& numero : recordsOf(numeros, 1, &Numero::KE_Caisse)) {
        if (premierEmploi(numero))
            return true;
    }
    return false;
}

ValueRef RattachementCaisse_ResoutChamp(CasesRattachement& cases, int numero)
{
    const int rang = numero % 10 - 1;
    if (rang < 0 || rang >= nbCasesRattachement)
        return {};
    switch (numero / 10) {
    case 0:
        return cases[rang].KE_Caisse;
    case 1:
        return cases[rang].RC_NumRattachement;
    case 2:
        return cases[rang].RC_Intitule;
    default:
        return {};
    }
}

bool RattachementCaisse_ChoisitPourCase(int numero, CasesRattachement& cases)
{
    if (numero < 1 || numero > nbCasesRattachement)
        return false;
    Numero& slot = cases[numero - 1];
    const auto suite = slot.IdRattachementCaisse == 0 ? SuiteCase::Choisir : askAboutSlot();
    if (suite == SuiteCase::Retirer)
        slot = {};
    if (suite != SuiteCase::Choisir)
        return suite.has_value();

    const auto choisi =
        RattachementCaisse_L_ChoisitRattachement(slot.KE_Caisse, slot.RC_NumRattachement);
    if (!choisi || std::ranges::any_of(cases, [&](const Numero& other) {
            return other.IdRattachementCaisse == choisi->IdRattachementCaisse;
        }))
        return false;
    slot = *choisi;
    return true;
}

void declareFundAttachmentSamples()
{
    declareScreenSample(Liste, [] { RattachementCaisse_L_GereRattachements(1); });
    declareScreenSample(Choix, [] { RattachementCaisse_L_ChoisitRattachement(0, {}); });
    declareScreenSample(CaseOccupee, askAboutSlot);
    declareScreenSample(FicheNumero, [] {
        openFiche<FicheRattachement>(FicheNumero, OptionsFiche{.mode = ModeFiche::Creation}, 1);
    });
}

} // namespace ravo
