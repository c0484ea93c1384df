#include "featurelab_demo/demo/VOKA_UI_CreditsText.h"
#include "engine/core/Application.h"
#include "engine/ui/Optional.h"

void VOKA_UI_CreditsText::Enabled()
{
    if (!text) text = node->Get<TextGraphic>();
    Write(text, Application::productName + " " + Application::version + "\nHalvane Games | The " +
                    Application::productName + " team");
}
