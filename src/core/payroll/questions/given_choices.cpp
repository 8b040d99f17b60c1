#include "core/payroll/questions/given_choices.h"

#include <algorithm>

namespace ravo {
namespace {

using Groupe = std::vector<F_CHOIX>;

int numberOf(const F_CHOIX& choix)
{
    return choix.CHOIX_IndiceChoix;
}

auto findNumber(const Groupe& groupe, double numero)
{
    return std::ranges::find(groupe, numero, numberOf);
}

bool hasText(const Groupe& groupe, const F_CHOIX& choix)
{
    return std::ranges::any_of(groupe, [&](const F_CHOIX& each) {
        return each.CHOIX_IntituleReponse == choix.CHOIX_IntituleReponse;
    });
}

// Another text under its number corrects it, unless either text is a choice of its own.
bool keepsItsNumber(const F_CHOIX& choix, const Groupe& avant, const Groupe& apres)
{
    const auto now = findNumber(apres, choix.CHOIX_IndiceChoix);
    return now != apres.end() && (now->CHOIX_IntituleReponse == choix.CHOIX_IntituleReponse ||
                                  (!hasText(apres, choix) && !hasText(avant, *now)));
}

int freeNumber(const Groupe& groupe)
{
    int numero = 1;
    while (findNumber(groupe, numero) != groupe.end())
        ++numero;
    return numero;
}

} // namespace

QString ChoixGardes::textes() const
{
    QStringList textes;
    for (const F_CHOIX& each : choix)
        textes << QString("%1 %2").arg(numberOf(each)).arg(each.CHOIX_IntituleReponse.text());
    return textes.join(", ");
}

ChoixGardes gardeChoixDonnes(const File<F_REPONSE>& reponses, const Groupe& avant, Groupe& apres)
{
    ChoixGardes gardes;
    for (const F_REPONSE& reponse : records(reponses, 1)) {
        const auto given = findNumber(avant, reponse.REP_REPONSE);
        if (given == avant.end() || reponse.QUEST_Code != given->QUEST_CODE ||
            keepsItsNumber(*given, avant, apres))
            continue;
        gardes.matricules << reponse.SA_Matricule;
        if (findNumber(gardes.choix, reponse.REP_REPONSE) == gardes.choix.end())
            gardes.choix.push_back(*given);
    }
    std::erase_if(apres, [&](const F_CHOIX& each) { return hasText(gardes.choix, each); });
    Groupe displaced;
    for (const F_CHOIX& garde : gardes.choix) {
        const auto place = findNumber(apres, garde.CHOIX_IndiceChoix);
        if (place != apres.end()) {
            displaced.push_back(*place);
            apres.erase(place);
        }
    }
    apres.insert(apres.end(), gardes.choix.begin(), gardes.choix.end());
    for (F_CHOIX& each : displaced) {
        each.CHOIX_IndiceChoix = freeNumber(apres);
        apres.push_back(each);
    }
    std::ranges::sort(gardes.choix, {}, numberOf);
    std::ranges::sort(apres, {}, numberOf);
    return gardes;
}

} // namespace ravo
