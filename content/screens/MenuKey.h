#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include <vector>

class Button;

// Escape opens and closes the options, and leads back from wherever one went from there.
class MenuKey : public Component {
public:
    static constexpr int executionOrder = 1; // after the replay's panel, whose key it is while that shows

    std::vector<Ref<Button>> back; // from other pages; one at most shows

    void Frame() override;

    FIELDS(Component, back)

private:
    bool replayed = false; // in the last frame
};
