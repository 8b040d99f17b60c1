#include "core/maintenance/conversion/anonymisation.h"

#include "core/database/company/bases.h"
#include "core/database/engine/engine_database.h"
#include "core/database/sql/scripts.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/records/F_CEMET.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_SALIV_E.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/payroll/employees/bank_details.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/text_reader.h"
#include "core/runtime/texts.h"
#include "core/session/reservations.h"

#include <QDirIterator>
#include <QRandomGenerator>

namespace ravo {
namespace {

constexpr int tableCivilites = 200;
enum Message { Confirmation = 8650, SansNom, Interrompue, Faite = 8662 };

// --- The invented values. The SIREN and the SIRET have right keys, and the telephone numbers are
// among those that are never given to anybody.
constexpr const char* raison = "jeu d'essai";
constexpr const char* mel = "test@exemple.fr";
constexpr const char* siren = "123456782";
constexpr const char* nic = "00010";
constexpr const char* siret = "12345678200010";
constexpr const char* telephoneA = "0199000001";
constexpr const char* telephoneB = "0199000002";
constexpr const char* telephoneC = "0199000003";
constexpr const char* telephoneSociete = "0199000010";
constexpr const char* faxSociete = "0199000011";
constexpr const char* telexContact = "000000000";
constexpr const char* commune = "PARIS";
constexpr const char* pays = "FRA";
constexpr const char* banque = "Banque d'essai";
constexpr const char* affiliation = "123456789012345678";

void adresseDeLaSociete(TAdresse& adresse)
{
    adresse.Rue1 = "Immeuble des Peupliers";
    adresse.Rue2 = "1 rue des Essais";
    adresse.Commune = commune;
    adresse.BureauDistributeur = "PARIS 12";
    adresse.CodePostal = "75012";
    adresse.Pays = pays;
    adresse.Telephone1 = telephoneSociete;
    adresse.Fax = faxSociete;
    adresse.Telex.clear();
}

// --- The next text of a series. What does not have the expected form stays as it is.

QString CONVERSION_X_SuivantChiffre(QString texte)
{
    const int digit = texte.isEmpty() ? -1 : texte.back().digitValue();
    if (!texte.isEmpty())
        texte.back() = QChar(u'0' + (digit + 1) % 10);
    return texte;
}

QString CONVERSION_X_SuivantNombre(const QString& texte)
{
    bool isNumber = false;
    const int number = texte.right(2).toInt(&isNumber);
    return isNumber ? texte.chopped(2) + zeroPadded((number + 1) % 100, 2) : texte;
}

QString CONVERSION_X_SuivantLibelle(const QString& texte)
{
    const bool numbered = texte.size() > 1 && texte[texte.size() - 2] == u' ';
    return numbered && texte.back().isDigit() ? CONVERSION_X_SuivantChiffre(texte) : texte;
}

QString CONVERSION_X_SuivantAdresse(const QString& texte)
{
    if (texte.size() < 2 || !texte.front().isDigit() || !texte.back().isDigit())
        return texte;
    const auto next = [](QChar digit) { return QString::number(digit.digitValue() + 1); };
    return next(texte.front()) + texte.mid(1).chopped(1) + next(texte.back());
}

// Each use of a series gives its next text.
struct Serie {
    QString texte;
    QString (*suivant)(const QString&);
    QString operator()() { return texte = suivant(texte); }
};

// --- Bank accounts: one character of each group changes, the check digits stay

QString CONVERSION_X_ModifieGroupeIBAN(const QString& groupe, int rang)
{
    QString modified = groupe.trimmed();
    if (modified.size() != 4)
        return groupe;
    const int c = modified.back().toLatin1();
    if (c >= '8' - rang && c <= '9')
        modified.back() = u'0';
    else if (c >= 'Y' - rang && c <= 'Z')
        modified.back() = u'A';
    else
        modified.back() = QChar(char16_t(c + rang));
    return modified;
}

void CONVERSION_X_ModifieIBAN(TRib& rib, TRibCFONB& cfonb)
{
    TIBANClass compte(rib, cfonb);
    compte.DecomposeIBAN();
    for (int rang = 1; rang <= 7; ++rang) { // the first group has the country, the last is short
        const int zone = ZoneBancaire::PremierGroupe + rang;
        compte.PlaceZone(zone, CONVERSION_X_ModifieGroupeIBAN(compte.DonneZone(zone).text(), rang));
    }
}

void CONVERSION_X_ModifieBIC(TRib& rib)
{
    QString bic = rib.Bic.text().trimmed();
    if (bic.isEmpty())
        return;
    const auto after = [](QChar c, int steps) { return QChar(char16_t(c.unicode() + steps)); };
    bic.front() = bic.front() == u'9' ? u'0' : bic.front() == u'Z' ? u'A' : after(bic.front(), 1);
    const int changed = bic.size() == 8 ? 7 : 10;
    if (changed < bic.size())
        bic[changed] = after(bic[changed], 2) >= u'9' ? u'0' : after(bic[changed], 2);
    rib.Bic = bic;
}

void editCompte(TRib& rib, TRibCFONB& cfonb)
{
    if (rib.Format == 1)
        CONVERSION_X_ModifieIBAN(rib, cfonb);
    CONVERSION_X_ModifieBIC(rib);
}

void editNumeroDeCompte(TRibCFONB& cfonb)
{
    if (cfonb.NumeroCompte.isBlank())
        return;
    cfonb.NumeroCompte = CONVERSION_X_SuivantChiffre(cfonb.NumeroCompte);
    CalculeCleRib(cfonb);
}

// --- A person's birth date and social security number

DayNumber unAnDePlus(DayNumber naissance)
{
    const CalendarDate date = DateDepuisJour(naissance);
    const bool leapDay = date.mois == 2 && date.jour == 29;
    return JourDepuisDate(leapDay ? 28 : date.jour, date.mois, date.annee + 1);
}

QString CONVERSION_X_RemplaceAnneeNIR(const QString& nir, int annee)
{
    return nir.left(1) + zeroPadded(annee % 100, 2) + nir.mid(3);
}

void vieillit(F_RENSSAL& fiche)
{
    Day& naissance = fiche.FP_Naissance_.Date;
    const QString nir = fiche.FP_Secu_.Numero;
    int annee = nir.mid(1, 2).toInt() + 1;
    if (naissance != 0) {
        naissance = unAnDePlus(naissance);
        annee = DateDepuisJour(naissance).annee;
    }
    if (fiche.FP_Secu_.Numero.isBlank())
        return;
    fiche.FP_Secu_.Numero = CONVERSION_X_RemplaceAnneeNIR(nir, annee);
    QString cle;
    PRG_X_CalculeCleNIR(fiche.FP_Secu_.Numero, cle);
    fiche.FP_Secu_.Cle = cle;
    // Savings schemes know him by the same number.
    if (!fiche.FP_IdentifiantEpargne.isBlank()) {
        fiche.FP_IdentifiantEpargne = fiche.FP_Secu_.Numero;
        fiche.FP_CleIdentifiantEpargne = cle;
    }
}

// --- The company

struct Refus {}; // a write was refused, or the user stopped the work

template <std::size_t N>
void replaceIfFilled(ShortString<N>& champ, const QString& valeur)
{
    if (!champ.isBlank())
        champ = valeur;
}

// Those of a contact, as whatever names him has copied them.
void replaceTelephones(TAdresse& adresse)
{
    replaceIfFilled(adresse.Telephone1, telephoneA);
    replaceIfFilled(adresse.Telephone2, telephoneB);
    replaceIfFilled(adresse.Fax, telephoneC);
}

class Anonymisation {
public:
    explicit Anonymisation(QStringList noms) : noms_(std::move(noms)) {}

    void run()
    {
        contacts();
        societe();
        etablissements();
        salaries();
        comptesEtCaisses();
        if (!deleteAllRecords(openFile<F_SALIV_E>()) ||
            !EXEC_ScriptSQL("SuppressionDuplicataEtDadsu.txt"))
            throw Refus();
    }

private:
    const QString& nomAuHasard()
    {
        return dernier_ = noms_[QRandomGenerator::global()->bounded(int(noms_.size()))];
    }

    template <DictionaryRecord R, typename Change>
    void pourChaque(const Change& change)
    {
        const File<R> file = openFile<R>();
        for (R& record : records(file, 1)) {
            change(record);
            if (!written(SMODIFIER(file)))
                throw Refus();
        }
    }

    void contacts()
    {
        pourChaque<F_CONTACT>([this](F_CONTACT& contact) {
            contact.CNT_Nom = nomAuHasard();
            replaceIfFilled(contact.CNT_Mel, mel);
            contact.CNT_SIREN = siren;
            contact.CNT_NIC = nic;
            contact.CNT_Adr.Telephone1 = telephoneA;
            contact.CNT_Adr.Telephone2 = telephoneB;
            contact.CNT_Adr.Fax = telephoneC;
            contact.CNT_Adr.Telex = telexContact;
        });
        pourChaque<F_CEMET>([this](F_CEMET& contact) {
            contact.CEM_Emetteur = nomAuHasard();
            replaceIfFilled(contact.CEM_AdresseElectro, mel);
            contact.CEM_AdresseTelepho = telephoneA;
            contact.CEM_AdresseFax = telephoneC;
        });
    }

    void societe()
    {
        Class_PSC& psc = SocieteCourante->DonnePSC();
        psc.Charge();
        if (!psc.EnregistrementPresent())
            return;
        psc->PS_Raison = raison;
        psc->PS_NomResponsable = "Mr " + dernier_;
        adresseDeLaSociete(psc->PS_Adr);
        psc->PS_Siret = psc->PS_SiretDUCS = psc->PS_DASCRESiret = siret;
        psc->PS_ResponsableDUCS1 = "Mlle " + nomAuHasard();
        psc->PS_Mel = psc->PS_DASCREIndicatifEnvoi = mel;
        psc->PS_Telephone = psc->PS_TelephoneDUCS = telephoneA;
        psc->PS_FaxDUCS = telephoneC;
        psc->PS_DestiCRE.Nom = nomAuHasard();
        for (auto& envoi : psc->PS_DASEnvoi)
            replaceIfFilled(envoi.Indicatif, mel);
        if (!psc.Sauve())
            throw Refus();
    }

    void etablissements()
    {
        Serie nom{"ETA001", CONVERSION_X_SuivantNombre};
        Serie rue{"Traverse 1", CONVERSION_X_SuivantLibelle};
        Serie complement{"1 rue du Test, porte 1", CONVERSION_X_SuivantAdresse};
        Serie codePostal{"75010", CONVERSION_X_SuivantNombre};
        Serie bureau{"PARIS 1", CONVERSION_X_SuivantLibelle};
        Serie telephone{telephoneSociete, CONVERSION_X_SuivantNombre};
        Serie nicSuivant{nic, CONVERSION_X_SuivantNombre};
        const auto principal = parametresSociete().ET_Etablissement;
        pourChaque<F_ETA>([&](F_ETA& eta) {
            eta.ET_SIREN = siren;
            eta.ET_CRAM.clear();
            if (eta.ET_Code == principal) {
                eta.ET_Intitule = raison;
                adresseDeLaSociete(eta.ET_Adr);
                eta.ET_NIC = nic;
            } else {
                TAdresse& adresse = eta.ET_Adr;
                eta.ET_Intitule = nom();
                adresse.Rue1 = rue();
                adresse.Rue2 = complement();
                adresse.CodePostal = codePostal();
                adresse.BureauDistributeur = bureau();
                adresse.Commune = commune;
                adresse.Pays = pays;
                adresse.Telephone1 = adresse.Fax = telephone();
                adresse.Telex.clear();
                eta.ET_NIC = nicSuivant();
                eta.No_Cotisant = affiliation;
            }
            CONVERSION_X_ConvertitRIB(eta.ET_Code);
        });
    }

    void CONVERSION_X_ConvertitRIB(const ShortString<5>& etablissement)
    {
        const auto comptes = openFile<F_RIB>();
        PrepareCleRib(*comptes, ribEtablissement, etablissement, 0);
        for (F_RIB& compte : recordsOf(comptes, 1, &F_RIB::RI_Type_Rib, &F_RIB::ET_Code)) {
            if (compte.RI_.Format == 0)
                editNumeroDeCompte(compte.RI_CFONB_);
            editCompte(compte.RI_, compte.RI_CFONB_);
            replaceIfFilled(compte.RI_TitulaireCompte, raison);
            replaceIfFilled(compte.RI_NomBanque, banque);
            replaceIfFilled(compte.RI_NomGuichet, banque);
            if (!written(SMODIFIER(comptes)))
                throw Refus();
        }
    }

    void salaries()
    {
        TBaseF set;
        const auto salaries = set.add<F_SAL>();
        const auto fiches = set.add<F_RENSSAL>();
        Progress progress(programText(u"ANOSAL"), SFINFO(salaries).used);
        for (const F_SAL& salarie : records(salaries, 1)) {
            if (!progress.step())
                throw Refus();
            if (!LIRE_SAL(set, salarie.SA_No_Salarie, LireSal::Fiche))
                continue;
            anonymise(*fiches);
            if (!saveSalarie(set, LireSal::Fiche))
                throw Refus();
            enfants(*fiches);
        }
    }

    void anonymise(F_RENSSAL& fiche)
    {
        auto& identite = fiche.FP_Identite_;
        identite.Nom = nomAuHasard();
        if (!identite.NomJeuneFille.isBlank())
            identite.NomJeuneFille = nomAuHasard();
        replaceIfFilled(fiche.FP_EMail, mel);
        replaceIfFilled(fiche.FP_AdresseMelProfessionnelle, mel);
        replaceIfFilled(fiche.FP_NumeroDePortable, telephoneA);
        replaceIfFilled(fiche.FP_TelephoneProfessionnel, telephoneB);
        replaceIfFilled(fiche.FP_TelephPortableProfessionnel, telephoneA);
        replaceIfFilled(fiche.FP_FaxProfessionnel, telephoneC);
        replaceIfFilled(fiche.FP_APrevenirPersonne01, nomAuHasard());
        replaceIfFilled(fiche.FP_APrevenirTelephone01, telephoneA);
        replaceIfFilled(fiche.FP_APrevenirPersonne02, nomAuHasard());
        replaceIfFilled(fiche.FP_APrevenirTelephone02, telephoneB);
        replaceIfFilled(fiche.FP_Adr2_.Telephone1, telephoneB);
        replaceIfFilled(fiche.FP_InfosDADSU_.SiretLieuDeTrav, siret);
        fiche.FP_.Etranger_.NoCarte.clear();
        fiche.FP_NumeroDeBadge.clear();
        vieillit(fiche);
        for (int banque = 0; banque < 2; ++banque) {
            editNumeroDeCompte(fiche.FP_Banque._CFONB_[banque]);
            editCompte(fiche.FP_Banque_.Sal_[banque], fiche.FP_Banque._CFONB_[banque]);
        }
        const QString titulaire =
            QStringList{LibelleCodeTable(tableCivilites, identite.Civilite + 1), identite.Nom,
                        identite.Prenom}
                .join(u' ');
        fiche.FP_Banque._LibelleCompte_1 = titulaire;
        for (auto* nom : {&fiche.FP_Banque._Nom_1, &fiche.FP_Banque._Nom_2})
            replaceIfFilled(*nom, banque);
        for (auto* nom : {&fiche.FP_Banque._NomGuichet_1, &fiche.FP_Banque._NomGuichet_2})
            replaceIfFilled(*nom, banque);
        replaceIfFilled(fiche.FP_Banque._LibelleCompte_2, titulaire);
        // The next number may well be a colleague's.
        replaceIfFilled(fiche.FP_Adr_.Telephone1, telephoneA);
    }

    void enfants(const F_RENSSAL& fiche)
    {
        const auto enfants = openFile<F_ENF>();
        PoseCleSalarieOrdre(*enfants, fiche.SA_Matricule, 0);
        for (F_ENF& enfant : recordsOf(enfants, 1, &F_ENF::SA_Matricule)) {
            enfant.EF_Nom = fiche.FP_Identite_.Nom;
            if (!written(SMODIFIER(enfants)))
                throw Refus();
        }
    }

    void comptesEtCaisses()
    {
        Serie intitule{"Compte0", [](const QString& t) { return CONVERSION_X_SuivantChiffre(t); }};
        pourChaque<F_CPX>([&](F_CPX& compte) {
            if (!compte.CX_Intitule.isBlank())
                compte.CX_Intitule = intitule();
        });
        pourChaque<F_KES>([](F_KES& caisse) {
            replaceIfFilled(caisse.KE_No_Affiliation,
                            CONVERSION_X_SuivantChiffre(caisse.KE_No_Affiliation));
            replaceIfFilled(caisse.KE_Mel, mel);
            replaceTelephones(caisse.KE_Adr);
            editCompte(caisse.KE_.RIB_, caisse.KE_CFONB_);
        });
        const auto caisses = openFile<F_KES>();
        pourChaque<F_ETC>([&](F_ETC& organisme) {
            replaceTelephones(organisme.EC_Adr);
            PoseCleNumero(*caisses, organisme.EC_NoCaisse);
            if (!found(SCHERCHER(caisses, 1)))
                return;
            organisme.EC_Mel = mel;
            organisme.EC_No_Affiliation = caisses->KE_No_Affiliation;
            editCompte(organisme.EC_.RIB_, organisme.EC_CFONB_);
        });
    }

    const QStringList noms_;
    QString dernier_ = noms_.front();
};

QStringList lisNoms(LecteurTexte& fichier)
{
    QStringList noms;
    while (const std::optional<QByteArray> ligne = fichier.LitLigne()) {
        if (!ligne->isEmpty())
            noms << fromCp1252(*ligne);
    }
    return noms;
}

// They hold the real names: the duplicates of payslips, and the annual declarations.
void deleteFichiers()
{
    QDirIterator duplicatas(DonneRepertoireDuplicata(), {"*.DUP"}, QDir::Files,
                            QDirIterator::Subdirectories);
    while (duplicatas.hasNext())
        QFile::remove(duplicatas.next());
    EngineDatabase::remove(withoutExtension(GSOC_CheminBase()) + ".DAS");
}

} // namespace

void CONVERSION_X_ConvertitDossier()
{
    if (!ParametrePresent(u"/CONVERTDOSSIER"))
        return;
    LecteurTexte fichier(productPath("ListeDesNoms.txt"));
    const QStringList noms = fichier ? lisNoms(fichier) : QStringList();
    if (noms.isEmpty()) {
        MAIN_AfficheMessage(Boite::Information, SansNom);
        return;
    }
    if (MAIN_AfficheMessage(Boite::Confirmation, Confirmation, parametresSociete().PS_Raison) !=
        Reponse::Oui)
        return;
    const Reservation reservation = ReserveSocieteExclusive();
    if (!reservation)
        return;

    bool done = false;
    const F_PSC societe = parametresSociete();
    {
        const Sablier sablier;
        Transaction transaction;
        transaction.afterCommit(deleteFichiers);
        try {
            Anonymisation(noms).run();
            done = transaction.commit();
        } catch (const Refus&) {
        }
    }
    if (!done)
        SocieteCourante->DonnePSC().fiche() = societe;
    MAIN_AfficheMessage(Boite::Information, done ? Faite : Interrompue);
}

} // namespace ravo
