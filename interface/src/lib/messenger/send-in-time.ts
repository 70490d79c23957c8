import { hasDbCode } from '@/lib/errors/errors'
import { holdPage } from '@/lib/page-guard'
import { pause } from '@/lib/timers'
import { onAccountLeft } from './account-scope'
import { inOrderFor } from './send-queue'

/** Fewer than the server takes, so that what somebody writes meanwhile gets through. */
const MOST = 20
const WITHIN_MS = 10_000
const REST_MS = 2000
const MOST_REFUSALS = 30

/** When the latest went out. */
let sent: number[] = []
let restsUntil = 0
onAccountLeft(() => {
  sent = []
  restsUntil = 0
})

function waitMs(): number {
  const now = performance.now()
  const first = sent.length < MOST ? 0 : sent.at(-MOST)! + WITHIN_MS
  return Math.max(0, first - now, restsUntil - now)
}

/**
 * Sends many things to a chat in their order, no faster than the server takes them. While they wait, texts that are
 * written there go out. Each step may run again after the server wanted fewer messages.
 */
export async function sendInTime(chatId: string, steps: readonly (() => Promise<void>)[]) {
  const left = [...steps]
  const letPageGo = holdPage()
  let refusals = 0

  async function sendNow() {
    while (left.length && !waitMs()) {
      sent = [...sent.slice(1 - MOST), performance.now()]
      try {
        await left[0]!()
        left.shift()
        refusals = 0
      } catch (error) {
        if (!hasDbCode(error, 'VE030') || ++refusals > MOST_REFUSALS) throw error
        restsUntil = performance.now() + REST_MS
      }
    }
  }

  try {
    while (left.length) {
      if (waitMs()) await pause(waitMs())
      await inOrderFor(chatId, sendNow)
    }
  } finally {
    letPageGo()
  }
}
