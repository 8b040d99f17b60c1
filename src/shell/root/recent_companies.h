// The ten companies that the user opened last, kept in "UTIL/BASEOPEN.<user>".
#pragma once

#include <QStringList>

namespace ravo {

class RecentCompanies {
public:
    static constexpr int capacity = 10;

    RecentCompanies();

    // The latest first.
    const QStringList& paths() const { return paths_; }

    // Both write the file at once.
    void add(const QString& path);
    void remove(const QString& path);

    // The row of entry `rank`, from 0; empty when there is none.
    QString menuCaption(int rank) const;

private:
    void save() const;

    QStringList paths_;
};

// The name that a company had when it was last open here, so that a list need not open every base.
// The name of its file until then.
QString lastKnownName(const QString& path);
void noteCompanyName(const QString& path, const QString& name);

// At most 33 characters, which keep the start of the text, its last folder and its file name.
QString ROOTUNIT_AbregeChemin(const QString& text);

} // namespace ravo
