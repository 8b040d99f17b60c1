// How the values of a declaration are written for each family of organisations.
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"

namespace ravo {
namespace {

enum : int { AnnuelleUrssaf = 6, AnnuelleAssedic = 7 }; // D1_TypeDUCS

QString compact(DayNumber date)
{
    return FormateDate(date, DispositionDate::AAAAMMJJ);
}

QString twoDigits(int number)
{
    return QString::number(number).rightJustified(2, u'0');
}

QString editedYear(const F_DUCS1& entete)
{
    return QString::number(widenYear(entete.D1_AnneeEditee));
}

QString editedQuarterAndMonth(const F_DUCS1& entete)
{
    return QString::number(entete.D1_TrimestreEdite) + QString::number(entete.D1_MoisEdite);
}

bool isZ10(const QString& typePaiement)
{
    return typePaiement.compare("Z10", Qt::CaseInsensitive) == 0;
}

} // namespace

TObjetDUCS::GenrePeriode TObjetDUCS::DonneGenrePeriode(const F_DUCS1& entete)
{
    if (entete.D1_Annee == 0 || (entete.D1_Trimestre == 0 && entete.D1_Mois != 0))
        return SansPeriode;
    return entete.D1_Trimestre == 0 ? Annuelle : entete.D1_Mois == 0 ? Trimestrielle : Mensuelle;
}

int TObjetDUCS::NaturePeriode(const F_DUCS1& entete, const QString& organisme)
{
    if (EstURSSAF(organisme) || !EstConnu(organisme))
        return 0;
    const GenrePeriode genre = DonneGenrePeriode(entete);
    return genre == Mensuelle ? 1 : genre == Trimestrielle ? 2 : genre == Annuelle ? 3 : 0;
}

bool TObjetDUCS::EstAnnuelleASSEDIC(const F_DUCS1& entete, const QString& organisme)
{
    return EstASSEDIC(organisme) && DonneGenrePeriode(entete) == Annuelle &&
           entete.D1_TypeDUCS != AnnuelleAssedic;
}

int TObjetDUCS::NatureDeclaration(const F_DUCS1& entete, const QString& organisme, bool pourAutrui)
{
    const int others = pourAutrui ? 1 : 0;
    if (EstURSSAF(organisme))
        return others + (entete.D1_TypeDUCS == AnnuelleUrssaf ? 9 : 0);
    if (EstASSEDIC(organisme))
        return others + (entete.D1_TypeDUCS == AnnuelleAssedic   ? 11
                         : DonneGenrePeriode(entete) == Annuelle ? 7
                                                                 : 2);
    switch (DonneGenrePeriode(entete)) {
    case Mensuelle:
        return 5;
    case Trimestrielle:
        return 4;
    case Annuelle:
        return 6;
    default:
        return 0;
    }
}

int TObjetDUCS::CodeMontantSigne(const QString& organisme, bool forfait, const QString& code,
                                 double montant)
{
    const bool negative = montant < 0;
    if (EstURSSAF(organisme))
        return negative && !code.startsWith("568") && !code.startsWith("810") ? 12 : 0;
    if (EstASSEDIC(organisme))
        return (forfait ? 2 : 1) + (negative ? 2 : 0);
    return EstCaisse(organisme) ? (negative ? 6 : 5) : 0;
}

int TObjetDUCS::CodeLigneSigne(const QString& organisme, bool forfait, int contenu, int masque,
                               bool regularisation, double montant)
{
    const bool negative = montant < 0;
    if (regularisation)
        return negative ? 15 : 14;
    if (EstURSSAF(organisme))
        return negative && (contenu & masque) == 0 ? 13 : 7;
    if (EstASSEDIC(organisme))
        return (forfait ? 2 : 1) + (negative ? 2 : 0);
    return EstCaisse(organisme) ? (forfait ? 8 : 10) + (negative ? 1 : 0) : 0;
}

int TObjetDUCS::DonneEffectif(const TEffectifsChomage& chomage, const TEffectifsContrats& contrats,
                              int numero)
{
    const std::array counters{
        chomage.H_CDI,       chomage.F_CDI,       chomage.H_Apprentis, chomage.F_Apprentis,
        chomage.H_Salarie65, chomage.F_Salarie65, chomage.H_PDG,       chomage.F_PDG,
        chomage.H_CDD,       chomage.F_CDD,       chomage.H_CNE,       chomage.F_CNE,
        chomage.H_CES,       chomage.F_CES,       contrats.H_EmploiJ,  contrats.F_EmploiJ,
        contrats.H_AssEduc,  contrats.F_AssEduc,  contrats.H_CTpsPart, contrats.F_CTpsPart,
        contrats.H_CTpsComp, contrats.F_CTpsComp, chomage.H_Interim,   chomage.F_Interim,
        chomage.H_CEA,       chomage.F_CEA};
    constexpr int first = 3;
    const std::size_t rank = std::size_t(numero - first);
    return numero >= first && rank < counters.size() ? int(counters[rank]) : 0;
}

int TObjetDUCS::IndexDepuisNumero(int numero)
{
    return numero >= 1 && numero <= 28 ? numero - 1 : 0;
}

int TObjetDUCS::LimiteCode8(int defaut, int valeur)
{
    const int code = valeur & 0x7F;
    return code <= 8 ? code : defaut;
}

ValeurDUCS TObjetDUCS::FormatePeriodeDeclaration(const F_DUCS1& entete, const QString& organisme,
                                                 DayNumber fin, DayNumber debut)
{
    if (!EstASSEDIC(organisme))
        return {1, compact(debut)};
    if (entete.D1_TypeDUCS == AnnuelleAssedic || EstAnnuelleASSEDIC(entete, organisme))
        return {2, compact(debut)};
    return {0, compact(debut) + '-' + compact(fin)};
}

ValeurDUCS TObjetDUCS::FormatePeriodeCaisse(const QString& organisme, DayNumber debut,
                                            DayNumber fin)
{
    return EstCaisse(organisme) ? ValeurDUCS{4, compact(debut) + '-' + compact(fin)} : ValeurDUCS();
}

ValeurDUCS TObjetDUCS::FormatePeriodeEditee(const F_DUCS1& entete, const QString& organisme)
{
    switch (NaturePeriode(entete, organisme)) {
    case 1:
        return {3, editedYear(entete) +
                       twoDigits(entete.D1_TrimestreEdite * 3 - 3 + entete.D1_MoisEdite)};
    case 2:
        return {2, editedYear(entete) + QString::number(entete.D1_TrimestreEdite)};
    case 3:
        return {1, editedYear(entete)};
    default:
        return {0, twoDigits(entete.D1_AnneeEditee) + (entete.D1_TypeDUCS == AnnuelleUrssaf
                                                           ? QString("62")
                                                           : editedQuarterAndMonth(entete))};
    }
}

QStringList TObjetDUCS::FormateDateQualifiee(DayNumber date)
{
    return {"138", compact(date), "102"};
}

ValeurDUCS TObjetDUCS::FormateDateOrganisme(const QString& organisme, DayNumber date, bool neant)
{
    if (EstCaisse(organisme))
        return {2};
    if (!EstConnu(organisme))
        return {};
    return {EstASSEDIC(organisme) ? 1 : 0,
            neant || date == 0 ? QString("00000000") : compact(date)};
}

ValeurDUCS TObjetDUCS::FormateDateASSEDIC(const QString& organisme, DayNumber date, int reference,
                                          bool neant)
{
    if (!EstASSEDIC(organisme))
        return {};
    if (neant || date == 0)
        return {0, "00"};
    return {EstChoix2(reference), FormateDate(date, DispositionDate::JJ)};
}

qint64 TObjetDUCS::MontantEDI(const QString& organisme, int decimales, double montant)
{
    const double written = ArrondiDecimales(decimales, montant);
    return std::llround(EstCaisse(organisme) ? written * 100 : written);
}

qint64 TObjetDUCS::MontantEDIAvecSigne(const QString& organisme, int decimales,
                                       double regularisation, double acomptes)
{
    if (!EstCaisse(organisme))
        return 0;
    return MontantEDI(organisme, decimales, acomptes + std::max(-regularisation, 0.0));
}

qint64 TObjetDUCS::MontantEDIPositif(const QString& organisme, int decimales, double montant)
{
    return EstCaisse(organisme) ? MontantEDI(organisme, decimales, std::max(montant, 0.0)) : 0;
}

qint64 TObjetDUCS::TauxEDI(int decimales, double taux)
{
    return std::llround(ArrondiDecimales(decimales, taux) * 10000);
}

QStringList TObjetDUCS::TypesPaiement()
{
    return {"20", "30", "031", "Z10"};
}

bool TObjetDUCS::EstTypePaiement(const QString& typePaiement)
{
    return TypesPaiement().contains(typePaiement.trimmed(), Qt::CaseInsensitive);
}

QString TObjetDUCS::CodeModePaiement(const QString& organisme, const QString& typePaiement)
{
    if (!EstConnu(organisme))
        return {};
    if (typePaiement == "30")
        return "BF";
    return isZ10(typePaiement) || (typePaiement == "031" && EstCaisse(organisme)) ? "OR" : "";
}

TObjetDUCS::Reference TObjetDUCS::ReferencePaiement(const F_DUCS1& entete, const QString& organisme,
                                                    const QString& typePaiement,
                                                    const QString& siret)
{
    constexpr int siretWidth = 19;
    constexpr int nameWidth = 7;
    if (typePaiement == "031") {
        const QString family = EstURSSAF(organisme)    ? "S1"
                               : EstASSEDIC(organisme) ? "S2"
                               : EstCaisse(organisme)  ? "S3"
                                                       : "";
        return {{},
                "99" + family + editedYear(entete) + editedQuarterAndMonth(entete) +
                    siret.leftJustified(siretWidth, u' ', true)};
    }
    if (isZ10(typePaiement)) {
        const QString family = EstURSSAF(organisme)    ? "URSSAF"
                               : EstASSEDIC(organisme) ? "ASSEDIC"
                               : EstCaisse(organisme)  ? "CAISSE"
                                                       : "";
        return {"CR", family.leftJustified(nameWidth) + twoDigits(entete.D1_AnneeEditee) +
                          editedQuarterAndMonth(entete)};
    }
    return {typePaiement == "20" || typePaiement == "30" ? "PQ" : "", {}};
}

} // namespace ravo
