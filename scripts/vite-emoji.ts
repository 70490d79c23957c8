import groups from 'unicode-emoji-json/data-by-group.json' with { type: 'json' }
import type { Plugin } from 'vite'

/** Systems draw later ones as empty boxes. */
const NEWEST = 15

const NAME = 'virtual:emoji'

/** The emoji by their groups: of the data's half a megabyte the page needs only these. */
export function emoji(): Plugin {
  const table = groups.map(({ slug, emojis }) => [
    slug,
    emojis.flatMap(each => (Number(each.emoji_version) <= NEWEST ? each.emoji : [])).join(' '),
  ])
  return {
    name: 'velmo-emoji',
    resolveId: id => (id === NAME ? `\0${NAME}` : undefined),
    load: id =>
      id === `\0${NAME}` ? `export default ${JSON.stringify(Object.fromEntries(table))}` : undefined,
  }
}
