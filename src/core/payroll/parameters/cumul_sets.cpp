#include "core/payroll/parameters/cumul_sets.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int classe = BSEL_D_ClasseCumul(Cumul::PremierUtilisateur);

// The sets of a record that hold cumuls of the user.
using Ensembles = std::vector<BitSet<32>*>;

Ensembles ensemblesDe(F_GROUPE& groupe)
{
    return {&groupe.GRP_EnsConstantes.Ensembles[classe]};
}

Ensembles ensemblesDe(F_MONTANTDEF& ligne)
{
    return {&ligne.MDF_EnsConstantesPlus.Ensembles[classe],
            &ligne.MDF_EnsConstantesMoins.Ensembles[classe]};
}

Ensembles ensemblesDe(F_GHR& nature)
{
    return {&nature.NE_CstesAnalytiquesUtilis};
}

Ensembles ensemblesDe(F_PAI& paie)
{
    Ensembles ensembles{&paie.PP_Part_CstAAjouterUtilis, &paie.PP_Part_CstASoustraireUtilis,
                        &paie.PP_DefHeuresSup.Ensembles[classe]};
    for (auto* heures :
         {&paie.PP_DefTotalHTrav_, &paie.PP_DefAbsence_, &paie.PP_DefHeuresRemunerees_})
        ensembles.insert(ensembles.end(), {&(*heures)[classe].Plus, &(*heures)[classe].Moins});
    return ensembles;
}

Ensembles ensemblesDe(F_DAS0& das)
{
    Ensembles ensembles{&das.D0_ConstanteACumulerUti_.Plus, &das.D0_ConstanteACumulerUti_.Moins};
    for (auto* heures : {&das.D0_DefCode1200_, &das.D0_DefHeureAT_, &das.D0_DefHeuresEffectives_})
        ensembles.insert(ensembles.end(), {&(*heures)[classe].Plus, &(*heures)[classe].Moins});
    return ensembles;
}

template <DictionaryRecord R>
bool holds(R& record, int numero)
{
    return BSEL_D_ClasseCumul(numero) == classe &&
           std::ranges::any_of(ensemblesDe(record), [=](const BitSet<32>* ensemble) {
               return ensemble->test(BSEL_D_IndiceCumul(numero));
           });
}

// Adds what `titre` calls the records that hold it.
template <DictionaryRecord R, typename Titre>
void addTitres(QStringList& titres, int numero, Titre titre)
{
    for (R& record : records(openFile<R>(), 0)) {
        if (holds(record, numero))
            titres << titre(record);
    }
}

template <DictionaryRecord R>
bool retireDe(int numero)
{
    const auto fichier = openFile<R>();
    for (R& record : records(fichier, 0)) {
        if (!holds(record, numero))
            continue;
        for (BitSet<32>* ensemble : ensemblesDe(record))
            ensemble->set(BSEL_D_IndiceCumul(numero), false);
        if (!written(SMODIFIER(fichier)))
            return false;
    }
    return true;
}

} // namespace

QStringList ensemblesAvecCumul(int numero)
{
    QStringList titres;
    const auto titreDuFichier = []<typename R>(const R&) {
        return QString::fromUtf8(R::table().title);
    };
    addTitres<F_MONTANTDEF>(titres, numero, [](const F_MONTANTDEF& ligne) {
        return programText(u"CSTMNT").arg(ligne.MDF_CodeMontant.text());
    });
    addTitres<F_PAI>(titres, numero, titreDuFichier);
    addTitres<F_DAS0>(titres, numero, titreDuFichier);
    addTitres<F_GHR>(titres, numero, [](const F_GHR& nature) {
        return programText(u"CSTNAT").arg(nature.NE_Code.text());
    });
    addTitres<F_GROUPE>(titres, numero, [](const F_GROUPE& groupe) {
        return programText(u"CSTGRP").arg(groupe.GRP_Code.text());
    });
    titres.removeAll(programText(u"CSTGRP").arg("UTILISATEU"));
    return titres;
}

bool retireCumulDesEnsembles(int numero)
{
    if (numero < Cumul::PremierUtilisateur)
        return true;
    const auto accumulations = openFile<F_ACUMULERGHR>();
    for (const F_ACUMULERGHR& cible : records(accumulations, 0)) {
        if (cible.ACG_Type == VersCumul && cible.ACG_Constante == numero &&
            !written(SDETRUIRE(accumulations)))
            return false;
    }
    return retireDe<F_GROUPE>(numero) && retireDe<F_MONTANTDEF>(numero) &&
           retireDe<F_GHR>(numero) && retireDe<F_PAI>(numero) && retireDe<F_DAS0>(numero);
}

} // namespace ravo
