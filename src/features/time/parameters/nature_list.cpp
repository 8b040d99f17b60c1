#include "features/time/parameters/natures.h"

#include "core/datamodel/events/event_creation.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/events/time_tables.h"
#include "core/platform/switches.h"
#include "core/session/choosers.h"
#include "core/session/commands.h"
#include "toolkit/common/breakdowns.h"
#include "toolkit/common/plan_flags_column.h"
#include "toolkit/common/record_use.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/command_states.h"

namespace ravo {

namespace {

constexpr int traitement = 222;
constexpr int droitCreation = 22201;
constexpr int reservationTables = 2252;
constexpr int reservationSuppression = 2212;
constexpr int reservationVentilation = 2026;
constexpr int Ventiler = 212;
enum Ecran { Edition = 567, ListeACocher = 895, Liste = 898, FicheNature = 1093 };
enum CommandePlan { Transmise = 232, Standard = 233, Protegee = 236, EffacerStandard = 237 };

class ListeNatures : public ContexteListe {
public:
    const File<F_GHR> nature = files().add<F_GHR>();

    ListeNatures(ModeListe mode, const QString& code = {}, FiltreNature filtre = {},
                 EnsembleMarques* exclues = nullptr)
        : filtre_(std::move(filtre))
    {
        PrepareCleNatureEvenement(*nature, code);
        FSS_L_InitContexteListe(
            {.fichier = nature, .mode = mode, .marques = exclues, .inverse = true});
        FSS_L_DeclareRecherche(nature->NE_Code, nature->NE_Intitule);
        bind("sousType", sousType_);
        bind("alimente", alimente_);
        bind(groupeDuPlan, champDuPlan, indicateur_);
        if (mode == ModeListe::Gestion && !exclues)
            declareCommands();
    }

    void init() override
    {
        ContexteListe::init();
        if (maintenanceDuPlan() || diagnosticMode())
            addColonneDuPlan(*this);
        for (const int commande : {Transmise, Standard, Protegee, EffacerStandard})
            MENU_RetireCommande(!maintenanceDuPlan(), commande);
    }

private:
    bool has(Byte flag) const { return nature->ZR_NE_FlagInfosGenerales & flag; }

    RowAnswer acceptLigne() override
    {
        return acceptIf(!isStub(nature->ZR_NE_FlagInfosGenerales) &&
                        (!filtre_ || filtre_(*nature)));
    }

    void loadLigne() override
    {
        indicateur_ = has(IndicateurPlan::Standard) ? "N" : "";
        sousType_ = libelleSousType(nature->NE_TypeNombre, nature->NE_SousType);
        const CumulsDeNature lignes = GHR_M_LitCumuls(nature->NE_Code);
        QStringList cibles;
        for (const F_ACUMULERGHR& cumul : lignes.cumuls)
            cibles << titreDuCumul(cumul.ACG_Constante);
        if (lignes.rubrique.ACG_Rubrique != 0)
            cibles << programText(u"TPSRBQ").arg(lignes.rubrique.ACG_Rubrique.get());
        alimente_ = cibles.size() <= 2
                        ? cibles.join(", ")
                        : QString("%1 et %2 autres").arg(cibles.front()).arg(cibles.size() - 1);
    }

    QString titreDuCumul(int numero)
    {
        const auto donnees = donneesDePaie(*this);
        const F_CST* constante = donnees->constanteDuCumul(numero);
        return constante ? constante->CT_Intitule.text() : programText(u"TPSCUM").arg(numero);
    }

    void ligneChoisie() override
    {
        MENU_CocheCommande(has(IndicateurPlan::Transmis), Transmise);
        MENU_CocheCommande(has(IndicateurPlan::Standard), Standard);
        MENU_CocheCommande(has(IndicateurPlan::Retire), Protegee);
    }

    void declareCommands()
    {
        onListCommand({Commande::Creer, Commande::Modifier, Commande::Dupliquer},
                      [](const OptionsFiche& options) {
                          if (options.mode == ModeFiche::Modification || requirePlanModifiable())
                              GHR_M_OuvreFiche(options);
                      });
        onListCommand(Commande::Imprimer, GHR_M_LanceEdition);
        onListCommand(Commande::Supprimer, [this] { remove(); });
        onListCommand(Ventiler, [this] {
            if (const Reservation reservation = ReserveFiche(*this, reservationVentilation))
                ANA_VentilationEntite(GenreVentilation::Nature, nature->NE_Code);
        });

        constexpr auto flags = &F_GHR::ZR_NE_FlagInfosGenerales;
        const auto toggles = [this](int commande, Byte flag) {
            onListCommand(commande, [=, this] { basculeIndicateur(nature, flags, flag, nullptr); });
        };
        toggles(Transmise, IndicateurPlan::Transmis);
        toggles(Standard, IndicateurPlan::Standard);
        toggles(Protegee, IndicateurPlan::Retire);
        onListCommand(EffacerStandard, [this] {
            setIndicateur(nature, flags, IndicateurPlan::Standard, false,
                          [this] { return has(IndicateurPlan::Standard); });
        });
        needRightOf(Commande::Modifier, {Ventiler, Transmise, Standard, Protegee, EffacerStandard});
    }

    void remove()
    {
        if (!requirePlanModifiable())
            return;
        const Reservation tables = ReserveTraitementListe(reservationTables);
        if (!tables)
            return;
        const F_GHR supprimee = *nature;
        FSS_S_OuvreFiche(*this, nature,
                         {.test = [&] { return GHR_M_TestSuppression(supprimee); },
                          .after = [&] { return GHR_M_SupprimeLiens(supprimee.NE_Code); },
                          .reserve = [] { return ReserveTraitement(reservationSuppression); },
                          .testFirst = true});
    }

    FiltreNature filtre_;
    QString sousType_;
    QString alimente_;
    QString indicateur_;
};

void manageNatures()
{
    EXECUTE2_OuvreListe<ListeNatures>(traitement, Liste, ModeListe::Gestion);
}

bool chooseCode(const DemandeCode& demande)
{
    const auto tested = demande.owner.files().add<F_GHR>();
    QString code = demande.code.text();
    const bool chosen = GHR_M_ChoisitElement(code, [&](const F_GHR& nature) {
        *tested = nature;
        return !demande.accepte || demande.accepte();
    });
    return chosen && demande.code.setText(code);
}

} // namespace

bool GHR_M_ChoisitElement(QString& code, const FiltreNature& filtre)
{
    // Whoever may enter an event may pick its nature.
    const auto liste = chooseInList<ListeNatures>(0, Liste, ModeListe::Choix, code, filtre);
    if (liste)
        code = liste->nature->NE_Code;
    return bool(liste);
}

void GHR_M_ExclutDesNatures(QStringList& exclues, const FiltreNature& filtre)
{
    const auto natures = openFile<F_GHR>();
    EnsembleMarques marques;
    for (const F_GHR& nature : records(natures, 1)) {
        if (exclues.contains(nature.NE_Code.text()))
            marques.add(natures.recordNumber());
    }
    chooseInList<ListeNatures>(0, ListeACocher, ModeListe::Gestion, QString(), filtre, &marques);
    exclues.clear();
    for (const F_GHR& nature : records(natures, 1)) {
        if (marques.contains(natures.recordNumber()))
            exclues << nature.NE_Code;
    }
}

bool GHR_M_FiltreArrets(const F_GHR& nature)
{
    return nature.NE_ArretsDeTravail;
}

FiltreNature naturesAvec(int option)
{
    return [option](const F_GHR& nature) { return nature.NE_BaseDeCalcul.test(option); };
}

void registerNatures()
{
    const auto cree = [] { GHR_M_OuvreFiche({.mode = ModeFiche::Creation}); };
    registerCommand({.numero = traitement,
                     .besoin = Besoin::SocieteOuPlan,
                     .travaux = {Travail::Planning},
                     .run = manageNatures});
    registerCommand({.numero = droitCreation, .run = cree, .droit = droitCreation});
    registerChooser(
        NatureCode::NatureEvenement,
        {.cherche =
             [](const DemandeCode& demande) {
                 const auto natures = demande.owner.files().add<F_GHR>();
                 PrepareCleNatureEvenement(*natures, demande.code.text());
                 return found(SCHERCHER(natures, 1)) && takeSpelling(demande, natures->NE_Code);
             },
         .choisit = chooseCode,
         .cree = onTextCode([](QString& code, int) { GHR_M_CreeNature(code); }),
         .droitCreation = [](int) { return planEnLectureSeule() ? -1 : droitCreation; }});

    declareScreenSample(Liste, manageNatures);
    declareScreenSample(ListeACocher, [] {
        QStringList exclues{"0100"};
        GHR_M_ExclutDesNatures(exclues, {});
    });
    declareScreenSample(FicheNature, [] {
        GHR_M_OuvreFiche({.record = readItsNature("1100").value_or(F_GHR()).NoEnreg});
    });
    declareScreenSample(Edition, GHR_M_LanceEdition);
}

} // namespace ravo
