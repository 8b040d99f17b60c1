#include "core/payroll/payslips/payslip_run.h"

#include "core/database/read_guard.h"
#include "core/database/steady_reads.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/full_name.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/calculation/late_month.h"
#include "core/payroll/constants/owner_files.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/payslips/duplicate_store.h"
#include "core/payroll/payslips/duplicates.h"
#include "core/payroll/payslips/empty_payslip.h"
#include "core/payroll/payslips/payslip_pages.h"
#include "core/printing/output/spool_bundle.h"
#include "core/runtime/texts.h"

#include <QDir>

namespace ravo {

namespace {

// So many employees are committed together.
constexpr std::size_t groupSize = 50;

// Changes with any figure of the payslip, and with its dates.
std::size_t fingerprintOf(const SalarieEnPaie& salarie)
{
    const auto& salaire = salarie.fiche.FP_Salaire_;
    std::size_t hash = qHashMulti(0, int(salaire.DebutPeriodePaie), int(salaire.FinPeriodePaie),
                                  int(salaire.DateDePaie), int(salaire.CompteurCloture));
    const auto add = [&](const auto& values) { hash = qHashBits(&values, sizeof values, hash); };
    for (const F_BNSSAL* ligne : salarie.bulletin.lignes<F_BNSSAL>())
        add(ligne->RB_Rub_);
    for (const F_COTSAL* ligne : salarie.bulletin.lignes<F_COTSAL>())
        add(ligne->CB_Rub_);
    for (const F_CUMSAL* cumul : salarie.cumuls.lignes<F_CUMSAL>())
        add(cumul->VB_);
    return hash;
}

QByteArray contentOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

} // namespace

EditionDesBulletins::EditionDesBulletins(FileOwner& fichiers, ConversionPdf conversion)
    : salarie_(fichiers, donnees_), queue_(std::move(conversion))
{
}

void EditionDesBulletins::refuse(const QString& identite, const QString& reason)
{
    bilan_.refus << programText(u"BULREF").arg(identite, reason);
}

std::optional<QString> EditionDesBulletins::read(const RecordLock& lock)
{
    if (lock.status() == Status::Locked)
        return programText(u"BULVER");
    if (!lock || !salarie_.read())
        return programText(u"BULILL");
    if (!isCalculated(*salarie_.salarie))
        return programText(u"BULNCA");
    return std::nullopt;
}

bool EditionDesBulletins::prepare(const QString& dossierPdf)
{
    const SteadyReads steady;
    const QString name = identiteSalarie(salarie_.salarie).simplified();
    if (const auto refusal = read(RecordLock(salarie_.salarie))) {
        refuse(name, *refusal);
        return true;
    }

    const ReadGuard reads;
    const bool pdf = !dossierPdf.isEmpty();
    const PresentationBulletin presentation = presentationDuBulletin(salarie_, pdf);
    ContenuBulletin contenu = [&] {
        const MoisDuBulletin mois(salarie_, salarie_.fiche.FP_Salaire_.FinPeriodePaie);
        return composeBulletin(salarie_, presentation.forme);
    }();
    if (reads.failed()) {
        refuse(name, programText(u"BULILL"));
        return true;
    }
    const QString spool = folder_.filePath(QString("%1.SPO").arg(bulletins_.size()));
    // Were it missing, the print would look for it under another spelling among all the others.
    const bool drawn = presentation.forme == FormeBulletin::Dessinee;
    if (!folder_.isValid() || !QFile(spool).open(QIODevice::WriteOnly) ||
        (!drawn && !writePagesDuBulletin(contenu, spool))) {
        refuse(name, programText(u"BULPAG"));
        return false;
    }
    if (drawn && !bulletinsDessines.ecrit(*salarie_.salarie, presentation.formulaire, spool)) {
        refuse(name, programText(u"BULDES").arg(presentation.formulaire));
        return true;
    }
    Bulletin bulletin{.salarie = salarie_.salarie.recordNumber(),
                      .numero = salarie_.salarie->SA_No_Salarie,
                      .cloture = numeroDuplicataEnAttente(salarie_.fiche),
                      .identite = name,
                      .fingerprint = fingerprintOf(salarie_),
                      .spool = spool};
    if (pdf)
        bulletin.pdf = &queue_.add(
            {spool, QDir(dossierPdf).filePath(nomDuBulletinPdf(*salarie_.salarie, salarie_.fiche)),
             programText(u"BULTIT").arg(contenu.mois, contenu.salarie)});
    bulletins_.push_back(bulletin);
    return true;
}

bool EditionDesBulletins::passeLeDejaPaye()
{
    const F_SAL& salarie = *salarie_.salarie;
    if (!(salarie.SA_Cloture & IndicateurCloture::MensuelleDue) || !isCalculated(salarie) ||
        !salarie_.read() || !resteVideApresUneCloture(salarie_))
        return false;
    dejaPayes_.emplace_back(salarie_.salarie.recordNumber(),
                            identiteSalarie(salarie_.salarie).simplified());
    return true;
}

std::optional<SpoolFile> EditionDesBulletins::document()
{
    if (std::ranges::count(bulletins_, nullptr, &Bulletin::pdf) == 0)
        return std::nullopt;
    LiasseDeSpools liasse(folder_.filePath("BULLETINS.SPO"));
    const bool whole = std::ranges::all_of(bulletins_, [&](const Bulletin& bulletin) {
        return bulletin.pdf || liasse.add(contentOf(bulletin.spool));
    });
    if (std::optional<SpoolFile> spool = liasse.finish(); spool && whole)
        return spool;
    bilan_.refus << programText(u"BULDOC");
    return std::nullopt;
}

void EditionDesBulletins::attendLesPdf(const Patience& patiente)
{
    queue_.wait(patiente);
}

// The duplicate's file is written before the commit, so that no payslip is ever ready to close
// without one. Left alone by a failure it is seen by nobody, and the next print replaces it.
std::optional<QString> EditionDesBulletins::keepDuplicate(const Bulletin& bulletin,
                                                          LotDeDuplicatas& duplicates)
{
    if (!found(readRecord(salarie_.salarie, bulletin.salarie)))
        return programText(u"BULILL");
    const RecordLock lock(salarie_.salarie);
    if (const auto refusal = read(lock))
        return refusal;
    if (fingerprintOf(salarie_) != bulletin.fingerprint)
        return programText(u"BULCHG");

    Transaction transaction;
    if (parametresPaie().PP_GestionDuplicatas
            ? !duplicates.write(bulletin.numero)
            : !SupprimeDuplicataCloture(bulletin.numero, bulletin.cloture))
        return programText(u"BULDUP");
    return transaction.commit() ? std::nullopt : std::optional(programText(u"BULECR"));
}

bool EditionDesBulletins::mark(RecordNumber salarie)
{
    Transaction transaction;
    return found(readRecord(salarie_.salarie, salarie)) && markBulletinEdite(salarie_.set) &&
           transaction.commit();
}

void EditionDesBulletins::issueTogether(std::span<const Bulletin* const> bulletins)
{
    LotDeDuplicatas duplicates;
    if (parametresPaie().PP_GestionDuplicatas) {
        for (const Bulletin* bulletin : bulletins)
            duplicates.prepare(bulletin->numero, bulletin->cloture, contentOf(bulletin->spool));
    }

    // A server is sent the records together, after the duplicates, which go one by one.
    Transaction group;
    std::vector<const Bulletin*> kept;
    for (const Bulletin* bulletin : bulletins) {
        // Once a write has failed for good, not even their records can be read.
        if (group.failed())
            refuse(bulletin->identite, programText(u"BULECR"));
        else if (const auto refusal = keepDuplicate(*bulletin, duplicates))
            refuse(bulletin->identite, *refusal);
        else
            kept.push_back(bulletin);
    }
    QStringList issued;
    for (const Bulletin* bulletin : kept) {
        if (mark(bulletin->salarie))
            issued << bulletin->identite;
        else
            refuse(bulletin->identite, programText(u"BULECR"));
    }
    if (duplicates.finish() && group.commit()) {
        bilan_.edites += int(issued.size());
        return;
    }
    for (const QString& name : issued)
        refuse(name, programText(u"BULECR"));
}

BilanEdition EditionDesBulletins::commit(bool documentProduit, const Patience& patiente)
{
    queue_.wait();
    std::vector<const Bulletin*> produced;
    for (const Bulletin& bulletin : bulletins_) {
        if (bulletin.pdf ? bulletin.pdf->ecrit : documentProduit)
            produced.push_back(&bulletin);
        else if (bulletin.pdf)
            refuse(bulletin.identite,
                   bulletin.pdf->raison.isEmpty() ? programText(u"BULARR") : bulletin.pdf->raison);
        bilan_.pdf += bulletin.pdf && bulletin.pdf->ecrit;
    }

    for (std::size_t first = 0; first < produced.size(); first += groupSize) {
        issueTogether(
            std::span(produced).subspan(first, std::min(groupSize, produced.size() - first)));
        // What has come out is recorded even if the user asks to stop.
        if (patiente)
            patiente(bilan_.edites, int(produced.size()));
    }
    // After a preview that nobody printed they wait like the others.
    if (produced.size() != bulletins_.size())
        return bilan_;
    for (const auto& [salarie, identite] : dejaPayes_) {
        if (mark(salarie))
            bilan_.dejaPayes << identite;
        else
            refuse(identite, programText(u"BULECR"));
    }
    return bilan_;
}

BilanEdition emetTousLesBulletins(const QString& dossierPdf, ConversionPdf conversion)
{
    FileOwner owner;
    EditionDesBulletins edition(owner, std::move(conversion));
    const SteadyReads steady;
    for (const F_SAL& salarie : records(ownerFile<F_SAL>(owner), 1)) {
        if (isCalculated(salarie) && !edition.passeLeDejaPaye() && !edition.prepare(dossierPdf))
            break;
    }
    return edition.commit(true);
}

} // namespace ravo
