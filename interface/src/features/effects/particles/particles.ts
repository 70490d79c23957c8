import { effectGlyph } from '@/lib/messenger/effects'
import * as bursts from './bursts'
import * as mascot from './mascot'
import type { EffectParticle, Recipe, Scene } from './particle'
import * as scenes from './scenes'

const recipes = new Map<string, Recipe>(Object.entries({ ...bursts, ...scenes, ...mascot }))

const MODULUS = 2 ** 31 - 1

/** The same numbers for the same seed, on every device. */
function numbersFrom(seed: number): Scene['draw'] {
  let state = seed % MODULUS || 1
  return (from, to) => {
    state = (16_807 * state) % MODULUS
    return from + ((state - 1) / (MODULUS - 1)) * (to - from)
  }
}

/** None for an effect that nobody knows. `key`: another one gives another picture. */
export function particlesFor(
  effect: string,
  place: Pick<Scene, 'x' | 'y' | 'w' | 'h'>,
  key: number,
): EffectParticle[] {
  const draw = numbersFrom(7919 * key + 31 * effect.length)
  return recipes.get(effect)?.({ ...place, draw, glyph: effectGlyph(effect) }) ?? []
}
