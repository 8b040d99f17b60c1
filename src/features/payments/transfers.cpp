#include "features/payments/transfers.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_types.h"
#include "core/platform/paths.h"
#include "core/printing/output/printers.h"
#include "core/printing/output/xml_output.h"
#include "core/runtime/amounts.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/launcher/run_report.h"

#include <QDateTime>
#include <QDir>
#include <QUuid>

namespace ravo {
namespace {

enum Commande { Ecrire = 150, EcrireEtEnvoyer = 153, Controler = 234 };
enum Champ {
    OptionNationale = 841,
    Reaffiche = 843,
    SiBic,
    SiBicEmetteur,
    SansBicEmetteur,
    Envoi = 850,
    Creer,
    Imprimer
};
enum Bloc { EnTete = 1, LotDeVirements, Virement, ErreurSalarie, ErreurEtablissement, SansErreur };
enum Message { CompteIncomplet = 430, CompteUniqueIncomplet = 431 };
enum MessageDeFin { NomDejaPris = 5632, PasEnEuros = 5634, DejaEcrit };
constexpr int ecranParametres = 391;

// The values of the XML file, by their number in group 242.
namespace ChampSepa {
constexpr int Identifiant = 113, Nombre = 114, Total = 115, Creation = 116, Groupement = 117,
              Adresse = 118, CodePostal = 119, Pays = 120, Methode = 121, Priorite = 122,
              Service = 123, Objet = 124, Execution = 125, Iban = 126, Monnaie = 127, Montant = 128,
              Bic = 129, SansBic = 130, IbanSalarie = 131, ParLot = 132, Ville = 133, Libelle = 134,
              Reference = 135, NomSalarie = 136, Societe = 137, BicSalarie = 138, Frais = 139,
              Ouverture = 141;
} // namespace ChampSepa

QString decimal(double montant)
{
    return QString::number(montant, 'f', 2);
}

QString countryOf(FileOwner& owner, const QString& pays)
{
    const auto tables = owner.files().add<F_TAB>();
    return TABLE_ChercheCode(tables, TypeTable::Pays, pays) && !tables->TA_CodeISO2.isEmpty()
               ? tables->TA_CodeISO2.text()
               : "FR";
}

// The file that is written under this name. A date in it ("27.02.2026 Angers") is no extension.
QString nomXml(const QString& nom)
{
    if (nom.endsWith(u".xml", Qt::CaseInsensitive))
        return nom;
    return (nom.endsWith(u".txt", Qt::CaseInsensitive) ? nom.chopped(4) : nom) + ".xml";
}

// An account that was never filled in has nothing to check, unless it is to pay somebody.
bool isFilled(const F_RIB& compte)
{
    const QStringList texts{compte.RI_.Code_Banque,      compte.RI_.Code_Guichet,
                            compte.RI_.NoCompte,         compte.RI_.Bic,
                            compte.RI_CFONB_.CodeBanque, compte.RI_CFONB_.NumeroCompte,
                            compte.RI_NomBanque,         compte.RI_NomGuichet,
                            compte.RI_LibelleCompte,     compte.RI_TitulaireCompte,
                            compte.RI_No_Emetteur};
    return std::ranges::any_of(texts, [](const QString& text) { return !text.isEmpty(); });
}

std::vector<F_RIB> comptesRemplis(FileOwner& owner, const QString& etablissement)
{
    const auto comptes = owner.files().add<F_RIB>();
    SVIDER(comptes);
    PrepareCleRib(comptes, ribEtablissement, etablissement, 0);
    std::vector<F_RIB> remplis;
    for (const F_RIB& compte : recordsOf(comptes, 1, &F_RIB::RI_Type_Rib)) {
        if (compte.ET_Code.text() != etablissement)
            break;
        if (isFilled(compte))
            remplis.push_back(compte);
    }
    return remplis;
}

QStringList titulaires(std::span<const Paiement> paiements)
{
    QStringList noms;
    for (const Paiement& paiement : paiements)
        noms << matriculeEtNom(paiement.salarie);
    return noms;
}

bool isInEuros()
{
    constexpr int euro = 224;
    const QString monnaie = parametresPaie().PP_MonnaieTenuePaie.Code;
    return monnaie.isEmpty() || monnaie == LibelleCodeC(euro);
}

} // namespace

QString texteBancaire(const QString& texte, bool avecApostrophes)
{
    QString plain = texte;
    plain.replace(u'Œ', "OE").replace(u'œ', "OE").replace(u'Æ', "AE").replace(u'æ', "AE");
    plain = foldText(plain);
    for (QChar& character : plain) {
        const bool accepted = (character >= u'A' && character <= u'Z') ||
                              (character >= u'0' && character <= u'9') ||
                              QStringView(u"/-?:().,+").contains(character) ||
                              (character == u'\'' && avecApostrophes);
        if (!accepted)
            character = u' ';
    }
    return plain.simplified();
}

QString TObjetVir::extension() const
{
    return format == Sepa ? ".sepa.xml" : ".txt";
}

// Account 1 of site 11 and account 11 of site 1 have the same tag: the second one adds its rank, in
// every run, so that each knows its own file again.
QString TObjetVir::nomDuFichier(const CompteEmetteur& emetteur) const
{
    constexpr int tagLength = 11;
    const auto tagOf = [](const CompteEmetteur& compte) {
        return QString("_%1%2")
            .arg(compte.etablissement.trimmed())
            .arg(compte.numero)
            .left(tagLength);
    };
    QString tag = tagOf(emetteur);
    int rank = 1;
    FileOwner apart;
    for (const F_RIB& each : records(apart.files().add<F_RIB>(), 1)) {
        const CompteEmetteur compte{each.ET_Code, each.RI_Numero};
        if (compte == emetteur)
            break;
        rank += each.RI_Type_Rib == ribEtablissement && tagOf(compte) == tag;
    }
    if (rank > 1)
        tag += QString("-%1").arg(rank);
    return QString("TRANSFERT/%1-Vir%2%3%4%5%6")
        .arg(DonneNomBaseSansExtension(), isAcompte() ? "A" : "S")
        .arg(int(parametresPaie().PP_MoisEnCours), 2, 10, QChar(u'0'))
        .arg(tag, sortie == Essai ? "-Essai" : "", extension());
}

// The bank may not have read the earlier one yet.
QString TObjetVir::nomLibre(const CompteEmetteur& emetteur) const
{
    const QString nom = nomDuFichier(emetteur);
    QString libre = nom;
    for (int rank = 2; sortie != Essai && QFile::exists(productPath(libre)); ++rank) {
        libre = nom;
        libre.insert(nom.size() - extension().size(), QString("_%1").arg(rank));
    }
    return libre;
}

void TObjetVir::CreeEnvironnement()
{
    TObjetEP::CreeEnvironnement();
    libelleVirement = libellePropose_ =
        libelleDuMois(SocieteCourante->DonnePAI().DonneMoisDePaie().debut);
}

QString TObjetVir::libelleDuMois(DayNumber jour) const
{
    return programText(isAcompte() ? u"PAIACO" : u"PAISAL") + ' ' + nomDuMois({jour, jour});
}

void TObjetVir::EnregistreGestionnaires()
{
    TObjetEP::EnregistreGestionnaires();
    bind("format", format);
    bind("sortie", sortie);
    bind("sansSautDeLigne", sansSautDeLigne);
    bind("natureOperation", natureOperation);
    bind("ibanDepuisRib", ibanDepuisRib);
    bind("libelleVirement", libelleVirement);
    bindComputed("autresJours", [this] { return autresJours(); });
    const auto redisplay = [](FieldCall&) { return Answer::YesRedisplay; };
    onValidate(Reaffiche, redisplay);
    onField(SiBic, [this](FieldCall&) { return yesIf(!champs_[ChampSepa::BicSalarie].isEmpty()); });
    onField(SiBicEmetteur,
            [this](FieldCall&) { return yesIf(!champs_[ChampSepa::Bic].isEmpty()); });
    onField(SansBicEmetteur,
            [this](FieldCall&) { return yesIf(champs_[ChampSepa::Bic].isEmpty()); });
    enabledIf(OptionNationale, [this] { return format == National && sortie != Liste; });
    enabledIf(ibanDepuisRib, [this] { return format == Sepa; });
    enabledIf(Envoi, [this] { return emetteur_.bicValide(); });
    visibleIf(Creer, [this] { return sortie != Liste; });
    visibleIf(Imprimer, [this] { return sortie == Liste; });

    bind("codeErreur", erreur_.code);
    bind("nomErreur", erreur_.nom);
    bind("banqueErreur", erreur_.banque);
    bind("texteErreur", erreur_.texte);
    bind("codeOperation", codeOperation_);
    bind("numeroEmetteur", emetteurNational_);
    bind("dateSurCinq", dateSurCinq_);
    bind("lettreMonnaie", lettreMonnaie_);
    bind("nomNational", nomNational_);
    bind("referenceNationale", referenceNationale_);
    bind("domiciliation", domiciliation_);
    bind("centimes", centimes_);
    for (auto [nom, rib] :
         {std::pair("Salarie", &paiement_.compte.cfonb), {"Emetteur", &emetteur_.cfonb}}) {
        bind(QString("codeBanque") + nom, rib->CodeBanque);
        bind(QString("codeGuichet") + nom, rib->CodeGuichet);
        bind(QString("compte") + nom, rib->NumeroCompte);
    }
}

ValueRef TObjetVir::AdresseChamps242(const DescripteurChamp& champ)
{
    return champs_[champ.CodeChamp >= ChampSepa::Ouverture ? ChampSepa::Ouverture
                                                           : champ.CodeChamp];
}

bool TObjetVir::EvenementCommande(int commande)
{
    if (commande == Controler) {
        controle_ = true;
        execute();
        controle_ = false;
        return true;
    }
    return TObjetEP::EvenementCommande(commande);
}

bool TObjetVir::ConstruitSelection()
{
    return enSuite_ || TObjetEP::ConstruitSelection();
}

Lancement TObjetVir::LanceImpression()
{
    if (!enSuite_ && TObjetEP::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    masque = controle_         ? "CTRLBANQUES"
             : sortie == Liste ? "VD1"
             : format == Sepa  ? "viban"
             : sansSautDeLigne ? "VD3"
                               : "VD2";
    return Lancement::Continue;
}

// The payments stay as they were computed for the first file.
bool TObjetVir::composeRangs()
{
    return enSuite_ ? composeFichier() : TObjetEP::composeRangs();
}

bool TObjetVir::composePaiements()
{
    if (controle_)
        return composeControle();
    std::erase_if(liste_->paiements,
                  [](const Paiement& paiement) { return paiement.montant <= 0; });
    if (sortie == Liste || liste_->paiements.empty())
        return liste_->paiements.empty() || TObjetEP::composePaiements();
    return preparesFiles() && (fichiers_.empty() || composeFichier());
}

std::optional<Voie> TObjetVir::voie() const
{
    return !controle_ && sortie == Fichier ? std::optional(Voie::Paiement) : std::nullopt;
}

bool TObjetVir::preparesFiles()
{
    if (format == Sepa && !isInEuros()) {
        MAIN_AfficheMessage(Boite::Information, PasEnEuros,
                            parametresPaie().PP_MonnaieTenuePaie.Intitule);
        return false;
    }
    liste_->gardeLesVirements(FormatVirement(format));
    if (liste_->paiements.empty())
        return !nomme(RemarquePaiement::SansCompte);
    fichiers_ = parLot(liste_->paiements);
    if (!confirmeLesMois(liste_->paiements) || !comptesComplets() || !confirmeLesComptesPartages())
        return false;
    if (libelleVirement == libellePropose_)
        libelleVirement = libellePropose_ = libelleDuMois(dernierMoisPaye(liste_->paiements));
    const int answer = fenetre.ouvreEcran ? fenetre.ouvreEcran(ecranParametres) : Ecrire;
    envoie_ = answer == EcrireEtEnvoyer;
    return (envoie_ || answer == Ecrire) && (sortie != Fichier || confirmeLesFichiers());
}

// Two sites may pay from one account, whose bank takes one file.
std::vector<std::vector<Paiement>> TObjetVir::parLot(std::span<const Paiement> paiements)
{
    std::vector<std::vector<Paiement>> fichiers;
    std::map<CompteEmetteur, std::size_t> rangs;
    std::map<QString, std::size_t> rangsDesIbans;
    for (const Paiement& paiement : paiements) {
        const auto [rang, nouveau] = rangs.try_emplace(paiement.emetteur, fichiers.size());
        if (nouveau && format == Sepa) {
            showEmetteur(paiement.emetteur);
            if (!emetteur_.iban.isEmpty())
                rang->second =
                    rangsDesIbans.try_emplace(emetteur_.iban, fichiers.size()).first->second;
        }
        if (rang->second == fichiers.size())
            fichiers.emplace_back();
        fichiers[rang->second].push_back(paiement);
    }
    return fichiers;
}

// All of them, before the first file is written.
bool TObjetVir::comptesComplets()
{
    for (const std::vector<Paiement>& fichier : fichiers_) {
        const CompteEmetteur& emetteur = fichier.front().emetteur;
        showEmetteur(emetteur);
        const bool converted = ibanDepuisRib || emetteur_.rib.Format == 1;
        const bool complete = format == Sepa
                                  ? converted && emetteur_.ibanValide() && !emetteur_.bicManque()
                                  : emetteur_.ribValide();
        if (!complete) {
            MAIN_AfficheMessage(
                Boite::Information, compteUnique ? CompteUniqueIncomplet : CompteIncomplet,
                QString("%1 / %2").arg(emetteur.etablissement.trimmed()).arg(emetteur.numero));
            return false;
        }
    }
    return true;
}

bool TObjetVir::confirmeLesComptesPartages() const
{
    if (!fenetre.ouvreEcran) // nobody to ask
        return true;
    QStringList partages;
    for (const std::vector<Paiement>& compte : liste_->comptesPartages())
        partages << titulaires(compte).join(", ");
    return partages.isEmpty() ||
           MAIN_AfficheBoite(Boite::Question, programText(u"NOU18"), quelquesUns(partages),
                             programText(u"NOU19")) == Reponse::Oui;
}

// Before any payment was noted, a file of this month comes from an earlier version. Each account is
// asked about, so that those that a bank refused can be paid alone.
bool TObjetVir::confirmeLesFichiers()
{
    if (versementsNotes(isAcompte() ? acompte + 1 : PieceVersee::Net))
        return true;
    const QDate month = toQDate(SocieteCourante->DonnePAI().DonneMoisDePaie().debut);
    std::erase_if(fichiers_, [&](const std::vector<Paiement>& fichier) {
        const QFileInfo earlier(productPath(nomDuFichier(fichier.front().emetteur)));
        return earlier.exists() && earlier.lastModified().date() >= month &&
               MAIN_AfficheMessage(Boite::Avertissement, DejaEcrit,
                                   programText(u"PAIDEJ").arg(
                                       earlier.fileName(),
                                       earlier.lastModified().toString("dd/MM/yyyy à HH:mm"))) !=
                   ouiMalgreTout;
    });
    return !fichiers_.empty();
}

double TObjetVir::montantDe(const Paiement& paiement) const
{
    return sortie == Essai ? roundingStep(parametresPaie().PP_NbDecimales_Montant)
                           : paiement.montant;
}

bool TObjetVir::composeFichier()
{
    const std::vector<Paiement>& paiements = fichiers_.at(courant_);
    showEmetteur(paiements.front().emetteur);
    const QString proposed = nomLibre(paiements.front().emetteur);
    QString name = proposed;
    QDir().mkpath(productPath("TRANSFERT"));
    // What is sent at once keeps its name.
    while (fenetre.ouvreEcran && !envoie_) {
        if (!chooseFichier(name))
            return false;
        if (const QString chosen = name; format == Sepa && nomXml(chosen) != chosen) {
            name = nomXml(chosen);
            if (QFile::exists(productPath(name)))
                continue; // the dialog asks before it replaces a file
        }
        if (std::ranges::find(ecrits_, name, &FichierEcrit::nom) == ecrits_.end())
            break;
        MAIN_AfficheMessage(Boite::Information, NomDejaPris, name);
        name = proposed;
    }
    showEmetteur(paiements.front().emetteur);
    if (sortie == Fichier && !reserve(paiements))
        return false;
    output = {.code = format == Sepa ? destination_code::Xml : destination_code::Export,
              .fileName = name,
              .nameGiven = true};
    const double total =
        std::accumulate(paiements.begin(), paiements.end(), 0.0,
                        [this](double sum, const Paiement& p) { return sum + montantDe(p); });
    ecrits_.push_back({name, emetteur_.rib.Bic, resume(paiements, total)});
    if (format == Sepa)
        composeSepa(paiements);
    else
        composeNational(paiements);
    return true;
}

// --- The SEPA document

void TObjetVir::composeSepa(std::span<const Paiement> paiements)
{
    using namespace ChampSepa;
    const auto compte = [this](std::span<const Paiement> comptes) {
        double total = 0;
        for (const Paiement& paiement : comptes)
            total += montantDe(paiement);
        champs_[Nombre] = QString::number(comptes.size());
        champs_[Total] = decimal(sansBruit(total));
    };
    const F_PSC& societe = parametresSociete();
    champs_[Identifiant] = "RAVO" + QUuid::createUuid().toString(QUuid::Id128).left(30).toUpper();
    compte(paiements);
    champs_[Creation] = QDateTime::currentDateTime().toString("yyyy-MM-ddTHH:mm:ss");
    champs_[Societe] = texteBancaire(societe.PS_Raison, true).left(70);
    champs_[Adresse] =
        texteBancaire(societe.PS_Adr.Rue1.text() + ' ' + societe.PS_Adr.Rue2.text(), true).left(70);
    champs_[CodePostal] = texteBancaire(societe.PS_Adr.CodePostal, true);
    champs_[Ville] = texteBancaire(societe.PS_Adr.Commune, true).left(35);
    FileOwner apart;
    champs_[Pays] = countryOf(apart, societe.PS_CodePays);
    champs_[Iban] = emetteur_.iban;
    champs_[Bic] = emetteur_.rib.Bic.text().trimmed();
    champs_[SansBic] = "NOTPROVIDED"; // the document names the payer's bank all the same
    champs_[Monnaie] = "EUR";
    champs_[Libelle] = texteBancaire(libelleVirement, true).left(140);
    champs_[Ouverture] = "K"; // opens an element that holds others
    for (const auto& [champ, valeur] : {std::pair(Groupement, "MIXD"),
                                        {Methode, "TRF"},
                                        {Priorite, "NORM"},
                                        {Service, "SEPA"},
                                        {Objet, "SALA"},
                                        {ParLot, "true"},
                                        {Frais, "SLEV"}})
        champs_[champ] = valeur;
    addRang(EnTete);
    int rank = 0;
    for (const auto& [jour, duJour] : parJour(paiements)) {
        addRang(LotDeVirements, [this, compte, jour, duJour, isFirst = rank == 0] {
            compte(duJour);
            champs_[Execution] = toQDate(jour).toString("yyyy-MM-dd");
            if (!isFirst) // each has a name of its own
                champs_[Identifiant] =
                    champs_[Identifiant].left(26) + toQDate(jour).toString("yyMMdd");
        });
        for (const Paiement& paiement : duJour)
            addRang(Virement, [this, paiement, rank = ++rank] {
                champs_[Reference] = QString("%1-%2")
                                         .arg(texteBancaire(paiement.salarie.SA_Matricule, false))
                                         .arg(rank);
                showSepa(paiement);
            });
    }
}

void TObjetVir::showSepa(const Paiement& paiement)
{
    using namespace ChampSepa;
    display(paiement);
    const QString name = nomComplet(paiement.salarie);
    champs_[NomSalarie] = texteBancaire(name, true).left(70);
    champs_[Montant] = decimal(montantDe(paiement));
    champs_[IbanSalarie] = paiement.compte.iban;
    champs_[BicSalarie] =
        paiement.compte.bicValide() ? paiement.compte.rib.Bic.text().trimmed() : QString();
}

// --- The national file

void TObjetVir::composeNational(std::span<const Paiement> paiements)
{
    constexpr std::array codes{"02", "27", "28"};
    constexpr int centsWidth = 16;
    const auto cents = [](double montant) {
        return QString::number(qint64(std::llround(montant * 100)))
            .rightJustified(centsWidth, u'0');
    };
    codeOperation_ = codes.at(natureOperation);
    lettreMonnaie_ = isInEuros() ? "E" : "F";
    const QString date = dateSurSix(datePaiement);
    dateSurCinq_ = date.left(4) + date.right(1);
    referenceNationale_ = texteBancaire(libelleVirement, false).left(31);
    FileOwner apart;
    if (const auto compte = readCompte(apart, paiements.front().emetteur))
        emetteurNational_ = compte->RI_No_Emetteur;
    addRang(EnTete, [this] {
        nomNational_ = texteBancaire(parametresSociete().PS_Raison, false).left(24);
    });
    qint64 total = 0;
    for (const Paiement& paiement : paiements) {
        total += std::llround(montantDe(paiement) * 100);
        addRang(Virement, [this, paiement, cents] {
            display(paiement);
            nomNational_ = texteBancaire(nomComplet(paiement.salarie), false).left(24);
            domiciliation_ =
                texteBancaire(paiement.compte.banque + ' ' + paiement.compte.guichet, false)
                    .left(24);
            centimes_ = cents(montantDe(paiement));
        });
    }
    addRang(LotDeVirements,
            [this, total] { centimes_ = QString::number(total).rightJustified(centsWidth, u'0'); });
}

// --- The check of the bank details

void TObjetVir::faultsOf(const CompteBancaire& compte, const QString& code, const QString& nom,
                         int banque, std::vector<ErreurBanque>& erreurs) const
{
    if (compte.iban.isEmpty())
        return erreurs.push_back({code, nom, banque, programText(u"PAICPT")});
    if (compte.bicManque())
        erreurs.push_back({code, nom, banque, programText(u"PAIBIC")});
    if (!compte.ibanValide())
        erreurs.push_back({code, nom, banque, programText(u"PAIIBA")});
}

bool TObjetVir::composeControle()
{
    std::vector<ErreurBanque> salaries, etablissements;
    std::set<QString> seen;
    std::set<CompteEmetteur> payers;
    FileOwner apart;
    for (const Paiement& paiement : liste_->paiements) {
        faultsOf(paiement.compte, paiement.salarie.SA_Matricule, nomComplet(paiement.salarie),
                 paiement.banque + 1, salaries);
        const auto& [payer, numero] = paiement.emetteur;
        if (payers.insert(paiement.emetteur).second) {
            const auto compte = readCompte(apart, paiement.emetteur);
            readEtablissement(payer);
            if (!compte || !isFilled(*compte))
                etablissements.push_back(
                    {payer, this->etablissement->ET_Intitule, numero, programText(u"PAICPT")});
        }
        const QString etablissement = paiement.salarie.ET_Etablissement;
        if (!seen.insert(etablissement).second)
            continue;
        readEtablissement(etablissement);
        for (const F_RIB& compte : comptesRemplis(apart, etablissement))
            faultsOf(compteDe(apart, compte), etablissement, this->etablissement->ET_Intitule,
                     compte.RI_Numero, etablissements);
    }
    for (const std::vector<Paiement>& compte : liste_->comptesPartages()) {
        for (const Paiement& paiement : compte) {
            QStringList autres = titulaires(compte);
            autres.removeOne(matriculeEtNom(paiement.salarie));
            salaries.push_back({paiement.salarie.SA_Matricule, nomComplet(paiement.salarie),
                                paiement.banque + 1,
                                programText(u"PAIMEM").arg(autres.join(", "))});
        }
    }
    const auto show = [this](int bloc, const std::vector<ErreurBanque>& erreurs) {
        for (const ErreurBanque& erreur : erreurs)
            addRang(bloc, [this, erreur] { erreur_ = erreur; });
    };
    show(ErreurSalarie, salaries);
    show(ErreurEtablissement, etablissements);
    if (salaries.empty() && etablissements.empty())
        addRang(SansErreur);
    return true;
}

} // namespace ravo
