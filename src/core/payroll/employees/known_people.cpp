#include "core/payroll/employees/known_people.h"

#include "core/database/company/bases.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace ravo {

PersonnesConnues::Personne PersonnesConnues::personne(const F_RENSSAL& fiche)
{
    constexpr int complet = 13;
    const QString numero = fiche.FP_Secu_.Numero.text().trimmed();
    const auto& identite = fiche.FP_Identite_;
    return {fiche.SA_Matricule.text().trimmed(),
            foldText(identite.Nom.text().simplified() + ' ' + identite.Prenom.text().simplified()),
            numero.size() < complet ? QString() : numero, fiche.FP_Naissance_.Date,
            fiche.FP_Societe_.DateDepart};
}

QString PersonnesConnues::remarque(const F_RENSSAL& embauche)
{
    if (!personnes_) {
        personnes_.emplace();
        for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1))
            personnes_->push_back(personne(fiche));
    }
    const Personne nouvelle = personne(embauche);
    const DayNumber entree = embauche.FP_Societe_.DateDEmbauche;
    const auto mayBe = [&](const Personne& each) {
        const bool hadLeft = each.depart != 0 && (entree == 0 || each.depart < entree);
        return each.matricule != nouvelle.matricule && !hadLeft;
    };
    const auto differe = [](const auto& a, const auto& b) {
        const std::decay_t<decltype(a)> unknown{};
        return a != b && a != unknown && b != unknown;
    };
    const auto memeNumero = std::ranges::find_if(*personnes_, [&](const Personne& each) {
        return mayBe(each) && !nouvelle.secu.isEmpty() && each.secu == nouvelle.secu;
    });
    const auto memeNom = std::ranges::find_if(*personnes_, [&](const Personne& each) {
        return mayBe(each) && each.nom == nouvelle.nom && !differe(each.secu, nouvelle.secu) &&
               !differe(each.naissance, nouvelle.naissance);
    });
    QString remarque;
    if (memeNumero != personnes_->end())
        remarque = programText(u"RAP941").arg(memeNumero->matricule);
    else if (memeNom != personnes_->end())
        remarque = programText(u"RAP956").arg(memeNom->matricule);
    personnes_->push_back(nouvelle);
    return remarque;
}

} // namespace ravo
