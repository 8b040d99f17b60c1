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

// At most 33 characters, which keep the start of the text, its last folder and its file name.
QString ROOTUNIT_AbregeChemin(const QString& text);

} // namespace ravo
