// The unemployment certificate.
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/documents/final_settlement.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "core/payroll/documents/work_certificate.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/fund_slots.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/stays.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/documents/certificate_screens.h"
#include "toolkit/common/computed_texts.h"

namespace ravo {
namespace {

class EcranChomage : public EcranDuDocument<AttestationChomage> {
public:
    explicit EcranChomage(const F_SAL& salarie) : EcranDuDocument(salarie)
    {
        auto& zones = document_.image.FA_;
        declareSignataire(zones, zones.CodeContact);
        declareTable(5, zones.Sal_12mois_, [](auto& line) {
            return std::array<ValueRef, 8>{line.PeriodeDebut, line.PeriodeFin,  line.DatePaie,
                                           line.NbHeuresTrav, line.NbJours,     line.SalaireBrut,
                                           line.PrecompteASS, line.Observations};
        });
        declareTable(6, zones.Primes_, [](auto& line) {
            return std::array<ValueRef, 5>{line.Nature, line.Debut, line.Fin, line.DatePaie,
                                           line.Montant};
        });
        declareFunds();
        declareHours();
        declareChoices();
        bindComputed();
        onValidate(zones.DernierJour, [this](FieldCall& call) {
            noteSaisie(call);
            return Answer::Yes;
        });
    }

private:
    enum Champ { Caisse = 101, Indemnite = 129 };
    static constexpr int motifAutre = 2;
    static constexpr int qualiteAutre = 7;
    static constexpr int statutAutre = 13;
    static constexpr int groupeCaisses = 221;
    static constexpr int tableStatuts = 170;
    static constexpr int tableQualites = 171;
    static constexpr int tableMotifsHoraire = 174;
    static constexpr int tableIndemnites = 6224;
    static constexpr int tableCaisses = 6225;
    static constexpr int caisseSpeciale = 5; // among them
    static constexpr int oneLine = 85;       // characters of what the certificate specifies

    struct CaisseImprimee {
        QString genre, nom, adresse, affiliation;
    };

    int masque() const override { return 10; }
    // Up to the wages, then what the end of the contract gives; without the lines that have nothing
    // to say for him.
    std::vector<Blocs> parties() const override
    {
        const auto& zones = document_.image.FA_;
        const std::pair<int, bool> ofSome[] = {
            {7, zones.DateNotification != 0 || !statuts_.isEmpty()},
            {8, isFilled(zones.Preavis_)},
            {9, isFilled(zones.Preavis_NonEffecPaye_)},
            {10, isFilled(zones.Preavis_NonEffecNPaye_)},
            {11, zones.HoraireAnnuelInteresse != 0 || zones.HoraireAnnuelEtablissement != 0},
            {13, !zones.Motif_NonIndem_CongesPayes.isBlank()},
            {14, isFilled(zones.DernierMois_) || zones.SalairesBruts != 0},
            {15, zones.Indem_Preavis != 0 || zones.MontantAssedic != 0},
            {6, enFichier() || zones.Total_IndemRupture != 0}};
        Blocs contract{1, 12, 4, 5};
        Blocs end{2, 18, 16, 17, 3};
        for (const auto& [bloc, holds] : ofSome)
            (bloc >= 7 && bloc <= 11 ? contract : end).set(bloc, holds);
        return {contract, end};
    }
    static bool isFilled(const auto& periode) { return periode.Debut != 0 || periode.Fin != 0; }
    // On a farm he is known by that of its own scheme.
    QString numeroDAssure() const override
    {
        const auto& msa = document_.image.FA_.MatriculeMSA;
        return msa.isBlank() ? EcranDuDocument::numeroDAssure() : msa.text();
    }
    QString dateManquante() const override
    {
        return document_.image.FA_.DernierJour == 0 ? programText(u"DOCJOU") : QString();
    }
    QStringList manques() const override
    {
        const F_RENSSAL fiche = document_.sejour();
        QStringList missing;
        if (fiche.FP_Societe_.DateDepart == 0)
            missing << programText(u"DOCMDP");
        if (document_.image.FA_.EmploiExerce.isBlank() &&
            fiche.FP_Affectation_.EmploiOccupe.isBlank())
            missing << programText(u"DOCMEP");
        QStringList strangers;
        for (const CaisseImprimee& fund : readFunds()) {
            if (fund.affiliation.trimmed().isEmpty() && !strangers.contains(fund.nom))
                strangers << fund.nom;
        }
        if (!strangers.isEmpty())
            missing << programText(u"DOCMAF").arg(strangers.join(", "));
        return missing;
    }

    void declareFunds()
    {
        onValidate(Caisse, [](FieldCall& call) {
            if (!call.zoom() && !call.changed())
                return Answer::Yes;
            return saisieCaisse(call) ? Answer::YesRedisplay : Answer::No;
        });
        bindTexts(*this, groupeCaisses, [this](int number) {
            const std::optional<F_KES> fund = readCaisse(fundCodes()[number - 1]);
            return fund ? fund->KE_Intitule1.text() : QString();
        });
    }

    // In the order of choice list 6225.
    std::array<int, 6> fundCodes() const
    {
        const auto& zones = document_.image.FA_;
        return {zones.OrganismeRecouvrement,
                zones.ARRCO,
                zones.AGIRC,
                zones.AutreRetraite,
                zones.CodeCaisseSSSpeciale,
                zones.CodeCaisseCongesPayes};
    }

    // An establishment may have its own address and number at a fund, and the employee a number of
    // his own.
    std::vector<CaisseImprimee> readFunds() const
    {
        std::vector<CaisseImprimee> funds;
        const std::vector<F_RATTACHEMENTCAISSE> attached = rattachementsDuSalarie(dossier_.fiche());
        for (int rank = 0; const int code : fundCodes()) {
            ++rank;
            const std::optional<F_KES> fund =
                caisseDeLEtablissement(dossier_.etablissement().ET_Code, code);
            const QString genre = LibelleCodeTable(tableCaisses, rank);
            const auto attachment =
                std::ranges::find_if(attached, [code = code](const F_RATTACHEMENTCAISSE& each) {
                    return code != 0 && each.KE_Caisse == code;
                });
            QString sienne = rank == caisseSpeciale
                                 ? document_.image.FA_.NoAffiliaCaisseSSSpeciale.text().trimmed()
                                 : QString();
            if (sienne.isEmpty() && attachment != attached.end())
                sienne = attachment->RC_NumRattachement.text().trimmed();
            if (!fund && !sienne.isEmpty())
                funds.push_back({genre, {}, {}, sienne});
            if (!fund)
                continue;
            const TAdresse& adresse = fund->KE_Adr;
            const QStringList lines{adresse.Rue1, adresse.Rue2, adresse.CodePostal,
                                    adresse.Commune};
            funds.push_back({genre, fund->KE_Intitule1, lines.join(' ').simplified(),
                             sienne.isEmpty() ? fund->KE_No_Affiliation.text() : sienne});
        }
        return funds;
    }

    void readIndemnities()
    {
        indemnities_.clear();
        for (int rank = 0; const IndemniteDeRupture& each : indemnitesDeRupture()) {
            ++rank;
            if (const double amount = document_.image.FA_.*each.zone; amount != 0)
                indemnities_.emplace_back(LibelleCodeTable(tableIndemnites, rank), amount);
        }
    }

    // That period of the annual declaration: whoever came back has a second one, unless only the
    // first was declared.
    void readEmployment(const F_RENSSAL& sejour)
    {
        const auto& das = sejour.FP_DAS_;
        const DayNumber hired = sejour.FP_Societe_.DateDEmbauche;
        const bool second =
            das.DateEntree_2 != 0 && das.DateEntree_2 <= document_.image.FA_.DernierJour;
        employedFrom_ = second ? das.DateEntree_2 : das.DateEntree_1;
        employedUntil_ = second ? das.DateSortie_2 : das.DateSortie_1;
        const DayNumber depart = sejour.FP_Societe_.DateDepart;
        if (employedUntil_ == 0 || employedUntil_ < hired || employedUntil_ == depart)
            employedUntil_ = finDeSonContrat(sejour);
        const bool isOfAnother = employedFrom_ < hired || employedFrom_ > employedUntil_;
        if (hired != 0 && isOfAnother)
            employedFrom_ = hired;
        hired_ = entreeDuSejour(dossier_.fiche(), sejour);
        if (employedFrom_ == hired)
            employedFrom_ = hired_;
    }

    QString publicEmployer() const
    {
        const auto& zones = document_.image.FA_;
        QStringList said;
        if (zones.AutoAssurance)
            said << programText(u"DOCAUT");
        if (!zones.NoConvGestion.isBlank())
            said << programText(u"DOCCVG").arg(zones.NoConvGestion);
        if (zones.AdhesionRegimesParticuliers || zones.DateAdhesion != 0)
            said << programText(u"DOCADH").arg(FormateDate(zones.DateAdhesion)).simplified();
        return said.join(", ");
    }

    // What was typed about the end of the contract, in one sentence.
    QString procedure() const
    {
        const auto& zones = document_.image.FA_;
        const auto dated = [](QStringView text, DayNumber day) {
            return programText(text).arg(FormateDate(day));
        };
        const std::pair<bool, QString> said[] = {
            {zones.EntretienPrealable != 0, dated(u"DOC22", zones.EntretienPrealable)},
            {zones.DateReunionInstances != 0, dated(u"DOC23", zones.DateReunionInstances)},
            {zones.CongeDeReclassement, programText(u"DOC24")},
            {zones.Convention_TRILD, programText(u"DOC25")},
            {zones.DernierJour_TRILD != 0, dated(u"DOC32", zones.DernierJour_TRILD)},
            {zones.RefusInteresse, programText(u"DOC26")},
            {zones.ChomageTotal, programText(u"DOC27")},
            {zones.DateReprise != 0, dated(u"DOC33", zones.DateReprise)},
            {zones.Demande_DDTE, programText(u"DOC28")},
            {zones.Indemnisation.Debut != 0, dated(u"DOC34", zones.Indemnisation.Debut)},
            {zones.Indemnisation.Fin != 0, dated(u"DOC32", zones.Indemnisation.Fin)},
            {zones.AvanceFNGSPercue, programText(u"DOC29")},
            {zones.NiveauQualif != 0, programText(u"DOC30").arg(zones.NiveauQualif)},
            {!zones.CodeAnalytique.isBlank(), programText(u"DOC31").arg(zones.CodeAnalytique)},
        };
        QStringList parts;
        for (const auto& [holds, text] : said) {
            if (holds)
                parts << text;
        }
        return parts.join(", ");
    }

    bool fullTime() const
    {
        const auto& zones = document_.image.FA_;
        return zones.Horaire_Interesse == zones.Horaire_Etab &&
               zones.HoraireAnnuelInteresse == zones.HoraireAnnuelEtablissement;
    }

    Answer changeHours(FieldCall& call)
    {
        if (call.changed() && call.field.donnee.setNumber(call.value.number()))
            document_.motiveHoraire();
        return Answer::YesRedisplay;
    }

    // The establishment's hours are his until others are typed.
    void declareHours()
    {
        auto& zones = document_.image.FA_;
        for (const auto& [all, his] :
             {std::pair(&zones.Horaire_Etab, &zones.Horaire_Interesse),
              {&zones.HoraireAnnuelEtablissement, &zones.HoraireAnnuelInteresse}}) {
            onValidate(*all, [this, his = his](FieldCall& call) {
                if (call.changed() && *his == 0)
                    *his = call.value.number();
                return changeHours(call);
            });
            onValidate(*his, [this](FieldCall& call) { return changeHours(call); });
        }
        enabledIf(zones.MotifDifferenceB, [this] { return !fullTime(); });
        enabledIf(zones.MotifDifferenceS,
                  [this, &zones] { return !fullTime() && zones.MotifDifferenceB == motifAutre; });
    }

    void declareChoices()
    {
        auto& zones = document_.image.FA_;
        onValidate(zones.QualiteEmploi, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(zones.QualiteEmploiAutre,
                  [&zones] { return zones.QualiteEmploi == qualiteAutre; });
        onValidate(zones.StatutInteresse, [](FieldCall&) { return Answer::YesRedisplay; });
        enabledIf(zones.StatutParticulierAutre,
                  [&zones] { return zones.StatutInteresse.test(statutAutre); });
        onValidate(Indemnite, [this](FieldCall& call) {
            if (call.changed())
                document_.corrigeIndemnite(call.field.donnee, call.value.number());
            return Answer::YesRedisplay;
        });
    }

    void bindComputed()
    {
        bind("identite", identite_);
        bind("emploi", emploi_);
        bind("statuts", statuts_);
        bind("qualite", qualite_);
        bind("motifHoraire", motifHoraire_);
        bind("motifDepart", motifDepart_);
        bind("telephone", telephone_);
        bind("contrat", contrat_);
        bind("lieuDeTravail", lieu_);
        bind("entree", hired_);
        bind("debutEmploi", employedFrom_);
        bind("finEmploi", employedUntil_);
        bind("precision", detail_.first);
        bind("precisionTexte", detail_.second);
        const auto& zones = document_.image.FA_;
        bindPeriode("preavis", zones.Preavis_.Debut, zones.Preavis_.Fin);
        bindPeriode("preavisPaye", zones.Preavis_NonEffecPaye_.Debut,
                    zones.Preavis_NonEffecPaye_.Fin);
        bindPeriode("preavisNonPaye", zones.Preavis_NonEffecNPaye_.Debut,
                    zones.Preavis_NonEffecNPaye_.Fin);
        bindPeriode("dernierMois", zones.DernierMois_.Debut, zones.DernierMois_.Fin);
        bind("caisse", fund_.genre);
        bind("caisseNom", fund_.nom);
        bind("caisseAdresse", fund_.adresse);
        bind("caisseAffiliation", fund_.affiliation);
        bind("indemnite", indemnity_.first);
        bind("indemniteMontant", indemnity_.second);
        for (const auto& [name, value] : std::initializer_list<std::pair<const char*, ValueRef>>{
                 {"debut", month_.PeriodeDebut},
                 {"fin", month_.PeriodeFin},
                 {"paie", month_.DatePaie},
                 {"heures", month_.NbHeuresTrav},
                 {"jours", month_.NbJours},
                 {"brut", month_.SalaireBrut},
                 {"precompte", month_.PrecompteASS},
                 {"observations", month_.Observations},
                 {"prime", bonus_.Nature},
                 {"primeDebut", bonus_.Debut},
                 {"primeFin", bonus_.Fin},
                 {"primePaie", bonus_.DatePaie},
                 {"primeMontant", bonus_.Montant}})
            bind(name, value);
        edition_.onLevel(1, lectureDuTableau(months_, [this](const auto& line) { month_ = line; }));
        edition_.onLevel(2,
                         lectureDuTableau(bonuses_, [this](const auto& line) { bonus_ = line; }));
        edition_.onLevel(
            3, lectureDuTableau(indemnities_, [this](const auto& line) { indemnity_ = line; }));
        edition_.onLevel(4,
                         lectureDuTableau(details_, [this](const auto& line) { detail_ = line; }),
                         [this] { return Blocs{detail_.second.size() > oneLine ? 2 : 1}; });
        edition_.onLevel(5, lectureDuTableau(funds_, [this](const auto& line) { fund_ = line; }));
    }

    void prepareMasque() override
    {
        const auto& zones = document_.image.FA_;
        const F_RENSSAL fiche = document_.sejour();
        identite_ = identiteComplete(fiche);
        emploi_ = zones.EmploiExerce.isBlank() ? fiche.FP_Affectation_.EmploiOccupe.text()
                                               : zones.EmploiExerce.text();
        qualite_ = zones.QualiteEmploi == qualiteAutre
                       ? zones.QualiteEmploiAutre.text()
                       : LibelleCodeTable(tableQualites, zones.QualiteEmploi + 1);
        motifHoraire_ = fullTime() ? QString()
                        : zones.MotifDifferenceB == motifAutre
                            ? zones.MotifDifferenceS.text()
                            : LibelleCodeTable(tableMotifsHoraire, zones.MotifDifferenceB + 1);
        motifDepart_ = libelleCode(NatureCode::CodeTable, fiche.FP_Societe_.MotifDepart,
                                   TypeTable::MotifDepart);
        contrat_ =
            libelleCode(NatureCode::CodeTable, natureDuContrat(fiche), TypeTable::NatureContrat);
        const TAdresseCourte& other = fiche.FP_Etab_.AL_;
        const TAdresse& site = dossier_.etablissement().ET_Adr;
        const auto& company = parametresSociete().PS_Telephone;
        telephone_ = company.isBlank() ? site.Telephone1.text() : company.text();
        lieu_ = other.Commune.isBlank() ? site.CodePostal.text() + ' ' + site.Commune.text()
                                        : other.CodePostal.text() + ' ' + other.Commune.text();
        QStringList statuses;
        for (int code = 0; code <= statutAutre; ++code) {
            if (zones.StatutInteresse.test(code))
                statuses << (code == statutAutre ? zones.StatutParticulierAutre.text()
                                                 : LibelleCodeTable(tableStatuts, code + 1));
        }
        statuts_ = statuses.join(", ");
        funds_ = readFunds();
        readIndemnities();
        readEmployment(fiche);
        details_ = {{programText(u"DOC20"), publicEmployer()},
                    {programText(u"DOC21"), procedure()}};
        std::erase_if(details_, [](const auto& line) { return line.second.isEmpty(); });
        keepLignes(zones.Sal_12mois_, months_,
                   [](const auto& line) { return line.PeriodeDebut == 0; });
        keepLignes(zones.Primes_, bonuses_, [](const auto& line) { return line.Montant == 0; });
    }

    // A number that another certificate has taken is offered anew.
    bool check() override
    {
        constexpr int questionNumero = 6212;
        const int next = document_.numeroSuivant();
        if (next != 0 && MAIN_AfficheMessage(Boite::Question, questionNumero,
                                             QString::number(next)) == Reponse::Oui)
            document_.image.FA_.NoOrdre = next;
        return true;
    }

    QString identite_, emploi_, statuts_, qualite_, motifHoraire_, motifDepart_, contrat_, lieu_;
    QString telephone_;
    Day hired_, employedFrom_, employedUntil_;
    std::vector<std::pair<QString, QString>> details_; // titles and sentences
    std::pair<QString, QString> detail_;
    std::vector<CaisseImprimee> funds_;
    CaisseImprimee fund_;
    std::vector<std::pair<QString, double>> indemnities_;
    std::pair<QString, double> indemnity_;
    std::vector<F_SALIV_A::T_FA_::T_Sal_12mois_> months_;
    std::vector<F_SALIV_A::T_FA_::T_Primes_> bonuses_;
    F_SALIV_A::T_FA_::T_Sal_12mois_ month_;
    F_SALIV_A::T_FA_::T_Primes_ bonus_;
};

} // namespace

std::shared_ptr<EcranDocument> ecranAttestationChomage(const F_SAL& salarie)
{
    return std::make_shared<EcranChomage>(salarie);
}

} // namespace ravo
