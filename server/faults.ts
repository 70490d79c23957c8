// Failures on demand: what a network or a proxy does to requests, and parts that an older backend lacks.
import { setTimeout as pause } from 'node:timers/promises'
import { type Catalog, without } from './catalog'
import type { Answer } from './web'

export type Fault = {
  /** A pattern for "METHOD /path"; without one every request is meant. */
  on?: string
  /** Only each n-th matching request. */
  every?: number
  /** Ends after so many. */
  times?: number
  delayMs?: number
  /** The request is carried out at once, its answer comes later. */
  holdMs?: number
  /** The request is carried out, its answer never arrives. */
  loseAnswer?: boolean
  /** Answered so instead of being carried out. */
  answer?: Answer
}

type Met = { answer?: Answer; holdMs: number; loseAnswer: boolean }

export const refreshRequest = 'POST /sb/auth/v1/token\\?grant_type=refresh_token'

/** Ready-made answers of what stands before a backend. */
export const tooManyRequests = (seconds = 30): Fault['answer'] => ({
  status: 429,
  headers: { 'retry-after': String(seconds) },
  json: { code: 429, error_code: 'over_request_rate_limit', msg: 'Request rate limit reached' },
})
export const proxyPage: Fault['answer'] = {
  status: 403,
  html: '<html><body><h1>403 Forbidden</h1></body></html>',
}

export function faults(catalog: Catalog) {
  const active = new Set<{ fault: Fault; pattern: RegExp; seen: number; done: number }>()
  const hidden = new Map<object, string[]>()
  let visible = catalog

  return {
    /** Answers how to end it. */
    fail(fault: Fault) {
      const entry = { fault, pattern: new RegExp(fault.on ?? ''), seen: 0, done: 0 }
      active.add(entry)
      return () => void active.delete(entry)
    },
    /** Hides `effect of messages`, `polls` or `hide_messages()`, as if it didn't exist yet. */
    hide(...names: string[]) {
      const key = {}
      const apply = () => {
        visible = without(catalog, [...hidden.values()].flat())
      }
      hidden.set(key, names)
      apply()
      return () => {
        hidden.delete(key)
        apply()
      }
    },
    clear() {
      active.clear()
      hidden.clear()
      visible = catalog
    },
    catalog: () => visible,
    /** What is to go wrong with this request. */
    async meet(request: string): Promise<Met> {
      const result: Met = { holdMs: 0, loseAnswer: false }
      // Or nothing could end a fault that meets every request.
      if (request.includes(' /test/')) return result
      for (const entry of active) {
        const { fault, pattern } = entry
        if (!pattern.test(request) || ++entry.seen % (fault.every ?? 1) !== 0) continue
        if (++entry.done >= (fault.times ?? Number.POSITIVE_INFINITY)) active.delete(entry)
        if (fault.delayMs) await pause(fault.delayMs)
        result.holdMs += fault.holdMs ?? 0
        result.loseAnswer ||= Boolean(fault.loseAnswer)
        result.answer ??= fault.answer
      }
      return result
    },
  }
}

export type Faults = ReturnType<typeof faults>
