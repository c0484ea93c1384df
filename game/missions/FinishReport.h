#pragma once
#include <string_view>

// A finish that was reported to the master and waits for the result. It is sent again twice, then given up.
struct FinishReport {
    static constexpr float MASTER_RESPONSE_TIMEOUT = 10; // s of real time
    static constexpr int MAX_FINISH_RETRIES = 2;
    enum class Due { Nothing, Resend, GiveUp };

    double finishRequestSentTime = -1; // s of real time; -1 none is waited for
    int finishRetryCount = 0;

    void Sent();
    void Answered() { finishRequestSentTime = -1; }
    Due Check(std::string_view speaker); // each frame; warns in the speaker's name
};
