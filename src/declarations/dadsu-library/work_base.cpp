#include "declarations/dadsu-library/work_base.h"

#include "database/transaction.h"
#include "declarations/dadsu/records/F_TDU_BASEBRUTE.h"
#include "declarations/dadsu/records/F_TDU_BASEPLAFONNEE.h"
#include "declarations/dadsu/records/F_TDU_BASEPREV.h"
#include "declarations/dadsu/records/F_TDU_BENEFICIAIRE.h"
#include "declarations/dadsu/records/F_TDU_CONTACT.h"
#include "declarations/dadsu/records/F_TDU_DECLARATION.h"
#include "declarations/dadsu/records/F_TDU_ENTETE.h"
#include "declarations/dadsu/records/F_TDU_ETABLISSEMENT.h"
#include "declarations/dadsu/records/F_TDU_EVENEMENT.h"
#include "declarations/dadsu/records/F_TDU_EXONERATION.h"
#include "declarations/dadsu/records/F_TDU_HONORAIRE.h"
#include "declarations/dadsu/records/F_TDU_ISOLEE.h"
#include "declarations/dadsu/records/F_TDU_MONTANT.h"
#include "declarations/dadsu/records/F_TDU_MOTIFPREV.h"
#include "declarations/dadsu/records/F_TDU_ORGANISME.h"
#include "declarations/dadsu/records/F_TDU_PERIODE.h"
#include "declarations/dadsu/records/F_TDU_PREAVIS.h"
#include "declarations/dadsu/records/F_TDU_PREVETAB.h"
#include "declarations/dadsu/records/F_TDU_PREVOYANCE.h"
#include "declarations/dadsu/records/F_TDU_PRIME.h"
#include "declarations/dadsu/records/F_TDU_RAPPEL.h"
#include "declarations/dadsu/records/F_TDU_RECAP.h"
#include "declarations/dadsu/records/F_TDU_SALARIE.h"
#include "declarations/dadsu/records/dictionary.h"

#include <QFileInfo>

namespace ravo {
namespace {

constexpr int byDeclaration = 2;

// Deletes the records whose key in that index starts with `parent`, each after `children`.
template <DictionaryRecord R>
bool deleteOf(const BaseDADSU& base, Int32 R::*link, int parent,
              const std::function<bool(const R&)>& children = {}, int index = 1)
{
    const File<R> file = base.fichier<R>();
    for (;;) {
        SVIDER(file);
        (*file).*link = parent;
        if (!hasRecord(SCHERCHER(file, index)) || (*file).*link != parent)
            return file.status() != Status::Failed;
        if ((children && !children(*file)) || !written(SDETRUIRE(file)))
            return false;
    }
}

bool deletePeriodContent(const BaseDADSU& base, const F_TDU_PERIODE& periode)
{
    const int id = periode.IdPeriode;
    return deleteOf(base, &F_TDU_ORGANISME::IdPeriode, id) &&
           deleteOf(base, &F_TDU_BASEBRUTE::IdPeriode, id) &&
           deleteOf(base, &F_TDU_BASEPLAFONNEE::IdPeriode, id) &&
           deleteOf(base, &F_TDU_ISOLEE::IdPeriode, id) &&
           deleteOf(base, &F_TDU_EXONERATION::IdPeriode, id) &&
           deleteOf(base, &F_TDU_PRIME::IdPeriode, id) &&
           deleteOf(base, &F_TDU_MONTANT::IdPeriode, id) &&
           deleteOf(base, &F_TDU_PREAVIS::IdPeriode, id) &&
           deleteOf(base, &F_TDU_RAPPEL::IdPeriode, id) &&
           deleteOf<F_TDU_PREVOYANCE>(base, &F_TDU_PREVOYANCE::IdPeriode, id,
                                      [&](const F_TDU_PREVOYANCE& contrat) {
                                          const int own = contrat.IdContrat;
                                          return deleteOf(base, &F_TDU_MOTIFPREV::IdContrat, own) &&
                                                 deleteOf(base, &F_TDU_BASEPREV::IdContrat, own);
                                      });
}

} // namespace

QString CheminBaseDAS(const QString& cheminSociete)
{
    const QFileInfo company(cheminSociete);
    return company.isFile() ? company.path() + '/' + company.completeBaseName() + ".DAS"
                            : QString();
}

BaseDADSU::BaseDADSU(const QString& cheminSociete)
{
    const QString path = CheminBaseDAS(cheminSociete);
    if (!path.isEmpty())
        base_.emplace(path, dadsuDictionary());
}

bool supprimePeriodes(const BaseDADSU& base, int declaration, int salarie)
{
    const auto periodes = base.fichier<F_TDU_PERIODE>();
    for (;;) {
        PrepareClePeriodeSalarieDADSU(periodes, declaration, salarie);
        if (!hasRecord(SCHERCHER(periodes, 2)) || periodes->TDU_Declaration != declaration ||
            periodes->NumeroSalarie != salarie)
            break;
        const F_TDU_PERIODE periode = periodes;
        if (!deletePeriodContent(base, periode) || !written(SDETRUIRE(periodes)))
            return false;
    }
    const auto absences = base.fichier<F_TDU_EVENEMENT>();
    for (;;) {
        PrepareCleEvenementDADSU(absences, declaration, salarie, 0);
        if (!hasRecord(SCHERCHER(absences, 1)) || absences->TDU_Declaration != declaration ||
            absences->NumeroSalarie != salarie)
            return absences.status() != Status::Failed;
        if (!written(SDETRUIRE(absences)))
            return false;
    }
}

bool supprimeDeclaration(const BaseDADSU& base, int declaration)
{
    Transaction transaction(base.bases());
    const int id = declaration;
    const bool done =
        deleteOf<F_TDU_ENTETE>(base, &F_TDU_ENTETE::TDU_Declaration, id,
                               [&](const F_TDU_ENTETE& entete) {
                                   return deleteOf(base, &F_TDU_CONTACT::IdEntete, entete.IdEntete);
                               }) &&
        deleteOf<F_TDU_PERIODE>(
            base, &F_TDU_PERIODE::TDU_Declaration, id,
            [&](const F_TDU_PERIODE& periode) { return deletePeriodContent(base, periode); },
            byDeclaration) &&
        deleteOf(base, &F_TDU_EVENEMENT::TDU_Declaration, id) &&
        deleteOf(base, &F_TDU_SALARIE::TDU_Declaration, id) &&
        deleteOf<F_TDU_BENEFICIAIRE>(
            base, &F_TDU_BENEFICIAIRE::TDU_Declaration, id,
            [&](const F_TDU_BENEFICIAIRE& each) {
                return deleteOf(base, &F_TDU_HONORAIRE::IdBeneficiaire, each.IdBeneficiaire);
            },
            byDeclaration) &&
        deleteOf(base, &F_TDU_ETABLISSEMENT::TDU_Declaration, id) &&
        deleteOf(base, &F_TDU_PREVETAB::TDU_Declaration, id) &&
        deleteOf(base, &F_TDU_RECAP::TDU_Declaration, id);
    const auto declarations = base.fichier<F_TDU_DECLARATION>();
    PrepareCleDeclarationDADSU(declarations, id);
    return done && found(SCHERCHER(declarations, 1)) && written(SDETRUIRE(declarations)) &&
           transaction.commit();
}

} // namespace ravo
