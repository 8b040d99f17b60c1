// The employees, their open payslips and cumuls, and what their closed payslips held.
#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/record_creation.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_CPA.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_CUMSAL.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/maintenance/old-version/raw_company.h"
#include "core/maintenance/upgrade/operations.h"
#include "core/payroll/employees/pay_state.h"
#include "core/platform/code_pages.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <QFile>
#include <QTemporaryDir>

namespace ravo {
namespace {

using upgrade::create;

constexpr int libelleReprise = 8401;

// A reason or a nationality was a text; it is the code of a list, which is made when it is missing.
class CodesDesTextes {
public:
    QString code(int type, const QString& texte, int largeur)
    {
        constexpr int dernier = 998;
        if (texte.isEmpty())
            return {};
        for (const F_TAB& table : records(tables_, 1)) {
            if (table.TA_TypeTable == type && table.TA_Intitule == texte)
                return table.TA_Code;
        }
        F_TAB nouveau;
        nouveau.TA_TypeTable = Byte(type);
        nouveau.TA_Intitule = texte;
        for (int& compteur = compteurs_[type]; ++compteur <= dernier;) {
            nouveau.TA_Code = type == TypeTable::Nationalite
                                  ? QString::number(compteur).rightJustified(3)
                                  : QString::number(compteur).rightJustified(largeur, u'0');
            TABLE_PrepareCle(tables_, type, nouveau.TA_Code);
            if (!found(SCHERCHER(tables_, 1)))
                return create(tables_, nouveau) ? nouveau.TA_Code.text() : QString();
        }
        journalMiseAJour().note("Plus de code libre pour " + texte);
        return {};
    }

private:
    File<F_TAB> tables_ = openFile<F_TAB>();
    std::map<int, int> compteurs_;
};

template <std::size_t N>
QString codeFixe(const char* const (&codes)[N], int ancien)
{
    return ancien >= 0 && ancien < int(N) ? codes[ancien] : QString();
}

constexpr const char* departs[] = {"DM ", "LI1", "LI2", "DRV", "SN ", "MCT", "FM "};
constexpr const char* arrets[] = {"MA", "MT", "SN", "OPP", "CCP", "GR", "MD", "MRE"};
constexpr const char* contrats[] = {"CDI",  "CDD", "CEF", "CAD", "CQ",
                                    "SIVP", "CAP", "CRE", "CES", "SRA"};

class Salaries {
public:
    explicit Salaries(const ImportBrut& import)
        : import_(import),
          places_(import.entete.places(4)), lignes_{import.entete.maxiBNSSal(), 108,
                                                    import.entete.maxiCOTSal(), 408},
          taille_(fiche + bloc + lignes_.size()),
          zone_(readFichierBrut(import.societe, 4, places_ * (tableaux + taille_)))
    {
    }

    bool copy()
    {
        if (!zone_)
            return false;
        std::vector<int> ordre;
        for (int i = 1; i <= import_.entete.nombre(4); ++i)
            ordre.push_back(i);
        std::ranges::stable_sort(ordre, {}, [this](int i) { return matricule(i); });
        Progress progress(LibelleCodeC(libelleReprise), int(ordre.size()));
        for (const int i : ordre) {
            if (!progress.step())
                return journalMiseAJour().stop();
            if (!copyOne(i))
                return false;
        }
        return true;
    }

private:
    static constexpr qsizetype tableaux = 80, fiche = 814, bloc = 2560;

    Zone tableau(int i, qsizetype debut, qsizetype largeur) const
    {
        return zone_->element(places_ * debut, i, largeur);
    }
    QString matricule(int i) const { return fromCp1252(tableau(i, 0, 4).octets()); }

    bool copyOne(int i)
    {
        const QString code = matricule(i);
        const int rang = code.trimmed().toInt();
        if (rang < 1 || rang > places_ || code != QString::number(rang).rightJustified(4)) {
            journalMiseAJour().note("Salarié " + code +
                                    " : son code n'est pas son rang, non repris");
            return true;
        }
        const Zone detail = zone_->element(places_ * tableaux, rang, taille_);
        const Zone f = detail.zone(0, fiche);
        const Zone b = detail.zone(fiche, bloc);

        F_SAL s;
        s.SA_Matricule = code;
        s.SA_DateDePaie = tableau(i, 4, 8).dateEnTexte(0);
        s.SA_DateDeCloture = tableau(i, 12, 8).dateEnTexte(0);
        s.SA_Nom = tableau(i, 20, 30).texte();
        s.SA_Prenom = tableau(i, 50, 20).texte();
        s.OR_Departement = tableau(i, 70, 4).texte();
        s.OR_Categorie = tableau(i, 74, 2).texte();
        s.SA_Bulletin = s.OR_Categorie.text().trimmed().toInt();
        s.ET_Etablissement = fromCp1252(tableau(i, 76, 4).octets());
        s.SA_Civilite = Byte(f.octet(0));
        for (int bit = 0; bit < 8; ++bit) {
            if (f.octet(652) & (1 << bit))
                s.SA_Cloture |= Byte(0x80 >> bit);
        }
        const auto salaries = openFile<F_SAL>();
        if (!create(salaries, s))
            return false;
        s = *salaries;
        s.SA_No_Salarie = s.SA_CompteurNumero.get();

        F_RENSSAL r = personnel(s, f, b);
        s.SA_Etat_Paie = r.FP_Salaire_.EtaPaie;
        s.SA_DateDePaie = r.FP_Salaire_.DateDePaie;
        *salaries = s;
        return upgrade::modify(salaries) && create(openFile<F_RENSSAL>(), r) && copyEnfants(s, f) &&
               copyVentilations(s, b) && copyCumuls(s, b) &&
               copyLignes(s, detail.octets().mid(fiche + bloc));
    }

    F_RENSSAL personnel(const F_SAL& s, const Zone& f, const Zone& b)
    {
        const F_PAI& p = parametresPaie();
        F_RENSSAL r;
        r.SA_No_Salarie = s.SA_No_Salarie;
        r.SA_Matricule = s.SA_Matricule;
        r.FP_Identite_.Civilite = s.SA_Civilite;
        r.FP_Identite_.Nom = s.SA_Nom;
        r.FP_Identite_.Prenom = s.SA_Prenom;
        r.FP_Identite_.NomJeuneFille = f.texte(2, 30);
        r.FP_Famille_.Situation = Byte(f.octet(32));
        r.FP_Famille_.NbEnfants = Byte(f.octet(34));
        r.FP_NbFichesENF = std::min<Byte>(r.FP_Famille_.NbEnfants, 10);
        r.FP_Secu_.Numero = f.texte(52, 13);
        r.FP_Secu_.Cle = f.texte(65, 2);
        r.FP_Naissance_.Date = f.date(68);
        r.FP_Naissance_.Commune = f.texte(238, 26);
        r.FP_Naissance_.Departement = f.texte(268, 2);
        r.FP_Naissance_.CodeCommune = f.texte(270, 3);
        if (f.octet(70)) {
            r.FP_.Nation =
                codes_.code(TypeTable::Nationalite, f.texte(72, 20), 3).trimmed().toInt();
            r.FP_.Etranger_.NoCarte = b.texte(682, 10);
            r.FP_.Etranger_.DateExpiration = b.date(702);
        }
        r.FP_Adr_.Rue1 = f.texte(92, 32);
        r.FP_Adr_.Rue2 = f.texte(124, 32);
        r.FP_Adr_.Commune = f.texte(156, 26);
        r.FP_Adr_.BureauDistributeur = f.texte(186, 26);
        r.FP_Adr_.CodePostal = f.texte(216, 5);
        r.FP_Adr_.Telephone1 = f.texte(222, 15);

        auto& affectation = r.FP_Affectation_;
        affectation.Departement = s.OR_Departement;
        affectation.Categorie = s.OR_Categorie;
        affectation.EmploiOccupe = f.texte(288, 30);
        affectation.Qualification = f.texte(318, 15);
        affectation.Niveau = f.texte(348, 4);
        affectation.Indice = f.texte(352, 4);
        affectation.Coefficient = f.texte(356, 4);
        r.FP_Affectation2_Convention.Convention = conventionDe(s.ET_Etablissement);
        r.FP_Medecine_.DateVisite = f.date(360);
        r.FP_Medecine_.Aptitude = 1;

        r.FP_DAS_.DateEntree_1 = f.date(362);
        r.FP_DAS_.DateSortie_1 = f.date(364);
        r.FP_DAS_.DateEntree_2 = f.date(366);
        r.FP_DAS_.DateSortie_2 = f.date(368);
        r.FP_DAS_.Cipdz = Byte(f.octet(492));
        r.FP_DAS_.CategProfessionnelle = Byte(f.octet(493));
        r.FP_DAS_.Taux_AT = Byte(f.octet(517));
        r.FP_DAS_.CodeINSEE = f.texte(520, 4);
        r.FP_DAS_.RegimeSecu = Byte(b.octet(786));
        r.FP_Etab_.Code = s.ET_Etablissement;
        // Whoever came back, or will, is paid from his second entry.
        r.FP_Societe_.DateAnciennete = r.FP_DAS_.DateEntree_1;
        r.FP_Etab_.DateDEntree = r.FP_Societe_.DateDEmbauche =
            r.FP_DAS_.DateEntree_2 != 0 ? r.FP_DAS_.DateEntree_2 : r.FP_DAS_.DateEntree_1;
        depart(r, f);

        for (int j = 0; j < 3; ++j) {
            auto& arret = r.FP_Arret[j];
            arret.Debut = f.date(422 + 4 * j);
            arret.Fin = f.date(424 + 4 * j);
            if (arret.Debut == 0)
                continue;
            const QString type = codeFixe(arrets, f.octet(434));
            arret.Type = type.isEmpty() ? codes_.code(TypeTable::MotifAbsence, f.texte(436, 50), 10)
                                        : type.leftJustified(10);
        }
        auto& conges = r.FP_Conges_;
        conges.DateDebutConges1 = f.date(486);
        conges.DateFinConges1 = f.date(488);
        conges.CumulsRC = f.reel(654);
        conges.ResteAPrendre = f.reel(662);
        conges.AcquisEnCours = f.reel(670);
        conges.CumulsBrutPrecedent = f.reel(678);
        conges.AcquisPrecedent = b.reel(252);
        conges.AncienneteSociete = conges.AncienneteEtab = conges.AnciennetePoste =
            float(f.reel4(686));
        conges.MoisCloture = 13;
        r.FP_Contrat_.Nature = codeFixe(contrats, f.octet(490)).leftJustified(10);

        auto& fiscales = r.FP_Fiscales_;
        fiscales.TravailALetranger = Byte(f.octet(494));
        fiscales.TravailFrontalier = Byte(f.octet(495));
        fiscales.EnCharge_.FraisProf = Byte(f.octet(496));
        fiscales.DeductionSupp_.Opt = Byte(f.octet(497));
        fiscales.DeductionSupp_.Taux = f.reel(498);
        fiscales.AuPourboire = Byte(f.octet(518));
        for (const auto& [ancien, nouveau] : {std::pair{7, 1}, {6, 2}, {5, 8}, {4, 4}}) {
            if (f.octet(509) & (1 << ancien))
                fiscales.EnCharge_.Modalite |= Byte(nouveau);
        }
        if (f.texte(510, 1) == "A")
            fiscales.EtabAgglomerant = etablissementDuNic(f.texte(511, 5));
        r.FP_Election_.College = Byte(f.octet(506));
        r.FP_Election_.Section = Byte(f.octet(507));
        r.FP_Commentaire[0].Texte = f.texte(694, 60);
        r.FP_Commentaire[1].Texte = f.texte(754, 60);

        auto& banque = r.FP_Banque;
        banque._CFONB_[0] = {f.texte(556, 5), f.texte(592, 5), f.texte(628, 11), f.texte(648, 2)};
        banque._Nom_1 = f.texte(526, 30);
        banque._NomGuichet_1 = f.texte(562, 30);
        banque._LibelleCompte_1 = f.texte(598, 30);
        banque._Etablissement_1 = banque._Choix_Etab_2 = 1;
        for (TRib& rib : r.FP_Banque_.Sal_)
            rib.CodePays = "FRA";

        auto& salaire = r.FP_Salaire_;
        salaire.Type = Byte(f.octet(650));
        salaire.BulletinModele = s.SA_Bulletin;
        salaire.ModeDePayement = Byte(f.octet(524));
        salaire.EtaPaie = Byte(f.octet(651) + 1);
        salaire.Clot = s.SA_Cloture;
        salaire.DateDePaie = s.SA_DateDePaie;
        salaire.DateDeCloture = s.SA_DateDeCloture;
        salaire.Nb_inter_mois = f.entier(640);
        salaire.Nb_mens_trim = f.entier(642);
        salaire.Nb_mens_annee = f.entier(644);
        salaire.Nb_inter_mens = f.entier(646);
        for (int mois = 0; mois < 12; ++mois)
            salaire.Effectifs[mois] = Byte(b.octet(788 + mois));
        salaire.RegulSystematique = p.PP_Regularisation == 1;
        salaire.CompteAuxiliaire = compteAuxiliaire(s, f.texte(274, 13));
        etatDePaie(r);
        return r;
    }

    void depart(F_RENSSAL& r, const Zone& f)
    {
        auto& das = r.FP_DAS_;
        r.FP_Societe_.DateDepart = das.DateSortie_2 != 0   ? das.DateSortie_2
                                   : das.DateEntree_2 == 0 ? das.DateSortie_1
                                                           : Day();
        if (r.FP_Societe_.DateDepart == 0)
            return;
        const QString motif = codeFixe(departs, f.octet(370));
        r.FP_Societe_.MotifDepart =
            motif.isEmpty() ? codes_.code(TypeTable::MotifDepart, f.texte(372, 50), 3) : motif;
        r.FP_Societe_.SalarieASupprimer = parametresPaie().PP_SupressionSal;
    }

    static void etatDePaie(F_RENSSAL& r)
    {
        constexpr int horsPaie = 0, cloture = 4, parti = 5;
        const F_PAI& p = parametresPaie();
        const DayNumber debut = JourDepuisDate(1, p.PP_MoisEnCours, p.PP_AnneeEnCours);
        const auto& societe = r.FP_Societe_;
        Byte& etat = r.FP_Salaire_.EtaPaie;
        if (etat == cloture)
            return;
        // These files have no period: the payslip under way is that of the month.
        auto& salaire = r.FP_Salaire_;
        const DayNumber payeLe = salaire.DateDePaie;
        setPeriodeDuMois(r, {debut, DonneFinDeMois(debut)});
        if (payeLe >= debut)
            salaire.DateDePaie = payeLe;
        if (societe.DateDEmbauche == 0 || isBefore(DonneFinDeMois(debut), societe.DateDEmbauche))
            etat = horsPaie;
        else if (societe.DateDepart != 0 && isBefore(societe.DateDepart, debut))
            etat = parti;
    }

    QString compteAuxiliaire(const F_SAL& s, const QString& ancien)
    {
        if (ancien.isEmpty())
            return {};
        F_CPX compte;
        compte.CX_Compte = compteSelonMasque(ancien, NumeroMasque::CompteAuxiliaire);
        compte.CX_Intitule = s.SA_Nom.text() + ' ' + s.SA_Prenom.text();
        compte.CX_Collectif = parametresPaie().PP_CollectifSalarie;
        const auto comptes = openFile<F_CPX>();
        return createIfMissing(comptes, compte) ? compte.CX_Compte.text() : QString();
    }

    static QString conventionDe(const QString& etablissement)
    {
        const auto etablissements = openFile<F_ETA>();
        PrepareCleEtablissement(etablissements, etablissement);
        return found(SCHERCHER(etablissements, 1)) ? etablissements->CO_Convention.text()
                                                   : QString();
    }

    static QString etablissementDuNic(const QString& nic)
    {
        for (const F_ETA& etablissement : records(openFile<F_ETA>(), 1)) {
            if (etablissement.ET_NIC == nic)
                return etablissement.ET_Code;
        }
        return {};
    }

    static bool copyEnfants(const F_SAL& s, const Zone& f)
    {
        constexpr int datesConnues = 8, maximum = 10;
        for (int i = 1; i <= std::min(f.octet(34), maximum); ++i) {
            F_ENF enfant;
            enfant.SA_Matricule = s.SA_Matricule;
            enfant.EF_Numero = Byte(i);
            enfant.EF_Nom = s.SA_Nom;
            enfant.EF_DateNaissance = i <= datesConnues ? f.date(36 + 2 * (i - 1)) : DayNumber(0);
            enfant.EF_ACharge = 1;
            if (!create(openFile<F_ENF>(), enfant))
                return false;
        }
        return true;
    }

    static bool copyVentilations(const F_SAL& s, const Zone& b)
    {
        for (int i = 1; i <= 10 && b.reel4(256 + 22 * i) != 0; ++i) {
            F_CPA compte;
            compte.CA_Compte =
                compteSelonMasque(b.texte(238 + 22 * i, 13), NumeroMasque::CompteAnalytique);
            F_VAN ventilation;
            ventilation.VA_Ventilation = GenreVentilation::Salarie;
            ventilation.VA_CptGeneraux = s.SA_Matricule;
            ventilation.VA_CptAnalytique = compte.CA_Compte;
            ventilation.VA_Pourcentage = b.reel4(256 + 22 * i);
            ventilation.VA_Valeur = b.reel4(252 + 22 * i);
            const auto comptes = openFile<F_CPA>();
            if (!createIfMissing(comptes, compte) || !create(openFile<F_VAN>(), ventilation))
                return false;
        }
        return true;
    }

    static bool copyCumuls(const F_SAL& s, const Zone& b)
    {
        constexpr int elementSeul = 35, dernier = 36, particulier = 120;
        const auto cumuls = openFile<F_CUMSAL>();
        const auto ecris = [&](int numero, const Operand& element,
                               const TValeursPeriodes& valeurs) {
            F_CUMSAL cumul;
            cumul.SA_No_Salarie = s.SA_No_Salarie;
            cumul.VB_Numero = numero;
            cumul.VB_.ElementCum = element;
            cumul.VB_.ValeurCum_ = valeurs;
            return create(cumuls, cumul);
        };
        for (int k = 0; k <= dernier; ++k) {
            if (k != elementSeul && !ecris(cumulDeLIndice(k), b.operande(800 + 12 * k),
                                           b.valeur<TValeursPeriodes>(1280 + 32 * k)))
                return false;
        }
        static const int speciaux[] = {0, 1, 3, 4, 2, 7, 5, 6};
        for (int i = 0; i < 8; ++i) {
            const int rang = speciaux[i];
            if (!ecris(51 + i, b.operande(12 * rang), {b.reel(480 + 8 * rang)}))
                return false;
        }
        return ecris(particulier, Operand::ofValue(b.reel(1222)), {});
    }

    // Older lines lack what events give, at their end.
    bool copyLignes(const F_SAL& s, const QByteArray& ancien)
    {
        const Class_BulletinRubrique::BlockLayout actuelles{lignes_.capacityA, 140,
                                                            lignes_.capacityB, 496};
        std::vector<std::uint8_t> bloc(actuelles.size());
        const char* de = ancien.constData();
        std::uint8_t* vers = bloc.data();
        for (int i = 0; i < lignes_.capacityA + lignes_.capacityB; ++i) {
            const bool brut = i < lignes_.capacityA;
            const int taille = brut ? lignes_.lineSizeA : lignes_.lineSizeB;
            std::copy_n(de, taille, vers);
            de += taille;
            vers += brut ? actuelles.lineSizeA : actuelles.lineSizeB;
        }
        return (table_.readBlock(bloc, actuelles) && table_.EcrireFichier(s.SA_No_Salarie)) ||
               journalMiseAJour().echoue("Bulletin du salarié " + s.SA_Matricule.text());
    }

    const ImportBrut& import_;
    const int places_;
    const Class_BulletinRubrique::BlockLayout lignes_;
    const qsizetype taille_;
    const std::optional<Zone> zone_;
    CodesDesTextes codes_;
    Class_BulletinSalarie table_;
};

class Historiques {
public:
    explicit Historiques(const ImportBrut& import) : import_(import) {}

    // Cumuls first: the bases of contributions are among them.
    bool copy()
    {
        return lis(13, [this](const Zone& z) { return copyCumul(z); }) &&
               lis(12, [this](const Zone& z) { return copyLigne(z); });
    }

private:
    bool lis(int n, const std::function<bool(const Zone&)>& traite)
    {
        const QString source =
            nomSansCasse(import_.societe.dossier, QString("QJ%1").arg(n) + import_.societe.code);
        const QTemporaryDir travail;
        const QString copie = travail.filePath("HISTORIQUE");
        const RecordFile fichier;
        if (!QFile::exists(source))
            return true;
        if (!QFile::copy(source, copie) ||
            !QFile::setPermissions(copie, QFile::ReadOwner | QFile::WriteOwner) ||
            !opened(SOUVRIRREPARER(fichier, copie, true)))
            return journalMiseAJour().echoue(source + " : fichier illisible");
        for (SPREMIERE(fichier, 1); hasRecord(fichier.status()); SAVANCER(fichier, 1)) {
            const auto donnees = fichier.data();
            if (!traite(Zone(
                    {reinterpret_cast<const char*>(donnees.data()), qsizetype(donnees.size())})))
                return false;
        }
        return fichier.status() != Status::Failed;
    }

    // The employee of that rank, and his assignment at that date, made if there is none.
    bool place(int rang, DayNumber date)
    {
        PrepareCleSalarie(salaries_, QString::number(rang).rightJustified(4));
        if (!found(SCHERCHER(salaries_, 1)))
            return false;
        PrepareCleHistoAffectation(affectations_, salaries_->SA_No_Salarie, date, 0);
        if (found(SCHERCHER(affectations_, 1)))
            return true;
        PrepareCleFichePersonnel(fiches_, salaries_->SA_No_Salarie);
        if (!found(SCHERCHER(fiches_, 1)))
            return false;
        F_HAFF a;
        a.SA_Matricule = salaries_->SA_Matricule;
        a.SA_No_Salarie = salaries_->SA_No_Salarie;
        a.HA_Date = a.HA_DatePaiement = a.HA_FinPaiement = date;
        a.HA_DebutPaiement = DonneDebutDeMois(date);
        a.OR_Departement = salaries_->OR_Departement;
        a.OR_Categorie = salaries_->OR_Categorie;
        a.ET_Etablissement = salaries_->ET_Etablissement;
        fiches_->FP_Salaire_.CompteurCloture += 1;
        a.HA_No_Cloture = fiches_->FP_Salaire_.CompteurCloture;
        return create(affectations_, a) && upgrade::modify(fiches_);
    }

    bool copyCumul(const Zone& z)
    {
        const int rang = z.entier(0), indice = z.octet(2) & 0x7F;
        const DayNumber date = z.date(4);
        bases_[{rang, indice, date}] = z.reel(6);
        const int cumul = cumulDeLIndice(indice);
        if (z.reel(6) == 0)
            return true;
        if (cumul == 0 || indice == 35 || !place(rang, date)) {
            journalMiseAJour().note(
                QString("Historique du cumul %1 du salarié %2 : non repris").arg(indice).arg(rang));
            return true;
        }
        F_HCUM h;
        h.SA_Matricule = salaries_->SA_Matricule;
        h.SA_No_Salarie = salaries_->SA_No_Salarie;
        h.HU_Constante = cumul;
        h.HU_Date = date;
        h.HU_ValeurCumul = z.reel(6);
        return create(cumuls_, h);
    }

    bool copyLigne(const Zone& z)
    {
        constexpr int cotisation = 2, base = 8, nombreDeValeurs = 11;
        const int rang = z.entier(0), rubrique = z.entier(2);
        const DayNumber date = z.date(4);
        std::array<double, nombreDeValeurs> v;
        for (int i = 0; i < nombreDeValeurs; ++i)
            v[i] = z.reel(6 + 8 * i);
        if (std::ranges::all_of(v, [](double valeur) { return valeur == 0; }))
            return true;
        PrepareCleRubrique(rubriques_, rubrique);
        if (!found(SCHERCHER(rubriques_, 2)) || !place(rang, date)) {
            journalMiseAJour().note(
                QString("Historique de la rubrique %1 du salarié %2 : non repris")
                    .arg(rubrique)
                    .arg(rang));
            return true;
        }
        if (rubriques_->RU_type != cotisation) {
            F_HBNS h;
            h.SA_Matricule = salaries_->SA_Matricule;
            h.SA_No_Salarie = salaries_->SA_No_Salarie;
            h.HB_Rubrique = rubrique;
            h.HB_Date = date;
            h.HB_Nombre = v[0];
            h.HB_Base = v[1];
            h.HB_Taux = v[2];
            h.HB_Montant = v[3];
            return create(lignes_, h);
        }
        F_HCOT h;
        h.SA_Matricule = salaries_->SA_Matricule;
        h.SA_No_Salarie = salaries_->SA_No_Salarie;
        h.HC_Rubrique = rubrique;
        h.HC_Date = date;
        h.HC_Nombre = v[0];
        h.HC_Base = v[1];
        h.HC_Taux_Salarial = v[2];
        h.HC_Montant_Salarial = v[3];
        h.HC_Taux_Patronal = v[4];
        h.HC_Montant_Patronal = v[5];
        const auto connue = bases_.find({rang, base, date});
        h.HC_ = {v[6], v[7], v[8], v[9], connue == bases_.end() ? v[10] : connue->second};
        return create(cotisations_, h);
    }

    const ImportBrut& import_;
    std::map<std::tuple<int, int, int>, double> bases_;
    File<F_SAL> salaries_ = openFile<F_SAL>();
    File<F_RENSSAL> fiches_ = openFile<F_RENSSAL>();
    File<F_RUB> rubriques_ = openFile<F_RUB>();
    File<F_HAFF> affectations_ = openFile<F_HAFF>();
    File<F_HCUM> cumuls_ = openFile<F_HCUM>();
    File<F_HBNS> lignes_ = openFile<F_HBNS>();
    File<F_HCOT> cotisations_ = openFile<F_HCOT>();
};

} // namespace

bool copySalariesBruts(const ImportBrut& import)
{
    return Salaries(import).copy();
}

bool copyHistoriquesBruts(const ImportBrut& import)
{
    return Historiques(import).copy();
}

bool importeSocieteBrute(const SocieteAncienne& societe, const EnteteBrut& entete)
{
    const ImportBrut import{societe, entete};
    return copyTablesBrutes(import) && copySalariesBruts(import) && copyHistoriquesBruts(import);
}

} // namespace ravo
