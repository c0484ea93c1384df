#pragma once
#include <string>

// Runs one probe or bench in the live game, waits for its end and prints the verdict of each check.
// One run for each process: probes leave things behind.
struct ProbeOptions {
    std::string probe;    // NAME[:OPERATION[=ARGUMENT]]
    std::string scene;    // none: the probe's own
    float frame = 0;      // s, of the test clock; 0: as the probe wants it
    float patience = 900; // s of the run, or of each in a series; then it has no verdict
    bool real = false;    // the wall clock instead of the test clock
    bool strict = false;  // skipped, missing and unprovoked checks count as failed
};

enum class ProbeVerdict { Passed = 0, Failed = 1, None = 2 }; // exit codes; an exception in the log fails the run

bool IsProbe(const std::string& probe); // otherwise it prints those that there are
ProbeVerdict RunProbe(const ProbeOptions& options);
std::string NewProbeFolder(const std::string& probe); // for its data: a new one for each run, so nothing carries over
