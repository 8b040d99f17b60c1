// The query of a widget, made ready to run: it is one SELECT, whose parameters are bound, whose
// rows begin with the employee that they are about, and which sees no employee above the user's
// level.
#pragma once

#include "core/database/sql/request.h"

#include <QMap>

namespace ravo {

// "%ETABLISSEMENT%" and the like, in the order of their first use.
QStringList parametresDeRequete(const QString& sql);

// A parameter without a value is NULL. Empty when the text is not one query.
SqlRequest prepareRequeteWidget(const QString& sql, const QMap<QString, QString>& parametres,
                                const std::vector<int>& niveaux);

} // namespace ravo
