#include "core/datamodel/company/payroll_parameters.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/closing_modes.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/forms/input_masks.h"
#include "core/platform/switches.h"
#include "core/runtime/calendar.h"

namespace ravo {
namespace {

constexpr int readRequest = 46;

bool contains(const Periode& periode, DayNumber date)
{
    return !isBefore(date, periode.debut) && !isBefore(periode.fin, date);
}

} // namespace

Periode periodOfMonths(int premierMois, int annee, int months)
{
    return {JourDepuisDate(1, premierMois, annee), JourDepuisDate(0, premierMois + months, annee)};
}

void FixeStructureMasque(TMasqueCode& masque, int longueur, const QString& forme, int justification,
                         char numerique, char alphabetique, char alphanumerique)
{
    masque.Longueur = longueur;
    masque.Forme = forme;
    masque.Justification = justification;
    masque._Numerique = numerique;
    masque._Alphabetique = alphabetique;
    masque._Alphanum = alphanumerique;
}

Class_PAI::Class_PAI(const TDescripteurBase* base) : ParameterRecord(readRequest, base) {}

void Class_PAI::CopieVersEnregistrement(F_PAI& record) const
{
    const F_PAI stored = std::exchange(record, record_);
    record.PP_DerDUE_FormeJuridique = stored.PP_DerDUE_FormeJuridique;
    record.PP_DerDUE_URSSAFDest = stored.PP_DerDUE_URSSAFDest;
    record.PP_DerDUE_URSSAFRec = stored.PP_DerDUE_URSSAFRec;
    record.PP_DerDUE_TypeDeclarant = stored.PP_DerDUE_TypeDeclarant;
    record.PP_DerDUE_IdentifiantEmetteur = stored.PP_DerDUE_IdentifiantEmetteur;
    record.PP_DerDUE_EnvoiTest = stored.PP_DerDUE_EnvoiTest;
    record.ZR_PP_Filler4 = stored.ZR_PP_Filler4;
    record.PP_ChangementSituationActif = DonneChangementSituationActif();
}

void Class_PAI::Assigne(const Class_PAI& other)
{
    const Byte workflow = record_.PP_WorkflowConges;
    other.CopieVersEnregistrement(record_);
    record_.PP_WorkflowConges = workflow;
    workValue_ = other.workValue_;
}

bool Class_PAI::DonneChangementSituationActif()
{
    return !ParametrePresent(u"/CHGTINACTIF");
}

bool Class_PAI::MarqueInfosGenerales()
{
    record_.ZR_PP_FlagInfosGenerales |= 1;
    return recreateRecord();
}

int Class_PAI::DonneDerNoPiece()
{
    Charge();
    return record_.PP_DerNoPiece;
}

// The transaction keeps other workstations from writing between our reading and our saving.
std::optional<int> Class_PAI::drawNumber(UInt16 F_PAI::*counter)
{
    Transaction transaction(databaseOf(Base()));
    requireFullRead();
    Charge();

    const int highest = GSOC_ModeSQL(Base()) ? 32767 : 65535;
    const int last = record_.*counter;
    record_.*counter = last >= highest ? 1 : last + 1;
    if (Sauve() && transaction.commit())
        return record_.*counter;
    record_.*counter = last;
    return std::nullopt;
}

std::optional<int> Class_PAI::DonneNumeroPieceSuivant()
{
    return drawNumber(&F_PAI::PP_DerNoPiece);
}

std::optional<int> Class_PAI::DonneNumeroLienSuivant()
{
    return drawNumber(&F_PAI::PP_DerNoLien);
}

int Class_PAI::DonneMasque(int numero)
{
    Charge();
    return record_.PP_.Masque.at(numero - 1).Longueur;
}

void Class_PAI::DefinitMasqueSaisie(int numero, int slot) const
{
    const TMasqueCode& masque = record_.PP_.Masque.at(numero - 1);
    MASQUE_Definit(slot, masque.Forme, QLatin1Char(masque._Alphanum),
                   QLatin1Char(masque._Numerique), QLatin1Char(masque._Alphabetique),
                   masque.Justification);
}

Periode Class_PAI::DonneMoisDePaie() const
{
    return periodOfMonths(record_.PP_MoisEnCours, record_.PP_AnneeEnCours, 1);
}

Periode Class_PAI::yearFrom(int premierMois, int decalage) const
{
    const int annee = record_.PP_AnneeEnCours - (record_.PP_MoisEnCours < premierMois ? 1 : 0);
    return periodOfMonths(premierMois, annee + decalage, 12);
}

Periode Class_PAI::DonneDatesPeriode(int decalage) const
{
    return yearFrom(record_.PP_DebutAnnee, decalage);
}

DayNumber Class_PAI::DonneDateDebutTrimestre(int premierMois, int mois) const
{
    const int rankInQuarter = (mois - premierMois + 12) % 3;
    return JourDepuisDate(1, mois - rankInQuarter, record_.PP_AnneeEnCours);
}

PositionPeriode Class_PAI::DonnePositionPeriode(DayNumber date, int premierMois) const
{
    if (!contains(yearFrom(premierMois, 0), date))
        return PositionPeriode::HorsAnnee;
    if (contains(DonneMoisDePaie(), date))
        return PositionPeriode::Mois;
    const CalendarDate debut =
        DateDepuisJour(DonneDateDebutTrimestre(premierMois, record_.PP_MoisEnCours));
    return contains(periodOfMonths(debut.mois, debut.annee, 3), date) ? PositionPeriode::Trimestre
                                                                      : PositionPeriode::Annee;
}

int Class_PAI::DonneMoisDeReference(int mode, int moisClotureConges) const
{
    using namespace ModeTotaux;
    if (mode == AnneeDePaie || mode == MoisSeul)
        return record_.PP_DebutAnnee;
    if (mode == AnneeDeConges)
        return moisClotureConges >= 12 ? 1 : moisClotureConges == 0 ? 0 : moisClotureConges + 1;
    if (mode >= DepuisFevrier && mode < DepuisJanvier)
        return mode - DepuisFevrier + 2;
    return mode == DepuisJanvier ? 1 : 0;
}

int Class_PAI::DonneMoisDeReference(FileOwner& owner, bool rubrique) const
{
    const int mode = rubrique ? OFIC_DonneFichier<F_RUB>(owner)->RU_Cloture
                              : Byte(OFIC_DonneFichier<F_CST>(owner)->CT_Operande3);
    return DonneMoisDeReference(
        mode, mode == ModeTotaux::AnneeDeConges ? DonneMoisClotureConges(owner) : 0);
}

int Class_PAI::DonneMoisClotureConges(FileOwner& owner) const
{
    const auto setHolding = [&](int file) -> TBaseF& {
        TBaseF* holder = OFIC_DonneBaseF(owner, file);
        return holder ? *holder : owner.files();
    };
    const File<F_SAL> salarie = OFIC_DonneFichier<F_SAL>(owner);
    TBaseF& personnel = setHolding(F_RENSSAL::table().number());
    const File<F_RENSSAL> fiche = personnel.add<F_RENSSAL>();
    if (fiche->SA_No_Salarie != salarie->SA_No_Salarie)
        LIRE_SAL(personnel, salarie->SA_No_Salarie, LireSal::Fiche);
    if (fiche->FP_Conges_.MoisCloture != moisClotureNonDefini)
        return fiche->FP_Conges_.MoisCloture;

    const File<F_ETA> etablissement = setHolding(F_ETA::table().number()).add<F_ETA>();
    bool known = !salarie->ET_Etablissement.isEmpty();
    if (known && !(etablissement->ET_Code == salarie->ET_Etablissement)) {
        PrepareCleEtablissement(etablissement, salarie->ET_Etablissement);
        known = found(SCHERCHER(etablissement, 1));
    }
    const int own = known ? moisClotureDuSite(*etablissement) : 0;
    return own != 0 ? own : int(record_.PP_MoisClotureConges);
}

int moisClotureDuSite(const F_ETA& site)
{
    const int month = site.ET_ClotureConges[0];
    return month == moisClotureNonDefini ? 0 : month;
}

std::optional<ValueRef> Class_PAI::ChampParNumero(int numero)
{
    // Where this numbering parts from that of a copy of the record.
    switch (numero) {
    case 10:
    case 155:
        return std::nullopt;
    case 130:
        today_ = DonneDateDuJour();
        return ValueRef(today_);
    case 197:
        return ValueRef(record_.PP_ChangementSituationActif);
    case 240:
        return ValueRef(workValue_);
    case 241:
        return ValueRef(record_.PP_CstBrutEpargne);
    case 242:
        return ValueRef(record_.PP_CstAncienneteEpargne);
    default:
        return PAI_ResoutChamp.find(numero) ? std::optional(PAI_ResoutChamp(record_, numero))
                                            : std::nullopt;
    }
}

} // namespace ravo
