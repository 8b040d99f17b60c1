#include "features/import/rules/kinds/staff/told_fields.h"

#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/forms/field_input.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/amendments.h"
#include "core/payroll/employees/bank_details.h"
#include "core/printing/import/line_import.h"

namespace ravo {
namespace {

constexpr int groupeSalaires = 205;
constexpr int groupeBanque = 246;
constexpr int finDeLAvenant = 98;
constexpr int premierIBAN = 114, secondIBAN = 144;
constexpr int solde = 1526; // each closing moves it

QString nombreOuCode(const Operand& valeur)
{
    Operand entered = valeur;
    entered.flags = Operand::Entered;
    return texteDe(entered);
}

QString nomDe(const DescripteurChamp& champ)
{
    return champ.NomDonnee.isEmpty() ? QString("%1.%2").arg(champ.CodeFile).arg(champ.CodeChamp)
                                     : champ.NomDonnee;
}

bool estUnSalaire(const DescripteurChamp& champ)
{
    return champ.CodeFile == groupeSalaires &&
           (champ.CodeChamp == Cumul::SalaireMensuel || champ.CodeChamp == Cumul::SalaireHoraire);
}

bool estUnPlanning(const DescripteurChamp& champ)
{
    return champ.NomDonnee == "F_RENSSAL.FP_GHR_CodePAM";
}

// Said of somebody with an amendment, it holds until the end of that.
bool finitAvecUnAvenant(const DescripteurChamp& champ)
{
    return estUnPlanning(champ) || estUnSalaire(champ) ||
           (champ.CodeFile == groupeSalaires &&
            (champ.CodeChamp == Cumul::HoraireContrat ||
             champ.CodeChamp == Cumul::HoraireHebdomadaire || champ.CodeChamp == finDeLAvenant));
}

} // namespace

// As his record had it before the line; none for what isn't compared.
ValueRef ChampsDits::valeurLue(const DescripteurChamp& champ)
{
    if (champ.NoFonction == solde)
        return {};
    if (champ.CodeFile == groupeSalaires && champ.CodeChamp == finDeLAvenant) {
        finAvenant_ = saisie_.finAvenantLu();
        return finAvenant_;
    }
    if (champ.CodeFile == groupeSalaires) {
        valeurs_ = saisie_.valeursLues;
        Operand* operande = valeurs_.operande(champ.CodeChamp);
        return operande ? ValueRef(*operande) : ValueRef();
    }
    lue_ = saisie_.lue;
    if (champ.CodeFile == groupeBanque &&
        (champ.CodeChamp == premierIBAN || champ.CodeChamp == secondIBAN)) {
        const int rang = champ.CodeChamp == secondIBAN;
        iban_ = ibanDuCompte(owner_, lue_.FP_Banque_.Sal_[rang], lue_.FP_Banque._CFONB_[rang]);
        return iban_;
    }
    const NamedField& named = namedField(champ.NomDonnee);
    return named.table == &F_RENSSAL::table() && named.field
               ? fieldValue({reinterpret_cast<Byte*>(&lue_), sizeof lue_}, *named.field)
               : ValueRef();
}

// One column has the pay of a month or of an hour.
QString ChampsDits::etatDe(const DescripteurChamp& champ)
{
    const ValueRef valeur = valeurLue(champ);
    if (estUnSalaire(champ))
        return nombreOuCode(*valeurs_.operande(Cumul::SalaireMensuel)) + ' ' +
               nombreOuCode(*valeurs_.operande(Cumul::SalaireHoraire));
    if (const Operand* operande = valeur.operand())
        return nombreOuCode(*operande);
    if (valeur.isText())
        return valeur.text();
    const std::span<Byte> bytes = valeur.bytes();
    return QByteArray(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size())).toHex();
}

bool ChampsDits::ditCeQuIlA(const DescripteurChamp& champ)
{
    const ValueRef actuelle = valeurLue(champ);
    ValueCopy dite(actuelle);
    storeImportedText(champ, IMPORTE_TexteDuChamp(), dite.ref());
    if (const Operand* operande = dite.ref().operand()) {
        const QString valeur = nombreOuCode(*operande);
        return estUnSalaire(champ) ? etatDe(champ).split(' ').contains(valeur)
                                   : etatDe(champ) == valeur;
    }
    if (actuelle.isText())
        return dite.ref().text().remove(' ').compare(actuelle.text().remove(' '),
                                                     Qt::CaseInsensitive) == 0;
    return dite == ValueCopy(actuelle);
}

// The line hires him again, or has him leave on another day: what goes with it is said anew.
bool ChampsDits::estDUnAutreSejour(const DescripteurChamp& champ) const
{
    const auto &dit = saisie_.fiche.FP_Societe_, &connu = saisie_.lue.FP_Societe_;
    return dit.DateDEmbauche != connu.DateDEmbauche ||
           (dit.DateDepart != connu.DateDepart && champ.NomDonnee.contains("Depart"));
}

// His amendment is over, and he has his contract's again: nobody corrected the file by that.
bool ChampsDits::estRenduParUnAvenant(const DescripteurChamp& champ) const
{
    if (champ.CodeFile == groupeSalaires)
        return champ.CodeChamp != finDeLAvenant;
    const Avenants avenants(owner_, saisie_.lue, saisie_.valeursLues.salaire);
    return avenants.planningDAvant() == saisie_.lue.FP_GHR_CodePAM.text().trimmed();
}

void ChampsDits::commenceLaLigne()
{
    corriges_.clear();
    rendus_.clear();
}

void ChampsDits::garde(const DescripteurChamp& champ, const QString& titre)
{
    dits_[saisie_.fiche.SA_Matricule].erase(nomDe(champ));
    corriges_ << titre;
}

// The hours and the pay of an amendment that is over are those of the next one, if he has any.
QStringList ChampsDits::corriges()
{
    for (const auto& [champ, titre] : std::exchange(rendus_, {})) {
        if (saisie_.finAvenant != 0)
            continue;
        *saisie_.valeurs.operande(champ.CodeChamp) = *saisie_.valeursLues.operande(champ.CodeChamp);
        garde(champ, titre);
    }
    return std::exchange(corriges_, {});
}

bool ChampsDits::estCorrige(const DescripteurChamp& champ)
{
    if (!valeurLue(champ))
        return false;
    const QString texte = IMPORTE_TexteDuChamp().trimmed(), nom = nomDe(champ);
    Dit& dit = dits_[saisie_.fiche.SA_Matricule][nom];
    const bool isFirst = dit.texte.isEmpty(); // each salary of one file may have its own day
    dit = {champ, texte};
    const FaitDit fait{FaitDit::Fiche, saisie_.lue.SA_No_Salarie, nom, texte};
    if (!isFirst || estDUnAutreSejour(champ) || saisie_.creation() || ditCeQuIlA(champ) ||
        !avant_.estCorrige(fait, etatDe(champ)))
        return false;
    if (avant_.estRevolu(fait) && estRenduParUnAvenant(champ)) {
        if (champ.CodeFile == groupeSalaires)
            rendus_.emplace_back(champ, IMPORTE_TitreDuChamp());
        return false;
    }
    garde(champ, IMPORTE_TitreDuChamp());
    return true;
}

bool ChampsDits::retiens(const File<F_SAL>& salarie)
{
    for (const auto& [matricule, dits] : std::exchange(dits_, {})) {
        if (!found(ChercheSalarie(salarie, matricule)) || !saisie_.load())
            continue; // his line was refused
        for (const auto& [nom, dit] : dits) {
            const DayNumber fin =
                finitAvecUnAvenant(dit.champ) ? saisie_.finAvenantLu() : DayNumber(0);
            // A team is no salary: the user is asked from which day he is in it again.
            if (!avant_.note({.genre = FaitDit::Fiche,
                              .salarie = salarie->SA_No_Salarie,
                              .quoi = nom,
                              .dit = dit.texte,
                              .jours = {0, fin},
                              .alterne = estUnPlanning(dit.champ)},
                             etatDe(dit.champ)))
                return false;
        }
    }
    return true;
}

} // namespace ravo
