import { createStore } from '@/lib/store'

/** The call screen fills in the id once it knows it. */
type HeldCall = { conversationId: string; callId: { current: string | null } }

/** The calls whose media runs, oldest first; the first counts as the active one. */
export const heldCalls = createStore<readonly HeldCall[]>([])

const LOCK = 'velmo.call.'

const locks = globalThis.navigator?.locks

const callsOfAllPages = async () =>
  ((await locks?.query())?.held ?? []).map(({ name = '' }) => name).filter(name => name.startsWith(LOCK))

/** The answer ends it, and so does the end of the page. Another page hangs up by taking the lock away. */
function tellOtherPages(conversationId: string): () => void {
  let end = () => {}
  const ended = new Promise<void>(done => {
    end = done
  })
  locks
    ?.request(LOCK + conversationId, { mode: 'shared' }, () => ended)
    .catch(({ name }) => {
      if (name === 'AbortError') hangUpHere()
    })
  return end
}

/** Another page of this device is in a call, and decides what becomes of those that ring from chats `besides` its own. */
export async function isBusyElsewhere(besides?: string): Promise<boolean> {
  const calls = await callsOfAllPages()
  return !heldCalls.get().length && calls.some(name => name !== LOCK + besides)
}

export function holdActiveCall(conversationId: string, callId: HeldCall['callId']): () => void {
  const call = { conversationId, callId }
  const end = tellOtherPages(conversationId)
  heldCalls.set([...heldCalls.get(), call])
  return () => {
    end()
    if (heldCalls.get().includes(call)) heldCalls.set(heldCalls.get().filter(each => each !== call))
  }
}

export const activeCallConversation = () => heldCalls.get()[0]?.conversationId ?? null
export const activeCallIdIn = (conversationId: string) =>
  heldCalls.get().find(call => call.conversationId === conversationId)?.callId.current ?? null
export const subscribeActiveCall = heldCalls.subscribe

/** Null means whichever call it is, also one that has no id yet. */
type HangUp = (callId: string | null) => boolean

const hangUps = new Set<HangUp>()

/** A call screen answers true when the call was its own and is over now. */
export function onHangUpRequest(handler: HangUp): () => void {
  const own: HangUp = callId => handler(callId)
  hangUps.add(own)
  return () => void hangUps.delete(own)
}

export const requestHangUp = (callId: string) => [...hangUps].some(hangUp => hangUp(callId))

function hangUpHere() {
  for (const hangUp of [...hangUps]) hangUp(null)
}

/** Before an account is left: once it is gone nobody can tell the others that its call is over. */
export function hangUpAll() {
  hangUpHere()
  void callsOfAllPages().then(names => {
    for (const name of names) locks?.request(name, { steal: true }, () => {}).catch(() => {})
  })
}
