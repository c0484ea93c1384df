#pragma once
#include <string>
#include <vector>

// For authoring tools: what is wrong with the scene's content. Never called while the game runs.
struct ITARV_CheckEditorError {
    virtual ~ITARV_CheckEditorError() = default;
    virtual std::vector<std::string> CheckErrors() = 0; // empty: nothing to report
};
