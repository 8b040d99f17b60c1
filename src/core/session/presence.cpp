#include "core/session/presence.h"

#include "core/platform/code_pages.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"

namespace ravo {
namespace {

// Held while a user's byte is tried, so that a mere look never makes a login fail.
constexpr qint64 gate = 0;

qint64 byteOf(const QString& code)
{
    qint64 offset = 0;
    for (const char character : toCp1252(fixedWidth(code, 3)))
        offset = offset << 8 | static_cast<unsigned char>(character);
    return offset + 1;
}

bool take(SystemFile& file, const QString& folder, const QString& code)
{
    return file.create(folder + PrefixeProgramme() + ".LCK") && file.waitAndLock(gate) &&
           file.lock(byteOf(code));
}

} // namespace

Presence::Presence(const QString& folder, const QString& code)
{
    if (!take(file_, folder, code) || !file_.unlock(gate))
        file_ = SystemFile();
}

bool programHasStopped(const QString& folder, const QString& code)
{
    SystemFile file;
    return take(file, folder, code);
}

} // namespace ravo
