#include "features/exchange/rules/exchange_sending.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/online/deposit_folder.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/platform/paths.h"
#include "core/runtime/dates.h"
#include "core/runtime/file_names.h"
#include "core/runtime/program.h"

#include <QDateTime>
#include <QDir>

namespace ravo {
namespace {

TCallMutualisation depot(GenreEchange genre)
{
    return {TCallMutualisation::lisGUID(parametresSociete().PS_IdentifiantUniqueDuDossier),
            GenreDepot(int(genre) + 1)};
}

bool Exter_MarqueArretsTransmis(const EnsembleMarques& arrets)
{
    const auto fichier = openFile<F_ArretDeTravail>();
    return std::ranges::all_of(arrets.positions(), [&](PositionMarque numero) {
        if (!found(readRecord(fichier, numero)) || fichier->ARR_Statut & StatutArret::Transmis)
            return fichier.status() != Status::Failed;
        fichier->ARR_Statut |= StatutArret::Transmis;
        return written(SMODIFIER(fichier));
    });
}

bool Exter_MarqueAttestationsTransmises(const std::vector<int>& salaries)
{
    TBaseF set;
    const auto salarie = set.add<F_SAL>();
    const auto fiche = set.add<F_RENSSAL>();
    return std::ranges::all_of(salaries, [&](int numero) {
        PrepareCleSalarieCompteur(salarie, numero);
        if (!found(SCHERCHER(salarie, 2)))
            return salarie.status() != Status::Failed;
        const RecordLock lock(salarie);
        if (!lock || !LIRE_SAL(set, numero, LireSal::Fiche))
            return false;
        if (fiche->FP_AEDTransmise)
            return true;
        fiche->FP_AEDTransmise = 1;
        return bool(ecrire_Sal_0(set, numero, LireSal::Fiche));
    });
}

bool dateLEchange()
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    Class_PSC& societe = SocieteCourante->DonnePSC();
    societe.Charge();
    societe->PS_DateDeSynchronieDeclaratif = fromQDate(now.date());
    societe->PS_HeureDeSynchronieDeclaratif = QTime(0, 0).secsTo(now.time());
    return societe.Sauve();
}

} // namespace

QString Exter_CheminDuFichier()
{
    QDir().mkpath(productPath("TRANSFERT"));
    return productPath("TRANSFERT/") + withoutExtension(GSOC_NomBase()) +
           currentUserCode().trimmed() + "-externe.txt";
}

std::optional<DayNumber> Exter_OuvreConnexion(GenreEchange genre)
{
    Class_PSC& societe = SocieteCourante->DonnePSC();
    societe.Charge();
    const TCallMutualisation connexion = depot(genre);
    if (societe->PS_IdentifiantUniqueDuDossier != connexion.TexteGUID()) {
        societe->PS_IdentifiantUniqueDuDossier = connexion.TexteGUID();
        if (!societe.Sauve())
            return std::nullopt;
    }
    return connexion.DateRetour();
}

EnvoiEchange Exter_EnvoieFichier(const DemandeEchange& demande, const EchangeEcrit& ecrit,
                                 const QString& chemin)
{
    const Depot remis =
        depot(demande.genre).EnvoiFichier(chemin, parametresSociete().PS_Raison.text().trimmed());
    if (!remis)
        return {{}, remis.raison};
    Transaction transaction;
    const bool marque =
        (!demande.arrets || ecrit.sansMontant || Exter_MarqueArretsTransmis(*demande.arrets)) &&
        Exter_MarqueAttestationsTransmises(ecrit.attestations) && dateLEchange() &&
        transaction.commit();
    if (!marque) {
        transaction.rollback();
        SocieteCourante->DonnePSC().Charge();
    }
    return {remis.chemin, marque ? QString()
                                 : "Ce qui a été envoyé n'a pas pu être marqué dans la société : "
                                   "une fiche est peut-être utilisée sur un autre poste."};
}

} // namespace ravo
