#include "features/generator/merge_report.h"

#include "core/platform/paths.h"
#include "core/printing/file_dialogs.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "features/generator/catalogue.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/screens/screen_audit.h"

#include <QDir>
#include <QFileInfo>

namespace ravo {

namespace {

constexpr int commande = 519;
constexpr int ecranPublipostage = 7610;
constexpr int champOptions = 803;
constexpr int messageSansModele = 7650;
constexpr int messageEchec = 7651;
constexpr int messageFait = 7652;
constexpr int messageListe = 7653;
constexpr int messageDocumentModele = 7654;
constexpr int messageRemplacer = 7655;
constexpr int messageChampsInconnus = 7657;
constexpr int messageBulletinEnCours = 7658;
constexpr int remplacer = 0; // "Oui" in a Boite::Avertissement, where Enter answers "Non"

} // namespace

void TObjetEditionPublipostage::CreeEnvironnement()
{
    TObjetEditionGASimple::CreeEnvironnement();
    ecranDeSuivi = ecranProgression;
    avecImpression = avecTotaux = false;
    selectionParPeriode = avecPartis = false;
}

void TObjetEditionPublipostage::EnregistreGestionnaires()
{
    TObjetEditionGASimple::EnregistreGestionnaires();
    bind("modele", modele);
    bind("document", document);
    bind("avecListe", avecListe);
    bind("liste", liste);
    bind("unParSalarie", unParSalarie);
    bind("nommage", nommage);
    onValidate(modele,
               [this](FieldCall& call) { return chooseFichier(call, ModeFichier::Ouvrir); });
    onValidate(document,
               [this](FieldCall& call) { return chooseFichier(call, ModeFichier::Enregistrer); });
    onValidate(champOptions, [](FieldCall&) { return Answer::YesRedisplay; });
    enabledIf(nommage, [this] { return unParSalarie; });
    onField(liste,
            {.display = [this](FieldCall&) { return avecListe ? Answer::Yes : Answer::Disabled; },
             .validate =
                 [](FieldCall& call) {
                     if (!call.zoom())
                         return Answer::YesRedisplay; // whom its amounts lack
                     const auto chosen = chooseDocumentGA(commande, {GenreDocumentGA::Fusion});
                     if (chosen)
                         call.value.setText(chosen->ET_Nom.text());
                     return chosen ? Answer::YesRedisplay : Answer::No;
                 }});
    onField(champTravail, [this](FieldCall&) {
        write();
        return Answer::Yes;
    });
}

Answer TObjetEditionPublipostage::chooseFichier(FieldCall& call, ModeFichier mode)
{
    if (!call.zoom())
        return Answer::Yes;
    QString nom = call.value.text();
    if (nom.isEmpty())
        nom = mode == ModeFichier::Ouvrir ? productPath("COURRIER/*.docx")
                                          : productPath("UTIL/") + titre + ".docx";
    if (!DemandeNomFichier(mode, nom))
        return Answer::No;
    call.value.setText(nom);
    return Answer::YesRedisplay;
}

bool TObjetEditionPublipostage::loadValeurs()
{
    liste_.reset();
    if (!avecListe) {
        liste_.emplace();
        return true;
    }
    const File<FETATS> catalogue = openCatalogueGA();
    for (const FETATS& etat : records(catalogue, 1)) {
        if (etat.ET_Genre == GenreDocumentGA::Fusion && etat.ET_Nom == liste)
            liste_ = loadListe(etat);
    }
    return liste_.has_value();
}

// The screen says it of the list that it names.
QString TObjetEditionPublipostage::missingPay()
{
    return loadValeurs() ? TObjetEditionGASimple::missingPay() : QString();
}

Lancement TObjetEditionPublipostage::LanceImpression()
{
    documents_.clear();
    donnees_.reset();
    const auto refuse = [this](int message, const QString& detail) {
        tell(message, detail);
        return Lancement::Arret;
    };
    if (modele.trimmed().isEmpty())
        return refuse(messageSansModele, {});
    if (!loadValeurs())
        return refuse(messageListe, liste);
    if (TObjetEditionPaiements::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    if (!courrier_.Ouvre(modele))
        return refuse(messageEchec, courrier_.erreur());
    document = document.trimmed();
    if (!document.isEmpty()) {
        document = QDir(productPath("UTIL")).absoluteFilePath(document);
        if (!document.endsWith(".docx", Qt::CaseInsensitive))
            document += ".docx";
    }
    // One letter for each employee gets a name of its own, which is free.
    if (const QFileInfo earlier(document); !unParSalarie && earlier.exists()) {
        if (earlier.canonicalFilePath() == QFileInfo(modele).canonicalFilePath())
            return refuse(messageDocumentModele, document);
        if (MAIN_AfficheMessage(Boite::Avertissement, messageRemplacer, document) != remplacer)
            return Lancement::Arret;
    }
    tellSujetsAbsents();
    if (!tellSoldes())
        return Lancement::Arret;
    tellBulletinEnCours();
    donnees_.emplace(courrier_.champs());
    addEntitesSalarie(*donnees_, dossier_);
    return Lancement::Continue;
}

// The period is that of a list's columns alone.
void TObjetEditionPublipostage::tellBulletinEnCours() const
{
    if (isInPayMonth({}))
        return;
    QStringList champs = courrier_.champs();
    champs.removeIf([](const QString& champ) { return !litLeBulletin(champ); });
    if (!champs.isEmpty())
        tell(messageBulletinEnCours, champs.join(", "));
}

void TObjetEditionPublipostage::write()
{
    dossier_.read(*salarie);
    const std::vector<QString> textes = textesDeLaLigne();
    for (std::size_t rang = 0; rang < textes.size(); ++rang)
        donnees_->setValeur(liste_->colonnes[rang].nomFusion,
                            awaitsPayslip(rang) ? programText(u"LETCAL") : textes[rang]);
    donnees_->EcritEnregistrement();
    if (unParSalarie)
        documents_ << nomDuDocument();
}

QString TObjetEditionPublipostage::nomDuDocument() const
{
    const QFileInfo base(document.isEmpty() ? productPath("UTIL/") + titre : document);
    const QStringList identity = nommage == Nommage::Matricule
                                     ? QStringList{salarie->SA_Matricule.text().trimmed()}
                                     : QStringList{salarie->SA_Nom, salarie->SA_Prenom};
    QStringList parts = identity;
    if (nommage == Nommage::NomPrenomMatricule)
        parts << salarie->SA_Matricule.text().trimmed();
    return nomDeCourrier(base.completeBaseName() + parts.join('_'), base.path(), documents_);
}

void TObjetEditionPublipostage::SupprimeFichiersTravail()
{
    if (donnees_ && resultat == ResultatEdition::Faite) {
        donnees_->Ferme();
        const QString whole = document.isEmpty() ? nomDeCourrier(titre) : document;
        const bool done = unParSalarie ? courrier_.FusionneSepares(donnees_->fichier(), documents_)
                                       : courrier_.Fusionne(donnees_->fichier(), whole);
        if (!done)
            resultat = ResultatEdition::Arretee;
        tell(done ? messageFait : messageEchec, !done ? courrier_.erreur()
                                                : unParSalarie
                                                    ? QFileInfo(documents_.value(0)).path()
                                                    : whole);
        if (done && !donnees_->champsInconnus().isEmpty())
            tell(messageChampsInconnus, donnees_->champsInconnus().join(", "));
    }
    donnees_.reset();
    TObjetEditionGASimple::SupprimeFichiersTravail();
}

void registerMailMerge()
{
    constexpr int imprimerUneListe = 19300;
    saveEdition({GenreEdition::Publipostage,
                 ecranPublipostage,
                 imprimerUneListe,
                 "",
                 fabriqueDe<TObjetEditionPublipostage>,
                 {.triDuGenerateur = true}});
    const auto ouvre = [] { LanceEditionParNumero(GenreEdition::Publipostage); };
    registerCommand({.numero = commande,
                     .prealables = {Prealable::Societe},
                     .run = ouvre,
                     .droit = imprimerUneListe});
    registerEmployeeAction(ActionSalarie::Publipostage, [=](const DemandeSalarie&) { ouvre(); });
    declareScreenSample(ecranPublipostage, ouvre);
}

} // namespace ravo
