#include "features/ducs/screens/ducs_assistant.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/lookups.h"
#include "core/online/online_services.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/runtime/dates.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"
#include "features/ducs/rules/ducs_form.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/rules/ducs_xml.h"
#include "features/ducs/screens/ducs_fields.h"
#include "toolkit/fields/addresses.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/screens/step_assistant.h"
#include "toolkit/windows/open_screen.h"

#include <QDate>
#include <QDateTime>
#include <QFile>

namespace ravo {

namespace {

enum Ecran { Emetteur = 1150, Contenu = 1151, Controle = 1551, Erreurs = 1552, Envoi = 1553 };
enum Bouton {
    Terminer = 1,
    Abandonner = 2,
    Precedent = 6,
    Suivant = 7,
    ImprimerControle = 202,
    VoirErreurs = 203,
    Generer = 206,
    Verifier = 207,
};
constexpr int messageRefus = 61;
constexpr int messageControleImpossible = 63;
constexpr int messageEchec = 6410;
constexpr int messageFichierPret = 6408;
constexpr int messageChangees = 6438;
constexpr int messageNonNotees = 6417;
constexpr int messageRemplacer = 6441;
constexpr int remplacer = 0; // "Oui" in a Boite::Avertissement, where Enter answers "Non"

bool replaceContent(const QString& path, const QByteArray& content)
{
    StagedFile file(path, content);
    if (file.publish())
        return true;
    MAIN_AfficheMessage(Boite::Information, messageEchec, path + " : " + file.failure());
    return false;
}

// What each period comes to. One that is sent again is also paid again: those funds are named.
QString describePeriods(const std::vector<DeclarationDUCS>& declarations)
{
    struct Ligne {
        QString titre;
        double aPayer = 0;
        QStringList transmises;
    };
    std::map<std::pair<DayNumber, DayNumber>, Ligne> lignes;
    for (const DeclarationDUCS& each : declarations) {
        const Periode periode = PeriodeDUCS(each.entete());
        Ligne& ligne = lignes[{periode.debut, periode.fin}];
        ligne.titre = libellePeriodeDUCS(each.entete());
        ligne.aPayer += each.aPayer;
        const QString caisse = nomDeLaCaisse(each.entete().EC_Caisse);
        if (std::ranges::any_of(each.parties, estEnvoyee, &PartieDUCS::entete) &&
            !ligne.transmises.contains(caisse))
            ligne.transmises << caisse;
    }
    QStringList lines;
    for (const auto& [key, ligne] : lignes) {
        lines << QString("%1 : %2 €").arg(ligne.titre, montantDuFormulaire(ligne.aPayer));
        if (!ligne.transmises.isEmpty())
            lines.back() += programText(u"DUCDEJ").arg(ligne.transmises.join(", "));
    }
    return lines.join(u'\n');
}

// The transmission of these declarations, in the name of the main establishment.
class TKelmLiaison_DUCS : public TKelmLiaisonDeclarative {
public:
    explicit TKelmLiaison_DUCS(const std::vector<DeclarationDUCS>& declarations)
        : TKelmLiaisonDeclarative(GenreDeclaration::Ducs)
    {
        constexpr int libelleDeclaration = 832;
        const auto etablissements = openFile<F_ETA>();
        ChercheEtablissement(etablissements, parametresSociete().ET_Etablissement);
        Periode periode = PeriodeDUCS(declarations.front().entete());
        for (const DeclarationDUCS& each : declarations) {
            const Periode own = PeriodeDUCS(each.entete());
            periode = {std::min(periode.debut, own.debut), std::max(periode.fin, own.fin)};
        }
        declaration = {.libelle = LibelleCodeC(libelleDeclaration),
                       .debut = toQDate(periode.debut).toString(Qt::ISODate),
                       .fin = toQDate(periode.fin).toString(Qt::ISODate),
                       .siret = QString(etablissements->ET_SIREN) + etablissements->ET_NIC,
                       .societe = etablissements->ET_Intitule};
        parametrePortail = parametresSociete().PS_Mel;
    }
};

class AssistantGenerationDUCSEDI : public ContexteStandard {
public:
    AssistantGenerationDUCSEDI(const std::vector<DeclarationDUCS>& declarations,
                               const std::function<void()>& controle)
        : declarations_(declarations), controle_(controle)
    {
        bindRecordOfSender();
        bind("periodes", periodes_);
        bind("fichier", fichiers_.edi);
        bind("rapport", fichiers_.rapport);
        bind("erreurs", erreurs_);
        onRequest(2, [this](ScreenCall& call) { return GereEtapeAssistant(call); });
    }

private:
    void bindRecordOfSender()
    {
        bind("siret", emetteur_.siret);
        bind("raison", emetteur_.raison);
        bind("nom", emetteur_.nom);
        bind("prenom", emetteur_.prenom);
        bind("civilite", emetteur_.civilite);
        bind("telephone", emetteur_.telephone);
        bind("fax", emetteur_.fax);
        bind("courriel", emetteur_.courriel);
        bind("essai", emetteur_.essai);
    }

    ScreenAnswer GereEtapeAssistant(ScreenCall& call)
    {
        switch (call.request) {
        case Terminer:
            send();
            return ScreenAnswer::Close;
        case Abandonner:
            return ScreenAnswer::Close;
        case Precedent:
            etapes_.Precedent();
            return ScreenAnswer::Redisplay;
        case Suivant:
            etapes_.Suivant();
            return ScreenAnswer::Redisplay;
        case ImprimerControle:
            controle_();
            return ScreenAnswer::Stay;
        case VoirErreurs:
            openDocument(fichiers_.erreurs);
            return ScreenAnswer::Stay;
        case Generer:
            if (confirmeRemplacement() && generate())
                etapes_.Suivant();
            return ScreenAnswer::Redisplay;
        case Verifier:
            // The list of errors is passed over when it is empty.
            if (check())
                etapes_.Suivant(passed_ ? 2 : 1);
            return ScreenAnswer::Redisplay;
        default:
            return ScreenAnswer::Stay;
        }
    }

    bool contient(const F_DUCS1& entete) const
    {
        return std::ranges::any_of(declarations_, [&](const DeclarationDUCS& each) {
            return std::ranges::any_of(each.parties, [&](const PartieDUCS& partie) {
                return partie.entete.IdDucs1 == entete.IdDucs1;
            });
        });
    }

    // A file that no service took is the user's to deposit, and no other one takes what it holds.
    bool confirmeRemplacement() const
    {
        std::vector<F_DUCS1> perdues = declarationsDuFichier(fichiers_);
        std::erase_if(perdues, [this](const F_DUCS1& entete) {
            return !estEnvoyee(entete) || contient(entete);
        });
        return perdues.empty() ||
               MAIN_AfficheMessage(Boite::Avertissement, messageRemplacer,
                                   listeAbregee(parPeriode(perdues))) == remplacer;
    }

    bool generate()
    {
        passed_ = false;
        if (!writeXmlDUCS(declarations_, emetteur_, fichiers_.xml))
            return false;
        try {
            const ElementDUCS document = readXmlDUCS(fichiers_.xml);
            return replaceContent(fichiers_.edi,
                                  convertToEDI(document, QDateTime::currentDateTime())) &&
                   replaceContent(fichiers_.rapport, rapportDUCS(fichiers_));
        } catch (const Error& error) {
            MAIN_AfficheMessage(Boite::Information, messageEchec, error.reason());
            return false;
        }
    }

    // False when the check itself could not be made: the file then goes nowhere.
    bool check()
    {
        passed_ = false;
        erreurs_.clear();
        QFile::remove(fichiers_.erreurs);
        try {
            QStringList lines;
            QFile edi(fichiers_.edi);
            if (!edi.open(QIODevice::ReadOnly))
                throw Error(edi.errorString());
            for (const ErreurEDI& erreur : checkDUCS(readXmlDUCS(fichiers_.xml), edi.readAll()))
                lines << QString("%1 %2 %3").arg(erreur.numero).arg(erreur.texte, erreur.valeur);
            passed_ = lines.isEmpty();
            erreurs_ = lines.join(u'\n');
            return passed_ ||
                   replaceContent(fichiers_.erreurs, toCp1252(lines.join("\r\n") + "\r\n"));
        } catch (const Error& error) {
            MAIN_AfficheMessage(Boite::Information, messageControleImpossible, error.reason());
            return false;
        }
    }

    // Those that somebody has sent, computed again, corrected or deleted since they were read.
    std::vector<F_DUCS1> changedSince() const
    {
        std::vector<F_DUCS1> changed;
        for (const DeclarationDUCS& declaration : declarations_) {
            for (const PartieDUCS& partie : declaration.parties) {
                const std::optional<F_DUCS1> stored = findDUCS(partie.entete);
                if (!stored || !sameBytes(*stored, partie.entete) ||
                    !std::ranges::equal(lignesDUCS(*stored), partie.lignes, sameBytes<F_DUCS2>))
                    changed.push_back(partie.entete);
            }
        }
        return changed;
    }

    // Only what was generated and has passed the check.
    void send()
    {
        QFile document(fichiers_.xml);
        if (!passed_ || !document.open(QIODevice::ReadOnly))
            return;
        const Reservation sortie = ReserveSorties(); // until they are marked
        if (!sortie)
            return;
        if (const std::vector<F_DUCS1> changed = changedSince(); !changed.empty()) {
            MAIN_AfficheMessage(Boite::Information, messageChangees,
                                listeAbregee(parPeriode(changed)));
            return;
        }
        const ReponseEnLigne reponse =
            TKelmLiaison_DUCS(declarations_).Transmet(QString::fromUtf8(document.readAll()));
        const bool ready = reponse.issue == IssueEnvoi::SansService; // the user sends it himself
        if (!reponse && !ready) {
            MAIN_AfficheMessage(Boite::Information, messageRefus, reponse.motif);
            return;
        }
        std::vector<F_DUCS1> sent;
        for (const DeclarationDUCS& declaration : declarations_) {
            for (const PartieDUCS& partie : declaration.parties)
                sent.push_back(partie.entete);
        }
        if (!emetteur_.essai && !markTransmises(sent))
            MAIN_AfficheMessage(Boite::Information, messageNonNotees);
        if (ready) {
            MAIN_AfficheMessage(Boite::Information, messageFichierPret, fichiers_.edi);
            return;
        }
        QFile::remove(fichiers_.edi); // nobody has to deposit it
        showReponse(reponse);
    }

    const std::vector<DeclarationDUCS>& declarations_;
    const std::function<void()>& controle_;
    EmetteurDUCS emetteur_ = EmetteurDUCS::deLaSociete();
    FichiersDUCS fichiers_ = FichiersDUCS::deLaSociete();
    QString periodes_ = describePeriods(declarations_);
    QString erreurs_;
    bool passed_ = false;
    TAssistant etapes_{Emetteur, Contenu, Controle, Erreurs, Envoi};
};

} // namespace

void assisteDeclarationEDI(const std::vector<DeclarationDUCS>& declarations,
                           const std::function<void()>& controle)
{
    OuvreEcran(Emetteur, std::make_shared<AssistantGenerationDUCSEDI>(declarations, controle),
               {.alwaysModal = true});
}

void declareAssistantSamples()
{
    for (const int ecran : {Emetteur, Contenu, Controle, Erreurs, Envoi})
        declareScreenSample(ecran, [ecran] {
            static const std::vector<DeclarationDUCS> none;
            static const std::function<void()> nothing = [] {};
            OuvreEcran(ecran, std::make_shared<AssistantGenerationDUCSEDI>(none, nothing));
        });
}

} // namespace ravo
