#include "core/maintenance/conversion/currency/currency_conversion.h"

#include "core/database/company/whole_copy.h"
#include "core/database/engine/engine_database.h"
#include "core/database/engine_errors.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_labels.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/maintenance/conversion/currency/conversion.h"
#include "core/maintenance/conversion/currency/old_das2.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/file_names.h"
#include "core/runtime/texts.h"

#include <QFileInfo>

namespace ravo {
namespace {

using namespace currency;
using namespace LibelleMonnaie;

constexpr double tauxDuFranc = 6.55957;
constexpr int decimalesDuTaux = 5;

constexpr int suffixeDeLaCopie = 597;

bool metsParametresAJour(const MonnaiesDeConversion& monnaies)
{
    Class_PAI& pai = SocieteCourante->DonnePAI();
    pai->PP_InfosBasculeEuro = {.TraitEff = 1,
                                .MoisEnCours = Byte(pai->PP_MoisEnCours),
                                .AnneeCours = pai->PP_AnneeEnCours,
                                .MoisOuvert = Byte(pai->PP_Mois_Ouvert),
                                .DateTrait = DonneDateDuJour()};
    pai->PP_MonnaieTenuePaie = monnaies.equivalence;
    pai->PP_MonnaieEquivalence = monnaies.tenue;
    pai->PP_CentiemeMonnaie = monnaies.centimeEquivalence;
    pai->PP_CentiemeDEquivalence = monnaies.centimeTenue;
    pai->PP_TauxdeConversion = float(monnaies.taux);
    pai->PP_MonnaieDeCotation = monnaies.cotation;
    return pai.Sauve();
}

// A program killed just after its commit has left the copy under its first name. Unlike that of a
// conversion that failed, this copy is in the other currency.
void nameCopieOubliee(const QString& sauvegarde)
{
    const QString aside = CopieDeSociete::aside(sauvegarde);
    std::shared_ptr<EngineDatabase> base;
    const File<F_PAI> pai;
    const bool forgotten =
        QFileInfo::exists(aside) && EngineDatabase::open(aside, *GSOC_Dictionnaire(), base) == 0 &&
        opened(SOUVRIRSTRUCTURE(pai, F_PAI::table(), *base)) && hasRecord(SPREMIERE(pai, 0)) &&
        !(pai->PP_MonnaieTenuePaie.Code == parametresPaie().PP_MonnaieTenuePaie.Code);
    if (base)
        base->close();
    if (forgotten)
        TIREX_ControleRetour(EngineDatabase::rename(aside, sauvegarde));
}

} // namespace

MonnaiesDeConversion MonnaiesDeConversion::deLaSociete()
{
    const F_PAI& pai = parametresPaie();
    const auto either = [](const auto& stored, int label) -> QString {
        return stored.isBlank() ? LibelleCodeC(label) : stored.text();
    };
    const auto monnaie = [&](const TMonnaie& stored, int code, int intitule) {
        if (!stored.Code.isBlank())
            return stored;
        return TMonnaie{.Code = LibelleCodeC(code), .Intitule = LibelleCodeC(intitule)};
    };
    MonnaiesDeConversion monnaies{
        .tenue = monnaie(pai.PP_MonnaieTenuePaie, CodeFranc, NomDuFranc),
        .equivalence = monnaie(pai.PP_MonnaieEquivalence, CodeEuro, NomDeLEuro),
        .taux = pai.PP_TauxdeConversion != 0 ? pai.PP_TauxdeConversion.get() : tauxDuFranc,
        .centimeTenue = either(pai.PP_CentiemeMonnaie, CentimeDuFranc),
        .centimeEquivalence = either(pai.PP_CentiemeDEquivalence, CentimeDeLEuro),
    };
    monnaies.cotation =
        pai.PP_MonnaieDeCotation.isBlank() ? monnaies.equivalence.Code : pai.PP_MonnaieDeCotation;
    return monnaies;
}

double MonnaiesDeConversion::converti(double montant, int genre) const
{
    const double rounded = PRG_X_ArrondiFormat(genre, montant);
    const double rate = ArrondiDecimales(decimalesDuTaux, taux);
    if (rounded == 0 || rate == 0)
        return montant;
    return PRG_X_ArrondiFormat(genre,
                               cotation == equivalence.Code ? rounded / rate : rounded * rate);
}

QString cheminSauvegardeAvantConversion()
{
    const QString path = GSOC_CheminBase();
    const QString base = withoutExtension(path);
    return base + LibelleCodeC(suffixeDeLaCopie) + path.mid(base.size());
}

ResultatConversion
convertMonnaie(const MonnaiesDeConversion& monnaies,
               const std::function<bool(const AvancementConversion&)>& avancement)
{
    if (ArrondiDecimales(decimalesDuTaux, monnaies.taux) <= 0 ||
        monnaies.tenue.Code == monnaies.equivalence.Code)
        return {ResultatConversion::MonnaiesInvalides};
    const QString sauvegarde = cheminSauvegardeAvantConversion();
    nameCopieOubliee(sauvegarde);
    if (QFileInfo::exists(sauvegarde))
        return {ResultatConversion::DejaFaite, sauvegarde};

    DonneesDePaie donnees;
    const F_CST* net = donnees.constanteDuCumul(Cumul::NetAPayer);
    if (net && !isMonetaire(net->CT_Constante1))
        return {ResultatConversion::SansMarques};

    ResultatConversion resultat;
    // First, since a full disk is told at once.
    CopieDeSociete copie(sauvegarde);
    if (!copie)
        return {ResultatConversion::SauvegardeImpossible, sauvegarde};
    Transaction transaction;
    SocieteCourante->ChargeParametres();
    const F_PAI pai = parametresPaie();
    const F_PSC psc = parametresSociete();
    try {
        Conversion(monnaies, avancement).B_EURO_ConvertitBase();
        if (!metsParametresAJour(monnaies) || !transaction.commit())
            resultat = {ResultatConversion::Echec, programText(u"EURENR")};
    } catch (const Arret& arret) {
        resultat = arret.resultat;
        transaction.rollback();
    }
    const bool converted = resultat.issue == ResultatConversion::Faite;
    if (!converted) {
        SocieteCourante->DonnePAI().fiche() = pai;
        SocieteCourante->DonnePSC().fiche() = psc;
    }
    finishAncienneDAS2(converted);
    if (converted && !copie.publish())
        resultat = {ResultatConversion::FaiteSansCopie, sauvegarde};
    ActualiseLibellesSociete();
    return resultat;
}

} // namespace ravo
