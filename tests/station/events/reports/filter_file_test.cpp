#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/events/reports/filter_file.h"

#include <gtest/gtest.h>

namespace {

TEST(FilterFile, ReadsBothFormsAndRefusesADamagedFile)
{
    const QString path = platform::InstallationPath("тревоги.smsftr");
    s_MessFilter filter = MessFilter_ParseTexts({"1001RFT", "11RF", "1010F"});
    MessFilter_SetCidTexts(filter, "100,300-330", "1-2");
    ASSERT_TRUE(SaveFilterFile(path, filter));
    EXPECT_EQ(*LoadFilterFile(path), filter);

    filter = MessFilter_ParseTexts({"1F", "R", "1010"});
    MessFilter_SetCidTexts(filter, "100,200", "");
    ASSERT_TRUE(platform::ReplaceFile(path, "1F#<-N,L->#R\r\n1010\r\n100,200"));
    EXPECT_EQ(*LoadFilterFile(path), filter);

    for (const char* damaged : {"{\"N\": \"1", "[1]", ""}) {
        ASSERT_TRUE(platform::ReplaceFile(path, damaged));
        EXPECT_FALSE(LoadFilterFile(path)) << damaged;
    }
}

} // namespace
