// Reads and writes the parameter sheets through the files that the open company keeps.
#include "core/datamodel/sheets/sheets.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/records/F_PARFOR_GHR_CCTRL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGRI.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "core/datamodel/records/F_PARFOR_GHR_TST.h"
#include "core/datamodel/records/F_PARFOR_PER.h"
#include "core/datamodel/sheets/general_sheets.h"

#include <utility>

namespace ravo {
namespace {

// What every sheet starts with.
struct SheetHead {
    RecordPosition NoEnreg;
    Byte type;
    Byte indice;
    Byte flags;
};

// The company's file on that sheet; closed when there is none.
RecordFile findSheet(int type, int indice)
{
    if (!SocieteCourante || !std::in_range<Byte>(indice))
        return {};
    const RecordFile file = SocieteCourante->DonneParforMultiFiche(type);
    if (!file)
        return {};
    SVIDER(file);
    file.as<SheetHead>()->type = Byte(type);
    file.as<SheetHead>()->indice = Byte(indice);
    return found(SCHERCHER(file, 1)) ? file : RecordFile();
}

template <typename R>
bool readSheet(int type, int indice, R& fiche)
{
    const RecordFile file = findSheet(type, indice);
    fiche = file ? *file.as<R>() : R();
    return file.isOpen();
}

template <typename R>
bool writeSheet(int type, int indice, const R& fiche)
{
    const R data = fiche; // it may be the buffer that the search fills
    const RecordFile file = findSheet(type, indice);
    if (!file)
        return false;
    const SheetHead head = *file.as<SheetHead>();
    *file.as<R>() = data;
    *file.as<SheetHead>() = head;
    return written(SMODIFIER(file));
}

template <typename Cache>
bool readGeneral(Cache& (TSociete::*cache)(), typename Cache::Record& fiche)
{
    fiche = {};
    if (SocieteCourante)
        (*SocieteCourante.*cache)().CopieVersEnregistrement(fiche);
    return SocieteCourante != nullptr;
}

} // namespace

bool Get_PARFOR(int indice, F_PARFOR_PER& fiche)
{
    return readSheet(TypeFiche::Periode, indice, fiche);
}

bool Get_PARFOR(int indice, F_PARFOR_ETA& fiche)
{
    return readSheet(TypeFiche::Etape, indice, fiche);
}

bool Get_PARFOR(int indice, F_PARFOR_GHR_TST& fiche)
{
    return readSheet(TypeFiche::TypesEvenement, indice, fiche);
}

bool Get_PARFOR(int indice, F_PARFOR_GHR_PHS& fiche)
{
    return readSheet(TypeFiche::HeuresSupplementaires, indice, fiche);
}

bool Get_PARFOR(int indice, F_PARFOR_GHR_PRC& fiche)
{
    return readSheet(TypeFiche::ReposCompensateur, indice, fiche);
}

bool Get_PARFOR(int indice, F_PARFOR_GHR_PGRI& fiche)
{
    return readSheet(TypeFiche::Grille, indice, fiche);
}

bool Get_PARFOR(int indice, F_PARFOR_GHR_PSEM& fiche)
{
    return readSheet(TypeFiche::ModeleHebdomadaire, indice, fiche);
}

bool Get_PARFOR(int indice, F_PARFOR_GHR_TCOEF& fiche)
{
    return readSheet(TypeFiche::Ponderation, indice, fiche);
}

bool Get_PARFOR(int indice, F_PARFOR_GHR_CCTRL& fiche)
{
    return readSheet(TypeFiche::Controles, indice, fiche);
}

bool Get_PARFOR(F_PARFOR_PG& fiche)
{
    return readGeneral(&TSociete::DonneParforPG, fiche);
}

bool Get_PARFOR(F_PARFOR_GHR_PGEN& fiche)
{
    return readGeneral(&TSociete::DonneParforGHR, fiche);
}

bool Get_PARFOR(F_PARFOR_GCC& fiche)
{
    return readGeneral(&TSociete::DonneParforGCC, fiche);
}

bool Set_PARFOR(int indice, const F_PARFOR_GHR_TST& fiche)
{
    return writeSheet(TypeFiche::TypesEvenement, indice, fiche);
}

bool Set_PARFOR(int indice, const F_PARFOR_GHR_PHS& fiche)
{
    return writeSheet(TypeFiche::HeuresSupplementaires, indice, fiche);
}

bool Set_PARFOR(int indice, const F_PARFOR_GHR_PRC& fiche)
{
    return writeSheet(TypeFiche::ReposCompensateur, indice, fiche);
}

bool Set_PARFOR(int indice, const F_PARFOR_GHR_CCTRL& fiche)
{
    return writeSheet(TypeFiche::Controles, indice, fiche);
}

} // namespace ravo
