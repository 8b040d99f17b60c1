// The numbers of the cumuls: the three ranges, the sets built on them, and the cumuls that the
// calculation knows by number.
#pragma once

#include "core/runtime/stored_types.h"

#include <array>

namespace ravo {

namespace Cumul {
constexpr int NetAPayer = 3;
constexpr int NetImposable = 4;
constexpr int AvantagesEnNature = 5;
constexpr int CotisationsPatronales = 6;
constexpr int CotisationsSalariales = 7;
constexpr int Brut = 8;
constexpr int BrutConges = 16;
constexpr int BrutDeReference = 17;
constexpr int CoutRemuneration = 19;
constexpr int CoutCharges = 20;
constexpr int BrutDeclare = 25;
constexpr int CongesPris = 51;
constexpr int CongesAcquis = 52;
constexpr int ReposAcquis = 53;
constexpr int ReposPris = 54;
constexpr int SalaireHoraire = 55;
constexpr int JoursOuvres = 56;
constexpr int PlafondSalarie = 57;
constexpr int TauxImpot = 58;
constexpr int SalaireMensuel = 59;
constexpr int SalairePeriode = 60;
constexpr int DeductionFrais = 61;
constexpr int CoutTotal = 62;
constexpr int NetBanque1 = 63;
constexpr int NetBanque2 = 64;
constexpr int FormationAcquise = 65;
constexpr int FormationPrise = 66;
constexpr int HeuresRemunerees = 67;
constexpr int PeriodesPayees = 68;
constexpr int CongesSupplementaires = 79;
constexpr int HoraireContrat = 81;
constexpr int HeuresPeriode = 82;
constexpr int HeuresAbsence = 83;
constexpr int HeuresNormales = 84;
constexpr int HeuresSupplementaires = 85;
constexpr int HeuresTravaillees = 86;
constexpr int AutresAbsences = 87;
constexpr int AbsencesSaisies = 88;
constexpr int HoraireHebdomadaire = 89;
constexpr int HoraireDeReference = 121;
constexpr int DernierStandard = 256;
constexpr int PremierBis = 1000;
constexpr int PremierUtilisateur = 10000;
} // namespace Cumul

// Bits of CT_Operande2 in the definition of a cumul.
namespace OptionCumul {
constexpr int Conserve = 0x01;
constexpr int AvantRubriques = 0x20; // these two say when a free cumul is evaluated
constexpr int ApresRubriques = 0x40;
constexpr int RemisALaCloture = 0x80;
} // namespace OptionCumul

constexpr int CumulsParClasse = 256;
constexpr int CumulHorsClasse = 3;

// The range of a number: 0 below 256, 1 from 1000, 2 from 10000, else CumulHorsClasse.
constexpr int BSEL_D_ClasseCumul(int numero)
{
    if (numero < CumulsParClasse)
        return 0;
    if (numero >= Cumul::PremierBis && numero < Cumul::PremierBis + CumulsParClasse)
        return 1;
    if (numero >= Cumul::PremierUtilisateur && numero < Cumul::PremierUtilisateur + CumulsParClasse)
        return 2;
    return CumulHorsClasse;
}

constexpr int BSEL_D_NumeroCumul(int classe, int indice)
{
    return indice + (classe == 1 ? Cumul::PremierBis : classe == 2 ? Cumul::PremierUtilisateur : 0);
}

constexpr int BSEL_D_IndiceCumul(int numero)
{
    if (numero < Cumul::PremierBis)
        return numero & 0xFF;
    const int classe = BSEL_D_ClasseCumul(numero);
    return classe == CumulHorsClasse ? CumulsParClasse - 1 : numero - BSEL_D_NumeroCumul(classe, 0);
}

// One set for each range, as TEnsembleCumuls::Ensembles. Number 0 and the numbers of no range are
// never members.
using EnsembleCumuls = std::array<BitSet<32>, 3>;

constexpr bool isSetMember(int numero)
{
    return numero > 0 && BSEL_D_ClasseCumul(numero) != CumulHorsClasse;
}

// What a plan uses as it likes.
constexpr bool estLibre(int numero)
{
    return (numero >= 128 && numero <= 159) || (numero >= 192 && numero <= 223) ||
           (numero >= Cumul::PremierBis && isSetMember(numero));
}

constexpr bool BSEL_D_CumulDansEnsemble(const EnsembleCumuls& ensemble, int numero)
{
    return isSetMember(numero) &&
           ensemble[BSEL_D_ClasseCumul(numero)].test(BSEL_D_IndiceCumul(numero));
}

constexpr void BSEL_D_ModifieCumulEnsemble(EnsembleCumuls& ensemble, bool retire, int numero)
{
    if (isSetMember(numero))
        ensemble[BSEL_D_ClasseCumul(numero)].set(BSEL_D_IndiceCumul(numero), !retire);
}

constexpr void BSEL_D_AjouteCumulEnsemble(EnsembleCumuls& ensemble, int numero)
{
    BSEL_D_ModifieCumulEnsemble(ensemble, false, numero);
}

constexpr void BSEL_D_RetireCumulEnsemble(EnsembleCumuls& ensemble, int numero)
{
    BSEL_D_ModifieCumulEnsemble(ensemble, true, numero);
}

} // namespace ravo
