#include "core/maintenance/conversion/iban_conversion.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/forms/input_masks.h"
#include "core/payroll/employees/bank_details.h"
#include "core/platform/staged_file.h"
#include "core/runtime/texts.h"

#include <QFile>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

namespace ravo {
namespace {

// EntityName.
const QString ofEmployee = "T_SAL", ofEstablishment = "T_ETAB", ofFundOfEstablishment = "T_ETC",
              ofFund = "T_CAISSE";
const QString traduit = "0";

QString ribText(const TRibCFONB& rib)
{
    const QStringList parts{rib.CodeBanque, rib.CodeGuichet, rib.NumeroCompte, rib.Cle};
    return parts.contains(QString()) ? QString() : parts.join(QString());
}

bool holdsCorrectDigits(const QString& iban)
{
    constexpr int shortest = 15, longest = 34;
    return iban.size() >= shortest && iban.size() <= longest &&
           cleIBAN(iban.left(2), iban.mid(4)) == iban.mid(2, 2);
}

} // namespace

QString TIbanisation::identifiant()
{
    return "VRD" + parametresSociete().PS_Siret.text();
}

// --- The request

int TIbanisation::CollecteRIB(const ChoixDesComptes& choix)
{
    elements_.clear();
    const auto take = [&](const QString& entite, const QString& tiers, const QString& reference,
                          TRib details, TRibCFONB rib) {
        const QString text = ribText(rib);
        if (text.isEmpty() || (choix.saufAvecBic && !details.Bic.text().trimmed().isEmpty()))
            return;
        TIBANClass compte(details, rib);
        compte.ChargeCodePays(owner_);
        compte.DecomposeIBAN();
        elements_.push_back(
            {entite, tiers, reference, compte.codePays(), text, compte.DonneIBAN()});
    };
    TBaseF& files = owner_.files();
    if (choix.salaries) {
        for (const F_RENSSAL& fiche : records(files.add<F_RENSSAL>(), 1)) {
            for (int banque = 0; banque < 2; ++banque)
                take(ofEmployee, QString::number(fiche.SA_No_Salarie), QString::number(banque + 1),
                     fiche.FP_Banque_.Sal_[banque], fiche.FP_Banque._CFONB_[banque]);
        }
    }
    if (choix.etablissements) {
        for (const F_RIB& compte : records(files.add<F_RIB>(), 1)) {
            if (compte.RI_Type_Rib == ribEtablissement)
                take(ofEstablishment, compte.ET_Code, QString::number(compte.RI_Numero), compte.RI_,
                     compte.RI_CFONB_);
        }
        for (const F_ETC& organisme : records(files.add<F_ETC>(), 1)) {
            if (organisme.EC_EditionVCPA)
                take(ofFundOfEstablishment, organisme.ET_Code,
                     QString::number(organisme.EC_NoCaisse), organisme.EC_.RIB_,
                     organisme.EC_CFONB_);
        }
    }
    if (choix.caisses) {
        for (const F_KES& caisse : records(files.add<F_KES>(), 1))
            take(ofFund, QString::number(caisse.KE_Code), "1", caisse.KE_.RIB_, caisse.KE_CFONB_);
    }
    return int(elements_.size());
}

QString TIbanisation::DonneTexteDemande() const
{
    QString text;
    QXmlStreamWriter xml(&text);
    xml.writeStartElement("RibToIban");
    xml.writeTextElement("Identifiant", identifiant());
    xml.writeTextElement("ContElement", QString::number(elements_.size()));
    for (const Element& element : elements_) {
        xml.writeStartElement("RibToIbanElement");
        xml.writeTextElement("EntityName", element.entite);
        xml.writeTextElement("ReferenceTiers", element.tiers);
        xml.writeTextElement("ReferenceInterne", element.reference);
        xml.writeTextElement("CodePays", element.pays);
        xml.writeTextElement("RIB", element.rib);
        if (!element.iban.isEmpty())
            xml.writeTextElement("IBAN", element.iban);
        xml.writeEndElement();
    }
    xml.writeEndElement();
    return text;
}

bool TIbanisation::EcritDemande(const QString& fichier) const
{
    StagedFile file(fichier);
    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    const QByteArray text = DonneTexteDemande().toUtf8();
    return file.write(text) == text.size() && file.publish();
}

// --- The answer

std::optional<std::vector<TIbanisation::Element>> TIbanisation::read(const QString& reponse,
                                                                     QString& owner) const
{
    std::vector<Element> elements;
    QXmlStreamReader xml(reponse);
    if (!xml.readNextStartElement())
        return std::nullopt;
    while (xml.readNextStartElement()) {
        if (xml.name() == u"Identifiant") {
            owner = xml.readElementText();
        } else if (xml.name() == u"RibToIbanElement") {
            Element& element = elements.emplace_back();
            const std::map<QString, QString*> texts{{"CodeEtatTraduction", &element.etat},
                                                    {"EntityName", &element.entite},
                                                    {"ReferenceTiers", &element.tiers},
                                                    {"ReferenceInterne", &element.reference},
                                                    {"CodePays", &element.pays},
                                                    {"RIB", &element.rib},
                                                    {"IBAN", &element.iban},
                                                    {"BIC", &element.bic}};
            while (xml.readNextStartElement()) {
                if (const auto text = texts.find(xml.name().toString()); text != texts.end())
                    *text->second = xml.readElementText().trimmed();
                else
                    xml.skipCurrentElement();
            }
        } else {
            xml.skipCurrentElement();
        }
    }
    return xml.hasError() ? std::nullopt : std::optional(elements);
}

std::optional<QStringList> TIbanisation::TraiteReponse(const QString& reponse)
{
    QString owner;
    const auto elements = read(reponse, owner);
    if (!elements)
        return std::nullopt;
    if (owner != identifiant())
        return QStringList{programText(u"IBAIDE")};
    QStringList report;
    Transaction transaction;
    for (const Element& element : *elements) {
        const QString refusal = element.etat == traduit ? MetAJourIBAN(element)
                                                        : programText(u"IBATRA").arg(element.etat);
        if (!refusal.isEmpty())
            report << refusal;
    }
    if (!transaction.commit())
        return std::nullopt;
    return report << programText(u"IBAFIN");
}

QString TIbanisation::MetAJourIBAN(const Element& element)
{
    const QString iban = QString(element.iban).remove(u' ').toUpper();
    const auto store = [&](const RecordFile& file, TRib& details, const TRibCFONB& rib) -> QString {
        // An IBAN that was typed is the account that is paid. Its RIB may be that of a former bank.
        // One that was removed since the request does not come back.
        const QString typed =
            details.Format ? details.Code_Banque.text() + details.Code_Guichet.text() : QString();
        const QString present = typed.isEmpty() ? ribText(rib) : typed.mid(4);
        if (!holdsCorrectDigits(iban) || iban.mid(4) != present)
            return programText(u"IBAFAU").arg(element.tiers, element.reference);
        constexpr int firstHalf = decltype(TRib::Code_Banque)::capacity;
        details.Format = 1;
        if (!element.bic.isEmpty())
            details.Bic = element.bic;
        details.Code_Banque = iban.left(firstHalf);
        details.Code_Guichet = iban.mid(firstHalf);
        details.NoCompte.clear();
        details.Cle.clear();
        return written(SMODIFIER(file))
                   ? QString()
                   : programText(u"IBAECR").arg(element.tiers, element.reference);
    };
    // The record is locked, and read again, before it changes.
    const auto apply = [&](const RecordFile& file, const QString& missing, const auto& change) {
        if (!found(SCHERCHER(file, file.currentIndex())))
            return QString(missing).replace("%1", element.tiers).replace("%2", element.reference);
        const RecordLock lock(file);
        return lock ? change() : programText(u"IBAVER").arg(element.tiers, element.reference);
    };
    TBaseF& files = owner_.files();
    const int reference = element.reference.toInt();
    const auto establishment = [&] {
        SocieteCourante->DonnePAI().DefinitMasqueSaisie(NumeroMasque::Etablissement,
                                                        NumeroMasque::Etablissement);
        return MASQUE_Applique(NumeroMasque::Etablissement, false, element.tiers);
    };
    if (element.entite == ofEmployee) {
        if (reference != 1 && reference != 2)
            return programText(u"IBAFAU").arg(element.tiers, element.reference);
        const auto fiches = files.add<F_RENSSAL>();
        PrepareCleFichePersonnel(*fiches, element.tiers.toInt());
        fiches.setCurrentIndex(1);
        return apply(fiches, programText(u"IBASAL"), [&] {
            return store(fiches, fiches->FP_Banque_.Sal_[reference - 1],
                         fiches->FP_Banque._CFONB_[reference - 1]);
        });
    }
    if (element.entite == ofEstablishment) {
        const auto comptes = files.add<F_RIB>();
        SVIDER(comptes);
        PrepareCleRib(*comptes, ribEtablissement, establishment(), Byte(reference));
        comptes.setCurrentIndex(1);
        return apply(comptes, programText(u"IBAETA"),
                     [&] { return store(comptes, comptes->RI_, comptes->RI_CFONB_); });
    }
    if (element.entite == ofFundOfEstablishment) {
        const auto organismes = files.add<F_ETC>();
        SVIDER(organismes);
        PrepareCleAdresseOrganismeNumero(*organismes, establishment(), reference);
        organismes.setCurrentIndex(2);
        return apply(organismes, programText(u"IBAETC"), [&]() -> QString {
            return organismes->EC_EditionVCPA
                       ? store(organismes, organismes->EC_.RIB_, organismes->EC_CFONB_)
                       : programText(u"IBAETC").arg(element.tiers, element.reference);
        });
    }
    if (element.entite == ofFund) {
        const auto caisses = files.add<F_KES>();
        PoseCleNumero(*caisses, element.tiers.toInt());
        caisses.setCurrentIndex(1);
        return apply(caisses, programText(u"IBACAI"),
                     [&] { return store(caisses, caisses->KE_.RIB_, caisses->KE_CFONB_); });
    }
    return {};
}

} // namespace ravo
