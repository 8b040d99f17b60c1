#include "features/company/parameters/parameter_screens.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/shared_identity.h"
#include "core/datamodel/helpers/identifiers.h"
#include "core/datamodel/links/contact_copies.h"
#include "core/datamodel/tables/addresses.h"
#include "core/datamodel/tables/table_types.h"
#include "core/report-objects/report.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/company/contacts/contacts.h"
#include "toolkit/common/bounded_fields.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

enum Ecran { Parametres = 4101, Edition = 4109 };
enum Champ {
    SansResponsable = 30,
    SansContactDucs = 31, // what his contact gives, if he has one
};
constexpr int listeDesContacts = 487;
constexpr int highestLevel = 15;
constexpr int questionIdentifiant = 26;
constexpr int sansRaisonSociale = 937;

QString nomEtablissement(const F_PSC& societe)
{
    return libelleCode(NatureCode::Etablissement, societe.ET_Etablissement);
}

class ParametresSociete : public Fiche<F_PSC> {
public:
    explicit ParametresSociete(bool consultation)
        : Fiche({.record = SocieteCourante->DonnePSC().DonneNumeroEnregistrement(),
                 .consultation = consultation})
    {
        bind(200, 1, principal_);
        // It is the employer's name on the payslips.
        onValidate(fiche.PS_Raison, [](FieldCall& call) {
            if (!call.value.text().trimmed().isEmpty())
                return Answer::Yes;
            MAIN_AfficheMessage(Boite::Information, sansRaisonSociale);
            return Answer::No;
        });
        onField(fiche.ET_Etablissement, [this](FieldCall& call) {
            if (call.displaying())
                principal_ = nomEtablissement(fiche);
            const Answer answer = controlCode(call, NatureCode::Etablissement);
            return call.validating() && call.value.text().trimmed().isEmpty() ? Answer::No : answer;
        });
        onValidate(fiche.PS_Confidentialite, upTo(highestLevel));
        bind("pays", pays_);
        onField(fiche.PS_CodePays, [this](FieldCall& call) {
            const Answer answer = controlCode(call, NatureCode::CodeTable, TypeTable::Pays);
            if (call.displaying())
                pays_ = libelleCode(NatureCode::CodeTable, fiche.PS_CodePays, TypeTable::Pays);
            else if (call.validating() && accepts(answer))
                fiche.PS_Adr.Pays =
                    libelleCode(NatureCode::CodeTable, call.value.text(), TypeTable::Pays);
            return answer;
        });
        enabledIf(SansResponsable, [this] { return fiche.PS_CodeContactResponsable.isEmpty(); });
        enabledIf(SansContactDucs, [this] { return fiche.PS_CodeContactDUCS.isEmpty(); });
        declareContact(fiche.PS_CodeContactResponsable, responsable_);
        declareContact(fiche.PS_CodeContactDUCS, ducs_);
        declareContact(fiche.PS_CodeContactDestCRE, compteRendu_);
        declareContact(fiche.PS_CodeContactEmetExt, emetteur_);
        bind("contactDucs", ducs_);
        bind("contactCompteRendu", compteRendu_);
        bind("contactEmetteur", emetteur_);
        FIN_STD_DeclareCommande(listeDesContacts, [] {
            CONTACT_L_GereContacts();
            return ScreenAnswer::Redisplay;
        });
        beforeSaving([this](CommandCall& call) {
            if (fiche.PS_Adr != fichier->PS_Adr && codePostalIncomplet(fiche.PS_Adr)) {
                MAIN_AfficheMessage(Boite::Information, messageCodePostalIncomplet);
                return call.stay();
            }
            if (fiche.PS_Siret != fichier->PS_Siret)
                PRG_X_ControleSIRET(fiche.PS_Siret, fiche.PS_Raison);
            return Check::GoOn;
        });
        whileSaving([this] { return carryToEtablissements(avant_, fiche); });
    }

private:
    void beforeWrite() override { avant_ = *fichier; }

    void declareContact(ShortString<10>& code, QString& nom)
    {
        onField(code, [this, &code, &nom](FieldCall& call) {
            if (!call.validating()) {
                nom = findContact(code) ? nomDuContact(*contacts_) : QString();
                return Answer::Yes;
            }
            const Answer answer = controlCode(call, NatureCode::Contact);
            if (!accepts(answer) || !call.changed())
                return answer;
            code = call.value.text();
            if (findContact(code))
                copyContact(fiche, *contacts_, *contacts_);
            return Answer::YesRedisplay;
        });
    }

    bool findContact(const ShortString<10>& code)
    {
        PrepareCleContact(contacts_, code);
        return !code.isEmpty() && found(SCHERCHER(contacts_, 1));
    }

    File<F_CONTACT> contacts_ = openFile<F_CONTACT>();
    F_PSC avant_;
    QString principal_;
    QString pays_;
    QString responsable_;
    QString ducs_;
    QString compteRendu_;
    QString emetteur_;
};

struct EditionSociete : TObjetEdition {
    File<F_PSC> societe = files().add<F_PSC>();
    QString principal = nomEtablissement(parametresSociete());

    EditionSociete()
    {
        bind(200, 1, principal);
        setMasque(4);
        onLevel(0, lectureDuFichier(societe, 1));
    }
};

void RemetIdentifiantNeutre()
{
    if (MAIN_AfficheMessage(Boite::Confirmation, questionIdentifiant) == Reponse::Oui &&
        !SocieteCourante->DonnePSC().ReinitialiseIdentifiantDossier())
        MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
}

bool display(bool consultation)
{
    SocieteCourante->DonnePSC().Charge();
    const auto contexte = std::make_shared<ParametresSociete>(consultation);
    OuvreEcran(Parametres, contexte);
    SocieteCourante->ChargeParametres();
    return contexte->hasWritten();
}

} // namespace

bool PSC_G_AfficheParametresSociete()
{
    return display(false);
}

void PSC_E_LanceFiche()
{
    OuvreEcran(Edition, std::make_shared<EditionSociete>());
}

void registerCompanyParameters()
{
    registerCommand({.numero = 120,
                     .prealables = {Prealable::FermerTout},
                     .besoin = Besoin::SocieteOuPlan,
                     .run = PSC_G_AfficheParametresSociete,
                     .droit = 12000});
    registerCommand({.numero = 148,
                     .prealables = {Prealable::FermerTout},
                     .run = [] { display(true); },
                     .droit = 14800});
    registerCommand({.numero = 532, .run = RemetIdentifiantNeutre, .etat = [] {
                         return retireeSauf(isAdministrator());
                     }});
    registerCommand(
        {.numero = 121, .besoin = Besoin::SocieteSeule, .run = PSC_E_LanceFiche, .droit = 12100});
    declareScreenSample(Parametres, PSC_G_AfficheParametresSociete);
    declareScreenSample(Edition, PSC_E_LanceFiche);
}

} // namespace ravo
