#include "features/das/rules/das_writing.h"

#include "core/datamodel/records/F_DAS2SUITE.h"
#include "core/runtime/text_forms.h"

namespace ravo::das_writing {

void Redaction::writeSiteHeader()
{
    const F_ETA& e = eta_;
    EnregistrementDAS record(u"TD020A", 4);
    identify(record);
    missing(3, Zone::Siren, e.ET_SIREN.text() + e.ET_NIC);
    record.place(23, 9, ifFull(e.ET_SIREN));
    record.place(32, 5, ifFull(e.ET_NIC));
    record.place(37, 5, e.ET_CodeNAF2008);
    const QString former = e.ZR_ET_Filler1.text() + e.ZR_ET_Filler2;
    if (full_ && !former.isEmpty()) {
        record.place(42, 9, e.ZR_ET_Filler1);
        record.place(51, 5, e.ZR_ET_Filler2);
    } else {
        record.place(42, 14, QString(14, '0'));
    }
    record.place(56, 4, ifFull(e.KE_URSAFF));
    record.place(60, 20, ifFull(e.No_Cotisant));
    record.place(80, 17, ifFull(e.ET_CRAM));
    record.place(97, 50, e.ET_Intitule);
    placeAddress(record, 147, e.ET_Adr, orZeros(e.ET_CodeInseeCommune));
    checkInsee(e.ET_CodeInseeCommune, 0);
    missing(3, Zone::Commune, e.ET_Adr.Commune.text() + e.ET_Adr.BureauDistributeur);
    if (full_) {
        missing(3, Zone::Siret, e.ET_NIC);
        missing(0, Zone::Naf, e.ET_CodeNAF2008);
        missing(3, Zone::Urssaf, e.KE_URSAFF);
        missing(3, Zone::RaisonSociale, e.ET_Intitule);
        missing(3, Zone::CodePostal, e.ET_Adr.CodePostal);
    }
    if (!DECL_UT_QueDesChiffres(e.ET_Adr.CodePostal))
        anomaly(3, Anomalie::CodeIncorrect, Zone::CodePostal);
    record.place(276, 40, e.ET_Activite);
    missing(0, Zone::Activite, e.ET_Activite);
    if (!full_)
        record.place(361, 8, blanks(8), 8);
    const bool indicators[] = {e.ET_TaxeSurSalaire == 0, e.ET_AssujTaxeProf != 0,
                               e.ET_AssujFormationProf != 0, e.ET_ContribSupplemDApprent != 0};
    for (int rank = 0; rank < int(std::size(indicators)); ++rank)
        record.place(361 + rank, 1, indicators[rank] ? "I" : "N");
    ++result_.etablissements;
    add(record);
}

void Redaction::checkInsee(const QString& code, int degree)
{
    if (!DECL_UT_QueDesChiffres(code) && !isCorsican(code))
        anomaly(degreeIfFull(degree), Anomalie::CodeIncorrect, Zone::CodeInsee);
}

void Redaction::writeRisks()
{
    writeRisks(current_.DE_Code_, 0);
    const auto others = openFile<F_DAS2SUITE>();
    PrepareCleSuiteDAS2(others, current_.ET_Code, 0);
    for (const F_DAS2SUITE& suite : recordsOf(others, 1, &F_DAS2SUITE::ET_Code))
        writeRisks(suite.DE_Code_, suite.DE_Bloc * groupesParFiche);
}

void Redaction::writeRisks(const std::array<TGroupeRisque, groupesParFiche>& groups, int offset)
{
    constexpr int groupWidth = 80;
    const auto& rates = eta_->ET_.AT_;
    const bool noCode =
        std::ranges::all_of(rates, [](const TTarifAT& each) { return each.CodeRisque.isBlank(); });
    EnregistrementDAS record(u"TD130A", 4);
    identify(record);
    for (int rank = 0; rank < groupesParFiche; ++rank) {
        const TTarifAT& rate = rates[offset + rank];
        TGroupeRisque group = groups[rank];
        const bool coded = !rate.CodeRisque.isBlank();
        const int start = 23 + rank * groupWidth;
        const QString none = noCode && offset == 0 ? "99999" : "00000";
        const bool counted =
            group.Trimestre1 + group.Trimestre2 + group.Trimestre3 + group.Trimestre4 != 0;
        if (coded)
            checkRisk(rate, group);
        else if (group.BaseDAS2 != 0 || counted)
            anomaly(3, Anomalie::RisqueIncorrect, Zone::BaseAT);
        if (!coded || rate.Taux == 0)
            group.Trimestre1 = group.Trimestre2 = group.Trimestre3 = group.Trimestre4 = 0;
        record.place(start, 2, zeroLed(rate.Section, 2));
        record.place(start + 2, 5, coded ? rate.CodeRisque.text() : none);
        record.place(start + 7, 1, rate.CodeBureau);
        record.place(start + 8, 5, coded ? amount(5, rate.Taux, 2) : none);
        record.place(start + 13, 12, amount(12, coded ? group.BaseDAS2.get() : 0));
        const int quarters[] = {group.Trimestre1, group.Trimestre2, group.Trimestre3,
                                group.Trimestre4};
        for (int quarter = 0; quarter < int(std::size(quarters)); ++quarter)
            record.place(start + 37 + 6 * quarter, 6, zeroPadded(quarters[quarter], 6));
        record.place(start + 61, 6, zeroPadded(coded ? int(group.Moyenne) : 0, 6));
        record.place(start + 67, 3, amount(3, coded ? group.Hebdo.get() : 0, 1));
        record.place(start + 70, 10, amount(10, coded ? group.TotalTravaillees.get() : 0));
    }
    add(record);
}

void Redaction::checkRisk(const TTarifAT& rate, const TGroupeRisque& group)
{
    const QString code = rate.CodeRisque;
    missing(3, Zone::SectionAT, rate.Section);
    if (code.size() != 5 || !DECL_UT_QueDesChiffres(code.left(3)) || !code[3].isLetter() ||
        !code[4].isLetter())
        anomaly(3, Anomalie::RisqueIncorrect, Zone::SectionAT);
    if (!rate.CodeBureau.isBlank() && rate.CodeBureau != "B")
        anomaly(3, Anomalie::CodeIncorrect, Zone::BureauAT);
    if (rate.Taux == 0)
        anomaly(3, Anomalie::TauxAT, Zone::BaseAT);
    const std::pair<int, double> needed[] = {{Zone::BaseAT, group.BaseDAS2},
                                             {Zone::EffectifMoyen, double(group.Moyenne)},
                                             {Zone::Heures, group.TotalTravaillees}};
    for (const auto& [zone, value] : needed)
        missing(3, zone, value == 0 ? "" : "x");
    missing(0, Zone::HeuresHebdo, group.Hebdo == 0 ? "" : "x");
}

} // namespace ravo::das_writing
