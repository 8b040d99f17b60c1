// A package of payroll plans: a zip archive of ".SPP" plans and of the ".PDF" documents that go
// with them. The publisher's server has one, and ravo-setup makes one.
#pragma once

#include <QString>

namespace ravo {

QString nomDuPaquet();

// From the standard plan of this installation. Throws Error.
void writePaquet(const QString& path);

enum class InstallationPaquet {
    Faite,
    SansDocuments, // the plans are in place, but a document could not be copied
    Refusee,       // nothing has changed: not a whole archive of sound plans for this program
};
// Every plan is checked before the first one takes its place. Nobody here has one of them open.
[[nodiscard]] InstallationPaquet installPaquet(const QString& path);

} // namespace ravo
