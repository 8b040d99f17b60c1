#include "core/payroll/payslips/payslip_content.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/event_values.h"
#include "core/datamodel/helpers/amount_in_words.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/events/event_records.h"
#include "core/payroll/periods/period_totals.h"
#include "core/runtime/amounts.h"
#include "core/runtime/code_tables.h"
#include "core/runtime/texts.h"

#include <QDate>
#include <QLocale>

#include <set>

namespace ravo {

namespace {

constexpr int tableCivilites = 22;

// PP_BUL_Periode_ZonesLibres.
enum PeriodeZoneLibre { DuMois = 0, DuTrimestre = 1, DeLAnnee = 2 };

QString joined(const QStringList& parts, const QString& separator)
{
    QStringList kept;
    for (const QString& part : parts) {
        if (!part.trimmed().isEmpty())
            kept << part.trimmed();
    }
    return kept.join(separator);
}

// A text of the message file around a value; nothing without the value.
QString labelled(QStringView key, const QString& value)
{
    return value.trimmed().isEmpty() ? QString() : programText(key).arg(value.trimmed());
}

// "2710385993020" by {1, 2, 2} is "2 71 03 85993020".
QString inGroups(QString digits, std::initializer_list<int> sizes)
{
    QStringList groups;
    for (const int size : sizes) {
        groups << digits.left(size);
        digits.remove(0, size);
    }
    return joined(groups << digits, " ");
}

template <typename Address>
QString postalAddress(const Address& address)
{
    const QString town = joined({address.CodePostal, address.Commune}, " ");
    return joined({address.Rue1, address.Rue2, town}, "\n");
}

// --- Who pays whom, and for when

void describeEmployer(ContenuBulletin& contenu, const F_ETA* site)
{
    if (!parametresPaie().PP_Imp_Entete)
        return;
    const F_PSC& societe = parametresSociete();
    const F_ETA own = site ? *site : F_ETA();
    const auto either = [](const QString& first, const QString& second) {
        return first.trimmed().isEmpty() ? second : first;
    };
    const QString siret = either(own.ET_SIREN.text() + own.ET_NIC.text(), societe.PS_Siret);
    const QString activity = either(either(own.ET_CodeNAF2008, own.ET_APE),
                                    either(societe.PS_CodeNAF2008, societe.PS_Ape));

    contenu.employeur = societe.PS_Raison;
    contenu.adresseEmployeur = either(postalAddress(own.ET_Adr), postalAddress(societe.PS_Adr));
    contenu.immatriculation =
        joined({labelled(u"BULSIR", inGroups(siret, {3, 3, 3})), labelled(u"BULAPE", activity),
                labelled(u"BULURS", own.No_Cotisant)},
               "  ·  ");
}

QString agreementOf(SalarieEnPaie& salarie, const F_ETA* site)
{
    ShortString<10> code = salarie.fiche.FP_Affectation2_Convention.Convention;
    if (code.text().isEmpty() && site)
        code = site->CO_Convention;
    if (code.text().isEmpty())
        return programText(u"BULCDT");
    const auto conventions = salarie.donnees.file<F_COL>();
    PrepareCleConvention(*conventions, code);
    return found(SCHERCHER(conventions, 1)) ? conventions->CO_Intitule.text() : code.text();
}

// Until the number is entered, the record holds the digits that it guessed from the civil status.
QString socialSecurityNumber(const F_RENSSAL& fiche)
{
    constexpr int fullLength = 13;
    const QString number = fiche.FP_Secu_.Numero.text().remove(' ');
    if (number.size() < fullLength)
        return {};
    return inGroups(number + fiche.FP_Secu_.Cle.text(), {1, 2, 2, 2, 3, 3});
}

void describeSituation(ContenuBulletin& contenu, SalarieEnPaie& salarie, const F_ETA* site)
{
    const F_RENSSAL& fiche = salarie.fiche;
    const auto& poste = fiche.FP_Affectation_;
    const auto& presence = fiche.FP_Societe_;
    const DayNumber left = presence.DateDepart <= contenu.fin ? DayNumber(presence.DateDepart) : 0;
    const DayNumber seniority =
        presence.DateAnciennete != presence.DateDEmbauche ? DayNumber(presence.DateAnciennete) : 0;
    const auto amount = [&](int cumul) {
        const double value = salarie.cumul(cumul).Intermediaire;
        return value == 0 ? QString() : formatAmount(value);
    };

    const std::pair<QStringView, QString> mentions[] = {
        {u"BULMAT", salarie.salarie->SA_Matricule},
        {u"BULNIR", socialSecurityNumber(fiche)},
        {u"BULEMP", poste.EmploiOccupe},
        {u"BULCLA",
         joined({poste.Qualification, labelled(u"BULNIV", poste.Niveau),
                 labelled(u"BULCOE", poste.Coefficient), labelled(u"BULIND", poste.Indice)},
                ", ")},
        {u"BULENT",
         joined({FormateDate(presence.DateDEmbauche), labelled(u"BULANC", FormateDate(seniority))},
                " ")},
        {u"BULSOR", FormateDate(left)},
        {u"BULHOR", joined({labelled(u"BULHEU", amount(Cumul::HeuresPeriode)),
                            labelled(u"BULTAU", amount(Cumul::SalaireHoraire))},
                           ", ")},
        {u"BULCCN", agreementOf(salarie, site)},
    };
    auto place = contenu.situation.begin();
    for (const auto& [key, value] : mentions) {
        if (!value.trimmed().isEmpty())
            *place++ = {programText(key), value.trimmed()};
    }
}

void describeEmployee(ContenuBulletin& contenu, const F_RENSSAL& fiche)
{
    const auto& identite = fiche.FP_Identite_;
    contenu.salarie = joined(
        {LibelleCodeTable(tableCivilites, identite.Civilite + 1), identite.Prenom, identite.Nom},
        " ");
    contenu.adresseSalarie = postalAddress(fiche.FP_ChoixAdresse ? fiche.FP_Adr2_ : fiche.FP_Adr_);

    const auto& salaire = fiche.FP_Salaire_;
    contenu.debut = salaire.DebutPeriodePaie;
    contenu.fin = salaire.FinPeriodePaie;
    contenu.mois = QLocale(QLocale::French).toString(toQDate(contenu.fin), u"MMMM yyyy");

    const QString currency = parametresPaie().PP_MonnaieTenuePaie.Code;
    contenu.monnaie = currency == "EUR" ? "€" : currency;
}

// --- The lines

std::map<int, QStringList> computedComments(SalarieEnPaie& salarie)
{
    const int numero = salarie.salarie->SA_No_Salarie;
    const auto commentaires = salarie.donnees.file<F_HCOM>();
    PrepareCleHistoCommentaire(*commentaires, numero, 0, DateSansFin, 0, 1);
    std::map<int, QStringList> comments;
    for (const F_HCOM& comment : recordsFromKey(commentaires, 1)) {
        if (comment.SA_No_Salarie != numero)
            break;
        comments[comment.HM_CodeRubrique] = {comment.HM_Commentaire1, comment.HM_Commentaire2};
    }
    return comments;
}

void addText(std::vector<LigneImprimee>& lignes, LigneImprimee::Genre genre, const QString& text)
{
    if (!text.trimmed().isEmpty())
        lignes.push_back({.genre = genre, .libelle = text.trimmed()});
}

LigneImprimee lineOf(const F_RUB& rubrique, const LigneBulletin& ligne)
{
    const auto shown = [&](Element element) -> double {
        const bool printed = ligne.has(element) && operandeDeRubrique(rubrique, element).flags &
                                                       IndicateurElement::Totalise;
        return printed ? ligne.valeur(element).get() : 0;
    };
    const bool isTotal = rubrique.RU_Formule == FormuleTotal;
    LigneImprimee line{.genre = isTotal ? LigneImprimee::SousTotal : LigneImprimee::Rubrique,
                       .code = rubrique.RU_Rubrique,
                       .libelle = rubrique.RU_Intitule,
                       .nombre = shown(Element::Nombre),
                       .base = shown(Element::Base),
                       .taux = shown(Element::TauxSalarial),
                       .tauxPatronal = shown(Element::TauxPatronal),
                       .montantPatronal = shown(Element::MontantPatronal)};
    (rubrique.RU_gain ? line.gain : line.retenue) = shown(Element::MontantSalarial);
    // A relief lowers what the employer pays.
    if (rubrique.RU_gain && line.montantPatronal != 0)
        line.montantPatronal = -line.montantPatronal;
    return line;
}

bool isPrinted(const F_RUB& rubrique, const LigneImprimee& line)
{
    if (rubrique.RU_imprimable == ImprimeeSiNonNulle)
        return line.gain != 0 || line.retenue != 0 || line.montantPatronal != 0;
    return rubrique.RU_imprimable != NonImprimee;
}

// The items of one type, then their total unless the plan ends them with one of its own.
void addItems(std::vector<LigneImprimee>& lignes, SalarieEnPaie& salarie, TypeRubrique type,
              const std::map<int, QStringList>& comments)
{
    double gains = 0;
    double employer = 0;
    bool totalled = false;
    for (const F_RUB* rubrique : salarie.donnees.rubriquesActives()) {
        const LigneBulletin ligne(salarie.bulletin, *rubrique);
        if (rubrique->RU_type != type || !ligne || !ligne.estActive())
            continue;
        const LigneImprimee line = lineOf(*rubrique, ligne);
        if (!isPrinted(*rubrique, line))
            continue;
        lignes.push_back(line);
        if (const auto own = comments.find(line.code); own != comments.end()) {
            for (const QString& text : own->second)
                addText(lignes, LigneImprimee::Commentaire, text);
        }
        if (rubrique->RU_imprimable == Commentaire)
            continue;
        totalled = line.genre == LigneImprimee::SousTotal;
        gains += totalled ? 0 : line.gain - line.retenue;
        employer += totalled ? 0 : line.montantPatronal;
    }
    if (totalled || type == RubriqueNet)
        return;

    const auto rounded = [](double amount) {
        return ArrondiDecimales(parametresPaie().PP_NbDecimales_Montant, amount);
    };
    const bool gross = type == RubriqueBrut;
    lignes.push_back({.genre = LigneImprimee::SousTotal,
                      .libelle = programText(gross ? u"BULBRU" : u"BULCOT"),
                      .gain = gross ? rounded(gains) : 0,
                      .retenue = gross ? 0 : rounded(-gains),
                      .montantPatronal = rounded(employer)});
}

// What counts as gross pay and was received in kind: without this line the net would not add up.
void addBenefitsReceived(std::vector<LigneImprimee>& lignes, SalarieEnPaie& salarie)
{
    double received = 0;
    for (const F_RUB* rubrique : salarie.donnees.rubriquesActives()) {
        const LigneBulletin ligne(salarie.bulletin, *rubrique);
        if (rubrique->RU_type != RubriqueBrut || !ligne || !ligne.estActive() ||
            sensDuCumul(*rubrique, Cumul::AvantagesEnNature) == 0 ||
            sensDuCumul(*rubrique, Cumul::NetAPayer) != 0)
            continue;
        const LigneImprimee line = lineOf(*rubrique, ligne);
        received += isPrinted(*rubrique, line) ? line.gain - line.retenue : 0;
    }
    if (received != 0)
        lignes.push_back({.genre = LigneImprimee::Rubrique,
                          .libelle = programText(u"BULAVN"),
                          .retenue = received});
}

QString datesOf(DayNumber from, DayNumber to)
{
    return from == to ? programText(u"BULLE").arg(FormateDate(from))
                      : programText(u"BULDU").arg(FormateDate(from), FormateDate(to));
}

// The dates of leave and absences, which the amounts alone do not give.
QStringList eventsOf(SalarieEnPaie& salarie, Periode periode)
{
    QStringList events;
    std::set<DayNumber> ends;
    for (const F_GHRSAL& event :
         evenementsValides(salarie.donnees.file<F_GHRSAL>(), salarie.salarie->SA_No_Salarie,
                           periode.debut, periode.fin)) {
        const F_GHR* nature = salarie.donnees.nature(event.NE_CodeNature);
        if (!nature || !agitSurLeBulletin(nature) || estAnnule(event) || estGenere(event))
            continue;
        events << joined({nature->NE_Intitule,
                          event.EV_Valeur == 0 ? QString() : formatAmount(event.EV_Valeur)},
                         " : ") +
                      ", " + datesOf(event.EV_PeriodeDebut, event.EV_PeriodeFin);
        if (nature->NE_ImprimableBulletin)
            ends.insert(event.EV_PeriodeFin);
    }
    // The calculation copies the dates of leave events to the record, where others may be typed.
    const auto& conges = salarie.fiche.FP_Conges_;
    for (const auto& [from, to] : {Periode{conges.DateDebutConges1, conges.DateFinConges1},
                                   Periode{conges.DateDebutConges2, conges.DateFinConges2},
                                   Periode{conges.DateDebutConges3, conges.DateFinConges3}}) {
        if (from != 0 && from <= periode.fin && to >= periode.debut && !ends.contains(to))
            events << programText(u"BULCP") + ' ' + datesOf(from, to);
    }
    return events;
}

void addNotes(ContenuBulletin& contenu, SalarieEnPaie& salarie)
{
    QStringList notes =
        eventsOf(salarie, {std::max<DayNumber>(contenu.debut, premierJourAPayer(salarie.fiche)),
                           contenu.fin});
    for (const auto& comment : salarie.fiche.FP_Commentaire)
        notes << comment.Texte;
    notes << salarie.fiche.FP_Commentaire03;
    if (joined(notes, {}).isEmpty())
        return;
    addText(contenu.lignes, LigneImprimee::TitreDesNotes, programText(u"BULINF"));
    for (const QString& note : notes)
        addText(contenu.lignes, LigneImprimee::Note, note);
}

// --- The foot

// The month joins the quarter and the year only when it is closed.
double totalOf(const TValeursPeriodes& cumul, int period)
{
    const double earlier = period == DeLAnnee      ? cumul.Annee.get()
                           : period == DuTrimestre ? cumul.Trimestre.get()
                                                   : 0;
    return earlier + cumul.Mois + cumul.Intermediaire;
}

QString paymentOf(const F_RENSSAL& fiche, double net)
{
    if (net <= 0)
        return programText(u"BULRIE");
    const auto& salaire = fiche.FP_Salaire_;
    const auto& modes = parametresPaie().PP_ModePAiement;
    const QString mode =
        salaire.ModeDePayement < modes.size() ? modes[salaire.ModeDePayement].text() : QString();
    return joined(
        {labelled(u"BULPAY", FormateDate(salaire.DateDePaie)), labelled(u"BULPAR", mode.toLower())},
        "  ·  ");
}

void describeTotals(ContenuBulletin& contenu, const SalarieEnPaie& salarie)
{
    const F_PAI& pai = parametresPaie();
    contenu.netAPayer = salarie.cumul(Cumul::NetAPayer).Intermediaire;
    contenu.paiement = paymentOf(salarie.fiche, contenu.netAPayer);
    contenu.netEnLettres = SOMLET_MontantEnLettres(
        contenu.netAPayer, {.decimales = pai.PP_NbDecimales_Montant,
                            .monnaies = pai.PP_MonnaieTenuePaie.Intitule.text().toLower(),
                            .centiemes = pai.PP_CentiemeMonnaie.text().toLower(),
                            .prefixe = contenu.netAPayer < 0 ? programText(u"BULNEG") : QString()});

    const std::pair<QStringView, int> columns[] = {
        {u"BULCU1", Cumul::HeuresRemunerees},      {u"BULCU2", Cumul::Brut},
        {u"BULCU3", Cumul::PlafondSalarie},        {u"BULCU4", Cumul::CotisationsSalariales},
        {u"BULCU5", Cumul::CotisationsPatronales}, {u"BULCU6", Cumul::CoutTotal},
        {u"BULCU7", Cumul::NetImposable}};
    std::ranges::transform(columns, contenu.cumuls.begin(), [&](const auto& column) {
        const TValeursPeriodes cumul = salarie.cumul(column.second);
        return CumulImprime{programText(column.first), cumul.Intermediaire,
                            totalOf(cumul, DeLAnnee)};
    });

    const auto month = [&](int numero) { return totalOf(salarie.cumul(numero), DuMois); };
    const SoldeConges solde = soldeDesConges(salarie);
    contenu.congesAcquis = month(Cumul::CongesAcquis);
    contenu.congesPris = month(Cumul::CongesPris);
    // A remainder of the computation would print as -0,00.
    contenu.congesEnCours = ArrondiDecimales(2, solde.enCours);
    contenu.congesRestants = ArrondiDecimales(2, solde.restants);

    for (std::size_t zone = 0; zone < contenu.zonesLibres.size(); ++zone) {
        if (const int numero = pai.PP_BUL_Cst_ZonesLibres[zone])
            contenu.zonesLibres[zone] = {
                pai.PP_BUL_Titre_ZonesLibre[zone],
                formatAmount(totalOf(salarie.cumul(numero), pai.PP_BUL_Periode_ZonesLibres[zone]))};
    }
}

} // namespace

ContenuBulletin composeBulletin(SalarieEnPaie& salarie)
{
    ContenuBulletin contenu;
    const F_RENSSAL& fiche = salarie.fiche;
    const F_ETA* site = salarie.donnees.etablissement(salarie.salarie->ET_Etablissement);
    describeEmployer(contenu, site);
    describeEmployee(contenu, fiche);
    describeSituation(contenu, salarie, site);

    const auto comments = computedComments(salarie);
    for (const TypeRubrique type : {RubriqueBrut, RubriqueCotisation})
        addItems(contenu.lignes, salarie, type, comments);
    addBenefitsReceived(contenu.lignes, salarie);
    addItems(contenu.lignes, salarie, RubriqueNet, comments);
    addNotes(contenu, salarie);

    describeTotals(contenu, salarie);
    return contenu;
}

} // namespace ravo
