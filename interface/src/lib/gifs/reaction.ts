import { gifBase } from './host'

// A found GIF as a reaction: its id stands where a sticker's would, as "gif/" and the hexadecimal codes of its letters.

/** Stands for it wherever only an emoji can. */
export const GIF_REACTION_EMOJI = '🎞'

const REACTION = /^gif\/((?:[0-9a-f]{2}){1,30})$/

export const isGifReaction = (id: string): boolean => REACTION.test(id)

/** Null: only letters and digits make an address, so nobody would see it. */
export function gifReactionId(gifId: string): string | null {
  if (!/^[a-z\d]{1,30}$/i.test(gifId)) return null
  return `gif/${Array.from(gifId, letter => letter.charCodeAt(0).toString(16)).join('')}`
}

/** Where its picture lies, moving or still. */
export function gifReactionUri(id: string, still = false): string | null {
  const codes = REACTION.exec(id)?.[1]?.match(/../g) ?? []
  const gifId = String.fromCharCode(...codes.map(code => Number.parseInt(code, 16)))
  if (!/^[a-z\d]+$/i.test(gifId)) return null
  return `${gifBase()}/media/${gifId}/${still ? '200w_s.gif' : '200w_d.webp'}`
}
