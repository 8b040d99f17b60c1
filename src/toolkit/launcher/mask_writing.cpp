#include "toolkit/launcher/mask_writing.h"

#include "core/platform/code_pages.h"
#include "core/printing/output/printers.h"
#include "core/runtime/interaction.h"
#include "core/session/records/FTGA.h"

#include <QIODevice>

namespace ravo {

namespace {

using D = MaskDescriptor;

constexpr int TextLimit = MaskLineLimit - 1;
// The file and field numbers of the definitions that are not values.
constexpr int SpecialFile = 254, FixedTextField = 255, SequenceField = 254;
constexpr int UserSequenceShift = 49;

bool writeLine(QIODevice& mask, const QByteArray& line)
{
    return mask.write(line + "\r\n") == line.size() + 2;
}

bool writeDescriptor(QIODevice& mask, const MaskDescriptor& descriptor)
{
    return writeLine(mask, QByteArray("@").append(descriptor.raw()));
}

} // namespace

bool OBJETTRT_EcritLigne(QIODevice& masque, const QByteArray& texte)
{
    return writeLine(masque, texte.left(TextLimit)) &&
           (texte.size() <= TextLimit || writeLine(masque, texte.mid(TextLimit)));
}

bool OBJETTRT_EcritChamp(QIODevice& masque, int largeur, const FTGA& definition,
                         const QString& imprimante, int colonne, int ligne)
{
    MaskDescriptor field = D::from({definition.TG_Descripteur.bytes, D::Size});
    const QString text = definition.TG_Libelle;
    if (field[D::File] == SpecialFile && field[D::Field] == FixedTextField)
        return writeLine(masque, toCp1252(text));
    if (field[D::File] == SpecialFile && field[D::Field] == SequenceField) {
        bool valid = false;
        const int number = text.toInt(&valid) + UserSequenceShift;
        if (!valid)
            bip_erreur();
        return writeLine(masque,
                         findDestination(imprimante).value_or(Destination()).sequence(number));
    }
    field.set(D::Width, largeur);
    if (colonne != 0 || ligne != 0) {
        field.bytes[0] = Byte(colonne);
        field.bytes[1] = Byte(ligne);
    }
    return writeDescriptor(masque, field);
}

bool OBJETTRT_EcritBloc(QIODevice& masque, const BlocMasque& bloc)
{
    using enum MaskKind;
    MaskDescriptor line =
        bloc.kind == System ? D::system({}) : D::control(bloc.kind, bloc.step, bloc.niveau);
    line.set(D::Lines, bloc.lignes)
        .setCode(bloc.code)
        .set(D::File, bloc.fichier)
        .set(D::Field, bloc.champ);
    line.setWord(D::Handler, bloc.handler);
    if (bloc.kind == Level)
        line.set(D::RepeatsHeading, 1);
    else if (bloc.kind == Blocks || bloc.kind == Enter)
        line.set(D::Number, bloc.numero).set(D::RepeatKey, bloc.cle);
    else if (bloc.kind == Repeat || bloc.kind == Page)
        line.set(D::Number, bloc.kind == Repeat ? bloc.cle : bloc.numero);
    if (bloc.kind == Level || bloc.kind == Blocks || bloc.kind == Repeat)
        line.set(D::HasHeight, bloc.avecHauteur);
    return writeDescriptor(masque, line) && (!bloc.finDeLigne || writeLine(masque, "@X"));
}

} // namespace ravo
