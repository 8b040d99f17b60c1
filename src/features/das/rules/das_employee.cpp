#include "features/das/rules/das_writing.h"

#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/amounts.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

namespace ravo::das_writing {
namespace {

bool hasDoubleSign(const QString& name)
{
    const auto isDouble = [](const QString& pair) { return pair == "''" || pair == "--"; };
    return name.size() > 1 && (isDouble(name.left(2)) || isDouble(name.right(2)));
}

} // namespace

bool Redaction::writeEmployee(const F_DAS& das)
{
    who_ = matriculeEtNom(das.SA_Matricule, das.SA_No_Salarie);
    PrepareCleFichePersonnel(fiche_, das.SA_NumeroSal);
    if (!found(SCHERCHER(fiche_, 1))) {
        abandon(LibelleCodeC(Texte::FicheDisparue).arg(who_));
        return false;
    }
    *fiche_ = ficheAuJour(*fiche_, period_.fin);
    EnregistrementDAS record(u"TD200A", 5);
    identify(record);
    placeIdentity(record, das, false);
    placeSituation(record, das);
    placePay(record, das);
    add(record);
    ++result_.salaries;

    const bool below =
        das.DS_Assiette < 0 || das.DS_BaseDAS < 0 || das.DS_BaseCsg < 0 ||
        std::ranges::any_of(das.DS_CasPart_ | std::views::take(casDeclares),
                            [](const auto& part) { return part.RemPlafonne < 0 || part.Taux < 0; });
    if (full_ && below)
        writeNegatives(das);
    return full_ && below;
}

void Redaction::placeNumber(EnregistrementDAS& record, const F_DAS& das, bool negatives)
{
    const QString given = fiche_->FP_Secu_.Numero.text();
    const QString number = DECL_UT_NumeroSecu(given);
    missing(negatives ? 0 : 2, Zone::NumeroSecu, given);
    if (!given.isEmpty() && !negatives) {
        if (number[0] != '1' && number[0] != '2')
            anomaly(3, Anomalie::Sexe, Zone::NumeroSecu);
        if (!DECL_UT_QueDesChiffres(number.right(3)))
            anomaly(3, Anomalie::OrdreIncorrect, Zone::NumeroSecu);
    }
    const DayNumber birth = fiche_->FP_Naissance_.Date;
    const bool bornIn2000 = birth != 0 && toQDate(birth).year() == 2000;
    if (number.mid(1, 2) == "00" && !bornIn2000)
        anomaly(2, Anomalie::AnneeDeNaissance, Zone::NumeroSecu);
    record.place(33, 13, number);
    const QString key = das.DS_CleSecu;
    record.place(46, 2, key.size() == 2 ? key : "00");
}

void Redaction::placeIdentity(EnregistrementDAS& record, const F_DAS& das, bool negatives)
{
    const F_RENSSAL& f = fiche_;
    record.place(23, 10, ifFull(f.SA_Matricule));
    placeNumber(record, das, negatives);
    const auto& birth = f.FP_Naissance_;
    if (full_)
        record.place(48, 6, birth.Date == 0 ? "000000" : toQDate(birth.Date).toString("ddMMyy"));
    else
        record.place(48, 8, birth.Date == 0 ? "00000000" : toQDate(birth.Date).toString("ddMMyyyy"),
                     2);
    record.place(54, 2, birth.Departement);
    record.place(56, 3, zeroLed(birth.CodeCommune, 3));
    record.place(59, 26, birth.Commune);

    constexpr int civilites = 200;
    const auto& who = f.FP_Identite_;
    record.place(85, 3, LibelleCodeTable(civilites, who.Civilite + 1));
    record.place(88, 30, DECL_UT_NomDeNaissance(fiche_));
    record.place(118, 20, firstNames());
    record.place(138, 30, estUnNomDUsage(who) ? who.Nom.text() : QString());
    missing(3, Zone::Nom, who.Nom.text() + who.Prenom);
    if (!negatives)
        checkNames();

    placeAddress(record, 168, f.FP_Adr_, orZeros(f.FP_CodeInseeCommune));
    checkInsee(f.FP_CodeInseeCommune, 2);
    missing(2, Zone::Commune, f.FP_Adr_.Commune.text() + f.FP_Adr_.BureauDistributeur);
    missing(2, Zone::CodePostal, f.FP_Adr_.CodePostal);
    if (f.FP_Adr_.CodePostal.text().size() < 5)
        record.place(265, 5, "00000");
    if (!negatives) {
        if (hasDigit(f.FP_Adr_.Commune))
            anomaly(degreeIfFull(2), Anomalie::ChiffreDansLaCommune, Zone::Commune);
        if (hasDigit(f.FP_Adr_.BureauDistributeur))
            anomaly(degreeIfFull(2), Anomalie::ChiffreDansLaCommune, Zone::Bureau);
    }
    record.place(297, 30, f.FP_Affectation_.EmploiOccupe);
    missing(2, Zone::Emploi, f.FP_Affectation_.EmploiOccupe);
    record.place(327, 4, f.FP_DAS_.CodeINSEE);
    if (full_) {
        constexpr int nationalites = 4;
        const bool french = TABLE_ChercheCode(tables_, nationalites, zeroPadded(f.FP_.Nation, 3)) &&
                            !tables_->TA_CodeBilanSocial.isBlank();
        record.place(331, 1, french ? " " : "E");
    } else {
        record.place(331, 1, letterIf(das.DS_NAvantagesNature.text().contains('C'), "C"));
    }
    record.place(332, 1, full_ ? choice(categorieProfessionnelle(f), {"C", "D", "A"}) : " ");
}

QString Redaction::firstNames() const
{
    const QString first = fiche_->FP_Identite_.Prenom;
    const QString second = fiche_->FP_Identite_.Prenom2;
    constexpr int width = 20;
    if (second.isEmpty() || second.size() >= width - first.size())
        return first;
    const auto joins = [](QChar sign) { return sign == '\'' || sign == '-'; };
    const bool joined = first.isEmpty() || joins(first.back()) || joins(second.front());
    return first + (joined ? "" : " ") + second;
}

void Redaction::checkNames()
{
    const auto& who = fiche_->FP_Identite_;
    const bool madame = who.Civilite == 1;
    if (hasDoubleSign(nomDeNaissance(who)))
        anomaly(3, Anomalie::TiretDouble, Zone::Nom);
    if (madame && who.NomJeuneFille.isEmpty())
        remark(0, LibelleCodeC(Anomalie::NonRenseignee) + LibelleCodeC(Zone::NomDeNaissance));
    if (hasDoubleSign(who.Prenom) || hasDoubleSign(who.Prenom2) || hasDoubleSign(firstNames()))
        anomaly(3, Anomalie::TiretDouble, Zone::Prenoms);
    if (estUnNomDUsage(who) && hasDoubleSign(who.Nom))
        anomaly(3, Anomalie::TiretDouble, Zone::NomUsage);
    if (!full_)
        missing(0, Zone::Prenom, who.Prenom.text() + who.Prenom2);
}

void Redaction::placeSituation(EnregistrementDAS& record, const F_DAS& das)
{
    const auto& d = fiche_->FP_DAS_;
    const auto& fiscal = fiche_->FP_Fiscales_;
    constexpr int sansPeriode = 4;
    const Periode stays[] = {{das.DS_PeriodeDebutDas1, das.DS_PeriodeFinDas1},
                             {das.DS_PeriodeDebutDas2, das.DS_PeriodeFinDas2}};
    QString dates[] = {"0000", "0000", "0000", "0000"};
    int position = 0;
    for (const Periode& stay : stays) {
        if (stay.debut == 0 || (stay.fin != 0 && stay.fin < period_.debut))
            continue;
        const DayNumber first = std::max(stay.debut, period_.debut);
        const DayNumber last = stay.fin != 0 ? std::min(stay.fin, period_.fin) : period_.fin;
        dates[position++] = dayMonth(first);
        dates[position++] = dayMonth(std::max(first, last));
    }
    if (d.Cipdz == sansPeriode)
        dates[0] = dates[1] = "9999";
    else if (position == 0)
        missing(3, Zone::Presence, {});
    for (int rank = 0; rank < int(std::size(dates)); ++rank)
        record.place(333 + 4 * rank, 4, dates[rank]);
    record.place(349, 2, ifFull(das.DS_MoisPlusEt1200));
    constexpr int moisParAn = 12;
    if (const int months = das.DS_MoisPlusEt1200.text().toInt();
        full_ && (months < 0 || months > moisParAn))
        missing(3, Zone::Mois, {});
    record.place(351, 1, choice(d.Cipdz, {"C", "I", "P", "D", "Z"}));
    record.place(352, 1, fiscal.TravailALetranger ? "E" : letterIf(fiscal.TravailFrontalier, "F"));
    const DayNumber exit = d.DateSortie_2 != 0   ? d.DateSortie_2
                           : d.DateEntree_2 == 0 ? d.DateSortie_1
                                                 : Day();
    record.place(353, 1, letterIf(exit != 0 && exit <= period_.fin, "D"));
}

void Redaction::placePay(EnregistrementDAS& record, const F_DAS& das)
{
    const auto& fiscal = fiche_->FP_Fiscales_;
    if (full_) {
        placeBases(record, das);
        placeElection(record);
    } else {
        record.place(354, 80, {});
    }
    if (das.DS_NonDeduites < 0) {
        site_[NonDeduitesNegatives] += das.DS_NonDeduites;
        remark(0, LibelleCodeC(Zone::NonDeduitNegatif));
    }
    const auto& other = das.DS_CasPart_[autresRevenus];
    record.place(434, 7, positive(7, das.DS_NonDeduites, NonDeduites));
    record.place(441, 7, positive(7, other.RemPlafonne, AutresRevenus));
    record.place(448, 7, positive(7, das.DS_Expatriation, AutresRevenus));
    record.place(455, 7, positive(7, das.DS_VAvantagesNature, Avantages));
    const QString benefits = das.DS_NAvantagesNature;
    int position = 462;
    for (const char* const letter : {"N", "L", "V", "A", "T"})
        record.place(position++, 1, letterIf(benefits.contains(letter), letter));
    record.place(467, 6, positive(6, das.DS_RetenueSurSalaire));
    record.place(473, 1, letterIf(fiscal.AuPourboire, "P"));
    record.place(474, 7, positive(7, das.DS_FraisProfessionnels, Frais));
    position = 481;
    int bit = 0;
    for (const char* const letter : {"F", "R", "P", "D"})
        record.place(position++, 1, letterIf(fiscal.EnCharge_.Modalite >> bit++ & 1, letter));
    record.place(485, 6, positive(6, das.DS_ChequesVacances, Cheques));
    record.place(491, 4, ifFull("0000"));
    record.place(495, 1, " ");
    record.place(496, 7, positive(7, das.DS_TotalImposable, Imposable));
    placePayer(record, das);
    record.place(523, 6, positive(6, das.DS_RetenueSource, Retenue));
    record.place(529, 6, positive(6, das.DS_ImputPlafondEpargneRetraite));
    record.place(535, 1, full_ ? scheme(das) : " ");
    record.place(536, 1, das.DS_CodeAbsenceMontant);
    record.place(539, 7, full_ ? positive(7, das.DS_BaseCsg, Csg) : QString());
    record.placeFixe(546, 7, positive(7, das.DS_RevenusDActivite, AutresRevenus));
    record.placeFixe(553, 4, positive(4, das.DS_HeureSalarie));
    record.placeFixe(557, 7, positive(7, das.DS_AutresRevenusNetsImp, AutresRevenus));
    record.placeFixe(564, 6, positive(6, other.Taux));
    record.placeFixe(570, 7, amount(7, das.DS_RemunerationHSEtHCExo));
    site_[HeuresExonerees] += ArrondiDecimales(0, das.DS_RemunerationHSEtHCExo);
    record.placeFixe(577, 7, amount(7, das.DS_SommesProvenantDUnCET));
}

void Redaction::placeBases(EnregistrementDAS& record, const F_DAS& das)
{
    record.place(354, 7, positive(7, das.DS_Assiette, Assiette));
    record.place(361, 7, positive(7, das.DS_BaseDAS, BaseDAS));
    if (das.DS_BaseDAS > das.DS_Assiette)
        missing(2, Zone::BasePlafonnee, {});
    for (int cas = 0; cas < casDeclares; ++cas) {
        const auto& part = das.DS_CasPart_[cas];
        const bool below = part.RemPlafonne < 0 || part.Taux < 0;
        record.place(368 + 11 * cas, 4, below ? "0000" : amount(4, part.Taux, 2));
        record.place(372 + 11 * cas, 7,
                     below ? QString(7, '0') : positive(7, part.RemPlafonne, CasParticuliers));
    }
    const auto same =
        std::ranges::find_if(das.DS_CasPart_ | std::views::take(casDeclares),
                             [&](const auto& part) { return part.RemPlafonne == das.DS_BaseDAS; });
    const auto rank = same - das.DS_CasPart_.begin();
    if (das.DS_BaseDAS != 0 && rank < casDeclares)
        remark(3, LibelleCodeC(Anomalie::EgaleAuCas) + " " + QString::number(rank + 1));
}

void Redaction::placeElection(EnregistrementDAS& record)
{
    const auto& election = fiche_->FP_Election_;
    const bool votes = election.College < 2;
    record.place(423, 5, {});
    record.place(428, 2, choice(election.College, {"01", "02"}, "00"));
    record.place(430, 2,
                 votes ? choice(election.Section, {"01", "02", "03", "04", "05"}, "04") : "00");
    record.place(432, 2, votes ? "01" : "00");
}

void Redaction::placePayer(EnregistrementDAS& record, const F_DAS& das)
{
    const Person& person = persons_[identityOf(das)];
    QString code;
    double base1 = 0;
    double base2 = 0;
    switch (das.DS_AgglomerantPayeur) {
    case 0:
        base1 = das.DS_BaseImposableTaux1;
        base2 = das.DS_BaseImposableTaux2;
        break;
    case 1:
        code = "A";
        [[fallthrough]];
    case 3:
        base1 = person.base1;
        base2 = person.base2;
        break;
    case 2: {
        const auto payer = openFile<F_ETA>();
        if (!person.payer.isEmpty() && ChercheEtablissement(payer, person.payer))
            code = "P" + payer->ET_NIC.text();
        if (!person.together) { // no establishment was named: each declares its own
            base1 = das.DS_BaseImposableTaux1;
            base2 = das.DS_BaseImposableTaux2;
        }
        break;
    }
    }
    record.place(503, 6, code);
    record.place(509, 7, positive(7, base1, Imposable1));
    record.place(516, 7, positive(7, base2, Imposable2));
}

QString Redaction::scheme(const F_DAS& das)
{
    const auto cases = das.DS_CasPart_ | std::views::take(casDeclares);
    const int regime = fiche_->FP_DAS_.RegimeSecu;
    if (regime == 1 && std::ranges::none_of(cases, [](const auto& part) {
            return part.RemPlafonne != 0 && part.Taux != 0;
        }))
        remark(3, LibelleCodeC(Anomalie::RegimeSansCas));
    if (regime == 2 &&
        std::ranges::any_of(cases, [](const auto& part) { return part.RemPlafonne != 0; }))
        remark(3, LibelleCodeC(Anomalie::RegimeAvecCas));
    return choice(regime, {"1", "2", "3"});
}

void Redaction::writeNegatives(const F_DAS& das)
{
    const F_RENSSAL& f = fiche_;
    EnregistrementDAS record(u"TD202A", 5);
    identify(record);
    placeIdentity(record, das, true);
    record.place(333, 18, "999999990000000000");
    record.place(351, 1, choice(f.FP_DAS_.Cipdz, {"C", "I", "P", "D", "Z"}));
    record.place(
        352, 1,
        f.FP_Fiscales_.TravailALetranger ? "E" : letterIf(f.FP_Fiscales_.TravailFrontalier, "F"));
    record.place(353, 1,
                 letterIf(f.FP_DAS_.DateSortie_2 != 0 ||
                              (f.FP_DAS_.DateSortie_1 != 0 && f.FP_DAS_.DateEntree_2 == 0),
                          "D"));
    record.place(354, 7, negative(7, das.DS_Assiette, NegAssiette));
    record.place(361, 7, negative(7, das.DS_BaseDAS, NegBaseDAS));
    double cases = 0;
    for (int cas = 0; cas < casDeclares; ++cas) {
        const auto& part = das.DS_CasPart_[cas];
        const bool below = part.RemPlafonne < 0 || part.Taux < 0;
        record.place(368 + 11 * cas, 4, below ? amount(4, std::abs(part.Taux), 2) : "0000");
        record.place(372 + 11 * cas, 7,
                     below ? amount(7, std::abs(part.RemPlafonne)) : QString(7, '0'));
        if (below)
            site_[NegCas] += ArrondiDecimales(0, part.RemPlafonne);
        cases += std::min(part.RemPlafonne.get(), 0.0);
    }
    if (cases < 0 && das.DS_BaseDAS > cases)
        remark(3, LibelleCodeC(Anomalie::CasNegatifs));
    record.place(423, 11, QString(11, '0'));
    record.place(434, 7, negative(7, das.DS_NonDeduites));
    record.place(441, 7, QString(7, '0'));
    record.place(448, 7, negative(7, das.DS_Expatriation));
    record.place(455, 7, negative(7, das.DS_VAvantagesNature));
    record.place(462, 4, {});
    record.place(467, 6, negative(6, das.DS_RetenueSurSalaire));
    record.place(473, 1, {});
    record.place(474, 7, negative(7, das.DS_FraisProfessionnels));
    record.place(481, 4, {});
    record.place(485, 6, negative(6, das.DS_ChequesVacances));
    record.place(491, 4, "0000");
    record.place(495, 1, {});
    record.place(496, 7, negative(7, das.DS_TotalImposable));
    record.place(503, 6, {});
    record.place(509, 14, QString(14, '0'));
    record.place(523, 6, negative(6, das.DS_RetenueSource));
    record.place(535, 1, choice(f.FP_DAS_.RegimeSecu, {"1", "2", "3"}));
    remark(0, LibelleCodeC(Anomalie::MontantsNegatifs));
    const QString absence = das.DS_CodeAbsenceMontant;
    record.place(536, 1,
                 absence == "A"                     ? "S"
                 : absence == "D"                   ? "P"
                 : absence == "P" || absence == "S" ? absence
                                                    : " ");
    const QString attached = das.DS_AnneeRattache;
    record.place(537, 2, attached == QString::number(year_).right(2) ? QString() : attached);
    record.place(539, 7, negative(7, das.DS_BaseCsg, NegCsg));
    record.place(546, 7, {});
    record.place(553, 4, negative(4, das.DS_HeureSalarie));
    add(record);
    ++result_.salariesNegatifs;
}

} // namespace ravo::das_writing
