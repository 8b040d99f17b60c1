// The open company: the one object that owns its parameter records.
#pragma once

#include "core/datamodel/company/company_parameters.h"
#include "core/datamodel/company/payroll_parameters.h"

#include <map>
#include <memory>

namespace ravo {

class Class_PARFOR_PG;
class Class_PARFOR_GHR_PGEN;
class Class_Parfor_GCC_PG;
class TParforMultiFiche;

class TSociete {
public:
    // Reads the parameters of the bases that are open.
    TSociete();
    ~TSociete();

    void ChargeParametres();
    // Takes the payroll parameters of `other`, and nothing else.
    void CopieParametres(const TSociete& other) { pai_.Assigne(other.pai_); }

    Class_PAI& DonnePAI() { return pai_; }
    Class_PSC& DonnePSC() { return psc_; }
    // See datamodel/sheets/general_sheets.h.
    Class_PARFOR_PG& DonneParforPG() { return *parforPG_; }
    Class_PARFOR_GHR_PGEN& DonneParforGHR() { return *parforGHR_; }
    Class_Parfor_GCC_PG& DonneParforGCC() { return *parforGCC_; }

    // The file of a training or working-time sheet (types 2 to 6 and 8 to 11), on its first record.
    // It stays open with the company. Closed for any other type.
    RecordFile DonneParforMultiFiche(int typeFiche);

private:
    Class_PAI pai_;
    Class_PSC psc_;
    std::unique_ptr<Class_PARFOR_PG> parforPG_;
    std::unique_ptr<Class_PARFOR_GHR_PGEN> parforGHR_;
    std::unique_ptr<Class_Parfor_GCC_PG> parforGCC_;
    std::map<int, std::unique_ptr<TParforMultiFiche>> fiches_;
};

// Null while no company is open. Everything below needs an open company.
extern std::unique_ptr<TSociete> SocieteCourante;

// The parameters as last read or set; the file is not touched.
inline const F_PAI& parametresPaie()
{
    return SocieteCourante->DonnePAI().fiche();
}

inline const F_PSC& parametresSociete()
{
    return SocieteCourante->DonnePSC().fiche();
}

// Gives the input fields the company's decimals and code masks: after it opens, and after its
// parameters change.
void applyCompanyFormats();

// False, with a message, while the company is in a state that forbids payroll operations.
bool ControleEtatSociete();
Status VerrouilleParametresPaie();

int DonneDerNoPieceCourant();
std::optional<int> DonneNumeroPieceSuivantCourant();
std::optional<int> DonneNumeroLienSuivantCourant();
int DonneMasqueCourant(int numero);
DayNumber DonneDateDebutTrimestreCourant(int premierMois, int mois);
PositionPeriode DonnePositionPeriodeCourante(DayNumber date, int premierMois);
Periode DonneDatesPeriodeCourante(int decalage = 0);

} // namespace ravo
