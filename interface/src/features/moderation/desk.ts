import { createContext, useCallback, useContext } from 'react'
import { currentText } from '@/i18n/i18n'
import { backendClient } from '@/lib/backend/client'
import { notice } from '@/lib/dialogs'
import { errorCode, errorText, hasDbCode } from '@/lib/errors/errors'
import { createStore } from '@/lib/store'
import { findFactor } from '@/providers/auth/second-step'
import { useAttempt } from '@/ui/kit/useAttempt'
import { type Report, read } from './staff'

export type Gate =
  | 'checking'
  /** No server: the demo. */
  | 'offline'
  | 'denied'
  /** The queue couldn't be read, for any other reason. */
  | 'failed'
  /** No second factor yet. */
  | 'enroll'
  | 'code'
  | 'ready'

/** One that was closed stays where it stood until the queue is asked for by hand, and so do all below it. */
export type Card = Report & { closed?: true }

type State = { gate: Gate; cards: readonly Card[] }

function keepPlaces(now: readonly Card[], rows: Report[]): Card[] {
  const open = new Map(rows.map(row => [row.id, row]))
  const known = now.map(card => open.get(card.id) ?? { ...card, closed: true as const })
  const places = new Set(now.map(({ id }) => id))
  return [...known, ...rows.filter(({ id }) => !places.has(id))]
}

/** Where a refusal leads; undefined: nowhere, it only has to be told. */
async function gateAfter(refusal: unknown): Promise<Gate | undefined> {
  if (errorCode(refusal) === '42501') return 'denied'
  if (!hasDbCode(refusal, 'need_second_factor')) return undefined
  return (await findFactor()) ? 'code' : 'enroll'
}

/** Who may come in, and the queue. Only the server's answers decide. */
export function createDesk() {
  const state = createStore<State>({ gate: 'checking', cards: [] })
  let turn = 0

  /** True when the refusal was about the right to be here: then the screen says it. */
  async function leaveAfter(refusal: unknown): Promise<boolean> {
    const gate = await gateAfter(refusal)
    if (gate) state.set({ ...state.get(), gate })
    return gate !== undefined
  }

  /** `byHand`: what was closed goes. */
  async function load({ byHand = false } = {}) {
    const mine = ++turn
    try {
      const rows = await read('mod_open_reports', { p_limit: 100 })
      if (mine !== turn) return
      state.set({ gate: 'ready', cards: byHand ? rows : keepPlaces(state.get().cards, rows) })
    } catch (error) {
      if (mine !== turn || (await leaveAfter(error).catch(() => false))) return
      const { gate, cards } = state.get()
      if (gate !== 'ready') return state.set({ gate: 'failed', cards })
      const { common, mod } = currentText()
      notice(common.error, errorText(error, mod.loadFailed))
    }
  }

  async function open() {
    if (!backendClient) return state.set({ gate: 'offline', cards: [] })
    const { data } = await backendClient.auth.getSession()
    if (data.session) await load()
    else state.set({ gate: 'denied', cards: [] })
  }

  return { state, open, load, leaveAfter }
}

export type Desk = ReturnType<typeof createDesk>

export const DeskContext = createContext<Desk | null>(null)

/**
 * `attempt` for what staff ask and do: whoever may no longer do it is led back to the entry. Of those with a mark one
 * runs at a time.
 */
export function useDeed() {
  const desk = useContext(DeskContext)
  const { attempt, busy } = useAttempt()
  const deed = useCallback(
    (work: () => Promise<unknown>, mark?: string) => {
      const guarded = async () => {
        try {
          await work()
        } catch (error) {
          if (!(await desk?.leaveAfter(error))) throw error
        }
      }
      return attempt(guarded, { mark, otherwise: currentText().mod.actionFailed })
    },
    [desk, attempt],
  )
  return { deed, busy }
}
