#include "core/runtime/system_record.h"

#include "core/runtime/calendar.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"

namespace ravo {
namespace {

constexpr qint64 olderSize = 28;

enum FatalCode { CannotRead = 424, CannotExtend = 425, CannotWrite = 429, CannotOpen = 1004 };

void require(bool done, FatalCode code)
{
    if (!done)
        ASMDIVER_ErreurFatale(nomFichierSysteme() + " : " + fileErrorText(), code);
}

void extendOlderForm(SystemFile& file)
{
    EnregistrementSysteme record;
    require(file.readAt(0, &record, olderSize), CannotRead);
    record.reserved1[olderSize - offsetof(EnregistrementSysteme, reserved1)] = 252;
    record.derniereSociete = ".001";
    require(file.writeAt(0, &record, sizeof record), CannotExtend);
}

} // namespace

EnregistrementSysteme& enregistrementSysteme()
{
    static EnregistrementSysteme record;
    return record;
}

DayNumber DonneDateDeTravail()
{
    const DayNumber chosen = enregistrementSysteme().dateDeTravail;
    return chosen != 0 ? chosen : DonneDateDuJour();
}

void choisitDateDeTravail(DayNumber date)
{
    enregistrementSysteme().dateDeTravail = date == DonneDateDuJour() ? DayNumber() : date;
}

QString nomFichierSysteme()
{
    return PrefixeProgramme() + ".SYS";
}

EnregistrementSysteme LitEnregistrementSysteme()
{
    SystemFile file;
    require(file.ResetF(nomFichierSysteme()), CannotOpen);
    if (file.size() == olderSize)
        extendOlderForm(file);
    EnregistrementSysteme record;
    require(file.readAt(0, &record, sizeof record), CannotRead);
    return record;
}

void EcritEnregistrementSysteme(const EnregistrementSysteme& record)
{
    SystemFile file;
    require(file.ResetF(nomFichierSysteme()), CannotOpen);
    require(file.writeAt(0, &record, sizeof record), CannotWrite);
}

} // namespace ravo
