import { beforeEach, expect, it, vi } from 'vitest'

let avatars: typeof import('./avatar-trouble')
beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  avatars = await import('./avatar-trouble')
})

const state = (address: string) => {
  const { mark, failures, waiting } = avatars.avatarTrouble(address)
  return `${mark} ${failures}${waiting ? ' waiting' : ''}`
}

it('waits longer after each failure in a row', () => {
  const told = vi.fn()
  const stop = avatars.watchAvatar('https://a/1', told)
  const waited: number[] = []
  for (let mark = 0; mark < 7; mark++) {
    avatars.avatarFailed('https://a/1', mark)
    const from = Date.now()
    while (avatars.avatarTrouble('https://a/1').waiting) vi.advanceTimersToNextTimer()
    waited.push(Date.now() - from)
  }
  // The table has five pauses, so the sixth and seventh failure stay at its last one.
  expect(waited).toEqual([2, 6, 20, 60, 180, 180, 180].map(s => s * 1000))
  // Each of the seven rounds tells twice: when the wait begins and when the retry raises the mark.
  expect(told).toHaveBeenCalledTimes(14)
  stop()
  avatars.avatarFailed('https://a/1', 7)
  expect(told).toHaveBeenCalledTimes(14)
})

it('counts a failure once, however many views report it, and nothing of earlier attempts', () => {
  avatars.avatarFailed('https://a/1', 0)
  avatars.avatarFailed('https://a/1', 0)
  expect(state('https://a/1')).toBe('0 1 waiting')
  vi.advanceTimersByTime(2000)
  expect(state('https://a/1')).toBe('1 1')
  avatars.avatarFailed('https://a/1', 0)
  avatars.avatarLoaded('https://a/1', 0)
  // The retry has moved the mark to 1, so both reports about attempt 0 are dropped.
  expect(state('https://a/1')).toBe('1 1')
  avatars.avatarLoaded('https://a/1', 1)
  expect(state('https://a/1')).toBe('1 0')
})

it('wakes the others when one address answers again, at most every two seconds', () => {
  for (let mark = 0; mark < 5; mark++) {
    // The clock stands still after the fifth failure, which leaves this address in its pause of
    // 180 seconds.
    avatars.avatarFailed('https://a/long', mark)
    if (mark < 4) vi.advanceTimersByTime(avatars.avatarPause(mark + 1))
  }
  avatars.avatarFailed('https://a/1', 0)
  vi.advanceTimersByTime(2000)
  avatars.avatarLoaded('https://a/1', 1)
  // Being woken raises the mark from 4 to 5 and cuts five failures to one, so the next pause is 6
  // seconds and not 180.
  expect(state('https://a/long')).toBe('5 1')
  avatars.avatarFailed('https://a/long', 5)
  // No time has passed since the last wake, so this one does nothing and the 6 seconds run their
  // course.
  avatars.wakeAvatars()
  expect(state('https://a/long')).toBe('5 2 waiting')
  vi.advanceTimersByTime(6000)
  expect(state('https://a/long')).toBe('6 2')
})

it('marks only what comes over the network', () => {
  expect(
    [
      ['https://a/1', 0],
      ['https://a/1', 2],
      ['HTTPS://a/1?v=3', 2],
      ['blob:https://a/1', 2],
    ].map(([address, mark]) => avatars.markedUrl(address as string, mark as number)),
  ).toEqual(['https://a/1', 'https://a/1?r=2', 'HTTPS://a/1?v=3&r=2', 'blob:https://a/1'])
})
