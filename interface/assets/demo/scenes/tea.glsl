// A bowl of milky tea, fried dough and a teapot on a patterned cloth, by a window.
#define STEPS 90
#define BOUNCES 4

const vec3 POT = vec3(-1.55, 0, -1.75);
const vec3 PLATE = vec3(1.75, 0, -1.05);

const vec3 BOWL = vec3(0, 1.05, 0);

float cup(vec3 p) {
  float shell = max(abs(ball(p - BOWL, 0.98)) - 0.022, p.y - 0.94) - 0.008;
  float foot = max(abs(length(p.xz) - 0.36) - 0.03, abs(p.y - 0.07) - 0.06) - 0.012;
  return join(shell, foot, 0.04);
}
float drink(vec3 p) { return max(ball(p - BOWL, 0.955), p.y - 0.7); }

float pot(vec3 p) {
  p -= POT;
  vec3 q = p - vec3(0, 0.78, 0);
  float body = ball(q * vec3(1, 1.12, 1), 0.8) * 0.88;
  body = join(body, can(p - vec3(0, 0.07, 0), 0.5, 0.07, 0.03), 0.12);
  float lid = join(ball((p - vec3(0, 1.42, 0)) * vec3(1, 1.9, 1), 0.42) * 0.5, ball(p - vec3(0, 1.72, 0), 0.1), 0.07);
  float spout = rod(p, vec3(0.55, 0.62, 0.2), vec3(1.02, 1.0, 0.38), 0.13);
  spout = join(spout, rod(p, vec3(1.02, 1.0, 0.38), vec3(1.2, 1.32, 0.44), 0.075), 0.1);
  vec3 h = p - vec3(-0.82, 0.84, -0.3);
  h.xz *= turned(0.35);
  float handle = length(vec2(length(h.xy * vec2(1, 0.85)) - 0.42, h.z)) - 0.065;
  return min(min(join(body, spout, 0.1), lid), max(handle, p.x + 0.6));
}

vec3 puffAt(int i) {
  float a = float(i) * 2.4;
  if (i < 8) return vec3(0.62 * cos(a * 0.327 + 0.3), 0.3, 0.62 * sin(a * 0.327 + 0.3));
  if (i < 12) return vec3(0.3 * cos(a * 0.655), 0.62, 0.3 * sin(a * 0.655));
  return vec3(0.03, 0.92, 0.02);
}
float puffs(vec3 p) {
  p -= PLATE;
  float around = length(p - vec3(0, 0.5, 0)) - 1.15;
  if (around > 0.3) return around;
  float all = 9.0;
  for (int i = 0; i < 13; i++) {
    vec3 q = p - puffAt(i);
    q.xz *= turned(float(i) * 1.7);
    q.xy *= turned(float(i) * 0.9);
    all = min(all, ball(q * vec3(0.85, 1.12, 1.0), 0.25 + 0.02 * sin(float(i) * 5.0)));
  }
  return (all + 0.02 * noise(p * 9.0)) * 0.8;
}
float plate(vec3 p) {
  p -= PLATE;
  float r = length(p.xz);
  float curve = 0.05 + 0.16 * smoothstep(0.6, 1.15, r);
  return max(abs(p.y - curve) - 0.022, r - 1.16) * 0.75 - 0.008;
}
float cloth(vec3 p) { return p.y + 0.01 + 0.02 * noise(vec3(p.xz * 1.3, 2.0)); }
float jam(vec3 p) {
  p -= vec3(0.35, 0, -2.35);
  return can(p - vec3(0, 0.36, 0), 0.4, 0.36, 0.08);
}

float distanceAt(vec3 p) {
  return min(min(min(cup(p), drink(p)), min(pot(p), jam(p))), min(min(puffs(p), plate(p)), cloth(p)));
}

/** Curled horns, as felt carpets have them. */
float ornament(vec2 p) {
  vec2 cell = fract(p) - 0.5;
  cell.x = abs(cell.x);
  float stem = step(cell.x, 0.035) * step(-0.32, cell.y) * step(cell.y, 0.2);
  vec2 c = cell - vec2(0.16, 0.17);
  float curl = step(abs(length(c) - 0.125), 0.036) * step(-0.1, c.y + c.x * 0.8);
  vec2 d = cell - vec2(0.13, -0.2);
  float low = step(abs(length(d) - 0.1), 0.032) * step(d.y, 0.05);
  return max(max(stem, curl), low);
}

Surface surfaceAt(vec3 p, vec3 normal) {
  NEAREST
  OF(cloth(p), 0) OF(cup(p), 1) OF(drink(p), 2) OF(pot(p), 3) OF(jam(p), 4) OF(puffs(p), 5) OF(plate(p), 6)
  const vec3 white = vec3(0.86, 0.85, 0.82), blue = vec3(0.02, 0.1, 0.36), gold = vec3(0.66, 0.42, 0.12);

  if (thing == 1) {
    float outside = step(0.98, length(p - BOWL));
    float band = outside * ornament(vec2(atan(p.z, p.x) * 2.865, (p.y - 0.42) * 2.9)) * step(0.42, p.y) * step(p.y, 0.76);
    float line = step(0.925, p.y) + outside * (step(abs(p.y - 0.81), 0.011) + step(abs(p.y - 0.38), 0.011));
    return Surface(mix(mix(white, blue, band), gold, min(line, 1.0)), vec3(0), 1.0, 0.02);
  }
  if (thing == 2) return Surface(vec3(0.5, 0.23, 0.085), vec3(0), 1.0, 0.01);
  if (thing == 3) {
    vec3 q = p - POT;
    float band = ornament(vec2(atan(q.z, q.x) * 1.91, (q.y - 0.48) * 1.75)) * step(0.48, q.y) * step(q.y, 1.05);
    float line = step(abs(q.y - 1.12), 0.014) + step(abs(q.y - 0.42), 0.014) + step(1.66, q.y);
    return Surface(mix(mix(blue, white, band), gold, min(line, 1.0)), vec3(0), 1.0, 0.03);
  }
  if (thing == 4) {
    if (p.y > 0.58) return Surface(vec3(0.7, 0.66, 0.58), vec3(0), 0.3, 0.3);
    return Surface(vec3(0.4, 0.012, 0.015), vec3(0), 1.0, 0.02);
  }
  if (thing == 5) {
    float baked = clouds(p * 3.0) * 0.9 + 0.25 * normal.y + 0.15 * noise(p * 34.0) - 0.2;
    return Surface(mix(vec3(0.72, 0.4, 0.11), vec3(0.34, 0.1, 0.018), clamp(baked, 0.0, 1.0)), vec3(0), 0.6, 0.2);
  }
  if (thing == 6) {
    float r = length(p.xz - PLATE.xz);
    return Surface(mix(white, blue, step(abs(r - 1.02), 0.04)), vec3(0), 1.0, 0.03);
  }
  float felt = 0.75 + 0.4 * noise(vec3(p.xz * 55.0, 1.0)) + 0.15 * noise(vec3(p.xz * 5.0, 4.0));
  vec2 tile = p.xz * turned(0.42) * 1.05 + vec2(0.2, 0.3);
  return Surface(mix(vec3(0.36, 0.028, 0.025), vec3(0.68, 0.47, 0.24), ornament(tile)) * felt, vec3(0), 0.0, 1.0);
}

vec3 skyAt(vec3 way, bool seen) {
  vec3 room = mix(vec3(0.2, 0.13, 0.09), vec3(0.42, 0.38, 0.36), smoothstep(-0.2, 0.9, way.y));
  if (!seen) return room;
  // Lights of the room, far out of focus.
  vec2 spot = way.xy / max(-way.z, 0.2) * 9.0;
  float chance = hash(floor(spot));
  vec2 off = fract(spot) - 0.5 - 0.2 * (vec2(chance, fract(chance * 9.0)) - 0.5);
  float disc = smoothstep(0.36, 0.31, length(off)) * step(0.45, chance);
  vec3 lamp = mix(vec3(1.5, 0.75, 0.3), vec3(1.3, 1.1, 0.85), fract(chance * 5.0));
  return room * 0.45 + disc * lamp * (0.3 + 0.7 * fract(chance * 17.0));
}

View setUp() {
  View view;
  view.from = vec3(0.35, 2.75, 4.3);
  view.to = vec3(0.08, 0.42, -0.55);
  view.zoom = 1.5;
  view.focus = 4.6;
  view.lens = 0.085;
  view.sun = normalize(vec3(-0.85, 0.75, -0.15));
  view.sunColor = vec3(2.3, 1.85, 1.35);
  view.sunSize = 0.22;
  view.reach = 14.0;
  return view;
}
