// Little-endian numbers inside the byte strings of masks and spools.
#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QtEndian>

namespace ravo {

// Reads as 0 what lies beyond the bytes: they come from files.
template <typename T>
T numberAt(QByteArrayView bytes, qsizetype offset)
{
    if (offset + qsizetype(sizeof(T)) > bytes.size())
        return T{};
    return qFromLittleEndian<T>(bytes.data() + offset);
}

template <typename T>
void setNumberAt(QByteArray& bytes, qsizetype offset, T value)
{
    if (offset + qsizetype(sizeof(T)) <= bytes.size())
        qToLittleEndian<T>(value, bytes.data() + offset);
}

} // namespace ravo
