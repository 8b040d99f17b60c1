// How long somebody has been in the company, or in his post, in words.
#pragma once

#include <QString>

namespace ravo {

// "1 an 3 mois", "10 ans", "moins d'un mois".
QString dureeEnAnsEtMois(int mois);

} // namespace ravo
