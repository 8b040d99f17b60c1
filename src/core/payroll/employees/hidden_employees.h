// The employees whose confidentiality level keeps them from the user.
#pragma once

#include <QSet>
#include <QString>

namespace ravo {

// Their matricules, under that function. A user who may see every level costs no reading.
QSet<QString> salariesCaches(int fonction);

} // namespace ravo
