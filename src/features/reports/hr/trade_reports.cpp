#include "features/reports/hr/trade_reports.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/datamodel/histories/history_kinds.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/postal_address.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/employees/trade_category.h"
#include "core/payroll/events/fund_leave.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/start_up.h"
#include "toolkit/launcher/report_screen.h"
#include "toolkit/launcher/run_report.h"

namespace ravo {

namespace {

constexpr std::array bitsSuivis{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 15, 23};
constexpr int bitTauxHoraire = 15;
constexpr int tableCategories = 1706;
constexpr int tableRetraites = 1708;
enum Champ { Compteur = 801, Total = 803 };
constexpr int blocTotaux = 41; // the first after the last employee

// What the item adds of itself to a counter. In both sets, it adds nothing.
int signOf(const F_RUB& item, int bit)
{
    F_RUB copy = item;
    return ValueRef(copy.RU_Divers_EnPlus2).testBit(bit) -
           ValueRef(copy.RU_Divers_EnMoins2).testBit(bit);
}

bool isIn(DayNumber jour, Periode jours)
{
    return !isBefore(jour, jours.debut) && !isBefore(jours.fin, jour);
}

// Both months count.
int monthsBetween(DayNumber from, DayNumber to)
{
    return from == 0 || isBefore(to, from) ? 0 : MoisEcart(from, to);
}

// The last day whose payslips tell of the stay of that one: he may be paid after he left, until he
// comes back.
DayNumber dernierJourRegle(const F_RENSSAL& personne, DayNumber jour)
{
    const DayNumber left = sejourDu(personne, jour).FP_Societe_.DateDepart;
    if (left == 0 || isBefore(jour, left))
        return jour;
    const std::vector<TPresenceSociete> next =
        presencesDe(personne, {addDays(left, 1), DernierJour});
    return next.empty() ? DayNumber(DateSansFin - 1)
                        : std::max(jour, addDays(next.front().DateDEmbauche, -1));
}

// An officer without a contract of employment, whom no fund knows.
bool estSansConges(const F_RENSSAL& fiche)
{
    return fiche.FP_CodeCaisseDeCongesPayes == 0 &&
           typeDeCategorie(fiche) == TypeCategorie::CadreDirigeant;
}

} // namespace

Periode joursDe(const TPresenceSociete& presence, Periode jours)
{
    const DayNumber left = presence.DateDepart;
    return {std::max(jours.debut, presence.DateDEmbauche.get()),
            left != 0 ? std::min(jours.fin, left) : jours.fin};
}

// The leave year: from April to March.
void TObjetBTPEtatsSimples::CreeEnvironnement()
{
    TObjetEditionRien::CreeEnvironnement();
    const int year = parametresPaie().PP_AnneeEnCours;
    modePeriode = ModePeriode::Dates;
    setPeriode({JourDepuisDate(1, 4, year - 1), JourDepuisDate(31, 3, year)});
    historique = true;
    lecture = LireSal::Tout;
}

void TObjetBTPEtatsSimples::EnregistreGestionnaires()
{
    TObjetEditionRien::EnregistreGestionnaires();
    bindComputed("presenceDebut", [this] { return Day(presence_.debut); });
    bindComputed("presenceFin", [this] { return Day(presence_.fin); });
    bindComputed("presences", [this] {
        QStringList stays;
        for (const Periode& jours : presences_)
            stays << programText(u"EDIDU").arg(FormateDate(jours.debut), FormateDate(jours.fin));
        return stays.join(", ").toLower();
    });
    const auto column = [this](int handler, const CompteursBTP& compteurs) {
        onField(handler, [&compteurs](FieldCall& call) {
            call.value.setNumber(compteurs.colonne(DeuxChiffresEnNombre(call.field.Code)));
            return Answer::Yes;
        });
    };
    column(Compteur, compteurs_);
    column(Total, totaux_);
}

void TObjetBTPEtatsSimples::SupprimeFichiersTravail()
{
    TObjetEditionRien::SupprimeFichiersTravail();
    rubriques_.clear();
    totaux_ = {};
}

bool TObjetBTPEtatsSimples::FicheSuivante(bool premiere)
{
    variante = true;
    return TObjetEditionRien::FicheSuivante(premiere);
}

bool TObjetBTPEtatsSimples::ValideEvenement(const F_SAL& candidat, bool)
{
    LIRE_SAL(apart_, candidat.SA_No_Salarie, LireSal::Fiche);
    return !estSansConges(*apart_.add<F_RENSSAL>());
}

const std::vector<F_RUB>& TObjetBTPEtatsSimples::rubriquesSuivies()
{
    if (rubriques_.empty()) {
        for (const F_RUB& item : records(apart_.add<F_RUB>(), 1)) {
            if (std::ranges::any_of(bitsSuivis,
                                    [&](int bit) { return alimenteLeCompteur(item, bit); }) ||
                alimenteLeCompteur(item, compteurDeLaCotisation))
                rubriques_.push_back(item);
        }
    }
    return rubriques_;
}

CompteursBTP TObjetBTPEtatsSimples::compteursDe(const F_SAL& salarie, Periode jours,
                                                bool apresLeDepart)
{
    LIRE_SAL(apart_, salarie.SA_No_Salarie, LireSal::Fiche);
    const DayNumber last =
        apresLeDepart ? dernierJourRegle(*apart_.add<F_RENSSAL>(), jours.fin) : jours.fin;
    const DemandeCumul demande{.periode = {jours.debut, last},
                               .sansBulletinEnCours = !avecBulletinEnCours_ ||
                                                      !EstDansMoisDePaie(jours.debut, jours.fin)};
    const RubriquesPayees payees = paie_.rubriques(salarie, demande);
    CompteursBTP compteurs;
    for (const F_RUB& item : rubriquesSuivies()) {
        const auto sum = [&](Element element) {
            return payees.valeur(item.RU_Rubrique, int(element));
        };
        // The fund's contributions have no part of his.
        if (sum(Element::Nombre) == 0 && sum(Element::MontantSalarial) == 0 &&
            sum(Element::MontantPatronal) == 0)
            continue;
        for (const int bit : bitsSuivis) {
            const int sign = signOf(item, bit);
            compteurs.nombres[bit] += sign * sum(Element::Nombre);
            compteurs.bases[bit] += sign * sum(Element::Base);
            compteurs.montants[bit] += sign * sum(Element::MontantSalarial);
        }
    }
    const CumulsPayes cumuls = paie_.cumuls(salarie, demande);
    const auto hours = cumuls.find(Cumul::HeuresTravaillees);
    compteurs.heures = hours == cumuls.end() ? 0 : hours->second;
    return CompteursBTP() += compteurs;
}

void TObjetBTPEtatsSimples::AvantColonneSalarie(Colonne& colonne)
{
    presences_.clear();
    for (const TPresenceSociete& presence : presencesDe(*fiche, periode()))
        presences_.push_back(joursDe(presence, periode()));
    presence_ =
        presences_.empty() ? Periode() : Periode{presences_.front().debut, presences_.back().fin};
    // What he was on the last of these days.
    *fiche = ficheAuJour(*fiche, presence_.fin != 0 ? presence_.fin : fin.get());
    compteurs_ = compteursDe(colonne.ligne.salarie, periode());
    totaux_ += compteurs_;
    *caisse_ =
        caisseDeLEtablissement(colonne.ligne.salarie.ET_Etablissement, caisseDesConges(files()))
            .value_or(F_KES());
}

int TObjetBTPEtatsSimples::caisseDesConges(TBaseF& employee)
{
    int code = 0;
    for (const F_RUB& item : rubriquesSuivies()) {
        const LigneBulletin ligne(Get_PBulletinSalarie(employee), item);
        if (alimenteLeCompteur(item, compteurDeLaCotisation) && ligne && ligne.estActive())
            code = item.RU_Caisse;
    }
    return code;
}

// --- The yearly statement

bool TObjetBTPEtatAnnuel::ValideEvenement(const F_SAL& candidat, bool force)
{
    if (!TObjetBTPEtatsSimples::ValideEvenement(candidat, force))
        return false;
    const CompteursBTP compteurs = compteursDe(candidat, periode());
    constexpr int derniereColonne = 16;
    for (int numero = 1; numero <= derniereColonne; ++numero) {
        if (compteurs.colonne(numero) != 0)
            return true;
    }
    return false;
}

bool TObjetBTPEtatAnnuel::EtapeFinGroupeSansSuite()
{
    etat = Etat::Cloture;
    return true;
}

bool TObjetBTPEtatAnnuel::EtapeSpecifique()
{
    etat = etat == Etat::Cloture ? Etat::PremierSpecifique : etat + 1;
    return etat <= Etat::PremierSpecifique + 1;
}

void TObjetBTPEtatAnnuel::BlocsSpecifiques(Blocs& blocs)
{
    if (etat == Etat::PremierSpecifique)
        blocs.set(blocTotaux);
}

// --- The certificate of paid leave

void TObjetBTPCongesPayes::EnregistreGestionnaires()
{
    TObjetBTPEtatsSimples::EnregistreGestionnaires();
    bind("formulaire", formulaire_);
    bindComputed("adresseCaisse",
                 [this] { return adressePostale(caisse_->KE_Adr, caisse_->KE_Intitule2); });
    bind("presents", presents_);
    bind("presentsFinMars", presentsFinMars_);
    bind("salaireHoraire", salaireHoraire_);
    const auto seniority = [this](DayNumber from) {
        return anneesEtMois(monthsBetween(from, presence_.fin));
    };
    bindComputed("anciennete", [=, this] { return seniority(fiche->FP_Societe_.DateDEmbauche); });
    bindComputed("ancienneteProf",
                 [=, this] { return seniority(fiche->FP_InfosDADSU_.DateEntreeProf); });
    bind("horaireMensuel", contrat_.heures);
    bind("horaireHebdo", contrat_.heuresHebdo);
    bind("salaireMensuel", contrat_.mensuel);
    bindComputed("categorie", [this] {
        const std::optional<Byte> category = categorieBTP(*fiche);
        return category ? LibelleCodeTable(tableCategories, *category + 1) : QString();
    });
    bindComputed("retraites", [this] { return namesOfBits(retraitesBTP(*fiche), tableRetraites); });
    // The last two funds are those of the managers.
    bindComputed("retraiteCadres", [this] { return (retraitesBTP(*fiche) & 0x0C) != 0; });
    bindComputed("apprenti", [this] { return estDeclareApprenti(*fiche); });
    bindComputed("deduction10", [this] { return fiche->FP_Fiscales_.DeductionSupp_.Taux == 10; });
    bindComputed("motifDepart", [this] {
        const QString code = fiche->FP_Societe_.MotifDepart;
        const auto codes = apart_.add<F_TAB>();
        TABLE_PrepareCle(*codes, TypeTable::MotifDepart, code);
        return !code.isEmpty() && found(SCHERCHER(codes, 1)) ? codes->TA_Intitule.text()
                                                             : QString();
    });
    bindComputed("trimestre", [this] {
        return rang_ < trimestres_.size() ? programText(u"BTPTRI").arg(rang_ + 1)
                                          : programText(u"BTPTOT");
    });
    bindComputed("trimestreDebut", [this] { return Day(trimestre().jours.debut); });
    bindComputed("trimestreFin", [this] { return Day(trimestre().jours.fin); });
    bindComputed("montant1", [this] { return trimestre().compteurs.montants[1]; });
    for (const int bit : {3, 4, 5})
        bindComputed(QString("base%1").arg(bit),
                     [this, bit] { return trimestre().compteurs.bases[bit]; });
}

const TObjetBTPCongesPayes::Trimestre& TObjetBTPCongesPayes::trimestre() const
{
    return rang_ < trimestres_.size() ? trimestres_[rang_] : total_;
}

Lancement TObjetBTPCongesPayes::LanceImpression()
{
    if (TObjetBTPEtatsSimples::LanceImpression() == Lancement::Arret)
        return Lancement::Arret;
    masque = formulaire_ ? "dnacpf" : "dnacp";
    controleSortie = 1;
    output.settings.interdits = {.autresSorties = true, .texte = true};

    constexpr int trimestresDUneAnnee = 4;
    trimestres_.clear();
    total_ = {periode()};
    const CalendarDate first = DateDepuisJour(debut);
    for (int rank = 0; rank < trimestresDUneAnnee; ++rank) {
        const Periode months = periodOfMonths(first.mois + 3 * rank, first.annee, 3);
        if (isBefore(fin, months.debut))
            break;
        trimestres_.push_back({{rank == 0 ? debut.get() : months.debut,
                                isBefore(fin, months.fin) ? fin.get() : months.fin}});
        total_.jours.fin = trimestres_.back().jours.fin;
    }
    return Lancement::Continue;
}

int TObjetBTPCongesPayes::present(Periode jours)
{
    int count = 0;
    for (const F_RENSSAL& personne : records(apart_.add<F_RENSSAL>(), 1)) {
        count += !estSansConges(personne) && !presencesDe(personne, jours).empty();
    }
    return count;
}

void TObjetBTPCongesPayes::PrepareSelection()
{
    TObjetBTPEtatsSimples::PrepareSelection();
    if (formulaire_)
        return;
    const DayNumber march = JourDepuisDate(31, 3, parametresPaie().PP_AnneeEnCours);
    presents_ = present(periode());
    presentsFinMars_ = present({march, march});
}

bool TObjetBTPCongesPayes::SelectionAutorisee()
{
    if (!fenetre.ouvreEcran)
        return true;
    const QStringList missing = manques();
    return missing.isEmpty() || MAIN_AfficheBoite(Boite::Question, programText(u"BTPMAN"),
                                                  missing.join('\n')) == Reponse::Oui;
}

QStringList TObjetBTPCongesPayes::manques()
{
    QStringList missing;
    const auto isFed = [this](const auto& bits) {
        return std::ranges::any_of(rubriquesSuivies(), [&](const F_RUB& item) {
            return std::ranges::any_of(bits,
                                       [&](int bit) { return alimenteLeCompteur(item, bit); });
        });
    };
    const bool hasFund = isFed(std::array{compteurDeLaCotisation});
    if (!hasFund)
        missing << programText(u"BTPMRU");
    if (!isFed(bitsSuivis))
        missing << programText(u"BTPMCO");

    QStringList withoutCategory, withoutItem, withoutNumber;
    for (const LigneSelection& ligne : lignes) {
        const F_SAL& salarie = ligne.salarie;
        const QString name = nomComplet(salarie);
        LIRE_SAL(apart_, salarie.SA_No_Salarie, LireSal::Tout);
        if (estSansConges(*apart_.add<F_RENSSAL>()))
            continue;
        if (!categorieBTP(*apart_.add<F_RENSSAL>()))
            withoutCategory << name;
        const std::optional<F_KES> fund =
            caisseDeLEtablissement(salarie.ET_Etablissement, caisseDesConges(apart_));
        if (!fund)
            withoutItem << name;
        else if (fund->KE_No_Affiliation.isBlank() &&
                 !withoutNumber.contains(fund->KE_Intitule1.text()))
            withoutNumber << fund->KE_Intitule1.text();
    }
    const auto add = [&missing](QStringView text, const QStringList& names) {
        if (!names.isEmpty())
            missing << programText(text) + '\n' + listeAbregee(names);
    };
    add(u"BTPMNU", withoutNumber);
    if (hasFund)
        add(u"BTPMLI", withoutItem);
    add(u"BTPMCA", withoutCategory);
    return missing;
}

bool TObjetBTPCongesPayes::ValideEvenement(const F_SAL& candidat, bool force)
{
    if (!TObjetBTPEtatsSimples::ValideEvenement(candidat, force) ||
        presencesDe(*apart_.add<F_RENSSAL>(), periode()).empty())
        return false;
    // A leaver needs it before his last month is closed.
    if (isCalculated(candidat) && EstDansMoisDePaie(debut, fin))
        return true;
    const auto bulletins = apart_.add<F_HAFF>();
    PrepareCleHistoAffectation(*bulletins, candidat.SA_No_Salarie, debut, 0);
    return hasRecord(SCHERCHER(bulletins, 1)) &&
           bulletins->SA_No_Salarie == candidat.SA_No_Salarie &&
           isIn(bulletins->HA_Date, periode());
}

void TObjetBTPCongesPayes::AvantColonneSalarie(Colonne& colonne)
{
    TObjetBTPEtatsSimples::AvantColonneSalarie(colonne);
    for (Trimestre& trimestre : trimestres_) {
        const CompteursBTP paid = compteursDe(colonne.ligne.salarie, trimestre.jours, false);
        trimestre.compteurs += paid;
        total_.compteurs += paid;
    }
    readContrat();
    salaireHoraire_ = ArrondiDecimales(2, salaireDuContrat());
}

// His pay is typed by the month or by the hour: the other follows from his hours.
void TObjetBTPCongesPayes::readContrat()
{
    F_RENSSAL then = *fiche;
    ValeursSalaire values;
    FileOwner histories;
    HST_RestaureALaDate(histories, then, addDays(presence_.fin, -1),
                        EnsembleHistoriques().set(TypeHistorique::Salaire), &values);
    if (values == ValeursSalaire())
        values = readValeursDuContrat(Get_PCumulSalarie(files()), then.FP_Salaire_.Type).salaire;
    const auto valueOf = [this](const Operand& operand) {
        return CALCCST_CalculUneConstante(evaluation(), operand);
    };
    contrat_ = {.heures = valueOf(values.HoraireBase), .heuresHebdo = valueOf(values.HoraireHebdo)};
    if (cumulDuSalaire(then.FP_Salaire_.Type) == Cumul::SalaireHoraire) {
        contrat_.horaire = valueOf(values.SalaireHoraire);
        contrat_.mensuel = contrat_.horaire * contrat_.heures;
    } else {
        contrat_.mensuel = valueOf(values.SalaireBase);
        // The overtime of his contract is paid more than its hours.
        const double contrat = valueOrZero(evaluation(), "H_CONTRAT");
        const double payees = valueOrZero(evaluation(), "HSC_TOTAL");
        const double heures =
            contrat > 0 && payees > 0 ? contrat_.heures * payees / contrat : contrat_.heures;
        contrat_.horaire = heures > 0 ? contrat_.mensuel / heures : 0;
    }
}

// A worker's is that of an hour. The items of the company may say what it is made of.
double TObjetBTPCongesPayes::salaireDuContrat()
{
    const bool byTheHour = fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
    const Byte unknown = byTheHour ? CategorieBTP::Ouvrier : CategorieBTP::ETAM;
    if (categorieBTP(*fiche).value_or(unknown) != CategorieBTP::Ouvrier)
        return contrat_.mensuel;
    const double paid = contrat_.heures > 0 ? dernierMontant(bitTauxHoraire) / contrat_.heures : 0;
    return paid != 0 ? paid : contrat_.horaire;
}

// What the latest payslip of the period gives for the items of a counter.
double TObjetBTPCongesPayes::dernierMontant(int bit)
{
    const int numero = salarie->SA_No_Salarie;
    double sum = 0;
    for (const F_RUB& item : rubriquesSuivies()) {
        double last = 0;
        const auto follow = [&]<typename R>(const File<R>& file, auto rubrique, auto date,
                                            auto montant) {
            SVIDER(file);
            file->SA_No_Salarie = numero;
            (*file).*rubrique = item.RU_Rubrique;
            (*file).*date = debut;
            for (const R& line : recordsOf(file, 1, &R::SA_No_Salarie, rubrique)) {
                if (isBefore(fin, line.*date))
                    break;
                last = line.*montant;
            }
        };
        if (!alimenteLeCompteur(item, bit))
            continue;
        if (item.RU_type == RubriqueCotisation)
            follow(apart_.add<F_HCOT>(), &F_HCOT::HC_Rubrique, &F_HCOT::HC_Date,
                   &F_HCOT::HC_Montant_Salarial);
        else
            follow(apart_.add<F_HBNS>(), &F_HBNS::HB_Rubrique, &F_HBNS::HB_Date,
                   &F_HBNS::HB_Montant);
        sum += signOf(item, bit) * last;
    }
    return sum;
}

// One certificate on each page.
void TObjetBTPCongesPayes::EtapeFinGroupe()
{
    TObjetBTPEtatsSimples::EtapeFinGroupe();
    nouvellePage = true;
}

bool TObjetBTPCongesPayes::EtapeFinGroupeSansSuite()
{
    rang_ = 0;
    etat = Etat::Cloture;
    return !formulaire_;
}

// The title, then each quarter, then their total.
bool TObjetBTPCongesPayes::EtapeSpecifique()
{
    if (etat == Etat::Cloture) {
        etat = Etat::PremierSpecifique;
        nouvellePage = true;
        return true;
    }
    if (etat != Etat::PremierSpecifique)
        ++rang_;
    etat = Etat::PremierSpecifique + 1 + (rang_ == trimestres_.size());
    return rang_ <= trimestres_.size();
}

void TObjetBTPCongesPayes::BlocsSpecifiques(Blocs& blocs)
{
    if (etat != Etat::Cloture)
        blocs.set(blocTotaux + etat - Etat::PremierSpecifique);
}

const AtStartUp atStartUp([] {
    const auto registers = [](int commande, const DescriptionEdition& description) {
        registerReport({.numero = commande,
                        .libelle =
                            [commande] {
                                return SocieteCourante && parametresPaie().PP_DossierBTP
                                           ? programText(QString("BTP%1").arg(commande))
                                           : QString();
                            }},
                       description);
    };
    using namespace GenreEdition;
    registers(428, {CertificatBTP, 5411, 0, "dnacp", fabriqueDe<TObjetBTPCongesPayes>});
    registers(
        429,
        {.genre = EtatAnnuelBTP, .masque = "ETATBTP", .fabrique = fabriqueDe<TObjetBTPEtatAnnuel>});
    registers(430, {.genre = HistoriqueBTP,
                    .masque = "HISTBTP",
                    .fabrique = fabriqueDe<TObjetEditionHistoriqueBTP>});
});

} // namespace ravo
