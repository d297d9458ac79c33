/**
 * Number of lights. The first one is the sun, computed for each pixel. The others form the sky, computed for
 * each vertex.
 */
export const LIGHTS = 16;

const LIGHTING = `
precision highp float;
precision highp sampler2DArrayShadow;
uniform mat4 lightViews[${LIGHTS}];
uniform vec3 lightWays[${LIGHTS}];
uniform vec3 lightColours[${LIGHTS}];
uniform sampler2DArrayShadow shadows;
vec3 seenBy(int light, vec3 place) {
  return (lightViews[light] * vec4(place, 1.)).xyz * .5 + .5;
}
float reach(int light, vec3 seen) {
  if (any(greaterThan(abs(seen.xy - .5), vec2(.498)))) return 1.;
  return texture(shadows, vec4(seen.xy, float(light), seen.z - .0008));
}`;

/** Cuts off objects at the point that their growth has reached. */
const GROWTH = `
uniform float now;
vec3 grown(vec3 p, vec3 axis, vec2 span, vec4 life) {
  float part = clamp((now - life.x) / life.y, 0., 1.);
  if (life.w > .5) part = part * part * (3. - 2. * part);
  return p - axis * max(0., dot(p, axis) - mix(span.x, span.y, part));
}
float presence(vec4 life) {
  return step(life.x, now) * (1. - smoothstep(life.z, life.z + 1., now));
}
const vec4 NOWHERE = vec4(2., 2., 2., 1.);`;

const SOLID_INPUTS = `
layout(location=0) in vec3 point;
layout(location=1) in vec3 normal;
layout(location=2) in vec3 axis;
layout(location=3) in vec2 span;
layout(location=4) in vec4 life;
layout(location=5) in float tone;`;

export const SHADOW_SHADERS = [
  `#version 300 es
${SOLID_INPUTS}
${GROWTH}
uniform mat4 view;
invariant gl_Position;
void main() {
  gl_Position = presence(life) > 0. ? view * vec4(grown(point, axis, span, life), 1.) : NOWHERE;
}`,
  `#version 300 es
void main() {}`,
] as const;

export const SOLID_SHADERS = [
  `#version 300 es
${SOLID_INPUTS}
${LIGHTING}
${GROWTH}
uniform mat4 view;
invariant gl_Position;
out vec3 place; out vec3 face; out vec3 sky; out float shade; out float there;
void main() {
  place = grown(point, axis, span, life);
  face = normal; shade = tone; there = presence(life);
  sky = vec3(0.);
  for (int i = 1; i < ${LIGHTS}; i++) {
    float towards = dot(normal, lightWays[i]);
    if (towards > 0.) sky += lightColours[i] * towards * reach(i, seenBy(i, place + normal * .08));
  }
  gl_Position = there > 0. ? view * vec4(place, 1.) : NOWHERE;
}`,
  `#version 300 es
${LIGHTING}
in vec3 place; in vec3 face; in vec3 sky; in float shade; in float there;
uniform float lamp;
out vec4 colour;
void main() {
  // The ground fades out with the distance from the centre.
  float part = shade < 0. ? exp(-dot(place.xz, place.xz) / 1300.) : 1.;
  if (part < .004) discard;
  vec3 n = normalize(face);
  vec3 light = vec3(.012) + sky;
  float towards = dot(n, lightWays[0]);
  if (towards > 0. && lightColours[0].x > 0.) {
    vec3 seen = seenBy(0, place + n * .08);
    vec2 soft = vec2(.0007, .0003);
    float sun = reach(0, seen + vec3(soft, 0.)) + reach(0, seen - vec3(soft, 0.))
      + reach(0, seen + vec3(-soft.y, soft.x, 0.)) + reach(0, seen + vec3(soft.y, -soft.x, 0.));
    light += lightColours[0] * towards * sun * .25;
  }
  // A row of lamps under the ridge.
  vec3 toLamp = vec3(1.2, 5.4, clamp(place.z, -17., 17.)) - place;
  float far = length(toLamp);
  light += lamp * vec3(1., .62, .3) * max(0., dot(n, toLamp / far) * .8 + .2) * 17. / (6. + far * far);
  light *= abs(shade) * 1.8;
  colour = vec4(sqrt(light / (1. + light)), 1.) * part * there;
}`,
] as const;

export const LINE_SHADERS = [
  `#version 300 es
layout(location=0) in vec2 corner;
layout(location=1) in vec3 a;
layout(location=2) in vec3 b;
layout(location=3) in vec3 axis;
layout(location=4) in vec2 span;
layout(location=5) in vec4 life;
layout(location=6) in vec2 look;
${GROWTH}
uniform mat4 view;
uniform vec2 size;
uniform float lift;
out float across; out float wide; out float light;
void main() {
  vec4 p = view * vec4(grown(a, axis, span, life), 1.);
  vec4 q = view * vec4(grown(b, axis, span, life), 1.);
  const float NEAR = .2;
  if (presence(life) <= 0. || (p.w < NEAR && q.w < NEAR)) { gl_Position = NOWHERE; return; }
  if (p.w < NEAR) p = mix(p, q, (NEAR - p.w) / (q.w - p.w));
  if (q.w < NEAR) q = mix(q, p, (NEAR - q.w) / (p.w - q.w));
  vec2 way = (q.xy / q.w - p.xy / p.w) * size;
  float long_ = length(way);
  if (long_ < .01) { gl_Position = NOWHERE; return; }
  way /= long_;
  wide = look.x; light = look.y * presence(life);
  across = corner.y * (wide * .5 + 1.);
  vec4 end = corner.x < .5 ? p : q;
  vec2 out_ = vec2(-way.y, way.x) * across + way * (corner.x - .5) * wide;
  // Slightly closer to the camera than the edge on which the line lies.
  gl_Position = end + vec4(out_ * 2. / size * end.w, -lift / end.w, 0.);
}`,
  `#version 300 es
precision highp float;
in float across; in float wide; in float light;
out vec4 colour;
void main() {
  float cover = clamp(wide * .5 + .5 - abs(across), 0., 1.) * light;
  colour = vec4(.97, .97, .98, 1.) * cover;
}`,
] as const;
