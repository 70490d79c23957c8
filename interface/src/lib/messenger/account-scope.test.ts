// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { accountScope, areaEpoch, nameAccount, onAccountLeft, passArea, refuseAnswers } from './account-scope'
import { notReady } from './not-ready'

const apiOf = (accountId: string | null) => {
  // A fresh object each time, as scopes are asked for by object and not by account id.
  const api = { ...notReady }
  nameAccount(api, accountId)
  return api
}

// The module's state outlives a single test, so each begins with no account.
beforeEach(() => passArea(null))

it('refuses an answer once another account has come, also when the first is back', () => {
  const first = apiOf('a')
  const stillMine = accountScope(first)
  expect(stillMine()).toBe(true)
  const second = apiOf('b')
  expect(stillMine()).toBe(false)
  expect(accountScope(second)()).toBe(true)
  const again = apiOf('a')
  // The id is `a` again, yet the old scope stays refused: comparing ids alone would let its late
  // answers in.
  expect(stillMine()).toBe(false)
  expect(accountScope(again)()).toBe(true)
})

it('accepts the answer after a new name, which brings a new object', () => {
  const stillMine = accountScope(apiOf('a'))
  apiOf('a')
  expect(stillMine()).toBe(true)
})

it('refuses as soon as the storage has passed on, before the new object exists', () => {
  const api = apiOf('a')
  const before = accountScope(api)
  passArea('b')
  // Asked for while the object still names `a` but the storage is already with `b`, so it is
  // refused from the start.
  const between = accountScope(api)
  expect([before(), between()]).toEqual([false, false])

  // The switch failed: the same object goes on for the same account.
  passArea('a')
  // Going back doesn't revive either scope; only one asked for afterwards is accepted.
  expect([before(), between(), accountScope(api)()]).toEqual([false, false, true])
})

it('refuses while another tab has given the storage to somebody else', () => {
  const stillMine = accountScope(apiOf('a'))
  for (const owner of ['a', 'b', '-']) {
    localStorage.setItem('velmo.cache.owner', owner)
    // Only `b` is somebody else; the mark `-` doesn't refuse anything.
    expect(stillMine()).toBe(owner !== 'b')
  }
  localStorage.clear()
})

it('refuses what was asked before a wipe, and nothing that is asked after it', () => {
  const api = apiOf('a')
  const before = accountScope(api)
  const epoch = areaEpoch()
  refuseAnswers()
  expect(before()).toBe(false)
  // The object and its account are unchanged, so a wipe needs no new `nameAccount`.
  expect(accountScope(api)()).toBe(true)
  expect(areaEpoch()).toBeGreaterThan(epoch)
})

it('empties what modules remember when an account is left, not when it comes', () => {
  const forget = vi.fn()
  // Registered ahead of `forget`, to show that one failing callback doesn't keep the next from
  // running.
  const broken = onAccountLeft(() => {
    throw new Error('broken')
  })
  const undo = onAccountLeft(forget)
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Coming from no account leaves nobody, so nothing is forgotten yet.
  apiOf('a')
  expect(forget).not.toHaveBeenCalled()
  apiOf('b')
  expect(forget).toHaveBeenCalledTimes(1)
  undo()
  broken()
  apiOf(null)
  // Still one call, although `b` was left: `undo` had taken the callback out before.
  expect(forget).toHaveBeenCalledTimes(1)
  complaint.mockRestore()
})
