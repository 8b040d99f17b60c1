#include "core/workstation/library_session.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_access.h"
#include "core/datamodel/company/run_mode.h"
#include "core/runtime/program.h"
#include "core/session/exclusions.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/users.h"

#include <QFileInfo>

namespace ravo {
namespace {

Verdict CompatibiliteOuverture(const F_INSTANCE& session, const F_INSTANCE& held)
{
    const bool own = held.IN_Utilisateur == session.IN_Utilisateur;
    if (held.IN_Numero == NumeroTraitementGeneral)
        return own ? Verdict::Compatible : Verdict::Conflit;
    const bool inTheWay = held.IN_Proprietaire == session.IN_Proprietaire &&
                          ((held.IN_Numero == NumeroSession && own && !EstModeTraitementLot()) ||
                           takeSociete(held.IN_Numero, GSOC_ModeSQL()));
    return inTheWay ? Verdict::Conflit : Verdict::Compatible;
}

QString codeDe(const EnteteLibrairie& entete)
{
    return entete.utilisateur.text().leftJustified(codeAdministrateur.size());
}

} // namespace

EnteteLibrairie enteteDeLaSociete()
{
    EnteteLibrairie entete;
    entete.nomBase = GSOC_CheminBase();
    entete.utilisateur = currentUserCode();
    entete.motPasseSociete = SocieteCourante->DonnePSC().DonneMotPasse();
    entete.baseHote = &GSOC_DonneBases();
    return entete;
}

int SessionLibrairie::connecte(const EnteteLibrairie& entete)
{
    poste_.emplace(WorkstationRole::Guest);
    const QString code = codeDe(entete);
    const std::optional<F_USER> user = findUser(code);
    int result = CodeLibrairie::Succes;
    if (entete.autonome && !(user && authenticates(*user, entete.motPasseUtilisateur)))
        result = CodeLibrairie::UtilisateurRefuse;
    else if (!poste_->admit(UserSession::borrow(code)))
        result = CodeLibrairie::DroitsIllisibles;
    if (result != CodeLibrairie::Succes)
        deconnecte();
    return result;
}

int SessionLibrairie::openBase(const EnteteLibrairie& entete)
{
    const int result = open(entete);
    if (result != CodeLibrairie::Succes) {
        closeBase();
        deconnecte();
    }
    return result;
}

int SessionLibrairie::open(const EnteteLibrairie& entete)
{
    if (entete.nomBase.isEmpty() && !entete.baseHote)
        return CodeLibrairie::BaseNonDesignee;
    const QString path =
        entete.nomBase.isEmpty() ? entete.baseHote->bases[0].chemin.text() : entete.nomBase.text();
    if (!QFileInfo(path).isFile())
        return CodeLibrairie::BaseAbsente;
    switch (poste_->openCompany(path)) {
    case Workstation::Opening::NoCompany:
        return CodeLibrairie::BaseNonOuverte;
    case Workstation::Opening::NoProcessingFile:
        return CodeLibrairie::ReservationsFermees;
    case Workstation::Opening::Done:
        break;
    }
    if (accesSociete(SocieteCourante->DonnePSC(), entete.motPasseSociete) != AccesSociete::Permis)
        return CodeLibrairie::MotPasseRefuse;
    if (SocieteCourante->DonnePSC().DonneNoVersion().trimmed() != VersionProgramme.trimmed())
        return CodeLibrairie::AutreVersion;
    if (entete.autonome) {
        societe_ = PRCI_DebutTraitement({.compatibilite = CompatibiliteOuverture});
        if (!societe_)
            return CodeLibrairie::SocieteOccupee;
    }
    return CodeLibrairie::Succes;
}

void SessionLibrairie::closeBase()
{
    societe_.release();
    if (poste_)
        poste_->closeCompany();
}

void SessionLibrairie::deconnecte()
{
    poste_.reset();
}

int GetNoVersionLibrairie()
{
    return VersionProgramme.toString().trimmed().remove('.').toInt();
}

} // namespace ravo
