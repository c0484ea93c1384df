// The loading picture: it dims the screen and swallows the pointer.
#include "engine/core/Clock.h"
#include "engine/render/Texture.h"
#include "engine/ui/Build.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Optional.h"
#include "featurelab_demo/demo/VOKA_Demo.h"

static Ref<UiRect> CreateUIElement(std::string name, Ref<Node> parent, Vec2 size, float y)
{
    const Ref<UiRect> rect = NewRect(std::move(name), parent);
    rect->SetSizeDelta(size);
    rect->SetAnchoredPosition({0, y});
    return rect;
}

static Ref<PlainText> AddLine(Ref<UiRect> rect, std::string_view words, float size, Colour colour)
{
    const Ref<PlainText> text = rect->node->Add<PlainText>();
    text->SetText(words);
    text->SetSize(size);
    text->SetColour(colour);
    text->SetAlignment(Align::Middle);
    text->catchesPointer = false;
    return text;
}

void VOKA_Demo::CreateLoadingIndicator()
{
    const Ref<Canvas> canvas = NewCanvas("VOKA_SpawnLoadingOverlay");
    canvas->order = 500;
    loadingOverlay = canvas->node;
    NewImage("Dim", loadingOverlay, {0.1f, 0.1f, 0.1f, 0.8f})->Rect().Fill();

    loadingSpinner = CreateUIElement("Spinner", loadingOverlay, {72, 72}, 52);
    const Ref<Image> ring = loadingSpinner->node->Add<Image>();
    ring->SetSprite(GetSpinnerSprite());
    ring->SetColour({1, 0.478f, 0, 1});
    ring->catchesPointer = false;

    AddLine(CreateUIElement("Label", loadingOverlay, {800, 50}, -18), loadingIndicatorTextString, 34,
            {0.92f, 0.92f, 0.95f, 1})
        ->SetBold(true);
    if (!loadingIndicatorSubText.empty() || (useVehiclePool && preWarmVehiclesOnStart))
        loadingSubLabel = AddLine(CreateUIElement("SubLabel", loadingOverlay, {800, 30}, -52), loadingIndicatorSubText,
                                  17, {0.62f, 0.64f, 0.7f, 1});
    loadingOverlay->SetActive(false);
}

Ref<Sprite> VOKA_Demo::GetSpinnerSprite() // a ring that gets denser once around
{
    if (spinnerSprite) return spinnerSprite;
    constexpr int size = 128;
    std::vector<uint8_t> pixels(size * size * 4, 255);
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column) {
            const float dy = float(row) - 63.5f, dx = float(column) - 63.5f, r = std::sqrt(dx * dx + dy * dy);
            const float ring = Clamp01(61.5f - r) * Clamp01(r - 50.5f), around = std::atan2(dy, dx) / (2 * pi) + 0.5f;
            pixels[size_t(row * size + column) * 4 + 3] = uint8_t(ring * 255 * around);
        }
    spinnerSprite = Sprite::Create(Texture::Create(size, size, pixels));
    spinnerSprite->name = spinnerSprite->texture->name = "VOKA_SpawnLoadingSpinner";
    return spinnerSprite;
}

void VOKA_Demo::ShowLoadingIndicator()
{
    if (!loadingOverlay) CreateLoadingIndicator();
    Show(loadingOverlay, true);
}

void VOKA_Demo::HideLoadingIndicator() { Show(loadingOverlay, false); }

void VOKA_Demo::Frame()
{
    if (loadingSpinner && loadingOverlay->OwnActive()) loadingSpinner->node->Turn({0, 0, -270 * Clock::unscaledDelta});
}

void VOKA_Demo::Destroyed()
{
    if (loadingOverlay) Destroy(loadingOverlay);
    if (!spinnerSprite) return;
    Destroy(spinnerSprite->texture);
    Destroy(spinnerSprite);
}
