#include "core/payroll/employees/known_people.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/full_name.h"
#include "core/runtime/dates.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <QRegularExpression>

#include <algorithm>

namespace ravo {
namespace {

// Empty when it is not complete.
QString numeroDeCompte(const F_RENSSAL& fiche, int rang)
{
    constexpr int countryAndKey = 4, shortest = 11;
    const TRib& iban = fiche.FP_Banque_.Sal_[rang];
    const TRibCFONB& rib = fiche.FP_Banque._CFONB_[rang];
    const QString numero =
        iban.Format == 1 ? (iban.Code_Banque.text() + iban.Code_Guichet.text()).mid(countryAndKey)
                         : rib.CodeBanque.text() + rib.CodeGuichet.text() +
                               rib.NumeroCompte.text() + rib.Cle.text();
    return numero.trimmed().size() < shortest ? QString() : numero.trimmed();
}

QStringList mots(const QString& noms)
{
    static const QRegularExpression autreChose("[^A-Z]+");
    static const QStringList sansDire{"MR", "MME", "MLLE", "DE", "DU", "DES", "LE", "LA"};
    QStringList mots = foldText(noms).split(autreChose);
    mots.removeIf([](const QString& mot) { return mot.size() < 2 || sansDire.contains(mot); });
    return mots;
}

// But for a slip: a letter too many, too few, or for another, or two in the wrong order.
bool estLeMemeMot(const QString& a, const QString& b)
{
    constexpr int tropCourt = 4;
    const auto [avant, avantB] = std::ranges::mismatch(a, b);
    const auto reste = std::ranges::mismatch(a.rbegin(), std::make_reverse_iterator(avant),
                                             b.rbegin(), std::make_reverse_iterator(avantB));
    const auto deA = std::make_reverse_iterator(avant) - reste.in1;
    const auto deB = std::make_reverse_iterator(avantB) - reste.in2;
    if (deA == 0 && deB == 0)
        return true;
    if (std::min(a.size(), b.size()) < tropCourt)
        return false;
    return (deA <= 1 && deB <= 1) ||
           (deA == 2 && deB == 2 && *avant == avantB[1] && avant[1] == *avantB);
}

} // namespace

bool porteCeNom(const F_RENSSAL& fiche, const QString& nom)
{
    const auto& identite = fiche.FP_Identite_;
    const QStringList siens = mots(identite.Nom.text() + ' ' + identite.Prenom.text() + ' ' +
                                   identite.NomJeuneFille.text());
    const QStringList donnes = mots(nom);
    return siens.isEmpty() || donnes.isEmpty() ||
           std::ranges::any_of(donnes, [&](const QString& donne) {
               return std::ranges::any_of(
                   siens, [&](const QString& mot) { return estLeMemeMot(donne, mot); });
           });
}

PersonnesConnues::Personne PersonnesConnues::personne(const F_RENSSAL& fiche)
{
    constexpr int complet = 13;
    const QString numero = fiche.FP_Secu_.Numero.text().trimmed();
    const auto& identite = fiche.FP_Identite_;
    return {fiche.SA_Matricule.text().trimmed(),
            foldText(identite.Nom.text().simplified() + ' ' + identite.Prenom.text().simplified()),
            numero.size() < complet ? QString() : numero,
            fiche.FP_Naissance_.Date,
            fiche.FP_Societe_.DateDepart,
            {numeroDeCompte(fiche, 0), numeroDeCompte(fiche, 1)}};
}

void PersonnesConnues::read()
{
    if (personnes_)
        return;
    personnes_.emplace();
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1))
        personnes_->push_back(personne(fiche));
}

QString PersonnesConnues::remarqueCompte(const F_RENSSAL& fiche, const F_RENSSAL& avant)
{
    const Personne sienne = personne(fiche);
    std::array<QString, 2> nouveaux = sienne.comptes;
    for (std::size_t rang = 0; rang < nouveaux.size(); ++rang) {
        if (nouveaux[rang] == numeroDeCompte(avant, int(rang)))
            nouveaux[rang].clear();
    }
    if (nouveaux[0].isEmpty() && nouveaux[1].isEmpty())
        return {};
    read();
    QStringList autres;
    for (const Personne& each : *personnes_) {
        const bool isShared = std::ranges::any_of(each.comptes, [&](const QString& compte) {
            return !compte.isEmpty() && std::ranges::count(nouveaux, compte) != 0;
        });
        if (isShared && each.matricule != sienne.matricule && each.depart == 0)
            autres << matriculeEtNom(each.matricule, each.nom);
    }
    const auto known = std::ranges::find(*personnes_, sienne.matricule, &Personne::matricule);
    if (known == personnes_->end())
        personnes_->push_back(sienne);
    else
        *known = sienne;
    return autres.isEmpty() ? QString() : programText(u"SAICPT").arg(autres.join(", "));
}

QString PersonnesConnues::remarque(const F_RENSSAL& embauche)
{
    read();
    const Personne nouvelle = personne(embauche);
    const DayNumber entree = embauche.FP_Societe_.DateDEmbauche;
    const auto hadLeft = [&](const Personne& each) {
        return each.depart != 0 && (entree == 0 || each.depart < entree);
    };
    const auto differe = [](const auto& a, const auto& b) {
        const std::decay_t<decltype(a)> unknown{};
        return a != b && a != unknown && b != unknown;
    };
    const auto hasHisNumber = [&](const Personne& each) {
        return !nouvelle.secu.isEmpty() && each.secu == nouvelle.secu;
    };
    const auto hasHisName = [&](const Personne& each) {
        return each.nom == nouvelle.nom && !differe(each.secu, nouvelle.secu) &&
               !differe(each.naissance, nouvelle.naissance);
    };
    // A list of hires asks this of each of them: everybody on file is looked at once.
    const Personne *here = nullptr, *named = nullptr, *former = nullptr;
    for (const Personne& each : *personnes_) {
        const bool hasNumber = hasHisNumber(each);
        if ((!hasNumber && !hasHisName(each)) || each.matricule == nouvelle.matricule)
            continue;
        const bool isSure =
            hasNumber || (each.naissance != 0 && each.naissance == nouvelle.naissance);
        const Personne*& found = hadLeft(each) ? former : hasNumber ? here : named;
        if (!found && (!hadLeft(each) || isSure))
            found = &each;
    }
    QString remarque;
    if (here)
        remarque = programText(u"RAP941").arg(here->matricule);
    else if (named)
        remarque = programText(u"RAP956").arg(named->matricule);
    else if (former)
        remarque = programText(u"RAP979").arg(former->matricule, FormateDate(former->depart));
    personnes_->push_back(nouvelle);
    return remarque;
}

} // namespace ravo
