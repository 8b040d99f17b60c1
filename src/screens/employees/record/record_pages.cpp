// The pages of the tabbed forms, and the commands that open details and sub-files.
#include "datamodel/employee/employee_access.h"
#include "datamodel/records/F_DIP.h"
#include "datamodel/records/F_LANGUE_SALARIE.h"
#include "datamodel/records/F_PER.h"
#include "datamodel/records/F_TABGCC.h"
#include "payroll/employees/sub_files.h"
#include "runtime/dates.h"
#include "runtime/files.h"
#include "runtime/interaction.h"
#include "runtime/texts.h"
#include "screens/employees/record/employee_record.h"
#include "session/rights.h"
#include "ui/screens/standard/standard_screen.h"
#include "ui/windows/command_states.h"
#include "ui/windows/screen_services.h"

#include <QBuffer>
#include <QDir>
#include <QFileInfo>
#include <QImageReader>

namespace ravo {
namespace {

constexpr int premiereCommandeDePage = 210;
constexpr int champCommandesDeLaFiche = 150;
constexpr int messagePhotoRefusee = 915;
constexpr int messageNombreTropGrand = 916;
constexpr int messageNombreReduit = 917;
constexpr int messageFichierPlein = 4;
constexpr QSize largestPhoto(480, 640);

enum CommandeFiche {
    LieuDeTravail = 190,
    Enfants = 200,
    Employeurs = 201,
    Diplomes = 202,
    Permis = 203,
    Photo = 223,
    Risques = 249,
    Subordonnes = 251,
};

struct Onglet {
    int page;
    int droit;
};

struct EcranAOnglets {
    int premier; // the first screen of its form
    int numero;
    std::vector<Onglet> onglets;
};

// In the order of their commands.
const std::vector<EcranAOnglets>& ecransAOnglets()
{
    using namespace PageSalarie;
    constexpr int classique = EcranFicheClassique;
    constexpr int compacte = EcranFicheCompacte;
    static const std::vector<EcranAOnglets> ecrans{
        {classique, 175, {{EtatCivil, 11770}, {Coordonnees, 11771}, {EntreeSortie, 11772}}},
        {classique, 176, {{Contrat, 11773}, {Poste, 11774}, {Salaire, 11775}}},
        {classique, 177, {{Banque, 11776}, {Conges, 11777}, {Prevoyance, 11778}, {BTP, 11779}}},
        {classique, 178, {{DADSU, 11780}, {Sante, 11781}, {Hierarchie, 11782}}},
        {classique,
         179,
         {{Formation, 11783}, {ZonesLibres, 11784}, {Epargne, 11785}, {Rubriques, 11786}}},
        {classique, 180, {{Questionnaire, 11787}, {Temps, 11789}}},
        {compacte, 155, {{EtatCivil, 11770}, {Coordonnees, 11771}}},
        {compacte, 157, {{EntreeSortie, 11772}, {Contrat, 11773}}},
        {compacte, 147, {{Poste, 11774}}},
        {compacte, 139, {{Salaire, 11775}}},
        {compacte, 146, {{Banque, 11776}}},
    };
    return ecrans;
}

const EcranAOnglets* ecranAOnglets(int numero)
{
    const auto ecran = std::ranges::find(ecransAOnglets(), numero, &EcranAOnglets::numero);
    return ecran == ecransAOnglets().end() ? nullptr : &*ecran;
}

// The right of the page holds in every frame.
bool isOffered(const Onglet& onglet)
{
    const int commande = commandeDePage(onglet.page);
    return pagePresente(commande) && PageAutorisee(commande) &&
           UFILED_FonctionAutorisee(onglet.droit);
}

QString TextePratiqueLangue(Byte pratique)
{
    const QStringList mots = programText(u"SALPRA").split(';');
    QStringList retenus;
    for (int bit = 0; bit < mots.size(); ++bit) {
        if (pratique >> bit & 1)
            retenus << mots[bit];
    }
    return retenus.join(", ");
}

template <class R>
std::vector<R> annexesDe(FileOwner& owner, int genre, const QString& matricule)
{
    const File<R> file(DonneFichierAnnexe(owner, genre));
    std::vector<R> annexes;
    for (const RecordNumber number : annexesDuSalarie(owner, genre, matricule)) {
        if (hasRecord(readRecord(file, number)))
            annexes.push_back(*file);
    }
    return annexes;
}

} // namespace

int SAL_G_EcranDePage(int premierEcran, int commande)
{
    int rang = commande - premiereCommandeDePage;
    for (const EcranAOnglets& ecran : ecransAOnglets()) {
        if (ecran.premier == premierEcran && rang-- == 0)
            return ecran.numero;
    }
    return 0;
}

int SAL_G_PageDEcran(int premierEcran, int ecran)
{
    int commande = premiereCommandeDePage;
    while (SAL_G_EcranDePage(premierEcran, commande) != ecran) {
        if (SAL_G_EcranDePage(premierEcran, commande++) == 0)
            return 0;
    }
    return commande;
}

bool enregistrePhoto(const QString& source, const F_SAL& salarie)
{
    QImageReader reader(source);
    reader.setAutoTransform(true);
    QImage photo = reader.read();
    if (photo.size().boundedTo(largestPhoto) != photo.size())
        photo = photo.scaled(largestPhoto, Qt::KeepAspectRatio, Qt::SmoothTransformation);

    const QString cible = DonneNomFichierPhoto(salarie);
    QBuffer contenu;
    const bool saved = !photo.isNull() && photo.save(&contenu, "BMP") &&
                       QDir().mkpath(QFileInfo(cible).path()) && replaceFile(cible, contenu.data());
    if (!saved)
        MAIN_AfficheMessage(Boite::Information, messagePhotoRefusee);
    return saved;
}

// --- Pages

bool FicheSalarie::changeEcran(int numero)
{
    if (!exigeMatricule())
        return false;
    if (const EcranAOnglets* cible = ecranAOnglets(numero);
        cible && std::ranges::none_of(cible->onglets, isOffered)) {
        reportMissingRight();
        return false;
    }
    ecran().ChangeEcran(numero);
    afficheTitre();
    return true;
}

bool FicheSalarie::tabShown(int control, int index)
{
    const EcranAOnglets* ecran = ecranAOnglets(control);
    return !ecran || index >= std::ssize(ecran->onglets) || isOffered(ecran->onglets[index]);
}

void FicheSalarie::declarePages()
{
    const auto vaA = [this](int numero) {
        if (numero == 0)
            bip_erreur();
        return numero != 0 && changeEcran(numero) ? ScreenAnswer::RedisplayFirstField
                                                  : ScreenAnswer::Stay;
    };
    for (int commande = premiereCommandeDePage;
         SAL_G_EcranDePage(EcranFicheClassique, commande) != 0; ++commande) {
        FIN_STD_DeclareCommande(commande, [this, vaA, commande] {
            const EcranAOnglets* courant = ecranAOnglets(ecran().NumeroEcran());
            return vaA(courant ? SAL_G_EcranDePage(courant->premier, commande) : 0);
        });
    }
    FIN_STD_DeclareCommande(Commande::EcranPere, [vaA] { return vaA(SUNT_EcranLie(true)); });
    FIN_STD_DeclareCommande(Commande::EcranFils, [vaA] { return vaA(SUNT_EcranLie(false)); });
    montrePage = [this](int page) {
        const EcranAOnglets* courant = ecranAOnglets(ecran().NumeroEcran());
        for (const EcranAOnglets& cible : ecransAOnglets()) {
            if (courant && cible.premier == courant->premier && &cible != courant &&
                std::ranges::count(cible.onglets, page, &Onglet::page) != 0)
                changeEcran(cible.numero);
        }
    };

    attachField(FieldKind::None, champCommandesDeLaFiche);
    onField(champCommandesDeLaFiche, {.display = [this](FieldCall&) {
                const EcranAOnglets* courant = ecranAOnglets(ecran().NumeroEcran());
                for (int commande = premiereCommandeDePage;
                     courant && SAL_G_EcranDePage(courant->premier, commande) != 0; ++commande)
                    MENU_CocheCommande(
                        commande == SAL_G_PageDEcran(courant->premier, courant->numero), commande);
                MENU_ActiveCommande(FIN_STD_FicheModifiable(), Photo);
                MENU_ActiveCommande(personnel_.FP_Etab_.LieuDifferent, LieuDeTravail);
                MENU_ActiveCommande(!personnel_.FP_AutresDADSU_.EnRegBaseOblig, Risques);
                MENU_ActiveCommande(personnel_.FP_NiveauHierarchique != 0 && !creating(),
                                    Subordonnes);
                MENU_RetireCommande(!ecransDeLaFiche().hierarchie, Subordonnes);
                for (const int commande : {Enfants, Employeurs, Diplomes, Permis})
                    MENU_RetireCommande(!ecransDeLaFiche().listeAnnexe, commande);
                return Answer::No;
            }});
}

// --- Details

// What the user typed there is put back unless he validates.
ScreenAnswer FicheSalarie::ouvreDetail(const DetailDeFiche& detail)
{
    if (!exigeMatricule())
        return ScreenAnswer::Stay;
    const F_RENSSAL avant = personnel_;
    auto& risques = personnel_.FP_AutresDADSU_;
    for (auto* code : {&risques.CodeRisqueMalad, &risques.CodeRisqueAT, &risques.CodeRisqueVPat,
                       &risques.CodeRisqueVSal}) {
        if (detail.commande == Risques && code->isBlank())
            *code = codeRegimeGeneral;
    }
    const bool modifiable = FIN_STD_FicheModifiable();
    const auto init = [modifiable] { EcranCourant()->FixeEnConsultation(!modifiable); };
    if (WINSTD_OuvreEcranStandard(*this, detail.ecran, {.init = init}) != Commande::Valider ||
        !modifiable)
        personnel_ = avant;
    return ScreenAnswer::Redisplay;
}

void FicheSalarie::declareDetails()
{
    for (const DetailDeFiche& detail : detailsDeLaFiche)
        FIN_STD_DeclareCommande(detail.commande, [this, &detail] { return ouvreDetail(detail); });

    FIN_STD_DeclareCommande(Subordonnes, [this] {
        if (ecransDeLaFiche().hierarchie && exigeMatricule())
            ecransDeLaFiche().hierarchie(*this, personnel_);
        return ScreenAnswer::Redisplay;
    });

    constexpr int libellePhoto = 158;
    libelle(libellePhoto,
            [this] { return creating() ? photoChoisie_ : DonneNomFichierPhoto(fiche); });
    FIN_STD_DeclareCommande(Photo, [this] {
        choisitPhoto();
        return ScreenAnswer::Redisplay;
    });
}

// The photograph is named after his number, which a new employee only gets when he is saved.
void FicheSalarie::choisitPhoto()
{
    if (!FIN_STD_FicheModifiable())
        return bip_erreur();
    const std::optional<QString> source = interaction().chooseFile(
        {.title = programText(u"SALPHO"), .filter = programText(u"SALIMG")});
    if (!source)
        return;
    if (!creating())
        enregistrePhoto(*source, fiche);
    else if (QImageReader(*source).canRead())
        photoChoisie_ = *source;
    else
        MAIN_AfficheMessage(Boite::Information, messagePhotoRefusee);
}

// --- Sub-files

void FicheSalarie::declareAnnexes()
{
    constexpr std::pair<int, int> listes[] = {{Enfants, Annexe::Enfants},
                                              {Employeurs, Annexe::Employeurs},
                                              {Diplomes, Annexe::Diplomes},
                                              {Permis, Annexe::Permis}};
    for (const auto& [commande, genre] : listes) {
        FIN_STD_DeclareCommande(commande, [this, genre = genre] {
            if (exigeMatricule())
                ouvreAnnexe(genre);
            return ScreenAnswer::Redisplay;
        });
    }

    const struct {
        int fonction, genre, question;
    } nombres[] = {
        {22, Annexe::Enfants, 115}, {63, Annexe::Employeurs, 116}, {133, Annexe::Permis, 117}};
    for (const auto& nombre : nombres) {
        onField(nombre.fonction,
                {.enter = [this](FieldCall&) { return yesIf(!personnel_.SA_Matricule.isBlank()); },
                 .validate =
                     [this, nombre](FieldCall& call) {
                         return saisitNombreAnnexes(call, nombre.genre, nombre.question);
                     }});
    }
}

void FicheSalarie::ouvreAnnexe(int genre)
{
    const int nombre = *compteurAnnexes(personnel_, genre);
    const bool missing = std::ssize(annexesDuSalarie(*this, genre, personnel_.SA_Matricule)) <
                         std::min(nombre, maximumAnnexes(genre));
    if (missing && FIN_STD_FicheModifiable()) {
        if (!completeAnnexes(*this, genre, personnel_, nombre))
            return bip_erreur();
        annexesModifiees_ = true;
    }
    if (ecransDeLaFiche().listeAnnexe && ecransDeLaFiche().listeAnnexe(*this, personnel_, genre))
        annexesModifiees_ = true;
    if (!FIN_STD_FicheModifiable())
        return;

    const auto raise = [](Byte& declared, Byte described) {
        declared = std::max(declared, described);
    };
    if (genre == Annexe::Enfants)
        raise(personnel_.FP_Famille_.NbEnfants, personnel_.FP_NbFichesENF);
    else if (genre == Annexe::Employeurs)
        raise(personnel_.FP_Salaire_.NbMultiEmployeur, personnel_.FP_NbFichesMUL);
}

Answer FicheSalarie::saisitNombreAnnexes(FieldCall& call, int genre, int question)
{
    if (!call.changed())
        return Answer::Yes;
    const int nombre = int(call.value.integer());
    Byte& compteur = *compteurAnnexes(personnel_, genre);
    if (nombre > maximumAnnexes(genre)) {
        MAIN_AfficheMessage(Boite::Information, messageNombreTropGrand,
                            QString::number(maximumAnnexes(genre)));
        return Answer::No;
    }

    if (nombre == 0) {
        if (MAIN_AfficheMessage(Boite::Question, question) != Reponse::Oui ||
            !SupprimeAnnexes(*this, genre, personnel_.SA_Matricule, true))
            return Answer::No;
        compteur = 0;
    } else if (nombre < call.field.donnee.integer()) {
        MAIN_AfficheMessage(Boite::Information, messageNombreReduit);
        return Answer::No;
    } else if (completeAnnexes(*this, genre, personnel_, nombre)) {
        compteur = Byte(std::max<int>(compteur, nombre));
        ouvreAnnexe(genre);
        call.value.setNumber(compteur);
    } else {
        MAIN_AfficheMessage(Boite::Information, messageFichierPlein);
        return Answer::No;
    }
    annexesModifiees_ = true;
    return Answer::YesRedisplay;
}

// What the training page shows of the diplomas, the licences and the languages.
void FicheSalarie::declareResumes()
{
    enum { Diplome = 16, DateDiplome = 17, Ecole = 18, PremierPermis = 133, Langues = 135 };
    constexpr std::size_t languesMontrees = 3;

    const auto dernierDiplome = [this] {
        const auto diplomes = annexesDe<F_DIP>(*this, Annexe::Diplomes, personnel_.SA_Matricule);
        const auto dernier = std::ranges::max_element(diplomes, {}, [](const F_DIP& diplome) {
            return diplome.DI_DateObtention == 0 ? INT_MIN : dayRank(diplome.DI_DateObtention);
        });
        return dernier == diplomes.end() ? F_DIP() : *dernier;
    };
    libelle(Diplome, [=] { return dernierDiplome().DI_Intitule.text(); });
    libelle(DateDiplome, [=] { return FormateDate(dernierDiplome().DI_DateObtention); });
    libelle(Ecole, [=] { return dernierDiplome().DI_Ecole.text(); });

    libelle(PremierPermis, [this] {
        const auto permis = annexesDe<F_PER>(*this, Annexe::Permis, personnel_.SA_Matricule);
        return permis.empty() ? QString()
                              : permis[0].PE_Categorie.text() + ' ' + permis[0].PE_No_Permis.text();
    });

    libelle(Langues, [this] {
        const File<F_TABGCC> competences = files().add<F_TABGCC>();
        QStringList lignes;
        for (const auto& langue :
             annexesDe<F_LANGUE_SALARIE>(*this, Annexe::Langues, personnel_.SA_Matricule)) {
            PrepareCleTableCompetences(competences, 0, langue.TCC_CodeCompetence);
            if (found(SCHERCHER(competences, 1)))
                lignes << competences->TCC_Intitule.text() + " : " +
                              TextePratiqueLangue(langue.LA_Pratique);
        }
        return lignes.isEmpty() ? programText(u"SALLAN")
                                : lignes.mid(0, languesMontrees).join('\n');
    });
}

} // namespace ravo
