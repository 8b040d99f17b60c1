#include "core/printing/output/print_output.h"

#include "core/platform/switches.h"
#include "core/printing/mask/field_printing.h"
#include "core/printing/output/line_writer.h"

namespace ravo {

namespace {

LineWriter* current = nullptr;
DestinationType lastType = DestinationType::GraphicPrinter;
bool silent = false;
bool characterMode = false;

void write(const PrintedValue& value)
{
    if (current)
        current->write(value.text, value.piece);
}

} // namespace

void PRINT2_EcritTexte(const QString& texte, int largeur)
{
    write(printedText(texte, largeur));
}

void PRINT2_EcritSegment(const QString& texte, int largeur)
{
    if (current)
        current->writeSegment(printedText(texte, largeur).text);
}

void PRINT2_EcritMontant(int largeur, int decimales, bool signe, NumberAlignment cadrage,
                         bool milliers, double montant)
{
    write(printedAmount(largeur, decimales, signe, cadrage, milliers, montant));
}

void PRINT2_EcritDate(DayNumber jour, int largeur)
{
    write(printedDate(jour, largeur));
}

void PRINT2_FinLigne()
{
    if (current)
        current->endLine();
}

void PRINT2_FinPage(bool sansSautDePage)
{
    if (current)
        current->endPage(!sansSautDePage);
}

void PRINT2_MasqueLigneEtat(bool masque)
{
    silent = masque && !ParametrePresent(u"/DAZED");
}

bool PRINT2_EstMasque()
{
    return silent;
}

DestinationType GenreDestination()
{
    return current ? current->destination().type : lastType;
}

bool QNPRINT_ModeCaractere()
{
    return current ? current->characterMode() : characterMode;
}

void QNPRINT_FixeModeCaractere(bool mode)
{
    characterMode = mode;
}

CurrentWriter::CurrentWriter(LineWriter& writer) : outer_(std::exchange(current, &writer))
{
    lastType = writer.destination().type;
}

CurrentWriter::~CurrentWriter()
{
    current = outer_;
}

} // namespace ravo
