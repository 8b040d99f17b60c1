#pragma once

#include <QString>

namespace ravo {

// An empty bound is none: what has no such code is then kept too.
struct IntervalleCodes {
    QString de;
    QString a;
    QString libelleDe = {}; // shown beside them
    QString libelleA = {};
    bool contient(const QString& code) const;
};

} // namespace ravo
