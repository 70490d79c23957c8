/*
 * Turns values of unknown shape that come from a bot into the typed menu button, commands and
 * inline answer. Each parser checks the outer shape first, then reads field by field, so
 * unexpected fields never reach the result. Unusable entries are dropped before a list is cut to
 * its limit, so they don't use it up.
 */
import { cutText } from '@/lib/text/cut'
import type { BotCommand, InlineAnswer, InlineResult, MenuApp } from './areas/bots'
import { asText, isPlain, listOf, type Plain } from './untrusted'

const MAX_COMMANDS = 100
const MAX_RESULTS = 50
const MAX_MENU_TEXT = 64

/**
 * Looks at the start alone, so a leading space fails; parseMenuApp trims its address first.
 */
const isSecure = (address: string) => /^https:\/\//i.test(address)

/** The button beside the composer that opens a bot's mini-app. */
export function parseMenuApp(value: unknown): MenuApp | null {
  if (!isPlain(value) || value.type !== 'web_app' || !isPlain(value.web_app)) return null
  const text = cutText(asText(value.text).trim(), 0, MAX_MENU_TEXT)
  const url = asText(value.web_app.url).trim()
  return text && isSecure(url) ? { text, url } : null
}

/**
 * One leading slash goes before the name is tested: "/start" gives "start", while "//start" is
 * dropped. Capitals are refused, not lowered.
 */
export function parseCommands(value: unknown): BotCommand[] {
  return listOf(value)
    .filter(isPlain)
    .map(entry => ({
      command: String(entry.command ?? '').replace(/^\//, ''),
      description: String(entry.description ?? ''),
    }))
    .filter(({ command }) => /^[a-z0-9_]{1,32}$/.test(command))
    .slice(0, MAX_COMMANDS)
}

function pictureOf(entry: Plain): string {
  const { type, thumbnail_url, thumb_url, photo_url, gif_url } = entry
  // The order is the priority. A `false` from a type that doesn't match is no string, so `find`
  // passes over it.
  const given = [thumbnail_url, thumb_url, type === 'photo' && photo_url, type === 'gif' && gif_url]
  return asText(given.find(address => typeof address === 'string'))
}

function parseResult(entry: unknown): InlineResult | null {
  if (!isPlain(entry) || !asText(entry.id) || !asText(entry.type)) return null
  const picture = pictureOf(entry)
  return {
    id: asText(entry.id),
    type: asText(entry.type),
    title: asText(entry.title),
    description: asText(typeof entry.description === 'string' ? entry.description : entry.caption),
    thumbUrl: isSecure(picture) ? picture : null,
  }
}

function parseAnswerButton(value: unknown): InlineAnswer['button'] {
  if (!isPlain(value) || typeof value.text !== 'string') return null
  const { url, web_app: app } = value
  // A direct `url` wins over the mini-app's; with neither a string, the button stays with a null
  // address.
  const addresses = [url, isPlain(app) && app.url]
  return { text: value.text, url: addresses.find(address => typeof address === 'string') ?? null }
}

export function parseInlineAnswer(value: unknown): InlineAnswer | null {
  if (!isPlain(value)) return null
  return {
    results: listOf(value.results)
      .map(parseResult)
      .filter(result => result !== null)
      .slice(0, MAX_RESULTS),
    nextOffset: asText(value.next_offset) || null,
    button: parseAnswerButton(value.button),
  }
}
