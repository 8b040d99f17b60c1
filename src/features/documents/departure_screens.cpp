// The work certificate and the receipt for the final settlement. The certificate for the
// unemployment insurance is in unemployment_screen.cpp.
#include "core/datamodel/company/shared_identity.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/documents/final_settlement.h"
#include "core/payroll/documents/work_certificate.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/fund_slots.h"
#include "core/payroll/employees/new_employee.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "features/documents/certificate_screens.h"
#include "toolkit/common/computed_texts.h"

namespace ravo {
namespace {

constexpr int monsieur = 0;

// His heirs are given the papers.
bool isDead(const F_RENSSAL& fiche)
{
    return motifDeclare(fiche) == MotifDeclare::Deces;
}

bool isWoman(const F_RENSSAL& fiche)
{
    return fiche.FP_Identite_.Civilite != monsieur;
}

class EcranCertificat : public EcranDuDocument<CertificatDeTravail> {
public:
    explicit EcranCertificat(const F_SAL& salarie) : EcranDuDocument(salarie)
    {
        auto& image = document_.image;
        declareSignataire(image, image.CodeContact);
        declareTable(5, image.periodes, [](auto& period) {
            return std::array<ValueRef, 3>{period.debut, period.fin, period.emploi};
        });
        for (const FieldKey& jour : {FieldKey(image.entree), FieldKey(image.sortie)})
            onValidate(jour, [this](FieldCall& call) {
                if (call.changed() && call.field.donnee.setNumber(call.value.number()))
                    document_.followDates();
                return Answer::YesRedisplay;
            });
        bind("dateAttestation", image.date);
        bind("contact", image.CodeContact);
        bind("NomSoussigne", image.NomSoussigne);
        bind("PrenomSoussigne", image.PrenomSoussigne);
        bind("QualiteSoussigne", image.QualiteSoussigne);
        bind("LieuAttestation", image.LieuAttestation);
        bind("salarie", image.salarie);
        bind("entree", image.entree);
        bind("sortie", image.sortie);
        bind("couverture", image.portabilite);
        bind("debut", shown_.debut);
        bind("fin", shown_.fin);
        bind("emploi", shown_.emploi);
        bind("accord", accord_);
        bind("libre", free_);
        bind("accordSignataire", signatoryAccord_);
        bind("portabilite", portabilite_);
        edition_.onLevel(1,
                         lectureDuTableau(held_, [this](const auto& period) { shown_ = period; }));
    }

    void setAuPlusTard(DayNumber jour) override { document_.auPlusTard = jour; }

private:
    int masque() const override { return 12; }
    QStringList manques() const override
    {
        const bool hasJobs = std::ranges::none_of(document_.image.periodes, [](const auto& period) {
            return period.debut != 0 && period.emploi.isBlank();
        });
        return hasJobs ? QStringList() : QStringList(programText(u"DOCMEP"));
    }
    bool seConserve() const override { return false; }
    bool nommeLAssure() const override { return false; }
    // It says that he leaves.
    bool check() override
    {
        constexpr int questionSansDepart = 6220;
        return document_.sejour().FP_Societe_.DateDepart != 0 ||
               MAIN_AfficheMessage(Boite::Question, questionSansDepart) == Reponse::Oui;
    }
    void prepareMasque() override
    {
        keepLignes(document_.image.periodes, held_,
                   [](const auto& period) { return period.debut == 0; });
        const F_RENSSAL fiche = document_.sejour();
        const bool woman = isWoman(fiche);
        accord_ = woman ? "e" : "";
        free_ = isDead(fiche) ? QString() : programText(u"DOCLIB").arg(woman ? "Elle" : "Il");
        // Whoever signs may be no contact, and then has no title of his own.
        const std::optional<F_CONTACT> signatory = readContact(document_.image.CodeContact);
        signatoryAccord_ = !signatory ? "(e)" : signatory->CNT_Civilite != monsieur ? "e" : "";
        portabilite_ = document_.image.portabilite ? programText(u"DOCPOR") : QString();
    }

    QString accord_, free_, signatoryAccord_, portabilite_;
    std::vector<CertificatDeTravail::PeriodeEmploi> held_;
    CertificatDeTravail::PeriodeEmploi shown_;
};

class EcranSolde : public EcranDuDocument<SoldeDeToutCompte> {
public:
    explicit EcranSolde(const F_SAL& salarie) : EcranDuDocument(salarie)
    {
        auto& zones = document_.image.SC_;
        declareSignataire(zones, contact_);
        bind("contact", contact_);
        bind("employeur", employeur_);
        bind("employeurNom", nom_);
        bind("employeurAdresse", adresse_);
        bind("employeurSiret", siret_);
        bind("employeurApe", ape_);
        bind("somme", somme_);
        bind("montantSomme", montant_);
        bind("reconnait", reconnait_);
        bind("paiement", paiement_);
        bind("net", net_);
        bind("accord", accord_);
        bind("soussigne", signatory_);
        bind("son", his_);
        bind("domicile", home_);
        bind("finDuContrat", contractEnd_);
        declareTable(5, zones.SomPercues_, [](auto& line) {
            return std::array<ValueRef, 2>{line.Nature, line.Montant};
        });
        onValidate(zones.SC_DernierJour, [this](FieldCall& call) {
            noteSaisie(call);
            return Answer::Yes;
        });
        onValidate(zones.NetAPayer, [this](FieldCall& call) {
            if (call.changed())
                document_.setNet(call.value.number());
            return Answer::YesRedisplay;
        });
        edition_.onLevel(1, lectureDuTableau(percues_, [this](const auto& line) {
                             somme_ = line.Nature;
                             montant_ = line.Montant;
                         }));
    }

private:
    enum Employeur { Societe, EtablissementPrincipal, EtablissementDuSalarie, PapierAEnTete };

    // The receipt keeps the names of who signs it, and no contact.
    void begin() override
    {
        EcranDuDocument::begin();
        const auto& zones = document_.image.SC_;
        const F_PSC& societe = parametresSociete();
        contact_ = {};
        if (zones.NomSoussigne.text() == societe.PS_NomResponsable.text() &&
            zones.PrenomSoussigne.text() == societe.PS_Responsable.text())
            contact_ = societe.PS_CodeContactResponsable;
    }
    int masque() const override { return employeur_ == PapierAEnTete ? 14 : 13; }
    bool nommeLAssure() const override { return false; }
    QString dateManquante() const override
    {
        return document_.image.SC_.SC_DernierJour == 0 ? programText(u"DOCJOU") : QString();
    }
    void prepareMasque() override;

    ShortString<10> contact_;
    Byte employeur_ = EtablissementDuSalarie; // as on his other certificates
    QString nom_, adresse_, siret_, ape_, accord_, signatory_, his_, home_, paiement_;
    QString reconnait_; // having received that net amount, or owing it
    double net_ = 0;
    Day contractEnd_;
    std::vector<F_SALIV_D::T_SC_::T_SomPercues_> percues_;
    ShortString<30> somme_;
    Real montant_;
};

void EcranSolde::prepareMasque()
{
    constexpr int lineToFillIn = 80;
    const auto address = [](const auto& from) {
        QStringList parts{QStringList{from.Rue1, from.Rue2}.join(' ').simplified(),
                          QStringList{from.CodePostal, from.Commune}.join(' ').simplified()};
        parts.removeAll(QString());
        return parts.join(", ");
    };
    const F_RENSSAL fiche = document_.sejour();
    const bool byHeirs = isDead(fiche);
    const QString name = fiche.FP_Identite_.Prenom.text() + ' ' + fiche.FP_Identite_.Nom.text();
    accord_ = byHeirs ? "(e)" : isWoman(fiche) ? "e" : "";
    signatory_ =
        byHeirs ? programText(u"DOCAYA").arg(name) : programText(u"DOCSOU").arg(accord_, name);
    his_ = byHeirs ? "son" : "mon";
    const double net = document_.image.SC_.NetAPayer;
    reconnait_ = programText(net < 0 ? u"DOCDOI" : u"DOCRCU");
    net_ = std::abs(net);
    QStringList paiement{document_.image.SC_.Paiement, document_.image.SC_.NomBanque};
    paiement.removeAll(QString());
    paiement_ = paiement.join(", ");
    home_ = byHeirs ? QString() : address(fiche.FP_Adr_);
    if (home_.isEmpty() && !enFichier())
        home_ = QString(lineToFillIn, '.');
    contractEnd_ = document_.image.SC_.SC_DernierJour;
    if (contractEnd_ == fiche.FP_Societe_.DateDepart)
        contractEnd_ = finDeSonContrat(fiche);
    const F_PSC& societe = parametresSociete();
    nom_ = societe.PS_Raison;
    adresse_ = address(societe.PS_Adr);
    siret_ = societe.PS_Siret;
    ape_ = codeAPE(societe);
    if (employeur_ == EtablissementPrincipal || employeur_ == EtablissementDuSalarie) {
        const auto site = openFile<F_ETA>();
        if (employeur_ == EtablissementDuSalarie ||
            !ChercheEtablissement(site, societe.ET_Etablissement))
            *site = dossier_.etablissement();
        adresse_ = address(site->ET_Adr);
        siret_ = site->ET_SIREN.text() + site->ET_NIC.text();
        ape_ = codeAPE(*site);
    }
    keepLignes(document_.image.SC_.SomPercues_, percues_,
               [](const auto& line) { return line.Montant == 0; });
}

} // namespace

std::shared_ptr<EcranDocument> ecranCertificatDeTravail(const F_SAL& salarie)
{
    return std::make_shared<EcranCertificat>(salarie);
}

std::shared_ptr<EcranDocument> ecranSoldeDeToutCompte(const F_SAL& salarie)
{
    return std::make_shared<EcranSolde>(salarie);
}

} // namespace ravo
