// What a person asks of the tools. It comes from outside, so each number has its bounds.
import { refused } from '../refusal'

export type View = { scale: number; x: number; y: number }
/** Places and sizes are parts of the sticker's side. */
export type Letters = { text: string; x: number; y: number; size: number; color: string; stroke: string }
/** In parts of the picture; the size of its shorter side. */
export type Stroke = { size: number; points: [x: number, y: number][] }

/**
 * `isWishes` refuses an object that lacks one of these. Only the cast in `readWishes` ties this
 * type to the checks, so a change here needs the same change there.
 */
export type Wishes = {
  view: View
  outline: boolean
  texts: Letters[]
  cutout: string | null
  start: number
  erase: Stroke[]
}

const MOST_TEXTS = 50
const MOST_POINTS = 600
/** A brush over a picture that is one pixel high. */
const WIDEST = 26
const FURTHEST = 10_000

const badRequest = () => refused('bad_request', 400)

type Check = (value: unknown) => boolean
/**
 * Both bounds are allowed. `1e999` in JSON becomes Infinity and fails the upper one.
 */
const number =
  (least: number, most: number): Check =>
  value =>
    typeof value === 'number' && value >= least && value <= most
/**
 * The length is looked at first, so a list that is too long is refused before its entries are
 * checked.
 */
const listOf =
  (most: number, check: Check): Check =>
  value =>
    Array.isArray(value) && value.length <= most && value.every(check)
/**
 * A missing field reaches its check as `undefined` and fails. Fields without a check pass and stay
 * in the object.
 */
const fields =
  (checks: Record<string, Check>): Check =>
  value =>
    typeof value === 'object' &&
    value !== null &&
    Object.entries(checks).every(([name, check]) => check((value as Record<string, unknown>)[name]))
const colour: Check = value => typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)
const place = number(-FURTHEST, FURTHEST)

const isWishes = fields({
  view: fields({ scale: number(0.2, 8), x: number(-2, 2), y: number(-2, 2) }),
  outline: value => typeof value === 'boolean',
  texts: listOf(
    MOST_TEXTS,
    fields({
      // Counts UTF-16 units, so 😀 takes two of the 80.
      text: value => typeof value === 'string' && value.length > 0 && value.length <= 80,
      x: number(0, 1),
      y: number(0, 1),
      size: number(0.05, 0.35),
      color: colour,
      stroke: colour,
    }),
  ),
  cutout: value => value === null || typeof value === 'string',
  start: number(0, 86_400),
  erase: listOf(
    Number.POSITIVE_INFINITY,
    fields({
      size: number(0, WIDEST),
      // One to 600 points. `listOf(2, place)` would let a shorter list through, so the length must
      // be exactly 2 as well.
      points: value =>
        listOf(MOST_POINTS, point => listOf(2, place)(point) && (point as unknown[]).length === 2)(value) &&
        (value as unknown[]).length > 0,
    }),
  ),
})

const isPiece = fields({ start: number(0, 86_400), length: number(0, 15) })

/**
 * A missing header or broken JSON ends as null, which both checks refuse, so the answer is
 * `bad_request` and no parser error.
 */
function read(header: string | undefined): unknown {
  try {
    return JSON.parse(Buffer.from(header ?? '', 'base64url').toString())
  } catch {
    return null
  }
}

export function readWishes(header: string | undefined): Wishes {
  const given = read(header)
  if (!isWishes(given)) throw badRequest()
  return given as Wishes
}

export function readPiece(header: string | undefined): { start: number; length: number } {
  const given = read(header)
  if (!isPiece(given)) throw badRequest()
  return given as { start: number; length: number }
}
