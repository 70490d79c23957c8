// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { noteRoute, readCrashes, recordCrash } from './crash-log'
import { captureFatal, showStartupFailure } from './startup-failure'

beforeEach(() => {
  // Only the stored log is emptied: the noted route is a variable of the module and stays from one
  // test to the next.
  localStorage.clear()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test('keeps the five newest crashes, newest first, with the route and without secrets in addresses', () => {
  noteRoute('/chats')
  // Six crashes for five places, so n1 drops out. The cleaning of an address stops at white space,
  // which is why "z" is still in the message.
  for (let n = 1; n <= 6; n++) recordCrash(new Error(`n${n} at https://a.example/x?token=1#y "z"`), 'app')
  expect(readCrashes().map(({ message }) => message.slice(0, 2))).toEqual(['n6', 'n5', 'n4', 'n3', 'n2'])
  expect(readCrashes()[0]).toMatchObject({
    where: 'app',
    route: '/chats',
    message: 'n6 at https://a.example/x?… "z"',
  })
  expect(localStorage.getItem('velmo.crash-log')).not.toContain('token')
})

test('a damaged log and a value that is no error are no obstacle', () => {
  // Valid JSON but no array: it is read as an empty log, and the next record replaces it.
  localStorage.setItem('velmo.crash-log', '{"length":3}')
  expect(recordCrash('just a text', 'promise')).toMatchObject({ message: 'just a text' })
  // An object without a prototype has no `toString`, so turning it into text throws; the record is
  // still made, with an empty message.
  expect(recordCrash(Object.create(null), 'promise')).toMatchObject({ message: '' })
  expect(readCrashes()).toHaveLength(2)
})

// The listeners were added when crash-log was imported, so nothing is installed here.
test('the window reports errors and forgotten rejections by itself', () => {
  window.dispatchEvent(new ErrorEvent('error', { message: 'broke', error: new TypeError('broke') }))
  window.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason: 'refused' }))
  expect(readCrashes().map(({ where, message }) => [where, message])).toEqual([
    ['promise', 'refused'],
    ['global', 'broke'],
  ])
})

test('a failed start is noted first in a log of limited length, and shown without secrets', () => {
  // 15,000 letters, more than the log may hold: the cut falls on this old text at the end, and the
  // new notes in front stay whole.
  localStorage.setItem('kiv.fatal', 'old'.repeat(5000))
  captureFatal(new Error('earlier'), false)
  // Notes the error itself with `fatal=true`, in front of the earlier one, before it builds the
  // screen.
  showStartupFailure(new RangeError('no https://a.example/?key=secret'))
  const log = localStorage.getItem('kiv.fatal') ?? ''
  expect(log).toHaveLength(8000)
  expect(log).toMatch(/^\S+Z fatal=true\nRangeError: no https:\/\/a\.example\/\?…\n/)
  expect(log).toContain('fatal=false\nError: earlier')
  expect(document.body.textContent).toContain('Velmo не смог запуститься')
  // The stack repeats the error's message, so it has to be cleaned as well as the title.
  expect(document.body.textContent).not.toContain('secret')
})
