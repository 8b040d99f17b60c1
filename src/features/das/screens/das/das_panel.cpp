// The panel of the DAS: prepare, correct, write the file.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/datamodel/records/F_DASHONO.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/platform/settings.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "features/das/rules/das_file.h"
#include "features/das/rules/das_preparation.h"
#include "features/das/rules/das_texts.h"
#include "features/das/screens/das/annual_prints.h"
#include "features/das/screens/das/das_reports.h"
#include "features/das/screens/das/das_screens.h"
#include "features/das/screens/das/declaration_panel.h"
#include "features/das/screens/fees/fee_screens.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

using namespace das_texts;
using namespace EtapeDeclaration;

constexpr int droitPreparer = 16000;
enum Ecran { Panneau = 467, Preparation = 476, Fichier = 353, CompteRenduDAS = 6605 };

class CompteRenduDesAnomalies : public ContexteStandard {
public:
    CompteRenduDesAnomalies(QString conclusion, std::vector<LigneCompteRenduDAS> lignes)
        : conclusion_(std::move(conclusion)), lignes_(std::move(lignes))
    {
        bind("conclusion", conclusion_);
        bind("qui", shown_.qui);
        bind("texte", shown_.texte);
        bind("gravite", shown_.gravite);
        FIN_STD_DeclareCommande(Commande::Imprimer, [this] {
            printCompteRenduDAS(conclusion_, lignes_);
            return ScreenAnswer::Stay;
        });
        MemoryRows::declare(*this, 1, lignes_,
                            [this](const LigneCompteRenduDAS& ligne) { shown_ = ligne; });
    }

private:
    QString conclusion_;
    std::vector<LigneCompteRenduDAS> lignes_;
    LigneCompteRenduDAS shown_;
};

// --- The preparation

class EcranPreparation : public ContexteStandard {
public:
    explicit EcranPreparation(PartieDAS part) : partie_(Byte(part))
    {
        const auto parametres = openFile<F_DAS0>();
        deposant_ =
            ChargeParametresDAS(parametres) && !parametres->D0_EtablissementDeposant.isEmpty()
                ? parametres->D0_EtablissementDeposant
                : parametresSociete().ET_Etablissement;
        declareAnnee(*this, anneesAvant_, [this] { showYear(); });
        bind("debut", debut_);
        bind("fin", fin_);
        bind("partie", partie_);
        bind("deposant", deposant_);
        bind("nomDeposant", nom_);
        onField(deposant_, [this](FieldCall& call) {
            if (call.displaying())
                nom_ = libelleCode(NatureCode::Etablissement, call.value.text());
            return controlCode(call, NatureCode::Etablissement);
        });
        FIN_STD_DeclareCommande(1, [this] {
            if (deposant_.isBlank() || !replaceOtherYear())
                return ScreenAnswer::Stay;
            prepare();
            return ScreenAnswer::Close;
        });
    }

private:
    void showYear()
    {
        const Periode declared = periodeDeclaree(anneesAvant_);
        debut_ = declared.debut;
        fin_ = declared.fin;
    }

    // One year is kept, and takes the place of the other.
    bool replaceOtherYear() const
    {
        const auto parametres = openFile<F_DAS0>();
        const int annee = ChargeParametresDAS(parametres) ? int(parametres->D0_AnneeDeclaree) : 0;
        const int nouvelle = parametresPaie().PP_AnneeEnCours - anneesAvant_;
        const bool prepared = SFINFO(openFile<F_DAS>()).used + SFINFO(openFile<F_DAS2>()).used +
                                  SFINFO(openFile<F_DASHONO>()).used >
                              0;
        return annee == 0 || annee == nouvelle || !prepared || acceptRemplacer(annee);
    }

    void prepare()
    {
        std::vector<LigneCompteRenduDAS> lignes;
        const BilanDAS bilan = prepareDeclaration([&](const AvanceDAS& avance) {
            BilanDAS done = DAS_X2_PrepareDeclaration(
                {.anneesAvant = anneesAvant_,
                 .partie = PartieDAS(partie_),
                 .deposant = deposant_,
                 .avance = avance,
                 .remarque = [&lignes](RemarqueDAS remarque, const QString& qui) {
                     lignes.push_back({qui, LibelleCodeC(Texte::Remarques + int(remarque)), {}});
                 }});
            if (done.issue == BilanDAS::Preparee && done.etablissements != 0 && !noteYearEndStaff())
                done.issue = BilanDAS::Echec;
            return done;
        });
        if (bilan.issue == BilanDAS::Preparee)
            showCompteRenduDAS(LibelleCodeC(Texte::Prepares)
                                   .arg(bilan.salaries)
                                   .arg(bilan.etablissements)
                                   .arg(bilan.honoraires),
                               std::move(lignes));
    }

    // The company's staff at the end of the year, once that is reached.
    bool noteYearEndStaff() const
    {
        if (fin_ != SocieteCourante->DonnePAI().DonneDatesPeriode(-anneesAvant_).fin)
            return true;
        int staff = 0;
        for (const F_DAS2& site : records(openFile<F_DAS2>(), 1))
            staff += site.DE_Effectifs;
        Class_PSC& societe = SocieteCourante->DonnePSC();
        societe.Charge();
        societe.FixeEffectif3112(staff);
        return societe.Sauve();
    }

    Byte anneesAvant_ = 0;
    Day debut_, fin_; // of the pay that is declared
    Byte partie_;
    ShortString<5> deposant_;
    QString nom_;
};

// --- The file

class EcranFichier : public ContexteStandard {
public:
    explicit EcranFichier(bool blocsCourts) : blocsCourts_(blocsCourts)
    {
        if (ChargeParametresDAS(parametres_) && parametres_->D0_NoSiret.isBlank())
            parametres_->D0_NoSiret = parametresSociete().PS_Siret;
        bindRecord(*parametres_);
        bind("mode", mode_);
        bind("texte", texte_);
        bind("parEtablissement", parEtablissement_);
        bind("ajouter", ajouter_);
        bind("support", support_);
        visibleIf(support_, [this] { return blocsCourts_; });
        FIN_STD_DeclareCommande(1, [this] { return write(); });
    }

private:
    ScreenAnswer write()
    {
        const Reservation reservation = ReserveSocieteExclusive();
        if (!reservation)
            return ScreenAnswer::Stay;
        if (!written(SMODIFIER(parametres_))) {
            MAIN_AfficheMessage(Boite::Information, OperationEchouee);
            return ScreenAnswer::Stay;
        }
        userSettings().setValue(emetteurs, parEtablissement_);
        FichierDAS fichier = build();
        if (!fichier.refus.isEmpty()) {
            refuseDeclaration(fichier.refus);
            return ScreenAnswer::Stay;
        }
        if (fichier.salaries != 0 && !acceptPaiesChangees(DAS_X2_PaiesChangees))
            return ScreenAnswer::Stay;
        const auto ajoute = [&](const QByteArray& existant) {
            return BDAS_G_AjouteAuFichier(existant, fichier, blocsCourts_);
        };
        QString path = BDAS_G_CheminFichier(blocsCourts_);
        if (!writeDeclaration(path, fichier, ajouter_ ? AjouteAuFichier(ajoute) : nullptr,
                              [this](const QByteArray& contenu, const QString& ou) {
                                  return BDAS_G_EcritFichier(contenu, ou, blocsCourts_);
                              }))
            return ScreenAnswer::Stay;
        std::vector<LigneCompteRenduDAS> lignes;
        for (const RemarqueFichierDAS& each : fichier.remarques)
            lignes.push_back({each.qui, each.texte, libelleGravite(each.gravite)});
        showCompteRenduDAS(
            LibelleCodeC(Texte::Ecrit).arg(path).arg(fichier.salaries).arg(fichier.beneficiaires),
            std::move(lignes));
        if (!blocsCourts_)
            BORDAS_E_Imprime(fichier);
        return ScreenAnswer::Close;
    }

    FichierDAS build() const
    {
        const Sablier wait;
        return BDAS_G_ConstruitFichier({.mode = ModeDAS(mode_),
                                        .blocsCourts = blocsCourts_,
                                        .support = support_,
                                        .siret = parametres_->D0_NoSiret,
                                        .nom = parametres_->SA_Nom,
                                        .prenom = parametres_->SA_Prenom,
                                        .renseignements = parametres_->D0_RenseignementDivers,
                                        .texte = texte_,
                                        .emetteurParEtablissement = parEtablissement_});
    }

    static constexpr auto emetteurs = "DAS/EmetteurParEtablissement";

    const bool blocsCourts_;
    const File<F_DAS0> parametres_ = files().add<F_DAS0>();
    Byte mode_ = Byte(ModeDAS::Tous);
    ShortString<60> texte_;
    Byte support_ = 0;
    bool ajouter_ = false;
    bool parEtablissement_ = userSettings().value(emetteurs).toBool();
};

// --- The panel

class EcranPanneau : public PanneauDeclaration {
public:
    EcranPanneau()
    {
        showEtape("salaries", {SalariesPrepares, SalariesCorriges});
        showEtape("etablissements", {EtablissementsPrepares, EtablissementsCorriges});
        showEtape("honoraires", {HonorairesPrepares});
        showEtape("fichier", {.etape = DASEcrite, .fichier = true, .precision = [this] {
                                  return LibelleCodeC(parametres_->D0_TypeFichierGenere == 2
                                                          ? Texte::BlocsCourts
                                                          : Texte::BlocsComplets);
                              }});
        const std::pair<int, PartieDAS> parts[] = {{208, PartieDAS::Toutes},
                                                   {200, PartieDAS::Salaries},
                                                   {201, PartieDAS::Etablissements},
                                                   {211, PartieDAS::Honoraires}};
        for (const auto& [command, part] : parts)
            declare(
                command, {}, [part] { DAS_X1_LancePreparation(part); }, droitPreparer);
        declare(202, {SalariesPrepares}, DAS_L_OuvreListe);
        declare(203, {EtablissementsPrepares}, DAS_L2_OuvreListe);
        declare(204, {SalariesPrepares}, [] { LanceEditionParNumero(GenreEdition::DasSalaries); });
        declare(205, {SalariesPrepares, EtablissementsPrepares},
                [] { LanceEditionParNumero(GenreEdition::DasSocieteEtablissement); });
        declare(206, {SalariesPrepares, EtablissementsPrepares},
                [] { LanceEditionParNumero(GenreEdition::DasSociete); });
        declare(212, {HonorairesPrepares}, DASHONO_L_OuvreListe);
        declare(213, {HonorairesPrepares}, [] { HONO_E_LanceEcran(true); });
        for (const bool blocsCourts : {false, true})
            declare(blocsCourts ? 209 : 207, {SalariesPrepares, EtablissementsPrepares},
                    [blocsCourts] { BDAS_G_Transfert(blocsCourts); });
        refresh();
    }

private:
    std::span<const TDateHeure> etapes() override
    {
        if (!ChargeParametresDAS(parametres_))
            *parametres_ = {};
        return parametres_->DO_.DateHeure;
    }

    const File<F_DAS0> parametres_ = files().add<F_DAS0>();
};

} // namespace

bool acceptRemplacer(int annee)
{
    return MAIN_AfficheBoite(Boite::Question, programText(u"DASANN").arg(annee).arg(
                                                  parametresPaie().PP_AnneeEnCours)) ==
           Reponse::Oui;
}

BilanDAS prepareDeclaration(const std::function<BilanDAS(const AvanceDAS&)>& prepare)
{
    const Reservation reservation = ReserveSocieteExclusive();
    if (!reservation)
        return {.issue = BilanDAS::Interrompue};
    BilanDAS bilan;
    {
        const Sablier wait;
        std::optional<Progress> progress;
        bilan = prepare([&progress](const F_SAL&, int total) {
            if (!progress)
                progress.emplace(LibelleCodeC(Texte::Preparation), total);
            return progress->step();
        });
    }
    if (bilan.issue == BilanDAS::Echec)
        MAIN_AfficheMessage(Boite::Information, OperationEchouee);
    return bilan;
}

void showCompteRenduDAS(const QString& conclusion, std::vector<LigneCompteRenduDAS> lignes)
{
    OuvreEcran(
        CompteRenduDAS,
        std::make_shared<CompteRenduDesAnomalies>(accordeEnNombre(conclusion), std::move(lignes)),
        {.alwaysModal = true});
}

void DAS_X1_LancePreparation(PartieDAS partie)
{
    OuvreEcran(Preparation, std::make_shared<EcranPreparation>(partie));
}

void BDAS_G_Transfert(bool blocsCourts)
{
    OuvreEcran(Fichier, std::make_shared<EcranFichier>(blocsCourts));
}

void LDAS_G_OuvrePanneau()
{
    std::shared_ptr<EcranPanneau> panneau;
    {
        // Another workstation may be creating the parameters.
        constexpr int parametres = 2011;
        const Reservation reservation = ReserveFonction(parametres);
        if (!reservation)
            return;
        panneau = std::make_shared<EcranPanneau>();
    }
    OuvreEcran(Panneau, panneau);
}

void declareDasRecordSamples();

void registerDas()
{
    using enum Prealable;
    registerCommand({.numero = CommandeDAS::Panneau,
                     .prealables = {FermerTout, Societe},
                     .besoin = Besoin::SocieteSeule,
                     .travaux = {Travail::PanneauDAS},
                     .run = LDAS_G_OuvrePanneau,
                     .droit = 20000});
    registerCommand({.numero = CommandeDAS::Preparer,
                     .prealables = {Societe},
                     .besoin = Besoin::SocieteSeule,
                     .travaux = {Travail::Seul},
                     .run = [] { DAS_X1_LancePreparation(PartieDAS::Toutes); },
                     .droit = droitPreparer});
    registerCommand({.numero = CommandeDAS::Salaries,
                     .prealables = {Societe},
                     .besoin = Besoin::SocieteSeule,
                     .run = DAS_L_OuvreListe});
    registerCommand({.numero = CommandeDAS::Etablissements,
                     .prealables = {Societe},
                     .besoin = Besoin::SocieteSeule,
                     .run = DAS_L2_OuvreListe});
    constexpr int ecran = 6607;
    registerReport(
        161, {GenreEdition::DasSalaries, ecran, 0, "DASSALARIES", fabriqueDe<TObjetDasSalaries>});
    registerReport(162, {GenreEdition::DasSociete,
                         ecran,
                         0,
                         "DASTOTAUX",
                         fabriqueDe<TObjetDasSociete>,
                         {.sansSalarie = true}});
    registerReport(169, {GenreEdition::DasSocieteEtablissement, ecran, 0, "DASETABLIS",
                         fabriqueDe<TObjetDasSocieteEtablissement>});
    declareScreenSample(Panneau, LDAS_G_OuvrePanneau);
    declareScreenSample(Preparation, [] { DAS_X1_LancePreparation(PartieDAS::Toutes); });
    declareScreenSample(Fichier, [] { BDAS_G_Transfert(true); });
    declareScreenSample(CompteRenduDAS, [] {
        showCompteRenduDAS("Rien", {{"0001 MARTIN", "Zone non renseignée : Emploi", "2"}});
    });
    declareDasRecordSamples();
}

} // namespace ravo
