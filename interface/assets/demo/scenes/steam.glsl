// Steam over the finished picture of the tea, once around in `loop` seconds.
uniform sampler2D picture;
uniform float time;
uniform float loop;
uniform float closer;

float steamAt(vec2 p, float t) {
  float high = smoothstep(0.5, 1.0, p.y);
  float drift = 0.05 * sin(p.y * 9.0 - t * 1.1) * high;
  vec3 q = vec3((p.x - 0.46 - drift) * 6.0, p.y * 3.0 - t * 0.42, t * 0.1);
  q.x += 2.2 * (noise(vec3(q.xy * 0.9, 5.0 + t * 0.07)) - 0.5);
  float wisp = 1.0 - abs(2.0 * clouds(q * 1.25) - 1.0);
  float reach = mix(0.17, 0.26, high);
  float there = exp(-pow((p.x - 0.46 - drift) / reach, 2.0) * 1.6);
  return pow(wisp, 5.0) * there * smoothstep(0.47, 0.6, p.y) * (1.0 - smoothstep(0.72, 0.99, p.y));
}

void main() {
  float around = time / loop;
  vec2 p = gl_FragCoord.xy / size;
  p = (p - vec2(0.48, 0.5)) / (1.0 + closer * (0.5 - 0.5 * cos(6.2831853 * around))) + vec2(0.48, 0.5);
  float steam = mix(steamAt(p, time), steamAt(p, time - loop), around);
  color = vec4(mix(texture(picture, p).rgb, vec3(1.0, 0.97, 0.93), 0.62 * steam), 1);
}
