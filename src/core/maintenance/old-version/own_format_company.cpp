#include "core/maintenance/old-version/own_format_company.h"

#include "core/database/company/bases.h"
#include "core/database/database.h"
#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/local_line_files.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CMSA0.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PARCAL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGEN.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/dictionary.h"
#include "core/maintenance/old-version/old_installation.h"
#include "core/maintenance/old-version/old_layouts.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "core/payroll/payslips/duplicate_store.h"
#include "core/payroll/payslips/duplicates.h"
#include "core/runtime/calendar.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <QDir>
#include <QDirIterator>
#include <QTemporaryDir>

namespace ravo {
namespace {

constexpr int libelleReprise = 8401;
constexpr int structureSalaries = 10;
constexpr int structureModeles = 15;
constexpr int structureHistoriques = 96; // the first of fourteen
constexpr int structureFiches = 85;      // the first of eleven

struct Fichier {
    const char* suffixe;
    int structure;
};

// Those that are copied record by record. The company's own comes first: it gives the version.
const Fichier fichiers[] = {
    {"00", 47},   {"07", 48},   {"01", 0},    {"05", 1},    {"29", 2},    {"30", 3},
    {"31", 4},    {"32", 5},    {"02", 6},    {"09", 7},    {"03", 8},    {"08", 9},
    {"04", 10},   {"10", 46},   {"12", 11},   {"15", 12},   {"16", 13},   {"17", 14},
    {"27", 15},   {"34", 16},   {"35", 17},   {"36", 18},   {"55", 19},   {"56", 20},
    {"59", 21},   {"60", 22},   {"61", 23},   {"62", 24},   {"63", 25},   {"77", 32},
    {"78", 33},   {"83", 34},   {"81", 35},   {"82", 36},   {"84", 37},   {"85", 38},
    {"90", 41},   {"91", 42},   {"93", 43},   {"94", 44},   {"99", 45},   {"79", 49},
    {"57", 50},   {"92", 51},   {"11", 52},   {"13", 53},   {"14", 54},   {"18", 55},
    {"19", 56},   {"20", 57},   {"21", 58},   {"22", 59},   {"23", 60},   {"25", 61},
    {"26", 62},   {"33", 63},   {"37", 64},   {"50", 65},   {"58", 66},   {"64", 67},
    {"89", 71},   {"95", 72},   {"96", 73},   {"98", 74},   {"97", 75},   {"06", 81},
    {"86", 82},   {"24", 83},   {"65", 84},   {"80A", 85},  {"80B", 86},  {"80C", 87},
    {"80D", 88},  {"80E", 89},  {"80F", 90},  {"80G", 91},  {"80H", 92},  {"80I", 93},
    {"80J", 94},  {"80K", 95},  {"28A", 96},  {"28B", 97},  {"28C", 98},  {"28D", 99},
    {"28E", 100}, {"28F", 101}, {"28G", 102}, {"28H", 103}, {"28I", 104}, {"28J", 105},
    {"28K", 106}, {"28L", 107}, {"28M", 108}, {"28N", 109}, {"67A", 118}, {"67B", 119},
    {"67D", 120}, {"63A", 121}};

// Nothing says what they held.
const char* const fichiersInconnus[] = {"68", "69", "70", "71", "72", "73", "74", "75", "76"};

// A damaged index would hide records. It is made again, so the user need not hear of it.
bool walkAll(const RecordFile& file, int index)
{
    struct Silence : UserInteraction {
        void showError(const QString&, const QString&) override {}
    } silence;
    const InteractionScope scope(silence);
    Status status = SPREMIERE(file, index);
    while (hasRecord(status))
        status = SAVANCER(file, index);
    return status != Status::Failed;
}

class Reprise {
public:
    Reprise(const DossierAncien& ancien, int version) : ancien_(ancien), version_(version) {}

    bool run()
    {
        for (const char* indispensable : {"00", "07"}) {
            if (!isPresent(indispensable))
                return false;
        }
        Progress progress(LibelleCodeC(libelleReprise), int(std::size(fichiers)));
        for (const Fichier& fichier : fichiers) {
            if (!progress.step())
                return journalMiseAJour().stop();
            if (!copy(fichier))
                return false;
            if (version_ == 0)
                version_ = VER_X_NumeroVersion(upgrade::premier<F_PSC>().PS_NoVersion);
        }
        if (!copyPrets())
            return false;
        for (const char* suffixe : fichiersInconnus) {
            if (QFile::exists(ancien_.chemin(suffixe)) && !keepEntier(suffixe))
                return false;
        }
        SocieteCourante = std::make_unique<TSociete>();
        return checkSalaries() && eclateHistorique() && eclateSalariesIV() && eclateFiches() &&
               copyLignes();
    }

private:
    using Traitement = std::function<bool(RecordNumber rang, Donnees donnees)>;

    // Opening a file may mend its indexes, so a copy is read.
    bool lis(const QString& suffixe, const Traitement& traite)
    {
        const QString source = ancien_.chemin(suffixe);
        if (!QFile::exists(source))
            return true;
        const QString copie = travail_.filePath(QFileInfo(source).fileName());
        const RecordFile file;
        if (!QFile::copy(source, copie) ||
            !QFile::setPermissions(copie, QFile::ReadOwner | QFile::WriteOwner) ||
            !opened(SOUVRIRREPARER(file, copie, true)))
            return journalMiseAJour().echoue(source + " : fichier illisible");
        const int index = SDIMENSIONS(file).indexCount > 0 ? 1 : 0;
        if (index != 0 && !walkAll(file, index))
            SREINDEXER(file);
        for (SPREMIERE(file, index); hasRecord(file.status()); SAVANCER(file, index)) {
            if (!traite(file.recordNumber(), file.data()))
                return false;
        }
        const bool lu = file.status() != Status::Failed;
        SFERMER(file);
        QFile::remove(copie);
        return lu || journalMiseAJour().echoue(source + " : lecture interrompue");
    }

    // What has no place in the base stays readable beside it.
    bool keepEntier(const QString& suffixe)
    {
        const QFileInfo source(ancien_.chemin(suffixe));
        journalMiseAJour().note(source.fileName() +
                                " : gardé tel quel dans le dossier de la société");
        return VARINST_CopieFichier(source.filePath(),
                                    DonneRepertoireSociete() + source.fileName()) ||
               journalMiseAJour().echoue(source.filePath() + " : copie impossible");
    }

    QString enregistrement(const QString& suffixe, RecordNumber rang) const
    {
        return QString("%1, enregistrement %2").arg(ancien_.chemin(suffixe)).arg(rang);
    }

    // The record starts as the old one did. False when that one was longer.
    static bool place(const RecordFile& cible, Donnees donnees)
    {
        const std::size_t repris = std::min(donnees.size(), cible.data().size());
        std::ranges::fill(cible.buffer(), std::uint8_t(0));
        std::ranges::copy(donnees.first(repris), cible.data().begin());
        return repris == donnees.size();
    }

    bool create(const RecordFile& cible, Donnees donnees, const QString& origine)
    {
        place(cible, donnees);
        return save(cible, origine);
    }
    // One that today's keys refuse is noted.
    bool save(const RecordFile& cible, const QString& origine)
    {
        placeChampsAnciens(cible, version_);
        return ecris(cible, origine);
    }
    static bool ecris(const RecordFile& cible, const QString& origine)
    {
        if (written(SCREER(cible)))
            return true;
        journalMiseAJour().note(origine + " : non repris, sa clé existe déjà");
        return !databaseOf()->transactionFailed();
    }

    static bool open(const RecordFile& cible, int structure)
    {
        return GSOC_OuvreFichierNumero(nullptr, cible, structure, false) ||
               journalMiseAJour().echoue(QString("Structure %1 absente").arg(structure));
    }

    // Until 1.37 the parameters of the calendar were where a declaration is now.
    QString suffixe(const Fichier& fichier) const
    {
        if (version_ >= 137 || !QFile::exists(ancien_.chemin("79")))
            return fichier.suffixe;
        return fichier.structure == F_PARCAL::table().structure  ? "79"
               : fichier.structure == F_CMSA0::table().structure ? ""
                                                                 : fichier.suffixe;
    }

    bool isPresent(const QString& suffixe) const
    {
        const QString nom = ancien_.chemin(suffixe);
        return QFile::exists(nom) || journalMiseAJour().echoue(nom + " : fichier manquant");
    }

    // Four files hold each employee. Without one of them he would come unpaid, or not at all.
    bool checkSalaries() const
    {
        const auto siens = {"04", "10", "52", "54"};
        const bool personne = SFINFO(openFile<F_SAL>()).used == 0 &&
                              SFINFO(openFile<F_RENSSAL>()).used == 0 &&
                              QFileInfo(ancien_.chemin("52")).size() == 0;
        return personne ||
               std::ranges::all_of(siens, [this](const char* nom) { return isPresent(nom); });
    }

    bool copy(const Fichier& fichier)
    {
        const QString nom = suffixe(fichier);
        constexpr int cumulsSociauxParMois = 120;
        if (fichier.structure == F_BILCUM::table().structure && version_ < cumulsSociauxParMois)
            return eclateCumulsSociaux(nom);
        const RecordFile cible;
        if (!open(cible, fichier.structure))
            return false;
        bool entiers = true;
        const bool copie = lis(nom, [&](RecordNumber rang, Donnees donnees) {
            entiers &= place(cible, donnees);
            numberLines(cible, fichier.structure, rang);
            return save(cible, enregistrement(nom, rang));
        });
        return copie && (entiers || keepEntier(nom));
    }

    // The lines of payslips and of models are found by these.
    static void numberLines(const RecordFile& cible, int structure, RecordNumber rang)
    {
        if (structure == structureSalaries)
            cible.as<F_SAL>()->SA_CompteurNumero = int(cible.as<F_SAL>()->SA_No_Salarie);
        if (structure == structureModeles)
            cible.as<F_BMOD>()->BM_CompteurNumero = std::int32_t(rang);
    }

    bool eclateCumulsSociaux(const QString& suffixe)
    {
        const auto cumuls = openFile<F_BILCUM>();
        return lis(suffixe, [&](RecordNumber rang, Donnees donnees) {
            return std::ranges::all_of(moisDuCumulSocial(donnees), [&](const F_BILCUM& mois) {
                *cumuls = mois;
                return ecris(cumuls, enregistrement(suffixe, rang));
            });
        });
    }

    bool copyPrets()
    {
        std::vector<F_PRET> prets;
        std::vector<F_AMORTIS> echeances;
        return lisTous("88", prets) && lisTous("87", echeances) &&
               separatePrets(prets, echeances) && ecrisTous(prets, "Prêt") &&
               ecrisTous(echeances, "Échéance de prêt");
    }

    template <typename R>
    bool lisTous(const QString& suffixe, std::vector<R>& records)
    {
        return lis(suffixe, [&](RecordNumber, Donnees donnees) {
            R& record = records.emplace_back();
            std::memcpy(reinterpret_cast<Byte*>(&record) + sizeof(RecordPosition), donnees.data(),
                        std::min(donnees.size(), sizeof record - sizeof(RecordPosition)));
            return true;
        });
    }

    template <typename R>
    bool ecrisTous(const std::vector<R>& records, const QString& origine)
    {
        const auto file = openFile<R>();
        return std::ranges::all_of(records, [&](const R& record) {
            *file = record;
            return save(file, origine);
        });
    }

    // Loans could share a number. If some do, all are numbered again after the last one.
    static bool separatePrets(std::vector<F_PRET>& prets, std::vector<F_AMORTIS>& echeances)
    {
        const auto numeroDe = [](const F_PRET& pret) { return int(pret.PR_NoPret); };
        std::ranges::stable_sort(prets, {}, numeroDe);
        if (std::ranges::adjacent_find(prets, {}, numeroDe) == prets.end())
            return true;
        int numero = std::max<int>(upgrade::premier<F_PAI>().PP_DerNoPret, prets.back().PR_NoPret);
        std::vector<bool> prise(echeances.size());
        for (F_PRET& pret : prets) {
            ++numero;
            for (std::size_t i = 0; i < echeances.size(); ++i) {
                F_AMORTIS& echeance = echeances[i];
                if (!prise[i] && echeance.PR_NoPret == pret.PR_NoPret &&
                    echeance.SA_Matricule == pret.SA_Matricule)
                    prise[i] = true, echeance.PR_NoPret = numero;
            }
            pret.PR_NoPret = numero;
        }
        return upgrade::each<F_PAI>([&](F_PAI& paie) { paie.PP_DerNoPret = numero + 1; });
    }

    // Until 1.68 one file held the histories of every kind, each with its kind and its own length.
    // Later kinds are comments, of which only the last was ever written.
    bool eclateHistorique()
    {
        static const std::map<int, std::size_t> longueurs{
            {0, 166}, {1, 35}, {2, 246}, {3, 1},   {4, 189}, {5, 130}, {6, 28},
            {7, 68},  {8, 4},  {9, 48},  {10, 11}, {11, 18}, {12, 45}, {24, 236}};
        constexpr std::size_t entete = 14;
        constexpr int commentaires = 13, premierCommentaire = 16;
        return version_ >= 168 || lis("28", [&](RecordNumber rang, Donnees donnees) {
                   const int genre = valeurA<Byte>(donnees, 11);
                   const auto longueur = longueurs.find(genre);
                   const bool connu = longueur != longueurs.end();
                   if (!connu)
                       journalMiseAJour().note(enregistrement("28", rang) +
                                               " : historique de genre inconnu");
                   if (donnees.size() < entete || (!connu && genre < premierCommentaire))
                       return true;
                   const std::size_t repris = entete + (connu ? longueur->second : 0);
                   const RecordFile cible;
                   return open(cible, structureHistoriques + std::min(genre, commentaires)) &&
                          create(cible, donnees.first(std::min(donnees.size(), repris)),
                                 enregistrement("28", rang));
               });
    }

    bool eclateSalariesIV()
    {
        static const std::map<char, int> genres{{'d', 118}, {'e', 119}, {'g', 120}};
        return version_ >= 167 || lis("67", [&](RecordNumber rang, Donnees donnees) {
                   const auto genre = genres.find(valeurA<char>(donnees, 2));
                   if (genre == genres.end()) {
                       journalMiseAJour().note(enregistrement("67", rang) +
                                               " : document de genre inconnu");
                       return true;
                   }
                   const RecordFile cible;
                   return open(cible, genre->second) &&
                          create(cible, donnees, enregistrement("67", rang));
               });
    }

    // Before the sheets, the payroll parameters held the general ones of working time.
    bool eclateFiches()
    {
        constexpr int derniere = 11, premiereVersion = 128;
        constexpr std::size_t anciens = 1059, taille = 172;
        if (version_ < premiereVersion)
            return lis("07", [&](RecordNumber, Donnees donnees) {
                F_PARFOR_GHR_PGEN fiche;
                PARFOR_PrepareCleGHRPGEN(fiche, 0);
                upgrade::putAt(fiche, 3, valeurA<std::array<Byte, taille>>(donnees, anciens));
                return upgrade::create(openFile<F_PARFOR_GHR_PGEN>(), fiche);
            });
        return version_ >= 166 || lis("80", [&](RecordNumber rang, Donnees donnees) {
                   const int genre = valeurA<Byte>(donnees, 0);
                   const QString origine =
                       QString("%1, fiche %2").arg(ancien_.chemin("80")).arg(rang);
                   if (genre < 1 || genre > derniere) {
                       journalMiseAJour().note(origine + " : paramètres de genre inconnu");
                       return true;
                   }
                   const RecordFile cible;
                   return open(cible, structureFiches + genre - 1) &&
                          create(cible, donnees, origine);
               });
    }

    bool copyLignes()
    {
        return lignes<F_SAL, Class_BulletinSalarie>(FamilleLignes::Bulletins,
                                                    &F_SAL::SA_CompteurNumero) &&
               lignes<F_SAL, Class_CumulSalarie>(FamilleLignes::Cumuls,
                                                 &F_SAL::SA_CompteurNumero) &&
               lignes<F_BMOD, Class_BulletinModele>(FamilleLignes::Modeles,
                                                    &F_BMOD::BM_CompteurNumero);
    }

    // The number of slots, before the payroll parameters gave it.
    F_PAI capacites() const
    {
        F_PAI paie = parametresPaie();
        if (version_ < 16) {
            paie.PP_MaxiBNSMod = paie.PP_MaxiCOTMod = paie.PP_MaxiBNSSal = paie.PP_MaxiCOTSal = 30;
            paie.PP_MaxiCumul = 100;
        }
        if (version_ < 35)
            paie.PP_MaxiCumul2 = 0;
        return paie;
    }

    template <typename R, typename Table>
    bool lignes(FamilleLignes famille, Int32 R::*compteur)
    {
        const QString nom = ancien_.chemin(QString::number(int(famille)));
        if (!QFile::exists(nom))
            return true;
        SystemFile plat;
        if (!plat.ResetF(nom, SystemFile::ReadOnly))
            return journalMiseAJour().echoue(nom + " : fichier illisible");
        const auto layout = localBlockLayout(famille, capacites());
        const auto stored = storedLayout(famille, layout, plat.size());
        if (!stored)
            return journalMiseAJour().echoue(nom + " : sa taille ne correspond pas aux paramètres");
        Table table;
        for (const R& record : records(openFile<R>(), 0)) {
            const int cle = record.*compteur;
            if ((cle - 1) * stored->size() >= plat.size())
                continue;
            if (!readLocalLines(plat, *stored, layout, cle, table) || !table.EcrireFichier(cle))
                return journalMiseAJour().echoue(QString("%1, bloc %2").arg(nom).arg(cle));
        }
        return true;
    }

    using Layout = Class_BulletinRubrique::BlockLayout;

    // Older payslip lines lack what events give, at their end.
    static std::optional<Layout> storedLayout(FamilleLignes famille, const Layout& layout,
                                              qint64 size)
    {
        const auto suits = [size](const Layout& l) { return l.size() > 0 && size % l.size() == 0; };
        if (suits(layout))
            return layout;
        Layout older = layout;
        older.lineSizeA = 108;
        older.lineSizeB = 408;
        if (famille == FamilleLignes::Bulletins && suits(older))
            return older;
        return std::nullopt;
    }

    const DossierAncien& ancien_;
    const QTemporaryDir travail_;
    int version_; // 0 until the company's record gives it
};

// The files of a folder that follow a pattern, under the names that they have today. None skips
// one.
bool copyFichiers(const QString& source, const QString& motif, const QString& cible,
                  const std::function<QString(const QString&)>& nom)
{
    for (const QString& ancien : QDir(source).entryList({motif}, QDir::Files)) {
        const QString nouveau = nom(ancien);
        if (!nouveau.isEmpty() && (!QDir().mkpath(cible) ||
                                   !VARINST_CopieFichier(source + '/' + ancien, cible + nouveau)))
            return journalMiseAJour().echoue(source + '/' + ancien + " : copie impossible");
    }
    return true;
}

// Each is named for its employee's number and that of its closing, or "@" when it had none yet.
// Some versions put them in sub-folders.
bool copyDuplicatas(const DossierAncien& ancien)
{
    constexpr int longueur = 12;
    const auto fiches = openFile<F_RENSSAL>();
    LotDeDuplicatas lot;
    QDirIterator tous(nomSansCasse(ancien.dossier, "DUPLIC"), {'*' + ancien.code}, QDir::Files,
                      QDirIterator::Subdirectories);
    while (tous.hasNext()) {
        QFile fichier(tous.next());
        const QString nom = tous.fileName();
        const int salarie = nom.left(1).toInt(nullptr, 36) * 1000 + nom.mid(1, 3).toInt();
        PrepareCleFichePersonnel(fiches, salarie);
        const bool connu = nom.size() == longueur && found(SCHERCHER(fiches, 1));
        const int cloture =
            connu && nom[4] == '@' ? numeroDuplicataEnAttente(*fiches) : nom.mid(4, 4).toInt();
        if (!connu || cloture <= 0) {
            journalMiseAJour().note("Duplicata " + nom + " non repris");
            continue;
        }
        if (fichier.open(QIODevice::ReadOnly))
            lot.prepare(salarie, cloture, fichier.readAll());
        if (!lot.write(salarie))
            return journalMiseAJour().echoue("Duplicata " + nom + " : copie impossible");
    }
    return lot.finish();
}

} // namespace

QString DossierAncien::chemin(const QString& suffixe) const
{
    return nomSansCasse(dossier, prefixe + suffixe + code);
}

bool VER_ConvertitBase(const DossierAncien& ancien, int version)
{
    return Reprise(ancien, version).run();
}

bool VER_CopieDossiers(const DossierAncien& ancien)
{
    const QString numero = ancien.code.mid(1);
    const QString societe = DonneRepertoireSociete();
    const auto sous = [&](const char* dossier) { return nomSansCasse(ancien.dossier, dossier); };
    const auto deLaSociete = [](const QString& nom) { return nom.chopped(4) + ".SOC"; };
    return copyDuplicatas(ancien) &&
           copyFichiers(sous("PHOTO"), numero + "*.BMP", societe + "PHOTO/",
                        [](const QString& nom) { return "SOC" + nom.mid(3); }) &&
           copyFichiers(sous("UTIL"), "DATAS" + numero + ".*", societe,
                        [](const QString& nom) { return "DATASSOC" + nom.mid(8); }) &&
           copyFichiers(ancien.dossier, "SG*" + ancien.code, societe, deLaSociete) &&
           copyFichiers(ancien.dossier, "VRD*" + ancien.code, societe, [&](const QString& nom) {
               bool numerote = false;
               nom.mid(3, 2).toInt(&numerote);
               return numerote ? QString() : deLaSociete(nom);
           });
}

} // namespace ravo
