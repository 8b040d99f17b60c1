#include "core/payroll/documents/hiring_declaration.h"

#include "core/datamodel/company/shared_identity.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/system_record.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <QSet>

namespace ravo {
namespace {

using Zones = F_SALIV_E::T_EM_;

constexpr int longueurDuNom = 13;
constexpr int longueurDuSite = 32;
constexpr int longueurDeLAdresse = 39;
constexpr int heureParDefaut = 8 * 60;
constexpr Byte dureeMensuelle = 1;
constexpr Byte contratADureeDeterminee = 1;
constexpr Byte etrangere = 2; // DUE_CatNationalite
constexpr QStringView separateurs = u" \"'()*+,-./:;<=>[\\]_";

QString capitals(const QString& text, int length)
{
    return foldText(text.trimmed().left(length));
}

QString joined(const QString& first, const QString& second)
{
    return (first.trimmed() + ' ' + second.trimmed()).trimmed();
}

QString digits(const QString& text)
{
    constexpr int telephone = 10;
    QString kept = text;
    kept.removeIf([](QChar c) { return !c.isDigit(); });
    return kept.left(telephone);
}

template <typename Target, typename Address>
void copyAddress(Target& to, const Address& from)
{
    to.adr = foldText(joined(from.Rue1, from.Rue2)).left(longueurDeLAdresse);
    to.CodePostal = from.CodePostal;
    to.commune = foldText((from.Commune.isBlank() ? from.BureauDistributeur : from.Commune).text());
}

// What the declaration has the beginning of, unless something else was typed there.
QString whole(const QString& declared, const QString& known, int length)
{
    const QString text = foldText(known.trimmed());
    return declared.trimmed() == text.left(length).trimmed() ? text : declared;
}

// Known to the month, or to the year.
DayNumber birthDate(const F_RENSSAL& fiche)
{
    enum Precision { MoisConnu = 1, JourConnu = 2, AnneeConnue = 3 };
    const int precision = fiche.FP_InfoDateDeNaissance;
    const DayNumber date = fiche.FP_Naissance_.Date;
    if (date == 0 || precision < MoisConnu || precision > AnneeConnue)
        return date;
    const CalendarDate known = DateDepuisJour(date);
    return JourDepuisDate(precision == JourConnu ? known.jour : 1,
                          precision == MoisConnu ? known.mois : 1, known.annee);
}

std::optional<F_TAB> tableEntry(int type, const ShortString<10>& code)
{
    const auto tables = openFile<F_TAB>();
    if (code.isEmpty() || !TABLE_ChercheCode(tables, type, code))
        return std::nullopt;
    return *tables;
}

// Its name and address, over the two zones of the declaration.
TexteCoupe serviceDeSante(const F_ETA& site)
{
    constexpr int length = 46;
    const auto& service = site.ET_MedecineTrav_;
    const auto [name, rest] = coupeAuMot(foldText(joined(service.nom, service.adresse)), length);
    return {name, joined(rest, foldText(joined(service.CodePostal, service.commune))).left(length)};
}

// The company's name in 14 characters.
QString issuer()
{
    QString name = parametresSociete().PS_Raison;
    name.removeIf([](QChar c) { return c == ' ' || c == '\'' || c == u'’'; });
    return foldText(name.left(14));
}

// In minutes, at which he is to begin on that day (article R1221-1 of the labour code asks for it).
int heureDeDebut(ContexteEvaluation& contexte, DayNumber jour)
{
    for (const Poste& poste : postesTravailles(contexte, {jour, jour}, PostesConnus::CommePrevu)) {
        if (!poste.commePrevu && poste.debut != poste.fin)
            return poste.debut;
    }
    const HeuresPrevues prevues(contexte, {jour, jour});
    const THorairesJour horaires = prevues.jourModele(jour).horaires;
    const bool dit = horaires.DebutTrav != horaires.FinTrav && prevues(jour) > 0;
    return dit && !prevues.selonLeContrat(jour) ? int(horaires.DebutTrav) : heureParDefaut;
}

} // namespace

TexteCoupe coupeAuMot(const QString& texte, int limit)
{
    if (texte.size() <= limit)
        return {texte};
    const auto isSeparator = [](QChar c) { return separateurs.contains(c); };
    // A word that ends at the limit fits: the separator after it may stand beyond.
    qsizetype cut = -1;
    for (qsizetype i = 0; i < texte.size(); ++i) {
        if (isSeparator(texte[i]) && (i <= limit || cut < 0))
            cut = i;
    }
    if (cut < 0)
        return {texte};
    const QString debut = texte.left(cut < limit ? cut + 1 : cut);
    return {debut, texte.mid(debut.size()).trimmed()};
}

bool DeclarationEmbauche::load()
{
    constexpr int complet = 13;
    if (!DocumentConserve::load())
        return false;
    Zones& zones = image.EM_;
    if (zones.DUE_CatNationalite != 0)
        zones.DUE_CatNationalite = etrangere;
    if (zones.DUE_SecuSociale.text().trimmed().size() < complet)
        zones.DUE_SecuSociale.clear();
    return true;
}

// A first hiring may have been put off since.
bool DeclarationEmbauche::estDuDernierSejour() const
{
    const F_RENSSAL& fiche = dossier.fiche();
    const DayNumber embauche =
        sejourDu(fiche, image.EM_.DUE_DatePrevisibleEmbauche).FP_Societe_.DateDEmbauche;
    return embauche == 0 || embauche == fiche.FP_Societe_.DateDEmbauche;
}

void DeclarationEmbauche::compute(bool nouveau)
{
    if (!nouveau)
        return;
    image = {};
    setDate(DonneDateDeTravail());
    declareEmployer();
    declareEmployee();
    declareContract();
}

void DeclarationEmbauche::declareEmployer()
{
    const F_PSC& societe = parametresSociete();
    const F_ETA& site = dossier.etablissement();
    Zones& zones = image.EM_;
    zones.NomSoussigne = societe.PS_NomResponsable;
    zones.LieuAttestation = site.ET_Adr.Commune;
    zones.DUE_Lieu = site.ET_Adr.Commune;
    zones.DUE_Date = DonneDateDeTravail();
    zones.DUE_IdentifiantEmetteur = issuer();
    zones.DUE_CodeEtablissement = site.ET_Code;
    zones.DUE_SiretEtab = site.ET_SIREN.text() + site.ET_NIC.text();
    zones.DUE_CodeNAF2008 = codeAPE(site);
    zones.DUE_NomEtab = capitals(site.ET_Intitule, longueurDuSite);
    copyAddress(zones.DUE_Etab_, site.ET_Adr);
    zones.DUE_TelephoneEtab = digits(site.ET_Adr.Telephone1);
    zones.DUE_telecopie = digits(site.ET_Adr.Fax);
    zones.DUE_ActivitePrincipaleEtab = capitals(site.ET_Activite, 36);

    zones.DUE_Contact = societe.PS_CodeContactResponsable;
    const auto contacts = openFile<F_CONTACT>();
    PrepareCleContact(contacts, zones.DUE_Contact);
    if (!zones.DUE_Contact.isEmpty() && found(SCHERCHER(contacts, 1)))
        zones.DUE_EMail = contacts->CNT_Mel;

    // A small company shares one, whether the establishment names it or not.
    if (!dossier.aUnServiceDeSantePartage(site.ET_MedecineTrav_Externe))
        return;
    zones.DUE_MedecineTravExterne = 1;
    zones.DUE_CodeMedecineTrav = foldText(site.ET_MedecineTrav_.code.text());
    const TexteCoupe service = serviceDeSante(site);
    zones.DUE_NomMedecineTrav = service.debut;
    zones.DUE_AdrMedecineTrav = service.suite;
}

void DeclarationEmbauche::declareEmployee()
{
    const F_RENSSAL& fiche = dossier.fiche();
    const auto& identite = fiche.FP_Identite_;
    Zones& zones = image.EM_;
    zones.DUE_civilite = identite.Civilite;
    zones.DUE_sexe = std::min<Byte>(identite.Civilite, 1);
    zones.DUE_NomDeNaissance = capitals(nomDeNaissance(identite), longueurDuNom);
    if (!identite.NomJeuneFille.isBlank())
        zones.DUE_NomMarital = capitals(identite.Nom, longueurDuNom);
    zones.DUE_Prenoms = foldText(joined(identite.Prenom, identite.Prenom2));
    zones.DUE_SecuSociale = numeroSecuEtCle(fiche).remove(' ');
    zones.DUE_DateDeNaissance = birthDate(fiche);
    zones.DUE_PaysNaissance = fiche.FP_CodePays;
    const QString departement = departementDeNaissance(fiche);
    zones.DUE_DepartementNais = departement.isEmpty() ? QString() : ('0' + departement).left(3);
    zones.DUE_CommuneOuPaysNais = foldText(fiche.FP_Naissance_.Commune.text());
    copyAddress(zones.DUE_Sal_, fiche.FP_Adr_);

    const QString nation = QString::number(fiche.FP_.Nation).rightJustified(3);
    if (const std::optional<F_TAB> nationality = tableEntry(TypeTable::Nationalite, nation)) {
        const bool french = nationality->TA_CodeBilanSocial == "L";
        zones.DUE_CatNationalite = french ? 0 : etrangere;
        if (!french)
            zones.DUE_NomNationalite = capitals(nationality->TA_Intitule, 24);
    }
}

void DeclarationEmbauche::declareContract()
{
    const F_RENSSAL& fiche = dossier.fiche();
    const auto& contrat = fiche.FP_Contrat_;
    Zones& zones = image.EM_;
    zones.DUE_DatePrevisibleEmbauche = fiche.FP_Societe_.DateDEmbauche;
    zones.DUE_EffEtab_AvantLEmbauche = effectifAvantEmbauche();
    zones.DUE_1erSalarieEtab = embauchesAvantLui().empty();
    zones.DUE_Devise = 1;
    if (contrat.FinPeriodeEssai != 0)
        zones.DUE_DureePeriodeDEssai =
            std::max(0, daysBetween(zones.DUE_DatePrevisibleEmbauche, contrat.FinPeriodeEssai) + 1);
    zones.DUE_ChoixDureeDuTravail = dureeMensuelle;
    zones.DUE_NatureContrat = natureDuContrat(fiche);
    if (const auto nature = tableEntry(TypeTable::NatureContrat, zones.DUE_NatureContrat))
        zones.DUE_ContratCDD = nature->TA_NatureDeContrat;
    if (zones.DUE_ContratCDD == contratADureeDeterminee)
        zones.DUE_DateFinContrat =
            contrat.DateFint != 0 ? contrat.DateFint : fiche.FP_Societe_.DateDepart;

    if (const auto function =
            tableEntry(TypeTable::FonctionEntreprise, fiche.FP_CodeFctEntreprise)) {
        const QString linked = function->TA_Variable.CodeTableLiee.text().trimmed();
        if (linked.size() == 2 && linked[0].isDigit() && linked[1].isDigit())
            zones.DUE_NatureEmploiQualif = codeDeTableComplet(TypeTable::CodeCerfa, linked);
    }
    ContexteEvaluation contexte(dossier);
    zones.DUE_HeurePrevisibleEmbauche = heureDeDebut(contexte, zones.DUE_DatePrevisibleEmbauche);
    zones.DUE_DureeTravailMensuelle = int(heuresDuContrat());
    // By his contract: he has no payslip yet.
    const int pay = cumulDuSalaire(fiche.FP_Salaire_.Type);
    ValeursDuContrat agreed = readValeursDuContrat(*contexte.cumuls, fiche.FP_Salaire_.Type);
    if (const Operand* salaire = agreed.operande(pay)) {
        const double amount = CALCCST_CalculUneConstante(contexte, *salaire);
        const double times = pay == Cumul::SalaireHoraire
                                 ? CALCCST_CalculUneConstante(contexte, agreed.salaire.HoraireBase)
                                 : 1;
        zones.DUE_SalaireBrutMensuel = Operand::ofValue(ArrondiDecimales(2, amount * times));
    }
}

// Whoever was hired in his establishment before that day, and whom his contract and function count,
// as he was on its eve. He may have had a former stay himself.
std::vector<F_RENSSAL> DeclarationEmbauche::embauchesAvantLui() const
{
    QSet<QString> counted;
    QSet<QString> excluded;
    for (const F_TAB& entry : records(openFile<F_TAB>(), 1)) {
        if (entry.TA_TypeTable == TypeTable::NatureContrat && entry.TA_CompterDansDUE)
            counted << entry.TA_Code;
        if (entry.TA_TypeTable == TypeTable::FonctionEntreprise &&
            entry.TA_Variable.CodeTableLiee.text().startsWith('7'))
            excluded << entry.TA_Code;
    }
    const DayNumber hiring = image.EM_.DUE_DatePrevisibleEmbauche;
    const auto personnel = openFile<F_RENSSAL>();
    std::vector<F_RENSSAL> before;
    for (const F_SAL& colleague : records(openFile<F_SAL>(), 1)) {
        PrepareCleFichePersonnel(personnel, colleague.SA_No_Salarie);
        if (!found(SCHERCHER(personnel, 1)))
            continue;
        const F_RENSSAL then = ficheAuJour(*personnel, addDays(hiring, -1));
        if (then.FP_Societe_.DateDEmbauche != 0 &&
            then.FP_Etab_.Code == dossier.etablissement().ET_Code &&
            counted.contains(natureDuContrat(then)) &&
            !excluded.contains(then.FP_CodeFctEntreprise))
            before.push_back(then);
    }
    return before;
}

int DeclarationEmbauche::effectifAvantEmbauche() const
{
    const DayNumber hiring = image.EM_.DUE_DatePrevisibleEmbauche;
    return int(std::ranges::count_if(embauchesAvantLui(), [=](const F_RENSSAL& then) {
        return estPresent(then.FP_Societe_, hiring);
    }));
}

double DeclarationEmbauche::heuresDuContrat() const
{
    ContexteEvaluation contexte(dossier);
    const F_CUMSAL* hours = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HoraireContrat);
    return hours ? CALCCST_CalculUneConstante(contexte, hours->VB_.ElementCum) : 0;
}

bool DeclarationEmbauche::nommeLeServiceDe(const F_ETA& site) const
{
    const TexteCoupe service = serviceDeSante(site);
    return image.EM_.DUE_NomMedecineTrav == service.debut &&
           image.EM_.DUE_AdrMedecineTrav == service.suite;
}

DeclarationEmbauche::TextesEntiers DeclarationEmbauche::textesEntiers() const
{
    const Zones& zones = image.EM_;
    const F_ETA& site = dossier.etablissement();
    const F_RENSSAL& fiche = dossier.fiche();
    const auto address = [](const QString& declared, const auto& known) {
        return whole(declared, joined(known.Rue1, known.Rue2), longueurDeLAdresse);
    };
    return {
        .nomDeNaissance =
            whole(zones.DUE_NomDeNaissance, nomDeNaissance(fiche.FP_Identite_), longueurDuNom),
        .nomDEpouse = whole(zones.DUE_NomMarital, fiche.FP_Identite_.Nom, longueurDuNom),
        .adresse = address(zones.DUE_Sal_.adr, fiche.FP_Adr_),
        .etablissement = whole(zones.DUE_NomEtab, site.ET_Intitule, longueurDuSite),
        .adresseDuSite = address(zones.DUE_Etab_.adr, site.ET_Adr),
    };
}

double DeclarationEmbauche::salaireMensuel() const
{
    ContexteEvaluation contexte(dossier);
    const Periode month = SocieteCourante->DonnePAI().DonneMoisDePaie();
    contexte.debutPeriode = month.debut;
    contexte.dateDePaie = contexte.finPeriode = month.fin;
    return CALCCST_CalculUneConstante(contexte, image.EM_.DUE_SalaireBrutMensuel);
}

QStringList zonesManquantes(const F_SALIV_E& declaration)
{
    const Zones& zones = declaration.EM_;
    const std::pair<const char*, bool> required[] = {
        {"DUEM01", !zones.DUE_IdentifiantEmetteur.isBlank()},
        {"DUEM02", !zones.DUE_SiretEtab.isBlank()},
        {"DUEM03", !zones.DUE_NomEtab.isBlank()},
        {"DUEM04", !zones.DUE_CodeNAF2008.isBlank()},
        {"DUEM05", !zones.DUE_Etab_.adr.isBlank()},
        {"DUEM06", !zones.DUE_Etab_.CodePostal.isBlank()},
        {"DUEM07", !zones.DUE_Etab_.commune.isBlank()},
        {"DUEM08", !zones.DUE_NomDeNaissance.isBlank()},
        {"DUEM09", !zones.DUE_Prenoms.isBlank()},
        {"DUEM10", zones.DUE_DateDeNaissance != 0},
        {"DUEM11", !zones.DUE_CommuneOuPaysNais.isBlank()},
        {"DUEM12", zones.DUE_DatePrevisibleEmbauche != 0},
        {"DUEM13", zones.DUE_HeurePrevisibleEmbauche != 0},
        // A service that nobody named is the one of the establishment's district.
        {"DUEM14", !zones.DUE_MedecineTravExterne || zones.DUE_NomMedecineTrav.isBlank() ||
                       !zones.DUE_CodeMedecineTrav.isBlank()},
    };
    QStringList missing;
    for (const auto& [label, filled] : required) {
        if (!filled)
            missing << programText(QString::fromLatin1(label));
    }
    return missing;
}

} // namespace ravo
