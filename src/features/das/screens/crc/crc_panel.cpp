// The panel of the pension funds' declarations: prepare, correct, write the file.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_CRC0.h"
#include "core/datamodel/records/F_CRC2.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/tables/funds.h"
#include "core/runtime/dates.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "features/das/rules/crc_file.h"
#include "features/das/rules/das_texts.h"
#include "features/das/screens/crc/crc_screens.h"
#include "features/das/screens/das/annual_prints.h"
#include "features/das/screens/das/das_screens.h"
#include "features/das/screens/das/declaration_panel.h"
#include "features/parameters/constants/constant_codes.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/common/field_rules.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

using namespace das_texts;
using namespace EtapeDeclaration;

enum Ecran { Panneau = 626, Preparation = 627, Fichier = 638, Durees = 653 };
constexpr int droit = 23800;
constexpr int droitModifier = droit + 2;

// A fund, with its name and the numbers that it gave the company.
class EcranCaisse : public ContexteStandard {
protected:
    EcranCaisse()
    {
        bind("caisse", caisse_);
        bind("nomCaisse", nom_);
        bind("codeInstitution", codeInstitution_);
        bind("institution", institution_);
        bind("contrat", contrat_);
        // That of the last preparation, else the first pension fund, else the first one.
        const auto lines = openFile<F_CRC2>();
        int wanted = hasRecord(SPREMIERE(lines, 1)) ? int(lines->RE_NoCaisse) : 0;
        for (const F_KES& caisse : records(openFile<F_KES>(), 1)) {
            if (wanted == 0 && caisse.KE_NatureOrganisme == NatureCaisse::Retraite)
                wanted = caisse.KE_Code;
            if (caisse_ == 0 || caisse.KE_Code == wanted)
                take(caisse);
        }
        onValidate(caisse_, [this](FieldCall& call) {
            const auto caisse = saisieCaisse(call);
            if (!caisse || caisse->KE_Code == 0 ||
                (caisse->KE_Code != caisse_ && !accepte(*caisse)))
                return Answer::No;
            take(*caisse);
            return Answer::YesRedisplay;
        });
    }

    // Another fund than the one that the screen shows.
    virtual bool accepte(const F_KES& /*caisse*/) const { return true; }

    void take(const F_KES& caisse)
    {
        caisse_ = caisse.KE_Code;
        nom_ = caisse.KE_Intitule1;
        contrat_ = caisse.KE_No_Affiliation.text().left(decltype(contrat_)::capacity);
        institution_.clear();
        // What was given when its lines were prepared.
        const auto lines = openFile<F_CRC2>();
        CRC_CleLigneEtablissement(lines, caisse.KE_Code, {});
        if (hasRecord(SCHERCHER(lines, 1)) && lines->RE_NoCaisse == caisse.KE_Code) {
            institution_ = lines->RE_Numero_I;
            if (!lines->RE_NumeroContratSoc_I.isBlank())
                contrat_ = lines->RE_NumeroContratSoc_I;
        }
    }

    Int16 caisse_;
    QString nom_;
    ShortString<1> codeInstitution_;
    ShortString<4> institution_;
    ShortString<13> contrat_;
};

class EcranPreparation : public EcranCaisse {
public:
    explicit EcranPreparation(PartieDAS partie) : partie_(partie)
    {
        declareAnnee(*this, anneesAvant_, [this] { showYear(); });
        bind("debut", debut_);
        bind("fin", fin_);
        constexpr int champDate = 2;
        onValidate(champDate, [this](FieldCall& call) {
            return yesIf(dateInOrder(typedDate(call), annee_.debut, annee_.fin));
        });
        FIN_STD_DeclareCommande(1, [this] {
            if (!dateInOrder(fin_, debut_) || !replaceOtherYear())
                return ScreenAnswer::Stay;
            prepare();
            return ScreenAnswer::Close;
        });
    }

private:
    void showYear()
    {
        annee_ = periodeDeclaree(anneesAvant_);
        debut_ = annee_.debut;
        fin_ = annee_.fin;
    }

    // A fund has the lines of one year, which take the place of the other's.
    bool replaceOtherYear() const
    {
        for (const F_CRC& line : records(openFile<F_CRC>(), 1)) {
            const int ago = line.RS_NoCaisse == caisse_ ? anneesDepuis(line) : anneesAvant_;
            if (ago != anneesAvant_)
                return acceptRemplacer(parametresPaie().PP_AnneeEnCours - ago);
        }
        return true;
    }

    void prepare()
    {
        std::vector<LigneCompteRenduDAS> lignes;
        const BilanDAS bilan = prepareDeclaration([&](const AvanceDAS& avance) {
            return CRC_X_LancePreparation(
                {.anneesAvant = anneesAvant_,
                 .partie = partie_,
                 .caisse = caisse_,
                 .periode = {debut_, fin_},
                 .codeInstitution = codeInstitution_,
                 .institution = institution_,
                 .contrat = contrat_,
                 .avance = avance,
                 .sansMontant =
                     [&lignes](const QString& qui) {
                         lignes.push_back({qui, LibelleCodeC(Texte::SansMontant), {}});
                     },
                 .nonCalcule =
                     [&lignes](const QString& qui) {
                         const int remarque = Texte::Remarques + int(RemarqueDAS::NonCalcule);
                         lignes.push_back({qui, LibelleCodeC(remarque), {}});
                     }});
        });
        if (bilan.issue == BilanDAS::Preparee)
            showCompteRenduDAS(LibelleCodeC(Texte::CaissePreparee)
                                   .arg(nom_)
                                   .arg(bilan.salaries)
                                   .arg(bilan.etablissements),
                               std::move(lignes));
    }

    const PartieDAS partie_;
    Byte anneesAvant_ = 0;
    Periode annee_;
    Day debut_;
    Day fin_;
};

class EcranFichier : public EcranCaisse {
public:
    EcranFichier()
    {
        if (hasRecord(SPREMIERE(parametres_, 1)) && parametres_->R0_NoSiret.isBlank())
            parametres_->R0_NoSiret = parametresSociete().PS_Siret;
        codeInstitution_ = parametres_->R0_CodeInstitution;
        bindRecord(*parametres_);
        bind("entete", entete_);
        bind("ajouter", ajouter_);
        FIN_STD_DeclareCommande(1, [this] { return write(); });
    }

private:
    bool accepte(const F_KES& caisse) const override
    {
        const auto lines = openFile<F_CRC>();
        CRC_CleLigneSalarie(lines, caisse.KE_Code, {}, {}, 0, 0, {});
        if (hasRecord(SCHERCHER(lines, 1)) && lines->RS_NoCaisse == caisse.KE_Code)
            return true;
        refuseDeclaration(LibelleCodeC(Texte::CaisseNonPreparee));
        return false;
    }

    ScreenAnswer write()
    {
        const Reservation reservation = ReserveSocieteExclusive();
        if (!reservation)
            return ScreenAnswer::Stay;
        parametres_->R0_CodeInstitution = codeInstitution_;
        parametres_->R0_NoInstitution =
            institution_.text().left(decltype(parametres_->R0_NoInstitution)::capacity);
        parametres_->R0_NoContratSoc = contrat_;
        if (!written(SMODIFIER(parametres_))) {
            MAIN_AfficheMessage(Boite::Information, OperationEchouee);
            return ScreenAnswer::Stay;
        }
        FichierDAS fichier =
            BCRC_G_ConstruitFichier({.caisse = caisse_,
                                     .siret = parametres_->R0_NoSiret,
                                     .nom = parametres_->SA_Nom,
                                     .prenom = parametres_->SA_Prenom,
                                     .renseignements = parametres_->R0_Renseignement,
                                     .institution = institution_,
                                     .contrat = contrat_,
                                     .codeEntete = entete_.text().leftJustified(1)[0]});
        if (!fichier.refus.isEmpty()) {
            refuseDeclaration(fichier.refus);
            return ScreenAnswer::Stay;
        }
        if (!acceptPaiesChangees([this] { return CRC_X_PaiesChangees(caisse_); }))
            return ScreenAnswer::Stay;
        const auto ajoute = [&fichier](const QByteArray& existant) {
            return BCRC_G_AjouteAuFichier(existant, fichier);
        };
        QString path = BCRC_G_CheminFichier(caisse_);
        if (!writeDeclaration(path, fichier, ajouter_ ? AjouteAuFichier(ajoute) : nullptr,
                              BCRC_G_EcritFichier))
            return ScreenAnswer::Stay;
        std::vector<LigneCompteRenduDAS> lignes;
        for (const RemarqueFichierDAS& each : fichier.remarques)
            lignes.push_back({each.qui, each.texte, libelleGravite(each.gravite)});
        showCompteRenduDAS(LibelleCodeC(Texte::CaisseEcrite)
                               .arg(path)
                               .arg(fichier.salaries)
                               .arg(fichier.etablissements),
                           std::move(lignes));
        printBordereauDeCaisse(nom_, fichier);
        return ScreenAnswer::Close;
    }

    const File<F_CRC0> parametres_ = files().add<F_CRC0>();
    ShortString<1> entete_ = "6";
    bool ajouter_ = false;
};

// How long a sickness, a working time and an unemployment last, as constants or numbers.
class EcranDurees : public ContexteStandard {
public:
    EcranDurees()
    {
        if (!hasRecord(SPREMIERE(parametres_, 1)))
            *parametres_ = {};
        bindRecord(*parametres_);
        constexpr int champDuree = 1;
        onValidate(champDuree, [](FieldCall& call) {
            const Answer answer = CST_ControleCodeConstante(call);
            const Operand* typed = call.value.operand();
            return typed && (typed->isCode() || typed->value() != 0) ? answer : Answer::No;
        });
        FIN_STD_DeclareCommande(1, [this] {
            if (written(parametres_->NoEnreg == 0 ? SCREER(parametres_) : SMODIFIER(parametres_)))
                return ScreenAnswer::Close;
            MAIN_AfficheMessage(Boite::Information, OperationEchouee);
            return ScreenAnswer::Stay;
        });
    }

private:
    const File<F_CRC0> parametres_ = files().add<F_CRC0>();
};

class EcranPanneau : public PanneauDeclaration {
public:
    EcranPanneau()
    {
        showEtape("salaries", {SalariesPrepares, SalariesCorriges});
        showEtape("etablissements", {EtablissementsPrepares, EtablissementsCorriges});
        showEtape("fichier", {.etape = CRCEcrite, .fichier = true});
        const std::pair<int, PartieDAS> parts[] = {
            {208, PartieDAS::Toutes}, {200, PartieDAS::Salaries}, {201, PartieDAS::Etablissements}};
        for (const auto& [command, part] : parts)
            declare(
                command, {},
                [part] { OuvreEcran(Preparation, std::make_shared<EcranPreparation>(part)); },
                droitModifier);
        declare(202, {SalariesPrepares}, CRC_L_Liste);
        declare(204, {SalariesPrepares}, [] { CRC_E_Imprime(false); });
        declare(205, {SalariesPrepares, EtablissementsPrepares}, [] { CRC_E_Imprime(true); });
        declare(
            209, {}, [] { OuvreEcran(Durees, std::make_shared<EcranDurees>()); }, droitModifier);
        declare(203, {EtablissementsPrepares}, CRC_L2_Liste);
        declare(
            207, {SalariesPrepares, EtablissementsPrepares},
            [] { OuvreEcran(Fichier, std::make_shared<EcranFichier>()); }, droitModifier);
        refresh();
    }

private:
    std::span<const TDateHeure> etapes() override
    {
        if (!hasRecord(SPREMIERE(parametres_, 1)))
            *parametres_ = {};
        return parametres_->R0_.CRC;
    }

    const File<F_CRC0> parametres_ = files().add<F_CRC0>();
};

} // namespace

void LCRC_G_OuvrePanneau()
{
    OuvreEcran(Panneau, std::make_shared<EcranPanneau>());
}

void registerCrc()
{
    constexpr int commande = 238;
    registerCommand({.numero = commande,
                     .prealables = {Prealable::FermerTout, Prealable::Societe},
                     .besoin = Besoin::SocieteSeule,
                     .run = LCRC_G_OuvrePanneau,
                     .droit = droit});
    declareScreenSample(Panneau, LCRC_G_OuvrePanneau);
    declareScreenSample(Preparation, [] {
        OuvreEcran(Preparation, std::make_shared<EcranPreparation>(PartieDAS::Toutes));
    });
    declareScreenSample(Fichier, [] { OuvreEcran(Fichier, std::make_shared<EcranFichier>()); });
    declareScreenSample(Durees, [] { OuvreEcran(Durees, std::make_shared<EcranDurees>()); });
    declareCrcLineSamples();
    declareCrcPrintSamples();
}

} // namespace ravo
