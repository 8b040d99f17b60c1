// The printing of payslips: of a selection of employees, or of one.
//
// A payslip that has really come out, on paper or as a PDF, becomes ready to close and gets its
// duplicate. A preview, a cancel or a failure changes nothing.
#pragma once

namespace ravo {

class FileOwner;

constexpr int commandeEditionBulletins = 133;
constexpr int ecranEditionBulletins = 1183;
constexpr int ecranBulletinsProvisoires = 5300;

enum class GenreEdition { Cumuls = 0, Bulletins = 1, Provisoires = 6, Acomptes = 7 };

// Opens the screen of that print's options.
void BCUM_E_ImprimeBulletinObjets(GenreEdition genre = GenreEdition::Bulletins);

enum class SortieBulletin {
    Apercu,     // from which the user may print
    Imprimante, // he chooses where; a paperless payslip goes to its PDF file
    Pdf,        // one file for each payslip
};

// The stored payslip of the employee on whom the owner's F_SAL stands, calculated first if it has
// to be. The owner's buffers are read again. Answers whether it was issued.
bool BCUM_E_ImprimeBulletinSelon(FileOwner& fichiers,
                                 SortieBulletin sortie = SortieBulletin::Imprimante);

} // namespace ravo
