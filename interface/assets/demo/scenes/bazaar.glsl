// Crates of fruit on a sloping stall, under awnings.
#define STEPS 90
#define BOUNCES 3

const float CRATE = 2.3;
const float SLOPE = 0.34;

const int RED_APPLE = 0, GREEN_APPLE = 1, APRICOT = 2, POMEGRANATE = 3, LEMON = 4, BOARD = 8, GROUND = 9;

int kindOf(vec2 crate) {
  int row = int(mod(crate.y, 3.0)), place = int(mod(crate.x + 30.0, 3.0));
  if (row == 0) return place == 0 ? APRICOT : place == 1 ? RED_APPLE : LEMON;
  if (row == 1) return place == 0 ? GREEN_APPLE : place == 1 ? POMEGRANATE : APRICOT;
  return place == 0 ? RED_APPLE : place == 1 ? LEMON : GREEN_APPLE;
}

vec3 onStall(vec3 p) { return vec3(p.x, p.y + SLOPE * p.z, p.z); }

struct Fruit { vec3 q; int kind; float chance; };

/** The fruit whose middle is nearest: three layers in each crate, the upper ones in the hollows of those below. */
Fruit fruitAt(vec3 p) {
  vec2 crate = floor(p.xz / CRATE);
  vec2 local = p.xz - (crate + 0.5) * CRATE;
  Fruit best = Fruit(vec3(9), kindOf(crate), 0.0);
  for (int layer = 0; layer < 3; layer++) {
    float last = float(4 - layer);
    vec2 spot = floor(local / 0.41 + 0.5 * last);
    for (int corner = 0; corner < 4; corner++) {
      vec2 cell = clamp(spot + vec2(corner & 1, corner >> 1), 0.0, last);
      float chance = hash(vec3(cell + crate * 7.3, float(layer) + 0.5));
      vec2 middle = (cell - 0.5 * last) * 0.41;
      vec3 at = vec3(middle.x, 0.19 + 0.26 * float(layer), middle.y);
      at += 0.045 * (vec3(chance, fract(chance * 17.0), fract(chance * 31.0)) - 0.5);
      vec3 q = vec3(local.x, p.y, local.y) - at;
      if (dot(q, q) < dot(best.q, best.q)) best = Fruit(q, best.kind, chance);
    }
  }
  best.q.xy *= turned(1.3 * (best.chance - 0.5));
  best.q.yz *= turned(1.1 * (fract(best.chance * 7.7) - 0.35));
  best.q.xz *= turned(6.3 * fract(best.chance * 3.1));
  return best;
}

float fruit(Fruit f) {
  vec3 q = f.q;
  if (f.kind == RED_APPLE || f.kind == GREEN_APPLE) {
    float r = length(q.xz);
    float flesh = length(vec2(r - 0.06, q.y * (1.0 + 0.25 * step(q.y, 0.0)))) - 0.155 - 0.01 * sin(atan(q.z, q.x) * 5.0) * r;
    return min(flesh, rod(q, vec3(0, 0.08, 0), vec3(0.03, 0.23, 0.01), 0.011));
  }
  if (f.kind == APRICOT) return ball(q * vec3(1, 1.05, 1), 0.19) + 0.022 * smoothstep(0.05, 0.0, abs(q.x)) * step(0.0, q.z);
  if (f.kind == POMEGRANATE) {
    float crown = max(abs(length(q.xz) - 0.05 - 0.25 * (q.y - 0.2)) - 0.012, abs(q.y - 0.245) - 0.045 - 0.015 * sin(atan(q.z, q.x) * 6.0));
    return join(ball(q, 0.212), crown, 0.03);
  }
  return join(ball(q * vec3(0.82, 1.08, 1.08), 0.172), ball(q - vec3(0.2, 0, 0), 0.03), 0.09);
}

float boards(vec3 p) {
  vec2 edge = 0.5 * CRATE - abs(mod(p.xz, CRATE) - 0.5 * CRATE);
  float gaps = 0.006 * smoothstep(0.015, 0.0, abs(mod(p.y, 0.17) - 0.085));
  return max(min(edge.x, edge.y) - 0.045 + gaps, p.y - 0.34) - 0.008;
}

float distanceAt(vec3 world) {
  vec3 p = onStall(world);
  if (p.y > 1.3) return (p.y - 1.1) * 0.93;
  return min(min(fruit(fruitAt(p)), boards(p)), p.y + 0.05) * 0.78;
}

Surface surfaceAt(vec3 world, vec3 normal) {
  vec3 p = onStall(world);
  Fruit f = fruitAt(p);
  NEAREST
  OF(fruit(f), f.kind) OF(boards(p), BOARD) OF(p.y + 0.05, GROUND)
  float grain = noise(vec3(p.x * 2.0, p.y * 46.0, p.z * 2.0) + 3.0);
  if (thing == BOARD) return Surface(mix(vec3(0.44, 0.27, 0.14), vec3(0.6, 0.42, 0.25), grain), vec3(0), 0.0, 1.0);
  if (thing == GROUND) return Surface(vec3(0.12, 0.16, 0.09), vec3(0), 0.0, 1.0);

  vec3 q = f.q;
  float high = q.y / 0.2, streak = noise(vec3(atan(q.z, q.x) * 9.0, high * 1.2, f.chance * 90.0));
  float stem = step(0.15, q.y) * step(length(q.xz), 0.035);
  float spots = smoothstep(0.76, 0.82, noise(q * 70.0));
  if (thing == RED_APPLE) {
    float blush = clamp(1.35 * streak + 0.6 * f.chance + 0.15 - 0.35 * smoothstep(0.5, 1.0, high), 0.0, 1.0);
    vec3 skin = mix(vec3(0.68, 0.42, 0.08), vec3(0.46, 0.014, 0.018), blush) + 0.12 * spots;
    return Surface(mix(skin, vec3(0.12, 0.06, 0.02), stem), vec3(0), 1.0, 0.07);
  }
  if (thing == GREEN_APPLE) {
    vec3 skin = mix(vec3(0.3, 0.46, 0.045), vec3(0.55, 0.58, 0.1), streak * 0.8) + 0.14 * spots;
    return Surface(mix(skin, vec3(0.12, 0.06, 0.02), stem), vec3(0), 1.0, 0.07);
  }
  if (thing == APRICOT) {
    float blush = smoothstep(0.42, 0.8, noise(q * 7.0 + f.chance * 40.0));
    return Surface(mix(vec3(0.86, 0.36, 0.035), vec3(0.7, 0.1, 0.02), blush), vec3(0), 0.25, 0.4);
  }
  if (thing == POMEGRANATE) {
    float tan_ = noise(q * 9.0 + f.chance * 50.0);
    return Surface(mix(vec3(0.36, 0.012, 0.03), vec3(0.6, 0.16, 0.06), tan_ * tan_), vec3(0), 0.9, 0.12);
  }
  return Surface(vec3(0.86, 0.6, 0.035) * (0.9 + 0.2 * noise(q * 60.0)), vec3(0), 0.8, 0.16);
}

vec3 skyAt(vec3 way, bool seen) {
  vec3 shade = mix(vec3(0.16, 0.13, 0.1), vec3(0.62, 0.66, 0.72), smoothstep(-0.1, 0.7, way.y));
  if (!seen) return shade * 0.9;
  float stripe = step(0.5, fract(way.x * 4.2 / max(0.3, -way.z)));
  vec3 awning = mix(vec3(0.8, 0.72, 0.6), vec3(0.52, 0.07, 0.05), stripe);
  return mix(vec3(0.1, 0.07, 0.05), awning, smoothstep(-0.17, -0.12, way.y));
}

View setUp() {
  View view;
  view.from = vec3(1.0, 4.0, 5.6);
  view.to = vec3(1.2, 0.62, -0.35);
  view.zoom = 1.42;
  view.focus = 6.2;
  view.lens = 0.11;
  view.sun = normalize(vec3(-0.7, 0.95, 0.1));
  view.sunColor = vec3(2.0, 1.72, 1.35);
  view.sunSize = 0.1;
  view.reach = 22.0;
  return view;
}
