#include "shell/root/recent_companies.h"

#include "database/own-format/own_files.h"
#include "platform/settings.h"
#include "runtime/program.h"
#include "session/records/BASEOPEN.h"

#include <QFileInfo>
#include <QUrl>

namespace ravo {
namespace {

constexpr int fileCapacity = 20;
constexpr int captionLength = 33;

QString fileName()
{
    return "UTIL/BASEOPEN." + userFileTag();
}

QString nameSetting(const QString& path)
{
    return "Societes/" + QUrl::toPercentEncoding(path);
}

} // namespace

RecentCompanies::RecentCompanies()
{
    const File<BASEOPEN> file;
    if (!opened(SOUVRIR(file, fileName())))
        return;
    for (const BASEOPEN& entry : records(file, 0)) {
        if (paths_.size() < capacity && !entry.BO_Chemin.isEmpty())
            paths_ << QString::fromUtf8(QByteArrayView(entry.BO_Chemin.bytes()));
    }
}

void RecentCompanies::add(const QString& path)
{
    paths_.removeAll(path);
    paths_.prepend(path);
    paths_ = paths_.first(std::min<qsizetype>(paths_.size(), capacity));
    save();
}

void RecentCompanies::remove(const QString& path)
{
    if (paths_.removeAll(path))
        save();
}

// The list is a convenience: when it cannot be written, the user goes on without being bothered.
void RecentCompanies::save() const
{
    const File<BASEOPEN> file;
    if (!opened(SCREERFICHIER(BASEOPEN::table(), fileName(), fileCapacity)) ||
        !opened(SOUVRIR(file, fileName())))
        return;
    for (const QString& path : paths_) {
        file->BO_Chemin.assignBytes(path.toStdString());
        if (!written(SCREER(file)))
            return;
    }
}

QString RecentCompanies::menuCaption(int rank) const
{
    if (rank >= paths_.size())
        return {};
    const QString start = QString(" &%1 ").arg(QChar(u'1' + rank));
    const QString caption = ROOTUNIT_AbregeChemin(start + paths_[rank]);
    return start + caption.mid(start.size()).replace('&', "&&");
}

QString lastKnownName(const QString& path)
{
    const QString name = userSettings().value(nameSetting(path)).toString();
    return name.isEmpty() ? QFileInfo(path).completeBaseName() : name;
}

void noteCompanyName(const QString& path, const QString& name)
{
    userSettings().setValue(nameSetting(path), name.trimmed());
}

QString ROOTUNIT_AbregeChemin(const QString& text)
{
    if (text.size() <= captionLength)
        return text;
    const QString ellipsis = "...";
    const QString name = '/' + text.section('/', -1);
    const QString tail = '/' + text.section('/', -2);
    const qsizetype room = captionLength - ellipsis.size() - 1 - tail.size();
    // The head never stops short of the first separator, before which a menu has its hot key.
    const QString head = text.left(std::max(room, text.indexOf('/') + 1));
    for (const QString& candidate : {head + ellipsis + tail, head + ellipsis + name}) {
        if (candidate.size() <= captionLength)
            return candidate;
    }
    return (head + ellipsis + name).left(captionLength - 1 - ellipsis.size()) + ellipsis;
}

} // namespace ravo
