#include "core/datamodel/company/company.h"

#include "core/datamodel/sheets/general_sheets.h"
#include "core/forms/decimals.h"
#include "core/forms/field_input.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"

namespace ravo {

std::unique_ptr<TSociete> SocieteCourante;

// A file of several parameter sheets. Its users read its buffer: nothing is cached here.
class TParforMultiFiche final : public TParametre_MonoFiche {
public:
    TParforMultiFiche(int fileNumber, int request)
        : TParametre_MonoFiche(fileNumber, request, nullptr)
    {
    }

    RecordFile LitFiche()
    {
        LitEnregistrement(file_);
        return file_;
    }

private:
    void load(const RecordFile&) override {}
    void store(const RecordFile&) override {}

    RecordFile file_;
};

namespace {

struct SheetFile {
    int type;
    int fileNumber;
    int request;
};

constexpr SheetFile sheetFiles[] = {
    {2, 90, 321}, {3, 91, 313}, {4, 92, 320},  {5, 93, 316},  {6, 94, 317},
    {8, 96, 315}, {9, 97, 318}, {10, 98, 319}, {11, 99, 314},
};

constexpr int messageSocieteIndisponible = 154;

Class_PAI& currentParameters()
{
    return SocieteCourante->DonnePAI();
}

} // namespace

TSociete::TSociete()
    : parforPG_(std::make_unique<Class_PARFOR_PG>()),
      parforGHR_(std::make_unique<Class_PARFOR_GHR_PGEN>()),
      parforGCC_(std::make_unique<Class_Parfor_GCC_PG>())
{
    for (const SheetFile& sheet : sheetFiles)
        fiches_[sheet.type] = std::make_unique<TParforMultiFiche>(sheet.fileNumber, sheet.request);
    ChargeParametres();
}

TSociete::~TSociete() = default;

void TSociete::ChargeParametres()
{
    pai_.Charge();
    psc_.Charge();
    parforPG_->Charge();
    parforGHR_->Charge();
    parforGCC_->Charge();
}

RecordFile TSociete::DonneParforMultiFiche(int typeFiche)
{
    const auto sheet = fiches_.find(typeFiche);
    return sheet == fiches_.end() ? RecordFile() : sheet->second->LitFiche();
}

void applyCompanyFormats()
{
    using namespace NumeroMasque;
    const Class_PAI& pai = currentParameters();
    for (const int numero : {Departement, Service, Unite, Categorie, Etablissement, Matricule,
                             CompteGeneral, CompteAuxiliaire, CompteAnalytique})
        pai.DefinitMasqueSaisie(numero, numero);

    SAISVARS_FixeNbDecimales(GenreDecimales::Constantes, pai.DonneNbDecimalesConstante());
    SAISVARS_FixeNbDecimales(GenreDecimales::Nombres, pai.DonneNbDecimalesNombre());
    SAISVARS_FixeNbDecimales(GenreDecimales::Bases, pai.DonneNbDecimalesBase());
    SAISVARS_FixeNbDecimales(GenreDecimales::Taux, pai.DonneNbDecimalesTaux());
    SAISVARS_FixeNbDecimales(GenreDecimales::Montants, pai.DonneNbDecimalesMontant());
    setAnneeDesDates([] {
        const DayNumber day = SocieteCourante ? SocieteCourante->DonnePAI().DonneMoisDePaie().debut
                                              : DonneDateDuJour();
        return DateDepuisJour(day).annee;
    });
}

bool ControleEtatSociete()
{
    currentParameters().Charge();
    if (currentParameters().DonneEtatSociete() == 0)
        return true;
    MAIN_AfficheMessage(Boite::Information, messageSocieteIndisponible);
    return false;
}

Status VerrouilleParametresPaie()
{
    return currentParameters().Verrouille();
}

int DonneDerNoPieceCourant()
{
    return currentParameters().DonneDerNoPiece();
}

std::optional<int> DonneNumeroPieceSuivantCourant()
{
    return currentParameters().DonneNumeroPieceSuivant();
}

std::optional<int> DonneNumeroLienSuivantCourant()
{
    return currentParameters().DonneNumeroLienSuivant();
}

int DonneMasqueCourant(int numero)
{
    return currentParameters().DonneMasque(numero);
}

DayNumber DonneDateDebutTrimestreCourant(int premierMois, int mois)
{
    return currentParameters().DonneDateDebutTrimestre(premierMois, mois);
}

PositionPeriode DonnePositionPeriodeCourante(DayNumber date, int premierMois)
{
    return currentParameters().DonnePositionPeriode(date, premierMois);
}

Periode DonneDatesPeriodeCourante(int decalage)
{
    return currentParameters().DonneDatesPeriode(decalage);
}

} // namespace ravo
