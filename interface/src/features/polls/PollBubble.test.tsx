// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeAll, expect, it, vi } from 'vitest'
import { I18nProvider, loadAllTexts } from '@/i18n/start'
import type { Poll } from '@/lib/messenger/records/message'
import { PollBubble, percents } from './PollBubble'

it.each([
  [
    [0, 0, 0],
    [0, 0, 0],
  ],
  [
    [1, 1, 1],
    [34, 33, 33],
  ],
  [
    [2, 1, 0],
    [67, 33, 0],
  ],
  [
    [1, 1, 1, 0, 1, 1, 1],
    [17, 17, 17, 0, 17, 16, 16],
  ],
])('votes of %j are %j per cent', (counts, shares) => expect(percents(counts)).toEqual(shares))

const poll: Poll = {
  id: 'p',
  question: 'When?',
  options: ['Now', 'Later', 'Never'],
  anonymous: true,
  multiple: false,
  quiz: false,
  correct: null,
  closed: false,
  counts: [1, 1, 0],
  voters: 2,
  mine: null,
  authorId: 'anna',
}

async function open() {
  const page = document.createElement('div')
  const root = createRoot(page)
  let resolve = () => {}
  let reject = (_error: Error) => {}
  const onVote = vi.fn(() => new Promise<void>((...settle) => ([resolve, reject] = settle)))
  const show = (part: Partial<Poll> = {}) =>
    act(async () =>
      root.render(
        <I18nProvider>
          <PollBubble poll={{ ...poll, ...part }} width={260} onVote={onVote} />
        </I18nProvider>,
      ),
    )
  const options = () => [...page.querySelectorAll('[aria-checked]')]
  return {
    show,
    onVote,
    answer: () => act(async () => resolve()),
    refuse: () => act(async () => reject(new Error('offline'))),
    leave: () => act(async () => root.unmount()),
    press: (name: string) =>
      act(async () => {
        const buttons = [...page.querySelectorAll('button')]
        buttons.find(button => (button.ariaLabel ?? button.textContent)?.startsWith(name))!.click()
      }),
    labels: () => options().map(option => option.getAttribute('aria-label')),
    ticked: () => options().map(option => option.getAttribute('aria-checked') === 'true'),
    text: () => page.textContent,
    marked: (mark: string) => page.querySelector(`[class*=${mark}]`)?.textContent,
  }
}

beforeAll(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await loadAllTexts()
})

it('shows a vote at once and counts it once', async () => {
  const { show, press, onVote, answer, labels, text } = await open()
  await show()
  await press('Later')
  expect(onVote).toHaveBeenCalledExactlyOnceWith([1])
  expect(labels()).toEqual(['Now, 33%', 'Later, 67%', 'Never, 0%'])
  expect(text()).toContain('3 votes')
  // The chat's poll comes before the vote's own answer.
  await show({ mine: [1], counts: [1, 2, 0], voters: 3 })
  expect(labels()).toEqual(['Now, 33%', 'Later, 67%', 'Never, 0%'])
  await answer()
  expect(text()).toContain('3 votes')
  await press('Now')
  expect(onVote).toHaveBeenCalledOnce()
})

it('keeps what was ticked over a failed vote, and while the message is scrolled away', async () => {
  const first = await open()
  await first.show({ multiple: true })
  for (const option of ['Now', 'Never', 'Later', 'Now']) await first.press(option)
  await first.press('Vote')
  expect(first.onVote).toHaveBeenCalledExactlyOnceWith([2, 1])
  await first.refuse()
  expect([first.labels(), first.ticked()]).toEqual([poll.options, [false, true, true]])
  await first.leave()

  const second = await open()
  await second.show({ multiple: true })
  expect(second.ticked()).toEqual([false, true, true])
  await second.show({ multiple: true, mine: [1, 2] })
  await second.show({ multiple: true })
  expect(second.ticked()).toEqual([false, false, false])
})

it('marks the right answer and my wrong one', async () => {
  const { show, press, onVote, marked } = await open()
  await show({ quiz: true, correct: 0, mine: [1], closed: true })
  expect([marked('right'), marked('wrong')]).toEqual(['50%Now', '50%Later'])
  await press('Never')
  expect(onVote).not.toHaveBeenCalled()
})
