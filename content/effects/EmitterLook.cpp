#include "content/effects/EmitterLook.h"
#include "content/effects/EffectPictures.h"

void EmitterLook::Apply(Particles& emitter) const
{
    emitter.picture = EffectPicture(picture);
    emitter.loop = loop, emitter.playOnAwake = playOnAwake;
    emitter.duration = duration, emitter.rate = rate, emitter.burst = burst, emitter.maxCount = maxCount;
    emitter.startSpeed = speed, emitter.life = life, emitter.startSize = size;
    emitter.startColour.colour = colour;
    if (secondColour.a > 0) {
        emitter.startColour.form = StartColour::Form::BetweenTwo;
        emitter.startColour.second = secondColour;
    }
    emitter.shape = EmitterShape(shape), emitter.angle = angle, emitter.radius = radius;
    emitter.offset = offset, emitter.turn = turn, emitter.inherit = inherit;
    emitter.gravity = gravity, emitter.drag = drag, emitter.growth = growth;
    emitter.afloat = afloat, emitter.spin = spin;
    emitter.fadeIn = fadeIn, emitter.stretch = stretch, emitter.glow = glow;
    emitter.blend = shines ? Blend::Additive : Blend::Alpha;
    emitter.castsShadows = emitter.receivesShadows = false;
}
