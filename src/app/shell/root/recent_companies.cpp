#include "app/shell/root/recent_companies.h"

#include "core/session/company_paths.h"

namespace ravo {
namespace {

constexpr int captionLength = 33;
constexpr auto listName = "BASEOPEN";

} // namespace

RecentCompanies::RecentCompanies() : paths_(readCompanyPaths(listName).mid(0, capacity)) {}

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

void RecentCompanies::save() const
{
    writeCompanyPaths(listName, paths_);
}

QString RecentCompanies::menuCaption(int rank) const
{
    if (rank >= paths_.size())
        return {};
    const QString start = QString(" &%1 ").arg(QChar(u'1' + rank));
    const QString caption = ROOTUNIT_AbregeChemin(start + paths_[rank]);
    return start + caption.mid(start.size()).replace('&', "&&");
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
