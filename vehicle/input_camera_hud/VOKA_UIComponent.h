#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// Base of the package's components on the screen.
class VOKA_UIComponent : public VOKA_GenericComponent {};
