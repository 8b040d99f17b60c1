// The sample companies, for tests. Each is built once for a test program and then copied.
#pragma once

#include "core/maintenance/sample/sample_company.h"
#include "support/database/sql_server.h"

namespace ravo::test {

// Puts the company in the product folder, closed. While a server runs it is built there instead.
void provideSample(SampleCompany company);

// A sample company, open, with no window.
class OpenSample {
public:
    explicit OpenSample(SampleCompany company = SampleCompany::Demo);
    ~OpenSample();

private:
    const std::unique_ptr<SqlServer> askedServer_ = serverIfAsked();
};

} // namespace ravo::test
