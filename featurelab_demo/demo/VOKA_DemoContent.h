#pragma once
#include "engine/core/Assets.h"

// What the authoring tools offer for import. The running game reads none of it.
class VOKA_DemoContent : public Asset {
public:
    int instanceId = 0;
    bool dontAskDemoContent = false;
    std::vector<Ref<Asset>> content;
    Ref<Asset> builtinShadersContent, universalShadersContent, highDefinitionShadersContent; // one for each renderer

    static Ref<VOKA_DemoContent> Instance() { return LoadAsset<VOKA_DemoContent>("VOKA_DemoContent"); }

    FIELDS(Asset, instanceId, dontAskDemoContent, content, builtinShadersContent, universalShadersContent,
           highDefinitionShadersContent)
};
