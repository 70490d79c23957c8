// The GIFs that can be found where no outside service is at hand, for whoever serves the page.
import { statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { gifs } from '../interface/assets/gifs/list.mjs'

const pathOf = (id, ending) =>
  fileURLToPath(new URL(`../interface/assets/gifs/files/${id}.${ending}`, import.meta.url))
const PAGE = 24

const FORMS = {
  '200w_d.webp': { ending: 'webp', type: 'image/webp' },
  '200w_s.gif': { ending: 'gif', type: 'image/gif' },
  'loop.mp4': { ending: 'mp4', type: 'video/mp4' },
}

const wordsOf = text =>
  text
    .toLowerCase()
    .replaceAll('ё', 'е')
    .match(/[\p{L}\p{N}]+/gu) ?? []
const known = gifs.map(gif => ({ gif, words: wordsOf(`${gif.title.ru} ${gif.title.en} ${gif.words}`) }))

/**
 * What the search answers: GIFs that have all words that were typed, or all of them.
 * @param {URLSearchParams} query
 * @param {string} origin the address of whoever answers
 */
export function findGifs(query, origin) {
  const typed = wordsOf(query.get('q') ?? '')
  const from = Math.max(0, Math.trunc(Number(query.get('offset'))) || 0)
  const fits = known.filter(({ words }) => typed.every(start => words.some(word => word.startsWith(start))))
  const items = fits.slice(from, from + PAGE).map(({ gif: { id, title, width, height } }) => ({
    id,
    title: query.get('lang') === 'ru' ? title.ru : title.en,
    width,
    height,
    preview: `${origin}/media/${id}/200w_d.webp`,
    mp4: `${origin}/media/${id}/loop.mp4`,
    mp4Bytes: statSync(pathOf(id, 'mp4')).size,
    still: `${origin}/media/${id}/200w_s.gif`,
  }))
  return { items, next: from + PAGE < fits.length ? from + PAGE : null }
}

/**
 * @param {string} name as `partycat/200w_d.webp`
 * @returns {{ file: string, headers: Record<string, string> } | null} null: there is no such file
 */
export function gifFile(name) {
  const [id = '', form = ''] = name.split('/')
  if (!Object.hasOwn(FORMS, form) || !gifs.some(gif => gif.id === id)) return null
  const { ending, type } = FORMS[form]
  // Clips are fetched from other origins too.
  return {
    file: pathOf(id, ending),
    headers: {
      'Content-Type': type,
      'Cache-Control': 'max-age=86400',
      'Access-Control-Allow-Origin': '*',
      'Cross-Origin-Resource-Policy': 'cross-origin',
    },
  }
}
