// The forms in which codes are typed. The Definit routines fill the input-mask slot that the
// screens share for their own codes.
#pragma once

#include "core/datamodel/records/TMasqueCode.h"

#include <functional>

namespace ravo {

// So many letters or digits, left-justified and filled with blanks.
TMasqueCode plainCodeMask(int longueur);
// Ten of them.
void InitialiseMasqueParDefaut(TMasqueCode& masque);
inline constexpr auto InitialiseMasqueCodeDefaut = InitialiseMasqueParDefaut;
inline constexpr auto InitialiseMasqueCodeGCC = InitialiseMasqueParDefaut;

// Gives codes another form, of `plusLong` characters at most: E for a digit, L for a letter, A for
// either. False, and the mask stays, when it is no form.
bool setFormeDeCode(TMasqueCode& masque, const QString& forme, int plusLong = 10);

// "EEEE, à droite, complété par E=0": with what each sign of the form is filled.
QString libelleDeForme(const QString& forme, int justification, char numerique, char alphabetique,
                       char alphanumerique);

// Its form is cut to ten characters.
void DefinitMasqueCode(const TMasqueCode& masque);
// Four digits, filled with zeros on the left.
void DefinitMasqueCodeNature();
// The code of a course or of a session, from the training parameters.
void DefinitMasqueCodeFormation(const QString& forme, int justification, char numerique,
                                char alphabetique, char alphanumerique);
void TABLE_DefinitMasqueCode(int type);
// As a field under that mask gives it, and so as the table must hold it: filled to its length.
QString codeDeTableComplet(int type, const QString& code);
// The same, under one of the company's own masks.
QString codeSousMasqueDeSociete(int masque, const QString& code);
// The same, under the mask that `definit` puts in the shared slot, which gets back its own.
QString codeSousSonMasque(const std::function<void()>& definit, const QString& code);
// The code of a beneficiary of fees, in the company's form.
QString codeDeBeneficiaire(const QString& code);
void TABGRH_DefinitMasqueCode(int type);
QString codeGRHComplet(int type, const QString& code);

// The NumeroMasque of the codes of a kind of unit: OR_Type is 0 for departments, then services,
// units and categories.
constexpr int UTILGA_ConvertitTypeUnite(int type)
{
    return type + 1;
}
// Each analytic plan gives its accounts a form of their own; without one they have the company's.
void definitMasqueDesSections(int plan);

// Makes `code` the one that follows it under the mask: "A9" gives "B0". False, and the code stays,
// when there is none.
bool CodeSuivant(const TMasqueCode& masque, QString& code, int longueurMaximale = 255);

} // namespace ravo
