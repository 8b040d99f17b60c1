// Writes the open company as the program's first versions kept it. These writers know the old
// layouts by their offsets, and nothing of how they are read.
#pragma once

#include "core/database/own-format/own_files.h"
#include "core/platform/code_pages.h"

#include <gtest/gtest.h>

namespace ravo::test {

// Both make an installation that lists the company under the code ".ABC", in its folder "SOC1".
constexpr auto oldCode = ".ABC";

// Record files of the program's own format.
void writeOwnFormatInstallation(const QString& installation, const QString& password = {},
                                const char* version = "0.15  ");

// The raw files that came before. The employees are numbered in the order of their codes.
void writeRawInstallation(const QString& installation, const QString& password = {});

// Makes the product folder one of version 0.67: a user "JM" whose password is "secret", a
// selection, a report and a plan of the users, with the constant "PRIMEMAIS".
void writeOldInstallationFiles();

// A block of a file, filled by offset.
class Block {
public:
    explicit Block(qsizetype size) : bytes_(size, '\0') {}

    template <typename T>
    void put(qsizetype offset, const T& value)
    {
        ASSERT_LE(offset + qsizetype(sizeof value), bytes_.size());
        std::memcpy(bytes_.data() + offset, &value, sizeof value);
    }
    void byte(qsizetype offset, int value) { put(offset, std::uint8_t(value)); }
    void word(qsizetype offset, int value) { put(offset, std::int16_t(value)); }
    void real(qsizetype offset, double value) { put(offset, value); }
    // Padded with blanks.
    void text(qsizetype offset, int width, const QString& value)
    {
        bytes_.replace(offset, width, toCp1252(value).leftJustified(width, ' ', true));
    }
    // After its length.
    void string(qsizetype offset, int width, const QString& value)
    {
        byte(offset, int(value.size()));
        text(offset + 1, width, value);
    }
    void append(const QByteArray& more) { bytes_ += more; }

    const QByteArray& bytes() const { return bytes_; }

private:
    QByteArray bytes_;
};

// Files whose records are only bytes: their first one, of `keySize`, has an index if it is asked.
class OwnFile {
public:
    OwnFile(const QString& path, int size, int keySize = 0)
        : fields_{{"", FieldType::Bytes, 4, std::uint16_t(keySize ? keySize : 1)}}
    {
        const IndexDescription indexes[] = {{key_}};
        const TableDescription table{.name = "ANCIEN",
                                     .bufferSize = std::size_t(4 + size),
                                     .fields = fields_,
                                     .indexes = std::span(indexes).first(keySize ? 1 : 0)};
        EXPECT_TRUE(opened(SCREERFICHIER(table, path, 200)));
        EXPECT_TRUE(opened(SOUVRIR(file_, path, true)));
    }
    ~OwnFile() { SFERMER(file_); }

    void add(const QByteArray& data)
    {
        std::ranges::fill(file_.buffer(), std::uint8_t(0));
        ASSERT_EQ(file_.buffer().size(), std::size_t(4 + data.size()));
        std::ranges::copy(data, file_.buffer().begin() + 4);
        ASSERT_TRUE(VARINST_CreeAvecExtension(file_));
    }

private:
    const FieldDescription fields_[1];
    static constexpr KeySegment key_[] = {{0}};
    const RecordFile file_;
};

} // namespace ravo::test
