import { useSyncExternalStore } from 'react'
import { createStore } from '@/lib/store'
import { passedSince } from '@/lib/timers'
import { onAccountLeft } from './account-scope'

type Choice = { muted: boolean }

/** What the person chose and no server has answered yet. */
const chosen = new Map<string, Choice>()
/** What the server took, until a list brings it. */
const taken = new Map<string, Choice & { at: number }>()
const version = createStore(0)

const tell = () => version.set(version.get() + 1)

/** Shows a chat as muted or not, whatever its record says; without a state the record counts again. */
export function setMuteOverride(chatId: string, muted?: boolean) {
  taken.delete(chatId)
  if (muted === undefined) chosen.delete(chatId)
  else chosen.set(chatId, { muted })
  tell()
}

/** `fallback` is what the chat's record says. */
export const mutedOf = (chatId: string, fallback?: boolean): boolean =>
  (chosen.get(chatId) ?? taken.get(chatId))?.muted ?? Boolean(fallback)

export function useMuted(chatId: string, fallback?: boolean): boolean {
  const read = () => mutedOf(chatId, fallback)
  return useSyncExternalStore(version.subscribe, read, read)
}

/** Turns the sound of a chat off or on. Everything shows it at once, and takes it back when the server refuses. */
export async function toggleMuted(
  chatId: string,
  fallback: boolean | undefined,
  send: (chatId: string, muted: boolean) => Promise<unknown>,
) {
  const choice = { muted: !mutedOf(chatId, fallback) }
  chosen.set(chatId, choice)
  tell()
  try {
    await send(chatId, choice.muted)
    taken.set(chatId, { ...choice, at: Date.now() })
  } finally {
    // A later press counts, not this one.
    if (chosen.get(chatId) === choice) chosen.delete(chatId)
    tell()
  }
}

/** A list of chats has arrived that was asked for at `askedAt`: it knows better than what was taken before. */
export function settleMutes(askedAt: number) {
  const known = [...taken].filter(([, { at }]) => passedSince(at) >= passedSince(askedAt))
  for (const [chatId] of known) taken.delete(chatId)
  if (known.length) tell()
}

onAccountLeft(() => {
  chosen.clear()
  taken.clear()
  tell()
})
