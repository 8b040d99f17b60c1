#include "features/ducs/rules/ducs_xml.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/lists/xml_resources.h"
#include "core/payroll/employees/new_employee.h"
#include "core/platform/paths.h"
#include "core/printing/output/xml_output.h"
#include "core/printing/print_job.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/dates.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"
#include "features/ducs/rules/ducs_headers.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/rules/ducs_tables.h"

#include <QDir>
#include <QRegularExpression>
#include <QXmlStreamReader>

#include <set>

namespace ravo {
namespace {

constexpr int groupeValeurs = 205;
constexpr int tableMasques = 38;
constexpr int masqueEDI = 3;

// The blocks of data/masks/ducs/DUCSEDI.mask. The values of each are its fields 205.1, 205.2...
enum Bloc {
    Emetteur = 1,
    Declaration,
    Partie,
    Etablissement,
    Ligne,
    Transport,
    Totaux,
    Paiement,
    Effectifs,
    Effectif,
};

// The head counts of an annual declaration, and the reasons why they changed.
constexpr int premierContrat = 3;
constexpr int dernierContrat = 28;
constexpr int motifsDeVariation = 9;

struct Fiche {
    int bloc;
    QStringList valeurs;
};

bool isAnnualUnemployment(const F_DUCS1& entete, const QString& organisme)
{
    return entete.D1_TypeDUCS == TypeDUCS::AnnuelleAssedic ||
           TObjetDUCS::EstAnnuelleASSEDIC(entete, organisme);
}

QString amount(double montant)
{
    return QString::number(enCentimes(montant), 'f', 2);
}

QString rate(double taux)
{
    return QString::number(taux, 'f', 4);
}

QString day(DayNumber date)
{
    return date == 0 ? QString() : FormateDate(date, DispositionDate::AAAAMMJJ);
}

// Three characters, as each family of funds shortens its codes.
QString shortCode(const QString& organisme, const QString& code)
{
    const QString written = codeDucs(code);
    return TObjetDUCS::EstURSSAF(organisme)    ? written.left(3)
           : TObjetDUCS::EstASSEDIC(organisme) ? written.right(3)
                                               : '0' + written.right(2);
}

// What TA_MontantEDI asks the line to say.
QString contentOf(const F_TAB* code, const QString& organisme)
{
    enum Contenu { Montant = 0x04 | 0x10, Taux = 0x08, Nombre = 0x20 };
    const int asked = code ? int(code->TA_MontantEDI) : 0;
    QStringList content;
    if (asked & Taux)
        content << (isForfait(code) ? "nombre" : "taux");
    if (asked & ~(Taux | Nombre) || !TObjetDUCS::EstURSSAF(organisme))
        content << (TObjetDUCS::EstURSSAF(organisme) && asked & Montant ? "montant" : "base");
    if (TObjetDUCS::EstCaisse(organisme))
        content << "montant";
    if (asked & Nombre && !TObjetDUCS::EstASSEDIC(organisme))
        content << "assures";
    return content.join(' ');
}

// That of the establishment that deposits.
QString affiliationOf(const DeclarationDUCS& declaration)
{
    const auto& parties = declaration.parties;
    for (const PartieDUCS& partie : parties) {
        if (parties.size() == 1 || partie.etablissement.ET_Code == declaration.declarant.ET_Code)
            return affiliationDUCS(partie.entete, declaration.rattachement);
    }
    return declaration.rattachement.EC_No_Affiliation;
}

QString mailOf(const QString& contact)
{
    const auto contacts = openFile<F_CONTACT>();
    PrepareCleContact(*contacts, contact);
    return !contact.trimmed().isEmpty() && found(SCHERCHER(contacts, 1)) ? contacts->CNT_Mel.text()
                                                                         : QString();
}

// A pension or provident fund alone is told of what corrects an earlier declaration: what it is
// owed here, what it owes among the advances.
QString regularisationOf(const QString& organisme, double montant)
{
    return TObjetDUCS::EstCaisse(organisme)
               ? amount(TObjetDUCS::MontantEDIPositif(organisme, 2, montant) / 100.0)
               : QString();
}

QString acomptesOf(const DeclarationDUCS& declaration)
{
    const QString organisme = declaration.organisme();
    return TObjetDUCS::EstCaisse(organisme)
               ? amount(TObjetDUCS::MontantEDIAvecSigne(organisme, 2, declaration.regularisations,
                                                        declaration.acomptes) /
                        100.0)
               : amount(declaration.acomptes);
}

// The two letters of ISO 3166; France for a blank or unknown one.
QString codeISODuPays(const QString& pays)
{
    const auto tables = openFile<F_TAB>();
    return TABLE_ChercheCode(tables, TypeTable::Pays, pays) && !tables->TA_CodeISO2.isBlank()
               ? tables->TA_CodeISO2.text()
               : "FR";
}

template <typename Address>
QStringList addressOf(const Address& adresse)
{
    return {adresse.Rue1, adresse.Rue2, adresse.CodePostal, adresse.Commune};
}

class Sequence {
public:
    std::vector<Fiche> fiches;

    void addSender(const EmetteurDUCS& emetteur)
    {
        fiches.push_back({Emetteur,
                          {emetteur.siret, emetteur.raison, emetteur.nom, emetteur.prenom,
                           emetteur.civilite, emetteur.telephone, emetteur.fax, emetteur.courriel,
                           emetteur.essai ? "TEST" : "REEL"}});
    }

    void add(const DeclarationDUCS& declaration)
    {
        const F_DUCS1& entete = declaration.entete();
        const Periode periode = PeriodeDUCS(entete);
        const bool yearly = entete.D1_TypeDUCS == TypeDUCS::AnnuelleUrssaf ||
                            isAnnualUnemployment(entete, declaration.organisme());
        const auto flag = [](int value) { return QString(value != 0 ? "1" : "0"); };
        fiches.push_back(
            {Declaration,
             {declaration.organisme(),
              declaration.caisse.KE_Intitule1,
              affiliationOf(declaration),
              QString("%1-%2").arg(entete.IdDucs1).arg(day(periode.fin)),
              day(periode.debut),
              day(periode.fin),
              day(entete.D1_.DateLimiteDepot),
              entete.D1_DeclarationNeant ? QString() : day(entete.D1_.DatedePaiement),
              entete.D1_UniteMonetaire == "FRF" ? "FRF" : "EUR",
              entete.D1_DeclarationNeant ? "1" : "0",
              TObjetDUCS::Version20061,
              QString::number(TObjetDUCS::GroupeOrganisme(declaration.organisme())),
              QString::number(TObjetDUCS::NatureDeclaration(
                  entete, declaration.organisme(), !entete.D1_EtablissementDeclarant.isBlank())),
              TObjetDUCS::FormatePeriodeEditee(entete, declaration.organisme()).texte,
              entete.D1_DecalagePaiement ? TObjetDUCS::FormatePeriodeCaisse(
                                               declaration.organisme(), periode.debut, periode.fin)
                                               .texte
                                         : QString(),
              yearly && entete.D1_EffectifMoyen != 0 ? QString::number(entete.D1_EffectifMoyen)
                                                     : QString(),
              yearly ? flag(entete.D1_DADSSalDecInc) : QString(),
              yearly ? flag(entete.D1_DecSalDematerialisee) : QString(),
              yearly ? flag(entete.D1_SocColTerritoriales) : QString(),
              entete.D1_GroupeInterne.text().trimmed()}});
        addParties(declaration);
        int lines = 0;
        for (const PartieDUCS& partie : declaration.parties)
            lines += addEstablishment(declaration, partie);
        QStringList totaux{amount(declaration.cotisations), acomptesOf(declaration),
                           regularisationOf(declaration.organisme(), declaration.regularisations),
                           amount(declaration.aPayer), QString::number(lines)};
        if (isAnnualUnemployment(entete, declaration.organisme()))
            totaux << amount(entete.D1_RemBruteDADS) << amount(entete.D1_SoldeCompte);
        fiches.push_back({Totaux, totaux});
        for (const PaiementDUCS& paiement : declaration.paiements)
            addPayment(paiement);
    }

private:
    template <typename Address>
    void addParty(const QString& role, const QString& siret, const QString& nom,
                  const Address& adresse, const QString& courriel, const QString& insee = {},
                  const QString& convention = {}, const QString& affiliation = {},
                  const QString& ape = {})
    {
        fiches.push_back(
            {Partie, QStringList{role, siret, nom} + addressOf(adresse) +
                         QStringList{adresse.Telephone1, courriel, adresse.Fax,
                                     adresse.BureauDistributeur, adresse.Pays, insee, convention,
                                     codeISODuPays(adresse.Pays), affiliation, ape}});
    }

    void addParties(const DeclarationDUCS& declaration)
    {
        const F_ETA& declarant = declaration.declarant;
        const F_ETC& organisme = declaration.rattachement;
        const auto sites = openFile<F_ETA>();
        // Pension and provident funds know the main establishment by its own number.
        const auto addOwn = [&](const QString& role, const F_ETA& site) {
            const bool main = site.ET_Code == parametresSociete().ET_Etablissement &&
                              TObjetDUCS::EstCaisse(declaration.organisme());
            const int caisse = declaration.caisse.KE_Code;
            const QString affiliation =
                site.ET_Code == declarant.ET_Code
                    ? affiliationOf(declaration)
                    : rattachementDUCS(site.ET_Code, caisse).EC_No_Affiliation.text();
            addParty(role, siretDe(site), site.ET_Intitule, site.ET_Adr,
                     mailOf(site.ET_CodeContact), site.ET_CodeInseeCommune, {},
                     main ? affiliation : QString(), main ? site.ET_APE.text() : QString());
        };
        if (ChercheEtablissement(sites, parametresSociete().ET_Etablissement) &&
            sites->ET_Code != declarant.ET_Code)
            addOwn("siege", *sites);
        addOwn("employeur", declarant);
        const QString mail = mailOf(declaration.caisse.KE_CodeContact);
        addParty("caisse", organisme.EC_Siret, declaration.caisse.KE_Intitule2, organisme.EC_Adr,
                 mail.isEmpty() ? organisme.EC_Mel.text() : mail, {},
                 TObjetDUCS::EstCaisse(declaration.organisme())
                     ? organisme.EC_EDI_.NoAgrement.text()
                     : QString());
        if (parametresSociete().PS_TiersRedacteurDUCS == 0)
            return;
        const auto contacts = openFile<F_CONTACT>();
        PrepareCleContact(*contacts, parametresSociete().PS_CodeContactDUCS);
        if (found(SCHERCHER(contacts, 1)))
            addParty("redacteur", QString(contacts->CNT_SIREN) + contacts->CNT_NIC,
                     contacts->CNT_Nom, contacts->CNT_Adr, contacts->CNT_Mel,
                     contacts->CNT_CodeInseeCommune);
    }

    int addEstablishment(const DeclarationDUCS& declaration, const PartieDUCS& partie)
    {
        const F_DUCS1& entete = partie.entete;
        const QString organisme = declaration.organisme();
        const TAdresse& adresse = partie.etablissement.ET_Adr;
        const F_ETC rattachement = rattachementDUCS(partie.etablissement.ET_Code, entete.EC_Caisse);
        fiches.push_back(
            {Etablissement,
             {siretDe(partie.etablissement),
              partie.etablissement.ET_Intitule,
              partie.etablissement.ET_APE,
              QString::number(entete.D1_Effectifs_.NbAssures),
              QString::number(entete.D1_Effectifs_.Hommes),
              QString::number(entete.D1_Effectifs_.Femmes),
              amount(DUCS_E_SommeLignes(partie.lignes)),
              entete.D1_DeclarationNeant ? QString() : day(entete.D1_.DatedeVersement),
              TObjetDUCS::EstASSEDIC(organisme) ? rattachement.EC_EDI_.NoAffilRegroup.text()
                                                : QString(),
              entete.D1_GroupeInterne.isBlank() ? affiliationDUCS(entete, rattachement)
                                                : entete.D1_GroupeInterne.text().trimmed(),
              regularisationOf(organisme, entete.D1_RegulDiverses),
              adresse.Rue1,
              adresse.Rue2,
              adresse.CodePostal,
              adresse.Commune,
              adresse.BureauDistributeur,
              adresse.Pays,
              adresse.Telephone1,
              adresse.Fax,
              codeISODuPays(adresse.Pays)}});
        for (const F_DUCS2& ligne : partie.lignes)
            addLine(declaration, ligne, PeriodeDUCS(entete));
        if (isAnnualUnemployment(entete, declaration.organisme()))
            addHeadCounts(partie);
        return int(partie.lignes.size());
    }

    // Those of each establishment that it gathers or, without any, its own.
    void addHeadCounts(const PartieDUCS& partie)
    {
        const F_DUCS1& entete = partie.entete;
        const std::vector<F_DUCS1EFF> effectifs = effectifsDUCS(entete);
        const auto sites = openFile<F_ETA>();
        for (const F_DUCS1EFF& effectif : effectifs) {
            ChercheEtablissement(sites, effectif.D1E_Etablissement);
            addHeadCounts(*sites,
                          rattachementDUCS(sites->ET_Code, entete.EC_Caisse).EC_No_Affiliation,
                          effectif.D1E_Effectifs_Hommes, effectif.D1E_Effectifs_Femmes,
                          effectif.D1E_EffAss_, effectif.D1E_EffCT_);
        }
        if (effectifs.empty())
            addHeadCounts(partie.etablissement,
                          affiliationDUCS(entete, rattachementDUCS(partie.etablissement.ET_Code,
                                                                   entete.EC_Caisse)),
                          entete.D1_Effectifs_.Hommes, entete.D1_Effectifs_.Femmes,
                          entete.D1_EffAss_, entete.D1_EffCT_);
    }

    void addHeadCounts(const F_ETA& site, const QString& affiliation, int hommes, int femmes,
                       const TEffectifsChomage& chomage, const TEffectifsContrats& contrats)
    {
        QString variations;
        for (int motif = 0; motif < motifsDeVariation; ++motif)
            variations += chomage.VariationEff.test(motif) ? u'1' : u'0';
        fiches.push_back({Effectifs,
                          {siretDe(site), QString::number(hommes), QString::number(femmes),
                           variations, site.ET_Intitule, affiliation}});
        for (int numero = premierContrat; numero <= dernierContrat; ++numero) {
            const int nombre = TObjetDUCS::DonneEffectif(chomage, contrats, numero);
            if (nombre != 0)
                fiches.push_back({Effectif,
                                  {QString::number(TObjetDUCS::IndexDepuisNumero(numero)),
                                   QString::number(nombre)}});
        }
    }

    void addLine(const DeclarationDUCS& declaration, const F_DUCS2& ligne, const Periode& periode)
    {
        const bool partOfIt = ligne.D2_DebutPeriode != 0 && ligne.D2_FinPeriode != 0;
        QStringList valeurs{ligne.D2_CodeDUCS,
                            shortCode(declaration.organisme(), ligne.D2_CodeDUCS),
                            ligne.D2_IntituleDUCS,
                            QString::number(ligne.D2_NbAssures),
                            amount(ligne.D2_BaseDUCS2),
                            rate(ligne.D2_Taux),
                            amount(ligne.D2_Montant),
                            day(partOfIt ? ligne.D2_DebutPeriode.get() : periode.debut),
                            day(partOfIt ? ligne.D2_FinPeriode.get() : periode.fin)};
        if (ligne.D2_VentilationAOT != 0)
            valeurs << ligne.D2_CodeCommune;
        else if (TObjetDUCS::EstCaisse(ligne.D2_CodeOrganisme))
            valeurs << ligne.D2_CodeCSC.text().trimmed()
                    << declaration.rattachement.EC_PDucsV2_.LibelleNormalise.text().left(4);
        else
            valeurs << QString() << QString();
        if (ligne.D2_VentilationAOT == 0)
            valeurs << contentOf(tables_.code(ligne), declaration.organisme());
        fiches.push_back({ligne.D2_VentilationAOT != 0 ? Transport : Ligne, valeurs});
    }

    void addPayment(const PaiementDUCS& paiement)
    {
        const TRibCFONB& compte = paiement.compte;
        fiches.push_back({Paiement,
                          {paiement.type == "031" ? QString("31") : paiement.type.trimmed(),
                           amount(paiement.montant), paiement.devise, day(paiement.date),
                           paiement.reference.texte.trimmed(), compte.CodeBanque,
                           compte.CodeGuichet, compte.NumeroCompte, compte.Cle, paiement.titulaire,
                           paiement.role, paiement.reference.code}});
    }

    const TablesDUCS tables_;
};

// The reader stands on its start.
ElementDUCS readElement(QXmlStreamReader& reader)
{
    ElementDUCS element{.nom = reader.name().toString()};
    for (const QXmlStreamAttribute& attribute : reader.attributes())
        element.attributs[attribute.name().toString()] = attribute.value().toString();
    while (reader.readNextStartElement())
        element.enfants.push_back(readElement(reader));
    return element;
}

} // namespace

EmetteurDUCS EmetteurDUCS::deLaSociete()
{
    constexpr int tableCivilites = 2;
    const F_PSC& societe = parametresSociete();
    EmetteurDUCS emetteur;
    emetteur.siret =
        (societe.PS_SiretDUCS.isBlank() ? societe.PS_Siret : societe.PS_SiretDUCS).text();
    emetteur.raison = societe.PS_Raison;
    emetteur.nom = societe.PS_ResponsableDUCS1;
    emetteur.prenom = societe.PS_PrenomResponsableDUCS;
    emetteur.civilite = LibelleCodeTable(tableCivilites, societe.PS_CiviliteResponsableDUCS + 1);
    emetteur.telephone = societe.PS_TelephoneDUCS;
    emetteur.fax = societe.PS_FaxDUCS;
    emetteur.courriel = societe.PS_Mel;
    return emetteur;
}

FichiersDUCS FichiersDUCS::deLaSociete()
{
    const QString name =
        ConvertitCasse(QFileInfo(DonneNomBaseSansExtension()).fileName().remove(u' ') + "-DUCSEDI");
    const QString base = productPath("TRANSFERT/") + name;
    return {base + ".TXT", base + ".XML", base + "Rapport.XML", base + "Errors.Txt"};
}

std::vector<F_DUCS1> declarationsDuFichier(const FichiersDUCS& fichiers)
{
    QFile file(fichiers.edi);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    // The reference of each message (docs/ducs-edi.md) begins with the number of its declaration.
    static const QRegularExpression reference("BGM\\+:::DUCS\\+(-?\\d+)-");
    std::set<int> numeros;
    for (const auto& message : reference.globalMatch(QString::fromLatin1(file.readAll())))
        numeros.insert(message.captured(1).toInt());
    std::vector<F_DUCS1> declarations;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
        if (numeros.contains(entete.IdDucs1))
            declarations.push_back(entete);
    }
    return declarations;
}

std::vector<const ElementDUCS*> ElementDUCS::enfantsNommes(const QString& wanted) const
{
    std::vector<const ElementDUCS*> found;
    for (const ElementDUCS& enfant : enfants) {
        if (enfant.nom == wanted)
            found.push_back(&enfant);
    }
    return found;
}

ElementDUCS readXmlDUCS(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw Error(path + " : " + file.errorString());
    QXmlStreamReader reader(&file);
    ElementDUCS document;
    if (reader.readNextStartElement())
        document = readElement(reader);
    if (reader.hasError())
        throw Error(path + " : " + reader.errorString());
    return document;
}

bool writeXmlDUCS(const std::vector<DeclarationDUCS>& declarations, const EmetteurDUCS& emetteur,
                  const QString& path)
{
    Sequence sequence;
    sequence.addSender(emetteur);
    for (const DeclarationDUCS& declaration : declarations)
        sequence.add(declaration);

    QDir().mkpath(QFileInfo(path).path());
    auto current = sequence.fiches.begin();
    const auto read = [&](DemandeFiche demande) {
        return readFrom(sequence.fiches, current, demande);
    };
    QString empty;
    const auto value = [&](const DescripteurChamp& champ) {
        const int rank = champ.CodeChamp - 1;
        if (champ.CodeFile != groupeValeurs)
            return ValueRef();
        return rank < current->valeurs.size() ? ValueRef(current->valeurs[rank]) : ValueRef(empty);
    };
    return IMPRESS_LanceEdition(
               LibelleCodeI(tableMasques, masqueEDI), value,
               {.levels = {{0, {read, [&] { return Blocs{current->bloc}; }}}},
                .output = {.code = destination_code::Xml, .fileName = path, .nameGiven = true}}) ==
           ResultatEdition::Faite;
}

QByteArray rapportDUCS(const FichiersDUCS& fichiers)
{
    QFile file(xmlResource("DUCSEDIRapport.XML"));
    if (!file.open(QIODevice::ReadOnly))
        throw Error(file.fileName() + " : " + file.errorString());
    return file.readAll()
        .replace("%PathProduit%", EchappeXML(RepertoireDonnees()))
        .replace("%NomFichier%", EchappeXML(fichiers.xml));
}

} // namespace ravo
