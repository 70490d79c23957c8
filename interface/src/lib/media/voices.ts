const BY_MIME: [type: RegExp, extension: string][] = [
  [/webm/, 'webm'],
  [/ogg|opus/, 'ogg'],
  [/mpeg|mp3/, 'mp3'],
  [/wav/, 'wav'],
  [/^(?!.*mp4).*aac/, 'aac'],
  [/mp4|m4a/, 'm4a'],
]
const PLAYABLE = ['m4a', 'mp4', 'webm', 'ogg', 'mp3', 'wav', 'aac', 'caf']

/** The extension of a recording's file, by its type and else by its address. */
export function voiceExt(mime: string | null | undefined, address: string | null | undefined): string {
  const type = mime?.toLowerCase() ?? ''
  const known = BY_MIME.find(([pattern]) => pattern.test(type))
  if (known) return known[1]
  const extension = /\.([a-z\d]{2,4})(?:[?#]|$)/i.exec(address ?? '')?.[1]?.toLowerCase() ?? ''
  return PLAYABLE.includes(extension) ? extension : 'm4a'
}

// A page keeps no copies of its own beside the browser's: recordings play from the network.

export const cachedVoice = (_id: string, _extension = 'm4a'): string | null => null
export const keepVoice = async (_id: string, _extension: string, _address: string) => {}
export const adoptVoice = (_id: string, _extension: string, _localAddress: string) => {}
export const dropVoice = (_id: string, _extension = 'm4a') => {}
export const forgetVoices = () => {}
