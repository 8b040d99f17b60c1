#include "core/runtime/text_forms.h"
#include "features/das/rules/das_writing.h"

#include "core/runtime/texts.h"

namespace ravo::das_writing {

void Redaction::placeTotals(EnregistrementDAS& record, int position, const Totaux& totals,
                            int first, int count)
{
    for (int rank = 0; rank < count; ++rank)
        record.place(position + 12 * rank, 12, amount(12, totals[first + rank]));
}

void Redaction::writeSiteTotals(bool negatives)
{
    who_ = QString("%1 %2").arg(current_.ET_Code.text().trimmed(), eta_->ET_Intitule.text());
    const bool fees = current_.DE_TypeDas == 1 || current_.DE_TypeDas == 4;
    site_[TaxeSalaire] = current_.DE_Deposant && !fees ? current_.DE_TaxeSalaire.get() : 0;
    site_[Effectifs] = fees ? 0 : int(current_.DE_Effectifs);
    site_[Formation] = current_.DE_BaseImposable_TACDA;
    site_[Formation + 1] = current_.DE_BaseImposable_FPC_Moins10;
    site_[Formation + 2] = current_.DE_BaseImposable_FPCCDD;
    site_[Formation + 3] = current_.DE_ContribSupplDApprentissage;

    EnregistrementDAS record(u"TD300A", 5);
    identify(record);
    if (full_)
        placeTotals(record, 23, site_, Assiette, 3);
    else
        record.place(23, 36, {});
    placeTotals(record, 59, site_, NonDeduites, 9);
    placeTotals(record, 167, site_, Honoraires, 11);
    placeTotals(record, 311, site_, TaxeSalaire, 1);
    placeTotals(record, 323, site_, full_ ? Csg : HeuresExonerees, 1);
    record.place(335, 6, amount(6, site_[Effectifs]));
    placeTotals(record, 341, site_, Formation, 4);
    record.place(475, 50, (options_.nom + " " + options_.prenom).trimmed());
    record.place(525, 10, options_.renseignements);
    record.place(535, 60, options_.texte);
    add(record);
    if (negatives) {
        EnregistrementDAS below(u"TD302A", 5);
        identify(below);
        placeNegatives(below, 23, 323, 335, site_);
        below.place(475, 30, options_.nom);
        below.place(505, 20, options_.prenom);
        below.place(525, 39, options_.renseignements);
        add(below);
        anyNegative_ = true;
    }
    for (int total = 0; total < NbTotaux; ++total)
        sender_[total] += site_[total];
    site_ = {};
}

void Redaction::placeNegatives(EnregistrementDAS& record, int bases, int csg, int headCount,
                               const Totaux& totals)
{
    for (int rank = 0; rank < 3; ++rank)
        record.place(bases + 12 * rank, 12, amount(12, std::abs(totals[NegAssiette + rank])));
    record.place(bases + 36, 240, QString(240, '0'));
    record.place(csg - 12, 12, QString(12, '0'));
    record.place(csg, 12, amount(12, std::abs(totals[NegCsg])));
    record.place(headCount, 6, "000000");
    record.place(headCount + 6, 12, {});
}

void Redaction::writeGrandTotals()
{
    who_ = LibelleCodeC(Texte::Emetteur);
    const int sites = result_.etablissements - counted_.etablissements;
    EnregistrementDAS record(u"TD310A", 4);
    record.place(1, 9, eta_->ET_SIREN);
    if (!full_)
        record.place(20, 2, "99", 2);
    record.place(23, 5, zeroPadded(sites, 5));
    record.place(28, 6, zeroPadded(result_.salaries - counted_.salaries, 6));
    record.place(34, 6, zeroPadded(result_.beneficiaires - counted_.beneficiaires, 6));
    placeTotals(record, 40, sender_, Assiette, 12);
    placeTotals(record, 184, sender_, Honoraires, 11);
    placeTotals(record, 328, sender_, TaxeSalaire, 1);
    placeTotals(record, 340, sender_, full_ ? Csg : HeuresExonerees, 1);
    record.place(352, 6, amount(6, sender_[Effectifs]));
    placeTotals(record, 358, sender_, Formation, 4);
    add(record);
    if (anyNegative_) {
        EnregistrementDAS below(u"TD312A", 4);
        below.place(1, 9, eta_->ET_SIREN);
        placeNegatives(below, 40, 340, 352, sender_);
        below.place(23, 5, "00000");
        below.place(28, 6, zeroPadded(result_.salariesNegatifs - counted_.salariesNegatifs, 6));
        below.place(34, 6, "000000");
        add(below);
    }
    result_.totaux.baseBrute += sender_[Assiette] + sender_[NegAssiette];
    result_.totaux.baseCsg += sender_[Csg] + sender_[NegCsg];
    result_.totaux.nonDeduites += sender_[NonDeduites];
    result_.totaux.nonDeduitesNegatives += std::abs(sender_[NonDeduitesNegatives]);
    counted_ = {.refus = {},
                .contenu = {},
                .estDans = {},
                .remarques = {},
                .etablissements = result_.etablissements,
                .salaries = result_.salaries,
                .salariesNegatifs = result_.salariesNegatifs,
                .beneficiaires = result_.beneficiaires};
    sender_ = {};
    anyNegative_ = false;
}

} // namespace ravo::das_writing
