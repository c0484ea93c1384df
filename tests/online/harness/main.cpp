#include "tests/online/harness/Channel.h"

#include <gtest/gtest.h>

int main(int count, char** words)
{
    if (count == 2 && std::string_view(words[1]) == "--child") return online::RunChild();
    testing::InitGoogleTest(&count, words);
    return RUN_ALL_TESTS();
}
