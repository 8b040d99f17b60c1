#include "core/datamodel/helpers/durations.h"

#include "core/runtime/texts.h"

namespace ravo {

QString dureeEnAnsEtMois(int mois)
{
    constexpr int moisParAn = 12;
    if (mois < 1)
        return programText(u"DURMOI");
    const int ans = mois / moisParAn;
    const int reste = mois % moisParAn;
    QStringList parts;
    if (ans > 0)
        parts << programText(ans > 1 ? u"DURANS" : u"DURAN").arg(ans);
    if (reste > 0)
        parts << programText(u"DURMS").arg(reste);
    return parts.join(u' ');
}

} // namespace ravo
