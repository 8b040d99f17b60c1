#include "core/maintenance/installation/installation_upgrade.h"

#include "core/database/company/bases.h"
#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company_opening.h"
#include "core/maintenance/company/company_lists.h"
#include "core/maintenance/old-version/old_import.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "core/payroll/records/F_SGA.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/printing/output/printers.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/system_record.h"
#include "core/session/records/FADR.h"
#include "core/session/records/FCRN.h"
#include "core/session/records/FETATS.h"
#include "core/session/records/FSOC.h"
#include "core/session/records/FTGA.h"
#include "core/session/records/MEMOSGA.h"
#include "core/session/users.h"

#include <QDir>
#include <QDirIterator>

namespace ravo {
namespace {

const QString enCours = "CONVERSION/";
const QString prete = "CONVERSION.PRETE/"; // nothing is left to convert: only to put in place
const QString anciens = "ANCIENS/";
constexpr int oemJusqua = 184;
constexpr int premierPlanListe = 129;
constexpr int derniereEnFichiers = 168; // of payroll plans

QString produit(const QString& extension)
{
    return PrefixeProgramme() + extension;
}

template <std::size_t N>
void depuisOem(ShortString<N>& texte)
{
    texte = fromCp850(toCp1252(texte.text()));
}

class Conversion {
public:
    explicit Conversion(int version) : version_(version) {}

    bool run()
    {
        QDir(productPath(enCours)).removeRecursively();
        if (!QDir().mkpath(productPath(enCours)) || !ecrisStructures())
            return journalMiseAJour().echoue(productPath(enCours) + " : écriture impossible");
        const bool convertie = etats() && carnets() && utilisateurs() && reglages() &&
                               selections() && preferences() && plans();
        QFile::remove(structures());
        return convertie && (QDir().rename(productPath(enCours), productPath(prete)) ||
                             journalMiseAJour().echoue(productPath(prete) + " : existe déjà"));
    }

private:
    static QString structures() { return productPath(enCours) + "ANCIENS.BBL"; }

    static bool ecrisStructures()
    {
        const LibraryMember membres[] = {
            {"FETATS", &FETATS::table()}, {"SGA", &F_SGA::table()},       {"FTGA", &FTGA::table()},
            {"FCRN", &FCRN::table()},     {"FADR", &FADR::table()},       {"FSOC", &FSOC::table()},
            {"USER", &F_USER::table()},   {"MEMOSGA", &MEMOSGA::table()},
        };
        return replaceFile(structures(), structureLibrary(membres));
    }

    // Nothing when there is no such file.
    std::optional<QString> copy(const QString& nom)
    {
        const QString source = productPath(nom);
        const QString cible = productPath(enCours) + nom;
        if (!QFile::exists(source))
            return std::nullopt;
        if (!QFile::exists(cible) &&
            (!QDir().mkpath(QFileInfo(cible).path()) || !VARINST_CopieFichier(source, cible))) {
            journalMiseAJour().echoue(source + " : copie impossible");
            return std::nullopt;
        }
        return cible;
    }

    // Every record of a file, in today's layout. A file that is missing has none.
    template <DictionaryRecord R>
    bool chaque(const QString& nom, const char* membre, const std::function<void(R&)>& change = {})
    {
        if (!QFile::exists(productPath(nom)))
            return true;
        const std::optional<QString> chemin = copy(nom);
        const File<R> fichier;
        if (!chemin || !opened(SREORGANISER(structures(), *chemin, membre)) ||
            !opened(SOUVRIRREPARER(fichier, *chemin, true)))
            return journalMiseAJour().echoue(productPath(nom) + " : fichier illisible");
        if (!change)
            return true;
        return upgrade::each(fichier, change);
    }

    // What a whole file becomes; it stays as it is when that is nothing.
    bool chaqueFichier(const QString& dossier, const QString& motif,
                       const std::function<QByteArray(const QByteArray&)>& change)
    {
        for (const QString& nom : QDir(productPath(dossier)).entryList({motif}, QDir::Files)) {
            QFile source(productPath(dossier + nom));
            if (!source.open(QIODevice::ReadOnly))
                return journalMiseAJour().echoue(source.fileName() + " : fichier illisible");
            const QByteArray nouveau = change(source.readAll());
            const QString cible = productPath(enCours) + dossier + nom;
            if (!nouveau.isEmpty() &&
                (!QDir().mkpath(QFileInfo(cible).path()) || !replaceFile(cible, nouveau)))
                return journalMiseAJour().echoue(cible + " : écriture impossible");
        }
        return true;
    }

    // Until 1.84 texts were in the page of the DOS programs.
    template <DictionaryRecord R, typename... Texte>
    std::function<void(R&)> textes(Texte R::*... champs) const
    {
        if (version_ >= oemJusqua)
            return {};
        return [=](R& record) { (depuisOem(record.*champs), ...); };
    }

    // Version 1.12 came with a list of reports that took the place of the older one.
    bool nouvelleListe()
    {
        constexpr int nouveauxEtats = 112;
        const QString liste = productPath(produit("FGA.NEW"));
        return version_ >= nouveauxEtats || !QFile::exists(liste) ||
               VARINST_CopieFichier(liste, productPath(enCours) + produit(".FGA")) ||
               journalMiseAJour().echoue(liste + " : copie impossible");
    }

    bool etats()
    {
        if (!nouvelleListe())
            return false;
        for (const QString& nom : QDir(productPath("GA")).entryList({"*.TGA"}, QDir::Files)) {
            if (!chaque<FTGA>("GA/" + nom, "FTGA", textes(&FTGA::TG_Libelle, &FTGA::TG_Libelle2)))
                return false;
        }
        return chaque<FETATS>(produit(".FGA"), "FETATS", textes(&FETATS::ET_Titre)) &&
               chaque<FETATS>("DADSU.FGA", "FETATS") &&
               chaque<F_SGA>(produit(".SGA"), "SGA", textes(&F_SGA::SG_Intitule)) &&
               chaque<MEMOSGA>(produit(".MGA"), "MEMOSGA");
    }

    bool carnets()
    {
        QStringList noms;
        const auto titre = textes(&FCRN::CR_Titre);
        if (!chaque<FCRN>(produit(".CRN"), "FCRN", [&](FCRN& carnet) {
                noms << carnet.CR_Nom.text().trimmed();
                if (titre)
                    titre(carnet);
            }))
            return false;
        return std::ranges::all_of(noms, [&](const QString& nom) {
            return !isPlainFileName(nom) ||
                   chaque<FADR>(nom + ".ADR", "FADR",
                                textes(&FADR::AD_Nom, &FADR::AD_Nom2, &FADR::AD_Rue1,
                                       &FADR::AD_Rue2, &FADR::AD_Ville));
        });
    }

    // Everybody meets the assistant of new users again.
    bool utilisateurs()
    {
        constexpr int connexionParNom = 207;
        return chaque<F_USER>(nomFichierUtilisateurs(), "USER", [&](F_USER& utilisateur) {
            utilisateur.US_AssistantEnAttente = 1;
            if (version_ >= connexionParNom)
                return;
            utilisateur.US_Connexion = utilisateur.US_Code.text().trimmed();
            if (utilisateur.US_Code == codeAdministrateur)
                utilisateur.US_CompteSystemeParDefaut = 0;
        });
    }

    // The colours of a user took one byte each.
    bool reglages()
    {
        constexpr qsizetype ancienne = 100, entete = 10, couleurs = 52;
        return chaqueFichier("UTIL/", "*.DAT", [](const QByteArray& ancien) {
            if (ancien.size() != ancienne)
                return QByteArray();
            QByteArray nouveau = ancien.left(entete);
            for (const char octet : ancien.mid(entete, couleurs))
                nouveau.append(octet).append('\0');
            return nouveau + ancien.mid(entete + couleurs);
        });
    }

    // Conditions and sort fields are known by a longer number.
    bool selections()
    {
        constexpr qsizetype ancienne = 9412;
        static constexpr std::pair<qsizetype, int> tables[] = {{91, 100}, {31, 10}};
        return chaqueFichier("GA/", "*.SEL", [](const QByteArray& ancien) {
            if (ancien.size() != ancienne)
                return QByteArray();
            QByteArray nouveau;
            qsizetype place = 0;
            for (const auto& [taille, nombre] : tables) {
                nouveau += ancien[place++];
                for (int i = 0; i < nombre; ++i, place += taille)
                    nouveau += ancien.mid(place, 2) + QByteArray(2, '\0') +
                               ancien.mid(place + 2, taille - 2);
            }
            return nouveau + QByteArray(4, '\0');
        });
    }

    // What users had changed in screens that are no longer the same.
    bool preferences()
    {
        if (version_ >= oemJusqua)
            return true;
        static const QSet<QByteArray> perimees = [] {
            QSet<QByteArray> sections;
            const auto ajoute = [&](const char* genre, int numero, const char* fin) {
                sections << "DEFINE_" + QByteArray(genre) + QByteArray::number(numero) + fin;
            };
            for (int ecran = 175; ecran <= 185; ++ecran)
                ajoute("ECRAN_", ecran, "_CHAMPS");
            for (const int ecran : {661, 668, 1054, 1104})
                ajoute("ECRAN_", ecran, "_CHAMPS");
            for (const int onglet : {2, 153, 154, 155, 156})
                ajoute("ONGLET_", onglet, "");
            for (const int onglet : {1751, 1752, 1801, 1802, 1811, 1812})
                ajoute("ONGLET_", onglet, "_CHAMPS");
            return sections;
        }();
        const QByteArray programme = PrefixeProgramme().toLatin1().toUpper();
        return chaqueFichier("UTIL/", "*.INI", [&](const QByteArray& ancien) {
            QByteArray nouveau, section;
            for (const QByteArray& ligne : ancien.split('\n')) {
                const QByteArray texte = ligne.trimmed().toUpper();
                if (texte.startsWith('[') && texte.endsWith(']'))
                    section = texte.mid(1, texte.size() - 2);
                const bool perimee = perimees.contains(section) ||
                                     (section == programme &&
                                      texte.left(texte.indexOf('=')).trimmed() == "ECRAN_150");
                if (!perimee)
                    nouveau += ligne + '\n';
            }
            nouveau.chop(1);
            return nouveau == ancien ? QByteArray() : nouveau;
        });
    }

    // The plans of the users become bases. Before 1.29 there was one, beside the program.
    bool plans()
    {
        if (version_ < premierPlanListe)
            return plan({productPath({}), produit(".F"), {}}, "U01", "Eléments multi-sociétés");
        std::vector<FSOC> liste;
        if (!chaque<FSOC>(produit(".UBS"), "FSOC", [&](FSOC& plan) { liste.push_back(plan); }))
            return false;
        return std::ranges::all_of(liste, [this](const FSOC& ligne) {
            const QString dossier = withFinalSlash(productPath(ligne.SO_Dossier));
            return plan({dossier, PrefixeProgramme(), ligne.SO_Code}, ligne.SO_Code.text().mid(1),
                        ligne.SO_Nom);
        });
    }

    bool plan(const DossierAncien& ancien, const QString& code, const QString& titre)
    {
        const QString dossier = productPath(enCours) + "UBASE/";
        if (!QFile::exists(ancien.chemin("00")))
            return true;
        if (!isPlainFileName(code) || !QDir().mkpath(dossier))
            return journalMiseAJour().echoue("Plan " + titre + " : écriture impossible");
        return MOULV3_ReprendPlan(ancien, std::min(version_, derniereEnFichiers), titre,
                                  dossier + "PLAN_" + code + ".UPP");
    }

    const int version_;
};

// The plan that stood beside the program is now among those of the users.
bool rangeAncienPlan(const QString& garde)
{
    return std::ranges::all_of(
        std::initializer_list<const char*>{".F00", ".F02", ".F06", ".F07", ".F11", ".F23"},
        [&](const char* fichier) {
            const QString nom = produit(fichier);
            return !QFile::exists(productPath(nom)) ||
                   (QDir().mkpath(garde) && RenameF(productPath(nom), garde + nom, true)) ||
                   journalMiseAJour().echoue(productPath(nom) + " : déplacement impossible");
        });
}

// Each file takes its place at once. After an interruption, those that did are no longer there.
bool putInPlace(const QString& version)
{
    const QString source = productPath(prete);
    const QString garde = productPath(anciens + version.trimmed() + '/');
    QStringList fichiers;
    QDirIterator tous(source, QDir::Files, QDirIterator::Subdirectories);
    while (tous.hasNext())
        fichiers << tous.next().mid(source.size());
    for (const QString& nom : fichiers) {
        const QString cible = productPath(nom);
        const bool gardee = !QFile::exists(cible) || QFile::exists(garde + nom) ||
                            (QDir().mkpath(QFileInfo(garde + nom).path()) &&
                             VARINST_CopieFichier(cible, garde + nom));
        if (!gardee || !QDir().mkpath(QFileInfo(cible).path()) ||
            !RenameF(source + nom, cible, true))
            return journalMiseAJour().echoue(cible + " : remplacement impossible");
    }
    return VER_X_NumeroVersion(version) >= premierPlanListe || rangeAncienPlan(garde);
}

bool convert(const EnregistrementSysteme& systeme)
{
    const int version = VER_X_NumeroVersion(systeme.version.text());
    return (QFile::exists(productPath(prete)) || Conversion(version).run()) &&
           putInPlace(systeme.version.text()) && convertOlderPasswords() && createCompanyLists() &&
           completeDestinations();
}

} // namespace

bool CONV_ConvertitInstallation()
{
    if (!QFile::exists(productPath(nomFichierSysteme())))
        return true;
    EnregistrementSysteme systeme = LitEnregistrementSysteme();
    const int ancienne = VER_X_NumeroVersion(systeme.version.text());
    const int programme = VER_X_NumeroVersion(VersionProgramme.toString());
    journalMiseAJour() = {};
    // It stays until the new version is written, or an interruption would convert twice.
    const auto oublieCopies = [] { QDir(productPath(prete)).removeRecursively(); };
    if (ancienne == programme) {
        oublieCopies();
        return true;
    }
    if (ancienne > programme) {
        bip_erreur();
        return journalMiseAJour().echoue("Elle est en version " + systeme.version.text().trimmed() +
                                         ", plus récente que ce programme.");
    }
    const Sablier sablier;
    initialiseDatamodel();
    const bool convertie = convert(systeme);
    journalMiseAJour().ecris(productPath(PrefixeProgramme()), systeme.version.text());
    if (convertie) {
        systeme.version = VersionProgramme.toString();
        EcritEnregistrementSysteme(systeme);
        oublieCopies();
    }
    return convertie;
}

} // namespace ravo
