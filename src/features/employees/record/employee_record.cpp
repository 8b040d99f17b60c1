// Loading an employee into the record screen, and giving a new one his code.
#include "features/employees/record/employee_record.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/forms/input_masks.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/rights.h"
#include "toolkit/windows/screen_window.h"

#include <QDeadlineTimer>
#include <QThread>

namespace ravo {
namespace {

constexpr int messageMatriculeVide = 100;

// Workstations take turns to give out codes, by the lock of the payroll parameters.
class TourDeNumerotation {
public:
    TourDeNumerotation()
    {
        using namespace std::chrono_literals;
        const QDeadlineTimer deadline(3s);
        Status status = VerrouilleParametresPaie();
        for (; status == Status::Locked && !deadline.hasExpired();
             status = VerrouilleParametresPaie())
            QThread::msleep(20);
        held_ = status == Status::Done;
    }
    ~TourDeNumerotation()
    {
        if (held_)
            SocieteCourante->DonnePAI().Deverrouille();
    }
    TourDeNumerotation(const TourDeNumerotation&) = delete;

    explicit operator bool() const { return held_; }

private:
    bool held_ = false;
};

OptionsFiche optionsOf(const OuvertureSalarie& ouverture)
{
    return {.mode = ouverture.mode,
            .record = ouverture.record,
            .serie = ouverture.serie,
            .consultation = ouverture.consultation};
}

bool isNumericMask()
{
    const QString forme = MASQUE_Lit(masqueMatricule).forme;
    return forme.count(u'E') == forme.size();
}

} // namespace

bool droitSurSalarie(const F_SAL& salarie, bool consultation)
{
    return UFILED_FonctionAutorisee(consultation ? DroitSalarie::Consulter : DroitSalarie::Modifier,
                                    salarie.SA_Confidentialite);
}

FicheSalarie::FicheSalarie(const OuvertureSalarie& ouverture, Reservation reservation)
    : Fiche(optionsOf(ouverture)), ouverture_(ouverture), reservation_(std::move(reservation)),
      saisie_(*this), comptes_{TIBANClass(personnel_.FP_Banque_.Sal_[0],
                                          personnel_.FP_Banque._CFONB_[0]),
                               TIBANClass(personnel_.FP_Banque_.Sal_[1],
                                          personnel_.FP_Banque._CFONB_[1])}
{
    SocieteCourante->DonnePAI().Charge();
    SocieteCourante->DonnePSC().Charge();
    numerotationAutomatique_ = parametresPaie().PP_NumAutoSal;
    if (copying())
        numeroDuModele_ = fiche.SA_No_Salarie;

    texte("designation", [this] { return designation(); });
    texte("etat", [this] { return etatAffiche(); });

    declareMatricule();
    declareEnregistrement();
    declarePages();
    declareSousPages();
    declareDetails();
    declareAideMemoire();
    declareChampsAffiches();
    declareAnnexes();
    declareResumes();
    declareIdentite();
    declareAdresses();
    declareDependances();
    declareDeclarations();
    declareCodesDeTables();
    declareCodesRestreints();
    declareAffectation();
    declareEtablissement();
    declarePostes();
    declareHierarchie();
    declareDates();
    declareAnciennetes();
    declareSalaire();
    declareBanques();
    declareVersement();
    declareRubriques();
    for (const auto& [nom, fabrique] : recordExtensions())
        extensions_.push_back(fabrique(*this, personnel_));
}

FicheSalarie::~FicheSalarie() = default;

// A window that is closed without being asked leaves nothing half done either.
void FicheSalarie::release()
{
    if (SocieteCourante && FIN_STD_FicheModifiable() && (codeReserved() || modified()))
        cancelAnnexes();
    Fiche::release();
}

void FicheSalarie::texte(const QString& nom, std::function<QString()> calcule)
{
    textes_[nom] = {std::move(calcule)};
}

void FicheSalarie::libelle(ValueRef code, std::function<QString()> calcule)
{
    libelles_[code.bytes().data()] = {std::move(calcule)};
}

ValueRef FicheSalarie::resolve(const DescripteurChamp& champ)
{
    const auto shown = [](auto& textes, const auto& cle) {
        const auto texte = textes.find(cle);
        return texte == textes.end() ? ValueRef() : texte->second.montre = texte->second.calcule();
    };
    constexpr QLatin1String prefixe("libelle.");
    if (!champ.NomDonnee.startsWith(prefixe)) {
        const ValueRef texte = shown(textes_, champ.NomDonnee);
        return texte ? texte : Fiche::resolve(champ);
    }
    DescripteurChamp code;
    code.NomDonnee = champ.NomDonnee.sliced(prefixe.size());
    return shown(libelles_, Fiche::resolve(code).bytes().data());
}

QString FicheSalarie::designation() const
{
    const auto& identite = personnel_.FP_Identite_;
    const QString nom = (identite.Nom.text() + ' ' + identite.Prenom.text()).simplified();
    return nom.isEmpty() && creating() ? programText(u"SALNEW") : nom;
}

// His state in the payroll, unless he lacks something without which he cannot be paid.
QString FicheSalarie::etatAffiche() const
{
    QStringList manques;
    if (personnel_.FP_Societe_.DateDEmbauche == 0)
        manques << programText(u"SALEMB");
    if (personnel_.FP_Salaire_.BulletinModele == 0)
        manques << programText(u"SALMOD");
    if (!manques.isEmpty())
        return programText(u"SALMAN").arg(manques.join(", "));
    if (creating())
        return {};
    return libelleEtatPaie(DonneEtatPaieAffiche(lue_.FP_Salaire_.EtaPaie,
                                                lue_.FP_Etab_.MiseEnSommeil, lue_.FP_Salaire_.Clot,
                                                lue_.FP_EtatPaieComplementaire));
}

void FicheSalarie::showTitre()
{
    setSubtitle(personnel_.SA_Matricule.text() + ' ' + designation());
}

bool FicheSalarie::exigeMatricule()
{
    if (personnel_.SA_Matricule.isBlank())
        MAIN_AfficheMessage(Boite::Information, messageMatriculeVide);
    return !personnel_.SA_Matricule.isBlank();
}

Neighbour FicheSalarie::filter()
{
    const bool takes = !isReservedCode(*fichier) && droitSurSalarie(*fichier, readOnly()) &&
                       (!ouverture_.accepte || ouverture_.accepte(*fichier));
    return takes ? Neighbour::Take : Neighbour::Skip;
}

void FicheSalarie::newRecord()
{
    fiche = {};
    saisie_.commence(numeroDuModele_);
}

void FicheSalarie::recordLoaded()
{
    if (creating() && numerotationAutomatique_)
        proposeOneMatricule();
    if (!creating()) {
        FSS_G_RelitFiche();
        // What could not be read must not be written over.
        if (!saisie_.load()) {
            readOnly_ = true;
            bip_erreur();
        }
    }

    showRecord();
    saisie_.takeAsRead();
    annexesModifiees_ = lignesModifiees_ = false;
    photoChoisie_.clear();
    retires_.clear();

    // We hold his lock, so any mark is that of an edit which a crash cut short.
    if (!creating() && FIN_STD_FicheModifiable())
        cancelAnnexes();
    for (const auto& extension : extensions_)
        extension->recordLoaded();
    showTitre();
    if (auto* fenetre = dynamic_cast<TMyMDIChild*>(&ecran()))
        fenetre->FixeContexteAide(creating() ? DroitSalarie::Creer : DroitSalarie::Modifier);
}

void FicheSalarie::showRecord()
{
    for (TIBANClass& compte : comptes_) {
        compte.ChargeCodePays(*this);
        compte.DecomposeIBAN();
    }
}

// --- His code

void FicheSalarie::declareMatricule()
{
    onField(personnel_.SA_Matricule, [this](FieldCall& call) {
        if (call.validating()) {
            const TourDeNumerotation tour;
            return enterMatricule(call);
        }
        const Answer state = FSS_G_SaisieDuCodeEnReseau(call);
        if (call.entering() && state == Answer::Yes && call.value.text().isEmpty() &&
            ParametrePresent(u"/CIPA") && isNumericMask())
            call.value.setText(MASQUE_Applique(masqueMatricule, false, numeroSuivantSalarie()));
        return state;
    });
}

void FicheSalarie::proposeOneMatricule()
{
    const TourDeNumerotation tour;
    if (!tour)
        return bip_erreur();
    releaseCodesAbandonnes();
    const std::optional<QString> code = proposeMatricule();
    numerotationAutomatique_ = code.has_value();
    if (!code)
        return;

    DescripteurChamp champ;
    champ.donnee = personnel_.SA_Matricule;
    ShortString<10> matricule = *code;
    FieldCall call{FieldEvent::Validate, champ, matricule};
    if (accepts(enterMatricule(call)))
        personnel_.SA_Matricule = matricule;
}

// The field is that of the personnel record, but it is the short record that holds the code.
Answer FicheSalarie::enterMatricule(FieldCall& call)
{
    const QString code = call.value.text();
    if (!creating() || codeReserved() || code.trimmed().isEmpty())
        return Answer::Yes;
    if (const File<F_SAL> autre = collegues_.files().add<F_SAL>();
        found(ChercheSalarie(autre, code)))
        releaseCodeAbandonne(autre);

    DescripteurChamp champ = call.field;
    champ.donnee = fiche.SA_Matricule;
    FieldCall reservation{FieldEvent::Validate, champ, call.value};
    fiche.ZR_SA_FlagInfosGenerales = marqueCodeReserve;
    const Answer answer = FSS_G_SaisieDuCodeEnReseau(reservation);
    if (accepts(answer)) {
        fiche.SA_Matricule = code;
        saisie_.takeMatricule(code);
        showTitre();
    } else {
        personnel_.SA_Matricule.clear();
    }
    // The short record only changes at the save: the personnel record tells whether he was edited.
    markUnchanged();
    return answer;
}

} // namespace ravo
