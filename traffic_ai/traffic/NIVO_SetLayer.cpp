#include "traffic_ai/traffic/NIVO_SetLayer.h"
#include "engine/core/Log.h"
#include "engine/core/Node.h"

void NIVO_SetLayer::Started() { Run(Set()); }

Routine NIVO_SetLayer::Set()
{
    co_await FrameEnd();
    const int layer = LayerNamed(layerName);
    if (layer >= 0) node->layer = layer;
    else LogWarning(DisplayText() + ": there is no layer \"" + layerName + "\"");
}
