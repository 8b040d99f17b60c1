// The steps on what closed payslips have left: their lines, their cumuls and the assignments.
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/maintenance/checks/steps.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/runtime/dates.h"

namespace ravo {

void Coherence::salarieDeLaLigne(const ShortString<10>& matricule, int numero)
{
    const std::optional<int> salarie = codes_.salaries.find(matricule);
    if (!salarie)
        erreur(Incoherence::SalarieInconnu, position(), matricule);
    else if (*salarie != numero)
        erreur(Incoherence::NumeroDUnAutre, position(), matricule);
}

void Coherence::affectationDeLaLigne(const ShortString<10>& matricule, int numero, int code,
                                     Day date, int typeDeBulletin)
{
    if (codes_.affectation(numero, date, typeDeBulletin))
        return;
    const QString salarie = codes_.salaries.contient(matricule) ? matricule.text() : QString();
    erreur(Incoherence::SansAffectation, QStringList{position(), salarie, QString::number(code),
                                                     FormateDate(date, DispositionDate::AAMMJJ)}
                                             .join(u' '));
}

void Coherence::rubriqueDeLaLigne(int numero, std::initializer_list<TypeRubrique> types, int refus)
{
    const std::optional<int> type = codes_.rubriques.find(numero);
    if (!type)
        erreur(Incoherence::RubriqueInconnue, position(), QString::number(numero));
    else if (std::ranges::count(types, *type) == 0)
        erreur(refus, position(), QString::number(numero));
}

void Coherence::historiqueDesBruts()
{
    parcourt<F_HBNS>([&](const File<F_HBNS>& ligne) {
        salarieDeLaLigne(ligne->SA_Matricule, ligne->SA_No_Salarie);
        rubriqueDeLaLigne(ligne->HB_Rubrique, {RubriqueBrut, RubriqueNet},
                          Incoherence::RubriqueNiBrutNiNet);
        affectationDeLaLigne(ligne->SA_Matricule, ligne->SA_No_Salarie, ligne->HB_Rubrique,
                             ligne->HB_Date, ligne->HB_TypeDuBulletin);
    });
}

void Coherence::historiqueDesCotisations()
{
    parcourt<F_HCOT>([&](const File<F_HCOT>& ligne) {
        salarieDeLaLigne(ligne->SA_Matricule, ligne->SA_No_Salarie);
        rubriqueDeLaLigne(ligne->HC_Rubrique, {RubriqueCotisation},
                          Incoherence::RubriqueSansCotisation);
        affectationDeLaLigne(ligne->SA_Matricule, ligne->SA_No_Salarie, ligne->HC_Rubrique,
                             ligne->HC_Date, ligne->HC_TypeDuBulletin);
    });
}

void Coherence::historiqueDesConstantes()
{
    parcourt<F_HCUM>([&](const File<F_HCUM>& ligne) {
        salarieDeLaLigne(ligne->SA_Matricule, ligne->SA_No_Salarie);
        const int numero = ligne->HU_Constante;
        if (numero >= Cumul::DernierStandard)
            return;
        if (!codes_.constantesDeCumul.contient(ConstanteCumul, numero))
            erreur(Incoherence::ConstanteInconnue, position(), QString::number(numero));
        affectationDeLaLigne(ligne->SA_Matricule, ligne->SA_No_Salarie, numero, ligne->HU_Date,
                             ligne->HU_TypeDuBulletin);
    });
}

void Coherence::historiqueDesAffectations()
{
    const File<F_SAL> salaries = openFile<F_SAL>();
    parcourt<F_HAFF>([&](const File<F_HAFF>& ligne) {
        const QString place = position();
        salarieDeLaLigne(ligne->SA_Matricule, ligne->SA_No_Salarie);
        // The codes of the errors put the unit before the service.
        const std::tuple<int, int, ShortString<10>> codes[] = {{0, 0, ligne->OR_Departement},
                                                               {2, 1, ligne->OR_Unite},
                                                               {1, 2, ligne->OR_Service},
                                                               {3, 3, ligne->OR_Categorie}};
        for (const auto& [type, rang, code] : codes) {
            if (!code.isBlank() && !codes_.organisations.contient(type, code))
                erreur(Incoherence::PremiereOrganisation + rang, place, code);
        }
        const auto isSound = [&](const F_HAFF& each) {
            return !each.ET_Etablissement.isEmpty() &&
                   codes_.etablissements.contient(each.ET_Etablissement);
        };
        if (ligne->ET_Etablissement.isEmpty())
            erreur(Incoherence::SansEtablissement, place);
        else if (!isSound(ligne))
            erreur(Incoherence::EtablissementInconnu, place, ligne->ET_Etablissement);

        repare<F_HAFF>(ligne, place, [&](F_HAFF& each) {
            bool changed = emptyCodesBlancs(
                {&each.OR_Departement, &each.OR_Unite, &each.OR_Service, &each.OR_Categorie});
            PrepareCleSalarie(salaries, each.SA_Matricule);
            if (!isSound(each) && found(SCHERCHER(salaries, 1)) &&
                !salaries->ET_Etablissement.isBlank() &&
                salaries->ET_Etablissement != each.ET_Etablissement) {
                each.ET_Etablissement = salaries->ET_Etablissement;
                changed = true;
            }
            return changed;
        });
    });
}

} // namespace ravo
