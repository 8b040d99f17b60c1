// The declarations of the company: the workplace from which they are computed, corrected, printed
// and sent.
#include "features/ducs/screens/ducs_screens.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/lookups.h"
#include "core/platform/paths.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "features/company/establishments/establishments.h"
#include "features/company/establishments/fund_attachments.h"
#include "features/ducs/rules/ducs_annual.h"
#include "features/ducs/rules/ducs_headers.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/screens/ducs_fields.h"
#include "features/ducs/screens/ducs_generation.h"
#include "features/funds/funds.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/computed_texts.h"
#include "toolkit/fields/addresses.h"
#include "toolkit/screens/bars/explorer_bar.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/deletion.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {

constexpr int traitement = 186;
constexpr int traitementSuppression = 2500;
constexpr int messageDeclarationImpossible = 195;
constexpr int messageSansRattachement = 6400;
constexpr int messageDocumentAbsent = 6407;
constexpr int messageEchec = 6403;

// A declaration that the user asks for by its establishment, fund and period; or, from a model, the
// key of its copy.
class NouvelleDeclaration : public ContexteStandard {
public:
    explicit NouvelleDeclaration(const F_DUCS1* modele) : modele_(modele)
    {
        annee_ = parametresPaie().PP_AnneeEnCours;
        mois_ = Byte(parametresPaie().PP_MoisEnCours);
        trimestre_ = Byte(NumeroTrimestre(mois_, false));
        if (modele)
            startFrom(*modele);
        bindRecord(entete, "declaration");
        bind("genre", genre_);
        bind("mois", mois_);
        bind("trimestre", trimestre_);
        bind("annee", annee_);
        bind("edi", edi_);
        bindTexts(*this, 200, [this](int numero) {
            return numero == 1 ? nomEtablissement(entete.ET_Etablissement)
                               : nomDeLaCaisse(entete.EC_Caisse);
        });
        declareFields();
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return create(); });
        FIN_STD_DeclareCommande(Commande::Fermer, [this] { return leave(); });
    }

    F_DUCS1 entete;

private:
    enum : Byte { Mensuelle, Trimestrielle, Annuelle };

    void startFrom(const F_DUCS1& modele)
    {
        entete = modele;
        entete.NoEnreg = {};
        entete.IdDucs1 = 0;
        const CalendarDate debut = DateDepuisJour(PeriodeDUCS(modele).debut);
        genre_ = Byte(int(genreDeDeclaration(modele)) - 1);
        annee_ = widenYear(modele.D1_Annee);
        mois_ = Byte(debut.mois);
        trimestre_ = modele.D1_Trimestre != 0 ? modele.D1_Trimestre : Byte(1);
        edi_ = !isPaper(modele.D1_TypeDUCS);
    }

    void declareFields()
    {
        onValidate(entete.ET_Etablissement, [this](FieldCall& call) {
            if (!accepts(controlCode(call, NatureCode::Etablissement)) ||
                !isAttached(call.value.text(), entete.EC_Caisse))
                return Answer::No;
            const auto etablissements = openFile<F_ETA>();
            if (call.changed() && ChercheEtablissement(etablissements, call.value.text()))
                entete.ET_CodeAPE = etablissements->ET_APE;
            return Answer::YesRedisplay;
        });
        onValidate(entete.EC_Caisse, [this](FieldCall& call) {
            if (!saisieCaisse(call) ||
                !isAttached(entete.ET_Etablissement, int(call.value.integer())))
                return Answer::No;
            return Answer::YesRedisplay;
        });
        onValidate(genre_, [](FieldCall&) { return Answer::YesRedisplay; });
        visibleIf(mois_, [this] { return genre_ == Mensuelle; });
        visibleIf(trimestre_, [this] { return genre_ == Trimestrielle; });
    }

    static bool isAttached(const QString& etablissement, int caisse)
    {
        if (etablissement.trimmed().isEmpty() || caisse == 0)
            return true;
        const auto rattachements = openFile<F_ETC>();
        PrepareCleAdresseOrganismeNumero(*rattachements, etablissement, caisse);
        if (found(SCHERCHER(rattachements, 2)))
            return true;
        MAIN_AfficheMessage(Boite::Information, messageSansRattachement);
        return false;
    }

    bool isStarted() const { return !entete.ET_Etablissement.isBlank() && entete.EC_Caisse != 0; }

    ScreenAnswer create()
    {
        entete.D1_Annee = Byte(annee_ % 100);
        entete.D1_Trimestre = genre_ == Annuelle        ? Byte(0)
                              : genre_ == Trimestrielle ? trimestre_
                                                        : Byte(NumeroTrimestre(mois_, false));
        entete.D1_Mois = genre_ == Mensuelle ? Byte(MoisDansTrimestre(mois_, false)) : Byte(0);
        entete.D1_TypeDUCS = Byte(edi_ ? TypeDUCS::EDI : TypeDUCS::Papier);
        const bool free = isStarted() && annee_ != 0 && !findDUCS(entete);
        if (free && write())
            return ScreenAnswer::Close;
        MAIN_AfficheMessage(Boite::Information, free ? messageEchec : messageDeclarationImpossible);
        return ScreenAnswer::Stay;
    }

    bool write()
    {
        Transaction transaction;
        DeclarationsPlusLongues longues(entete);
        if (!(modele_ ? dupliqueDUCS(*modele_, entete) : createDUCS(entete)) ||
            !longues.suivent() || !transaction.commit())
            return false;
        ditPlusLongues(longues);
        return true;
    }

    ScreenAnswer leave()
    {
        if (!isStarted() || modele_)
            return ScreenAnswer::Close;
        const int answer = MAIN_AfficheBoite(Boite::Enregistrer);
        return answer == Reponse::Enregistrer  ? create()
               : answer == Reponse::Abandonner ? ScreenAnswer::Close
                                               : ScreenAnswer::Stay;
    }

    const F_DUCS1* modele_;
    Byte genre_ = Mensuelle;
    Byte mois_ = 0;
    Byte trimestre_ = 0;
    Int16 annee_;
    bool edi_ = false;
};

struct Filtres {
    enum { ToutesPeriodes = 200, Mensuelles, Trimestrielles, Annuelles };
    enum { Aucun = 204, CodeAPE, Etablissement, Caisse, Groupe };

    int periode = ToutesPeriodes;
    int selection = Aucun;
    ShortString<5> codeAPE;
    ShortString<5> etablissement;
    int caisse = 0;
    ShortString<28> groupe;

    bool accepts(const F_DUCS1& entete) const
    {
        const GenreDUCS genre = genreDeDeclaration(entete);
        if (periode != ToutesPeriodes && int(genre) != periode - ToutesPeriodes)
            return false;
        switch (selection) {
        case CodeAPE:
            return codeAPE == codeAPEDe(entete);
        case Etablissement:
            return entete.ET_Etablissement == etablissement;
        case Caisse:
            return entete.EC_Caisse == caisse;
        case Groupe:
            return entete.D1_GroupeInterne == groupe;
        default:
            return true;
        }
    }
};

class ListeDUCS : public ContexteListe {
public:
    ListeDUCS()
    {
        FSS_L_InitContexteListe({.fichier = declaration_, .requete = requeteListe});
        bind("periode", periode_);
        bind("caisse", caisse_);
        bind("etablissement", etablissement_);
        bind("ape", ape_);
        bind("forme", forme_);
        bind("neant", neant_);
        bind("regroupee", regroupee_);
        bind("aPayer", aPayer_);
        bind("codeAPE", filtres_.codeAPE);
        bind("groupeInterne", filtres_.groupe);
        onListCommand(Commande::Creer, [this] { create(nullptr); });
        onListCommand(Commande::Modifier, DUCS_G2_SaisitDeclaration);
        onListCommand(Commande::Dupliquer, Needs::Row, [this] {
            const F_DUCS1 modele = *declaration_;
            create(&modele);
        });
        onListCommand(Commande::Supprimer, [this] { remove(); });
        onListCommand(Purger, Needs::Nothing, DUCS_P_PurgeDeclarations);
        needRightOf(Commande::Supprimer, {Purger});
        declareFilters();
        declareActions();
    }

    void init() override
    {
        ContexteListe::init();
        auto* barre = explorerBar();
        if (!barre)
            return;
        barre->unSeulGroupeOuvert = false;
        barre->LienDisponible = [this](int action) {
            const bool needsRow =
                action == ActionModifier || action == ActionSupprimer || action == ActionDupliquer;
            return !needsRow || nbLignes() > 0;
        };
        barre->ActiveLien = [this](const LienExplorateur& lien) {
            act(lien.command);
            return true;
        };
    }

private:
    static constexpr int requeteListe = 819;
    enum CommandeListe { Purger = 131 };
    // Those of the explorer bar. The screen commands have the same numbers, from 600.
    enum Action {
        Assistant = 10,
        Caisses = 11,
        Guide = 12,
        Codes = 13,
        Calculer = 30,
        ActionCreer = 31,
        ActionModifier = 51,
        ActionSupprimer = 52,
        ActionPurger = 53,
        ActionDupliquer = 54,
        Imprimer = 70,
        ControlerEDI = 71,
        GenererEDI = 90,
    };
    static constexpr int premiereAction = 600;

    TQNExplorerBar* explorerBar()
    {
        return static_cast<TMyMDIChild&>(ecran()).find<TQNExplorerBar>();
    }

    // Row commands go through the list, which checks the rights and stands on the row.
    void act(int action)
    {
        static const std::map<int, int> rowCommands{{ActionCreer, Commande::Creer},
                                                    {ActionModifier, Commande::Modifier},
                                                    {ActionSupprimer, Commande::Supprimer},
                                                    {ActionPurger, Purger},
                                                    {ActionDupliquer, Commande::Dupliquer}};
        const auto row = rowCommands.find(action);
        FIN_STD_EnvoieCommande(ecran(), row != rowCommands.end()
                                            ? Command{Command::Field, row->second}
                                            : Command{Command::Screen, premiereAction + action});
    }

    void declareActions()
    {
        const std::pair<int, std::function<void()>> actions[] = {
            {Assistant, ASSISTDUCS_Lance},
            {Caisses, KES_L_GereCaisses},
            {Guide, [] { openGuide(180); }},
            {Codes, [] { openGuide(181); }},
            {Calculer, DUCS_E_OuvreCalcul},
            {Imprimer, [] { DUCS_X1_LanceGenerationDUCS(GenerationDUCS::Formulaires); }},
            {ControlerEDI, [] { DUCS_X1_LanceGenerationDUCS(GenerationDUCS::Controle); }},
            {GenererEDI, [] { DUCS_X1_LanceGenerationDUCS(GenerationDUCS::EDI); }},
        };
        for (const auto& [action, run] : actions)
            FIN_STD_DeclareCommande(premiereAction + action, [run = run] {
                run();
                return ScreenAnswer::Redisplay;
            });
        needRightOf(Commande::Imprimer, {premiereAction + Imprimer, premiereAction + ControlerEDI,
                                         premiereAction + GenererEDI});
    }

    static void openGuide(int libelle)
    {
        const QString document = LibelleCodeC(libelle);
        if (!openDocument(productPath(document)))
            MAIN_AfficheMessage(Boite::Information, messageDocumentAbsent, document);
    }

    void declareFilters()
    {
        for (int commande = Filtres::ToutesPeriodes; commande <= Filtres::Groupe; ++commande)
            onListCommand(commande, Needs::Nothing, [this, commande] { filter(commande); });
    }

    void filter(int commande)
    {
        if (commande <= Filtres::Annuelles) {
            filtres_.periode = commande;
            return;
        }
        bool chosen = true;
        if (commande == Filtres::CodeAPE) {
            chosen = WINSTD_OuvreEcranStandard(*this, EcranDUCS::FiltreAPE) == Commande::Valider;
        } else if (commande == Filtres::Groupe) {
            chosen = WINSTD_OuvreEcranStandard(*this, EcranDUCS::FiltreGroupe) == Commande::Valider;
        } else if (commande == Filtres::Etablissement) {
            QString code = filtres_.etablissement;
            chosen = ETA_L_ChoisitEtablissement(code);
            filtres_.etablissement = code;
        } else if (commande == Filtres::Caisse) {
            chosen = KES_L_ChoisitCaisse(filtres_.caisse);
        }
        if (chosen)
            filtres_.selection = commande;
    }

    void create(const F_DUCS1* modele)
    {
        const auto nouvelle = std::make_shared<NouvelleDeclaration>(modele);
        OuvreEcran(EcranDUCS::Creation, nouvelle, {.alwaysModal = true});
        if (nouvelle->entete.IdDucs1 == 0)
            return;
        *declaration_ = nouvelle->entete;
        readRecord(declaration_, nouvelle->entete.NoEnreg);
        FSS_L_GardePosition();
        DUCS_G2_SaisitDeclaration({.record = declaration_.recordNumber()});
    }

    void remove()
    {
        const F_DUCS1 entete = *declaration_;
        std::optional<DeclarationsPlusLongues> longues;
        FSS_S_OuvreFiche(*this, declaration_,
                         {.after =
                              [&] {
                                  longues.emplace(entete);
                                  return deleteDUCS(entete) && longues->suivent();
                              },
                          .end = [&] { ditPlusLongues(*longues); },
                          .reserve = [] { return ReserveTraitement(traitementSuppression); },
                          .designation = nomDeLaDeclaration(entete)});
    }

    RowAnswer acceptLigne() override
    {
        return acceptIf(filtres_.accepts(*declaration_) &&
                        (declaration_->ZR_D1_FlagInfosGenerales & 1) == 0);
    }

    void loadLigne() override
    {
        constexpr int tableFormes = 6403;
        periode_ = libellePeriodeDUCS(*declaration_);
        caisse_ = nomDeLaCaisse(declaration_->EC_Caisse);
        etablissement_ = nomEtablissement(declaration_->ET_Etablissement);
        ape_ = codeAPEDe(declaration_);
        forme_ = LibelleCodeTable(tableFormes, isPaper(declaration_->D1_TypeDUCS) ? 1 : 2);
        const QString type = typeDeDeclaration(declaration_->D1_TypeDUCSSpecifique);
        if (!type.isEmpty())
            forme_ += ", " + type;
        neant_ = declaration_->D1_DeclarationNeant ? "*" : "";
        aPayer_ = montantDemande(*declaration_);
        QString organisme =
            readCaisse(declaration_->EC_Caisse).value_or(F_KES()).KE_DUCS_.CodeOrganisme;
        if (!TObjetDUCS::EstConnu(organisme)) {
            const std::vector<F_DUCS2> lignes = lignesDUCS(*declaration_);
            if (!lignes.empty())
                organisme = lignes.front().D2_CodeOrganisme;
        }
        const bool deposited =
            TObjetDUCS::EstURSSAF(organisme) || TObjetDUCS::EstASSEDIC(organisme);
        const ShortString<5> deposant = declaration_->D1_EtablissementDeclarant;
        const bool elsewhere = !deposant.isBlank() && deposant != declaration_->ET_Etablissement;
        regroupee_ = deposited && elsewhere ? "*" : "";
    }

    void ligneChoisie() override
    {
        for (int commande = Filtres::ToutesPeriodes; commande <= Filtres::Groupe; ++commande)
            MENU_CocheCommande(commande == filtres_.periode || commande == filtres_.selection,
                               commande);
        if (auto* barre = explorerBar())
            barre->MetAJourEtats();
    }

    File<F_DUCS1> declaration_ = files().add<F_DUCS1>();
    Filtres filtres_;
    QString periode_;
    QString caisse_;
    QString etablissement_;
    QString ape_;
    QString forme_;
    QString neant_;
    Real aPayer_;
    QString regroupee_; // an establishment deposits it, with those of others
};

} // namespace

void DUCS_L_GereDeclarations()
{
    EXECUTE2_OuvreListe<ListeDUCS>(traitement, EcranDUCS::Liste);
}

void declareDucsListSamples()
{
    declareScreenSample(EcranDUCS::Liste, DUCS_L_GereDeclarations);
    declareScreenSample(EcranDUCS::Creation, [] {
        OuvreEcran(EcranDUCS::Creation, std::make_shared<NouvelleDeclaration>(nullptr));
    });
    for (const int filtre : {EcranDUCS::FiltreAPE, EcranDUCS::FiltreGroupe})
        declareScreenSample(filtre,
                            [filtre] { OuvreEcran(filtre, std::make_shared<ListeDUCS>()); });
}

} // namespace ravo
