// Lookups and titles of the company's lists of codes.
#include "core/datamodel/tables/code_tables.h"

#include "core/database/file_set.h"
#include "core/datamodel/records/F_KES.h"
#include "core/platform/paths.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"

#include <QFile>

namespace ravo {
namespace {

// A list of choices has one entry for each letter, so the titles take two lists.
constexpr int titlesPerList = 26;
constexpr int titresTables = 3;
constexpr int titresTablesSuite = 396;
constexpr int titresTablesGRH = 218;
constexpr int titresTablesGRHSuite = 432;
constexpr int titresTablesGCC = 500;

} // namespace

bool TABLE_ChercheCode(const File<F_TAB>& tables, int type, ShortString<10> code, bool force)
{
    if (code.isEmpty() && !force)
        return false;
    TABLE_PrepareCle(tables, type, code);
    return found(SCHERCHER(tables, 1));
}

bool TABGRH_ChercheCode(const File<F_TABGRH>& tables, int type, ShortString<10> code, bool force)
{
    if (code.isEmpty() && !force)
        return false;
    TABGRH_PrepareCle(tables, type, code);
    return found(SCHERCHER(tables, 1));
}

int TABLE_DonneNumeroSelonType(int type)
{
    if (type < titlesPerList)
        return titresTables;
    return type <= 2 * titlesPerList ? titresTablesSuite : 0;
}

int TABGRH_DonneNumeroSelonType(int type)
{
    if (type < titlesPerList)
        return titresTablesGRH;
    return type < 2 * titlesPerList ? titresTablesGRHSuite : 0;
}

int DonneNumeroTexteTypeGCC(int type)
{
    return type < titlesPerList ? titresTablesGCC : 0;
}

QString titreTable(int type)
{
    return LibelleCodeTable(TABLE_DonneNumeroSelonType(type), type % titlesPerList + 1);
}

QString titreTableGRH(int type)
{
    return LibelleCodeTable(TABGRH_DonneNumeroSelonType(type), type % titlesPerList + 1);
}

QString TABGRH_DonneTableSQL(int type)
{
    F_TABGRH record;
    TABGRH_PrepareCle(record, type, {});
    return F_TABGRH::notes().sqlTableOf({reinterpret_cast<const Byte*>(&record), sizeof record});
}

bool TypeTableAvecFiltre(int type)
{
    using namespace TypeTable;
    return type == MotifAbsence || type == MotifDepart || type == Nationalite || type == CodeDUCS ||
           type == FonctionEntreprise;
}

bool TABLE_EstTypeNorme(int type)
{
    return type >= TypeTable::RegimeBase && type <= TypeTable::BaseContratSocial &&
           type != TypeTable::Classification;
}

bool TABLE_DonneCaisseEnCache(const FileOwner& owner, F_KES& caisse)
{
    const FileOwner* list = owner.parentOwner();
    const FileOwner* fundScreen = list ? list->parentOwner() : nullptr;
    if (!fundScreen)
        return false;

    const RecordBytes edited = OFIC_DonneFichierTemporaire(*fundScreen, F_KES::table().number());
    const File<F_KES> stored = OFIC_DonneFichier<F_KES>(*fundScreen);
    const F_KES* source = recordAs<F_KES>(edited);
    if (!source && !stored)
        return false;
    caisse = source ? *source : *stored;
    return true;
}

int TABLE_DonneIndiceCodeDUCS(const F_TAB& code)
{
    if (code.TA_TypeTable != TypeTable::CodeDUCS || code.TA_CodeCommune.isEmpty() ||
        !code.TA_CodeASS.bytes().starts_with('D'))
        return 0;
    const QString valeur = code.TA_Code.text().trimmed();
    return valeur == u"900" ? 1 : valeur == u"901" ? 10 : 0;
}

QString DonneNomModeleEtat(int table, QChar lettre, int numero, bool ancienFormat)
{
    const QString name = LibelleCodeI(table, lettre.unicode() - u'A' + 1).section(u';', 0, 0);
    const QString numbered = name + QString::number(numero).rightJustified(2, u'0');
    const QString pattern = ancienFormat ? "etats/%1.dtb" : "newetats/%1.for";
    return QFile::exists(productPath(pattern.arg(numbered))) ? numbered : name;
}

} // namespace ravo
