// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { I18nProvider, loadStartLanguage } from '@/i18n/start'
import { askConfirm, notice, openDialog } from '@/lib/dialogs'
import { passArea } from '@/lib/messenger/account-scope'
import { FocusContext } from '@/router/router'
import { DialogHost } from './DialogHost'

/**
 * Mounts the host with dialog methods that do nothing, so the tests judge by what is in the
 * document. `draw(true)` puts the host out of focus, as a call in front would; `end` unmounts it.
 */
async function host() {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  Object.assign(HTMLDialogElement.prototype, { showModal() {}, close() {} })
  Object.assign(HTMLElement.prototype, { scrollIntoView() {} })
  await loadStartLanguage()
  const root = createRoot(document.createElement('div'))
  const draw = (inCall: boolean) =>
    act(async () =>
      root.render(
        <I18nProvider>
          <FocusContext value={!inCall}>
            <DialogHost />
          </FocusContext>
        </I18nProvider>,
      ),
    )
  await draw(false)
  return { draw, end: () => act(async () => root.unmount()) }
}

it('drops questions about the account that was left, tells a dialog that another one replaces it, and waits for calls', async () => {
  const { draw, end } = await host()
  const open = () => [...document.querySelectorAll('[aria-modal]')].map(({ ariaLabel }) => ariaLabel)
  await act(async () => passArea('ann'))
  await act(async () => askConfirm('Delete?', '', { label: 'Yes' }))
  expect(open()).toEqual(['Delete?'])
  // A change of account runs `dropQuestions`, which closes requests that have choices. The notice
  // below has none and survives the same change.
  await act(async () => passArea('bob'))
  expect(open()).toEqual([])
  await act(async () => notice('Signed out'))
  await act(async () => passArea('ann'))
  expect(open()).toEqual(['Signed out'])

  const onReplaced = vi.fn()
  const onClose = vi.fn()
  let close = () => {}
  const ask = (title: string) =>
    act(async () => {
      // `close` is overwritten by each call, so it belongs to the dialog opened last.
      close = openDialog({ title, copy: '', choices: [{ label: 'Yes' }], onClose, onReplaced })
    })
  await ask('First')
  await ask('Second')
  expect([open(), onReplaced.mock.calls.length]).toEqual([['Second'], 1])
  // Closing from code is neither a replacement nor an answer: "Third" finds no dialog in front, so
  // `onReplaced` stays at 1 and `onClose` at 0.
  await act(async () => close())
  await ask('Third')
  expect([open(), onReplaced.mock.calls.length, onClose.mock.calls.length]).toEqual([['Third'], 1, 0])
  // Beneath the call the dialog rests with `keep`, so it comes back below without having been
  // closed.
  await draw(true)
  expect([open(), onClose.mock.calls.length]).toEqual([[], 0])
  await draw(false)
  expect(open()).toEqual(['Third'])
  await draw(true)
  // `ofCall` counts as focused and stands `above`, so it shows although the host is covered.
  await act(async () => void openDialog({ title: 'No microphone', copy: '', choices: [], ofCall: true }))
  expect(open()).toEqual(['No microphone'])
  await end()
  passArea(null)
})

it('shortens the title of a notice only where a text follows', async () => {
  const { end } = await host()
  // Answers the line limit of each span whose text is one of `words`; an empty string means no
  // limit. The filter leaves out the button and a notice that is still fading.
  const limits = async (...words: [string, string?]) => {
    await act(async () => notice(...words))
    const texts = [...document.querySelectorAll<HTMLElement>('[aria-modal] span')]
    return texts
      .filter(({ textContent }) => words.includes(textContent))
      .map(({ style }) => style.webkitLineClamp)
  }
  expect(await limits('No room. Free some and try again.')).toEqual([''])
  expect(await limits('Not saved', 'Free some room and try again.')).toEqual(['2', ''])
  await end()
})

it('what comes while somebody types takes no keys, waits its turn and comes once; what they ask for goes first', async () => {
  const { end } = await host()
  // Time is moved by hand here, because the next dialog waits 300 ms after one closes.
  vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] })
  const field = document.body.appendChild(document.createElement('textarea'))
  field.focus()
  const press = (key: string) =>
    act(async () => {
      field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    })
  const type = async () => {
    await press('a')
    field.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
  const tell = (title: string, onClose?: () => void) => act(async () => notice(title, '', onClose))
  /** With a mark where it has the keys. */
  const seen = () =>
    [...document.querySelectorAll('[role=alertdialog], [aria-modal]')].map(
      each => each.ariaLabel + (each.ariaModal ? '!' : ''),
    )
  const pass = (ms: number) => act(async () => vi.advanceTimersByTime(ms))

  await type()
  const read = vi.fn()
  await tell('Full', read)
  // It loads with its first use.
  await act(() => vi.dynamicImportSettled())
  // The same notice again is dropped while the first is unread; "Refused" differs and joins the
  // queue.
  await tell('Full')
  await tell('Refused')
  expect([seen(), document.activeElement]).toEqual([['Full'], field])
  // Escape in the field closes the quiet sheet and calls `read` once. The queued notice follows
  // after the pause, quiet again because the field still has the focus.
  await press('Escape')
  await pass(300)
  expect([seen(), read.mock.calls.length]).toEqual([['Refused'], 1])

  await press('Enter')
  // After Enter the person no longer counts as typing, so the question opens at once with the
  // keys, and the unread "Refused" goes back to the head of the queue.
  await act(async () => askConfirm('Delete?', '', { label: 'Yes' }))
  expect(seen()).toEqual(['Delete?!'])
  const dialog = document.querySelector('[aria-modal]')!
  await act(async () => {
    dialog.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
  })
  // As a browser does by itself.
  field.focus()
  // `showNext` looks at the focused element: with the field focused again, "Refused" returns as a
  // quiet sheet.
  await pass(300)
  expect(seen()).toEqual(['Refused'])
  // Tab turns to the sheet: `wake` clears `quiet`, and the same request is drawn as a modal one.
  await press('Tab')
  expect(seen()).toEqual(['Refused!'])
  vi.useRealTimers()
  field.remove()
  await end()
})
