// The company's lists of codes: F_TAB for the payroll, F_TABGRH for loans and training. Their key
// setters come with their records, and the masks of their codes are in code_masks.h.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/F_TABGRH.h"
#include "core/datamodel/tables/ducs_keys.h"
#include "core/datamodel/tables/table_types.h"

namespace ravo {

class FileOwner;
struct F_KES;

// True when that very code is now in the buffer. An empty code is not searched unless forced.
bool TABLE_ChercheCode(const File<F_TAB>& tables, int type, ShortString<10> code,
                       bool force = false);
bool TABGRH_ChercheCode(const File<F_TABGRH>& tables, int type, ShortString<10> code,
                        bool force = false);

inline bool TABLE_EstDeType(const F_TAB& table, int type)
{
    return table.TA_TypeTable == type;
}

inline bool TABGRH_EstDeType(const F_TABGRH& table, int type)
{
    return table.TG_TypeTable == type;
}

// The program's list of choices that holds the title of a type; 0 when there is none.
int TABLE_DonneNumeroSelonType(int type);
int TABGRH_DonneNumeroSelonType(int type);
int DonneNumeroTexteTypeGCC(int type);
QString titreTable(int type);
QString titreTableGRH(int type);

// Empty for a type that has no table on a server.
QString TABGRH_DonneTableSQL(int type);

// Whether the lists of a type can be narrowed by a second code.
bool TypeTableAvecFiltre(int type);
// Whether the codes of a type are set by the norm of the annual declaration.
bool TABLE_EstTypeNorme(int type);

// The DUCS and break codes belong to a fund. From the form of such a code, two screens above it,
// this copies the fund as it is being edited, else as it is stored.
bool TABLE_DonneCaisseEnCache(const FileOwner& owner, F_KES& caisse);

// How a transport-levy code splits: 1 for "900", 10 for "901", else 0.
int TABLE_DonneIndiceCodeDUCS(const F_TAB& code);

// The report form that text I<table><lettre> names, followed by `numero` on two digits when there
// is a form of that name. `ancienFormat` looks among the forms of the older kind.
QString DonneNomModeleEtat(int table, QChar lettre, int numero, bool ancienFormat);

} // namespace ravo
