import { useEffect, useMemo, useState } from 'react'
import { askWhileSeen } from '@/lib/app-active'
import { wasCancelled } from '@/lib/errors/errors'
import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { keepSame, sameData } from '@/lib/messenger/same-fields'
import { onNetworkBack } from '@/lib/net-wake'
import { createStore, useStore } from '@/lib/store'
import { createAlarms, later } from '@/lib/timers'
import { useFocused } from '@/router/router'
import { useMessenger } from './context'

/** Changes come in flocks. */
const SETTLE_MS = 400
const RETRY_MS = 4000

type Source<T> = {
  /** Null: the server has none. */
  ask: (api: MessengerApi, key: string) => Promise<T | null>
  /** Hears what may change the answer. Without it, each return to the screen and each minute there ask anew. */
  listen?: (api: MessengerApi, key: string, changed: () => void) => (() => void)[]
  /** Asked until it is known, and then only by what `listen` hears. */
  once?: boolean
  /** What shows until the first answer. */
  begin?: (key: string) => T | null
  /** A change says all there is to know of it: nothing is asked anew. */
  sure?: boolean
  /** Hears nothing while its screen is covered, and asks anew on the return. */
  rests?: boolean
  /** Where changes never end: makes of a question one that can be wished for at any time, as `createPace` does. */
  pace?: (work: () => Promise<unknown>, known: () => T | null) => () => void
}

type Change<T, Answer> = {
  request: () => Promise<Answer>
  /** Shown at once and taken back when refused. It runs on whatever the list is by then. */
  show?: (now: T) => T
  /** What stays once the server has agreed; the same, unless given. */
  accept?: (now: T, answer: Answer) => T
}

/** The same objects wherever nothing changed: views compare by identity. */
function reuse<T>(shown: T, fresh: T): T {
  if (Array.isArray(shown) && Array.isArray(fresh)) return keepSame(shown, fresh, sameData) as T
  return sameData(shown, fresh) ? shown : fresh
}

const unknown = { value: null, error: null, ended: false, answers: 0 }

function follow<T>(source: Source<T>, key: string) {
  const { ask, listen, once = false, begin, sure = once, rests = false, pace } = source
  const state = createStore<{ value: T | null; error: unknown; ended: boolean; answers: number }>(unknown)
  /** What the server said last; the changes on their way lie over it. */
  let known: T | null = null
  let pending: readonly ((now: T) => T)[] = []
  // Numbers of questions: the newest, the one whose answer is shown, and the last that may lack a change.
  let asked = 0
  let shown = 0
  let outdated = 0
  /** Whose question is on its way, and who has an answer. */
  let asking: MessengerApi | null = null
  let knownTo: MessengerApi | null = null
  const users = new Map<MessengerApi, { count: number; stops: readonly (() => void)[] }>()

  function withPending(now: T) {
    for (const step of pending) now = step(now)
    return now
  }

  function show(news: { error?: null; ended?: true; answers?: number } = {}) {
    const { value } = state.get()
    const next = known === null ? null : withPending(known)
    state.set({ ...state.get(), ...news, value: value === null || next === null ? next : reuse(value, next) })
  }

  async function reload(api: MessengerApi) {
    const stillMine = accountScope(api)
    const turn = ++asked
    asking = api
    // Whoever tries again wants to see that something happens.
    if (known === null && state.get().error !== null) state.set({ ...state.get(), error: null, ended: false })
    try {
      const answer = await ask(api, key)
      if (!stillMine() || turn <= shown || turn <= outdated) return
      shown = turn
      known = answer
      knownTo = api
      show({ error: null, ended: true, answers: state.get().answers + 1 })
    } catch (error) {
      if (stillMine() && turn === asked)
        state.set({ ...state.get(), error: wasCancelled(error) ? null : error, ended: true })
    } finally {
      if (turn === asked) asking = null
    }
  }

  const paces = new WeakMap<MessengerApi, () => void>()
  const knownNow = () => known

  /** What is known stays in sight, so nobody would ask for another try. */
  async function reloadSurely(api: MessengerApi) {
    await reload(api)
    if (known !== null && state.get().error !== null) later(RETRY_MS, () => users.has(api) && again(api))
  }

  function again(api: MessengerApi) {
    if (!pace) return void reload(api)
    const wish = paces.get(api) ?? pace(() => reloadSurely(api), knownNow)
    paces.set(api, wish)
    wish()
  }

  function listenFor(api: MessengerApi) {
    const alarms = createAlarms()
    const changed = () => {
      if (pace) return again(api)
      alarms.stop('settle')
      alarms.set('settle', SETTLE_MS, () => void reload(api))
    }
    const retry = () => {
      if (state.get().error !== null) again(api)
    }
    // A failure or a dead link would give way to a new wait each minute.
    const untold = () => (once ? [] : [askWhileSeen(() => known !== null && changed())])
    return [...(listen?.(api, key, changed) ?? untold()), onNetworkBack(retry), alarms.stopAll]
  }

  return {
    state,
    /** Whether it goes on while its screen is covered. */
    stays: once || (listen !== undefined && !rests),
    reload,
    /** For as long as somebody looks. */
    use(api: MessengerApi) {
      const user = users.get(api) ?? { count: 0, stops: listenFor(api) }
      users.set(api, user)
      user.count += 1
      if (known === null && begin) {
        known = begin(key)
        show()
      }
      if (asking !== api && !(once && knownTo === api)) again(api)
      return () => {
        user.count -= 1
        if (user.count) return
        users.delete(api)
        for (const stop of user.stops) stop()
      }
    },
    async change<Answer>(api: MessengerApi, { request, show: look, accept }: Change<T, Answer>) {
      const stillMine = accountScope(api)
      const step = (now: T) => look?.(now) ?? now
      pending = [...pending, step]
      show()
      const end = () => {
        pending = pending.filter(each => each !== step)
        if (stillMine()) show()
      }
      try {
        const answer = await request()
        if (stillMine()) {
          if (known !== null) known = accept ? accept(known, answer) : step(known)
          outdated = asked
        }
        end()
        if (stillMine() && (!sure || asking || known === null)) again(api)
        return answer
      } catch (error) {
        end()
        throw error
      }
    },
    /** Takes in what was said of it elsewhere. */
    learn(step: (now: T) => T) {
      if (known === null) return
      known = step(known)
      show()
    },
    forget() {
      known = null
      knownTo = null
      asking = null
      pending = []
      state.set(unknown)
    },
  }
}

/** An answer of the messenger that screens share, by the key of what it is about. `useFollowed` has it. */
export function createFollowed<T>(source: Source<T>) {
  const all = new Map<string, ReturnType<typeof follow<T>>>()
  onAccountLeft(() => {
    for (const each of all.values()) each.forget()
  })
  return (key: string) => {
    const one = all.get(key) ?? follow(source, key)
    all.set(key, one)
    return one
  }
}

/**
 * The answer as it stands, asked anew whenever it may have changed. A late answer never replaces a newer one, a
 * refused change takes back only itself, and nothing of an account that was left comes through.
 */
export function useFollowed<T>(followed: ReturnType<typeof createFollowed<T>>, key = '', on = true) {
  const api = useMessenger()
  const one = followed(key)
  const { value, error, ended, answers } = useStore(one.state)
  const focused = useFocused()
  const awake = on && (focused || one.stays)
  useEffect(() => (awake ? one.use(api) : undefined), [api, one, awake])

  const [opened, setOpened] = useState({ one, answers })
  if (opened.one !== one) setOpened({ one, answers })
  const ways = useMemo(
    () => ({
      reload: () => one.reload(api),
      change: <Answer>(change: Change<T, Answer>) => one.change(api, change),
      learn: one.learn,
    }),
    [api, one],
  )
  return {
    value,
    error,
    loading: value === null && !ended,
    /** Answered since this screen opened. */
    fresh: answers > opened.answers,
    ...ways,
  }
}
