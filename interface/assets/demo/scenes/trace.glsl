
const float NEAR = 0.0008;

float march(vec3 from, vec3 way, float reach) {
  float far = 0.0;
  for (int i = 0; i < STEPS; i++) {
    float free = distanceAt(from + way * far);
    if (free < NEAR * (1.0 + far)) return far;
    far += free;
    if (far > reach) break;
  }
  return -1.0;
}

vec3 normalAt(vec3 p, float far) {
  float e = NEAR * (1.0 + far);
  vec2 o = vec2(1, -1);
  return normalize(
    o.xyy * distanceAt(p + o.xyy * e) + o.yyx * distanceAt(p + o.yyx * e) +
    o.yxy * distanceAt(p + o.yxy * e) + o.xxx * distanceAt(p + o.xxx * e));
}

vec3 lightFrom(vec3 from, vec3 way, View view) {
  vec3 light = vec3(0), share = vec3(1), first = vec3(0);
  bool seen = true;
  for (int bounce = 0; bounce < BOUNCES; bounce++) {
    float far = march(from, way, view.reach);
    if (far < 0.0) return first + min(light + share * skyAt(way, seen), 3.0);
    vec3 at = from + way * far;
    vec3 normal = normalAt(at, far);
    Surface surface = surfaceAt(at, normal);
    // Small lamps that few rays find would leave bright grains everywhere.
    if (bounce == 0) first = surface.glow;
    else light += share * surface.glow * (seen ? 0.6 : 0.1);
    at += normal * NEAR * 3.0 * (1.0 + far);
    float mirrors = surface.coat * (0.04 + 0.96 * pow(1.0 - max(dot(normal, -way), 0.0), 5.0));
    vec3 toSun = normalize(view.sun + view.sunSize * randomWay() * sqrt(random()));
    // Weak reflections are followed more often than they count, which evens out their grains.
    float chance = surface.coat > 0.0 ? clamp(mirrors, 0.25, 0.75) : 0.0;
    if (random() < chance) {
      way = normalize(reflect(way, normal) + surface.rough * randomWay());
      if (dot(way, normal) <= 0.0) break;
      from = at;
      share *= mirrors / chance;
      // The sun itself, seen in what shines.
      float glint = smoothstep(cos(view.sunSize + surface.rough + 0.02), 1.0, dot(way, normalize(view.sun)));
      light += share * view.sunColor * glint * 3.0;
      continue;
    }
    share *= (1.0 - mirrors) / (1.0 - chance);
    seen = false;
    share *= surface.color;
    float lit = dot(normal, toSun);
    if (lit > 0.0 && march(at, toSun, view.reach) < 0.0) light += share * view.sunColor * lit;
    way = normalize(normal + randomWay());
    from = at;
  }
  return first + min(light, 3.0);
}

void main() {
  seed = uint(gl_FragCoord.x) * 1973u + uint(gl_FragCoord.y) * 9277u + uint(turn) * 26699u + 1u;
  random();
  View view = setUp();
  vec2 spot = (gl_FragCoord.xy + vec2(random(), random()) - 0.5 - 0.5 * size) / size.y;
  vec3 ahead = normalize(view.to - view.from);
  vec3 side = normalize(cross(ahead, vec3(0, 1, 0)));
  vec3 up = cross(side, ahead);
  vec3 sharp = view.from + (ahead * view.zoom + side * spot.x + up * spot.y) * view.focus / view.zoom;
  vec2 opening = turned(6.2831853 * random()) * vec2(sqrt(random()) * view.lens, 0);
  vec3 from = view.from + side * opening.x + up * opening.y;
  color = vec4(lightFrom(from, normalize(sharp - from), view), 1);
}
