#include "core/payroll/parameters/account_length.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/forms/lists/file_position.h"

#include <QRegularExpression>

#include <set>

namespace ravo {
namespace {

// A write may move the record in the index that is walked.
template <typename R, typename Compte>
bool follow(int longueur, Compte R::*compte)
{
    std::vector<RecordNumber> places;
    for (const R& each : records(openFile<R>(), 1))
        places.push_back(each.NoEnreg);
    const auto file = openFile<R>();
    return std::ranges::all_of(places, [&](RecordNumber place) {
        if (!readAt(file, place))
            return false;
        const QString before = ((*file).*compte).text();
        const QString after = compteSurChiffres(before, longueur);
        if (after == before)
            return true;
        (*file).*compte = after;
        return written(SMODIFIER(file));
    });
}

} // namespace

QString compteSurChiffres(const QString& compte, int longueur)
{
    const QString digits = compte.trimmed();
    const bool cuts = digits.mid(longueur).contains(QRegularExpression("[^0]"));
    return digits.isEmpty() || cuts ? compte : digits.leftJustified(longueur, u'0', true);
}

QStringList comptesTropLongs(int longueur)
{
    QStringList refuses;
    std::set<QString> codes;
    for (const F_CPG& compte : records(openFile<F_CPG>(), 1)) {
        const QString code = compteSurChiffres(compte.CG_Compte, longueur);
        if (code.trimmed().size() > longueur || !codes.insert(code).second)
            refuses << compte.CG_Compte.text().trimmed();
    }
    return refuses;
}

bool changeLongueurDesComptes(int longueur)
{
    return follow(longueur, &F_CPG::CG_Compte) && follow(longueur, &F_CPX::CX_Collectif) &&
           follow(longueur, &F_ECR::EG_CompteGeneral) &&
           follow(longueur, &F_JNL::ZR_JL_CptTresorerie);
}

} // namespace ravo
