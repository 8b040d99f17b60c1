#include "features/ducs/rules/ducs_tables.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_DUCS2.h"
#include "core/datamodel/tables/ducs_keys.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/formulas.h"
#include "core/payroll/employees/taken_over_months.h"
#include "features/ducs/rules/ducs_names.h"

namespace ravo {
namespace {

template <typename Map, typename Key>
auto* valueAt(const Map& map, const Key& key)
{
    const auto at = map.find(key);
    return at == map.end() ? nullptr : &at->second;
}

} // namespace

TablesDUCS::TablesDUCS(int rupture) : rupture_(rupture)
{
    for (const F_ETA& etablissement : records(openFile<F_ETA>(), 1))
        etablissements.emplace(etablissement.ET_Code, etablissement);
    for (const F_KES& caisse : records(openFile<F_KES>(), 1))
        caisses.emplace(caisse.KE_Code, caisse);
    for (const F_ETC& rattachement : records(openFile<F_ETC>(), 2)) {
        if (rattachement.EC_NoCaisse != 0)
            rattachements_.emplace(std::pair(rattachement.ET_Code.text(), rattachement.EC_NoCaisse),
                                   rattachement);
    }
    const auto tables = openFile<F_TAB>();
    TABLE_PrepareCleComplete(*tables, TypeTable::CodeDUCS, 0, 0, {}, {});
    for (const F_TAB& code : recordsOf(tables, 2, &F_TAB::TA_TypeTable)) {
        codes_.emplace(CleCode(code.TA_Caisse, codeDucs(code.TA_Code),
                               codeDucs(code.TA_CodeCommune), code.TA_TauxNominal),
                       code);
    }
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubriqueDUCS(*rubriques, RubriqueCotisation, 0, {}, {}, 0, 0);
    for (const F_RUB& rubrique : recordsOf(rubriques, 4, &F_RUB::RU_type)) {
        if (rubrique.RU_Caisse != 0)
            cotisations.push_back(rubrique);
    }
}

bool TablesDUCS::hasMoisRepris() const
{
    if (!hasMoisRepris_)
        hasMoisRepris_ = ravo::hasMoisRepris();
    return *hasMoisRepris_;
}

const F_ETA* TablesDUCS::etablissement(const QString& code) const
{
    return valueAt(etablissements, code);
}

const F_KES* TablesDUCS::caisse(int numero) const
{
    return valueAt(caisses, numero);
}

const F_ETC* TablesDUCS::rattachement(const QString& etablissement, int caisse) const
{
    return valueAt(rattachements_, std::pair(etablissement, Int16(caisse).get()));
}

int TablesDUCS::rupture(const F_ETC& rattachement) const
{
    return rupture_ == RuptureDUCS::SelonRattachement ? int(rattachement.EC_PDUCS_.Rupture)
                                                      : rupture_;
}

bool TablesDUCS::parGroupe(const F_ETC& rattachement) const
{
    const int own = rupture(rattachement);
    return own == RuptureDUCS::GroupeInterne || own == RuptureDUCS::AffiliationEtGroupe;
}

int TablesDUCS::caisseDeclarante(const F_ETC& rattachement)
{
    const int regroupement = rattachement.EC_PDUCS_.CaisseRegroupement;
    return regroupement != 0 ? regroupement : int(rattachement.EC_NoCaisse);
}

const F_ETA* TablesDUCS::declarant(const F_ETC& rattachement) const
{
    const F_ETA* site = etablissement(rattachement.ET_Code);
    const F_ETA* deposant = etablissement(rattachement.EC_CodeEtabDeposant);
    if (!site || !deposant || deposant == site)
        return site;
    switch (rupture(rattachement)) {
    case RuptureDUCS::CodeAPE:
        return deposant->ET_APE == site->ET_APE ? deposant : site;
    case RuptureDUCS::Affiliation:
    case RuptureDUCS::AffiliationEtGroupe: {
        const F_ETC* own = this->rattachement(deposant->ET_Code, rattachement.EC_NoCaisse);
        return own && own->EC_No_Affiliation == rattachement.EC_No_Affiliation ? deposant : site;
    }
    case RuptureDUCS::GroupeInterne:
    case RuptureDUCS::Societe:
        return deposant;
    default:
        return site;
    }
}

std::vector<F_ETC> TablesDUCS::declaresA(const QString& etablissement, int caisse) const
{
    std::vector<F_ETC> declares;
    for (const auto& [key, rattachement] : rattachements_) {
        const F_ETA* site = declarant(rattachement);
        if (site && site->ET_Code == etablissement && caisseDeclarante(rattachement) == caisse)
            declares.push_back(rattachement);
    }
    return declares;
}

QString TablesDUCS::groupe(const F_DUCS2& ligne) const
{
    const F_ETC* own = rattachement(ligne.ET_Etablissement, ligne.D2_CaissePourCodeDUCS);
    const auto rubrique = std::ranges::find_if(cotisations, [&](const F_RUB& each) {
        return each.RU_Caisse == ligne.D2_CaissePourCodeDUCS &&
               codeDucs(each.RU_CodeDUCS) == codeDucs(ligne.D2_CodeDUCS);
    });
    return own && parGroupe(*own) && rubrique != cotisations.end()
               ? rubrique->RU_GroupeInterneDUCS.text()
               : ligne.D2_GroupeInterne.text();
}

QString TablesDUCS::source(const F_DUCS1& entete) const
{
    const F_KES* fund = caisse(entete.EC_Caisse);
    const QString name = fund ? fund->KE_Intitule1.text() : QString();
    const bool isAlone = etablissements.size() == 1 && etablissement(entete.ET_Etablissement);
    return isAlone ? name : entete.ET_Etablissement.text().trimmed() + ", " + name;
}

QString TablesDUCS::declaration(const F_DUCS1& entete) const
{
    return source(entete) + ", " + libellePeriodeDUCS(entete).toLower();
}

void TablesDUCS::nomme(QStringList& sources, const F_DUCS1& entete) const
{
    const QString own = source(entete);
    if (!sources.contains(own))
        sources << own;
}

const F_TAB* TablesDUCS::code(const F_RUB& rubrique) const
{
    return valueAt(codes_, CleCode(rubrique.RU_Caisse, codeDucs(rubrique.RU_CodeDUCS),
                                   codeDucs(rubrique.RU_CodeCommunePourCodeDucs),
                                   rubrique.RU_TauxNominalPourCodeDucs));
}

bool TablesDUCS::estDeclaree(const F_RUB& rubrique) const
{
    return !rubrique.RU_CodeDUCS.isBlank() && code(rubrique);
}

const F_TAB* TablesDUCS::code(const F_DUCS2& ligne) const
{
    const QString code = codeDucs(ligne.D2_CodeDUCS);
    const int caisse = ligne.D2_CaissePourCodeDUCS;
    if (const F_TAB* exact = valueAt(
            codes_, CleCode(caisse, code, codeDucs(ligne.D2_CodeCommune), ligne.D2_TauxNominal)))
        return exact;
    const auto any = codes_.lower_bound(CleCode(caisse, code, {}, 0));
    return any != codes_.end() && std::get<0>(any->first) == caisse &&
                   std::get<1>(any->first) == code
               ? &any->second
               : nullptr;
}

const F_TAB* TablesDUCS::codeSuivant(const F_TAB& code, int racine) const
{
    const QString written = codeDucs(code.TA_Code);
    const auto isOfFund = [&](const auto& entry) {
        return std::get<0>(entry.first) == code.TA_Caisse;
    };
    auto next = codes_.lower_bound(CleCode(code.TA_Caisse, written, {}, 0));
    while (next != codes_.end() && isOfFund(*next) && std::get<1>(next->first) == written)
        ++next;
    return next != codes_.end() && isOfFund(*next) &&
                   std::get<1>(next->first).startsWith(written.left(racine))
               ? &next->second
               : nullptr;
}

} // namespace ravo
