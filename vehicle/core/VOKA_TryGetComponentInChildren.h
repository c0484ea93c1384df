#pragma once
#include "engine/core/Node.h"

struct VOKA_TryGetComponentInChildren {
    // The first T on the node's direct children, or none.
    template<class T> static Ref<T> Get(const Node& node)
    {
        for (int i = 0; i < node.ChildCount(); i++)
            if (Ref<T> found = node.Child(i)->template Get<T>()) return found;
        return {};
    }
};
