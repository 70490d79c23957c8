import { useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { Poll } from '@/lib/messenger/records/message'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { useKeptState } from '@/ui/message/kept-state'
import css from './PollBubble.module.css'

/** Whole percentages that add up to 100: the largest remainders are rounded up. */
export function percents(counts: readonly number[]): number[] {
  const total = counts.reduce((sum, count) => sum + count, 0)
  if (total === 0) return counts.map(() => 0)
  const exact = counts.map(count => (100 * count) / total)
  const whole = exact.map(Math.floor)
  const rest = 100 - whole.reduce((sum, part) => sum + part, 0)
  const rounded = exact
    .map((share, option) => ({ option, remainder: share - whole[option]! }))
    .filter(({ option }) => counts[option]! > 0)
    .sort((a, b) => b.remainder - a.remainder)
    .slice(0, rest)
  for (const { option } of rounded) whole[option]! += 1
  return whole
}

/** What was ticked and not sent yet, by poll. */
const ticks = new Map<string, number[]>()

type Props = {
  poll: Poll
  width: number
  /** Answers when the vote has arrived or has failed. */
  onVote?: (choices: number[]) => Promise<void>
}

export function PollBubble({ poll, width, onVote }: Props) {
  const { text, language } = useI18n()
  const { votes } = useFormat()
  const { question, options } = poll.translations?.[language] ?? poll
  const [ticked = [], setTicked] = useKeptState(ticks, poll.id)
  const [sending, setSending] = useState<number[] | null>(null)
  if (poll.mine && ticked.length > 0) setTicked(undefined)

  const mine = poll.mine ?? sending
  const answered = poll.closed || mine !== null
  const early = poll.mine ? null : sending
  const counts = poll.counts.map((count, option) => count + Number(early?.includes(option) ?? false))
  const shares = percents(counts)

  async function vote(choices: number[]) {
    if (!onVote || sending || poll.mine || poll.closed || choices.length === 0) return
    setSending(choices)
    try {
      await onVote(choices)
    } catch {
      // The chat says what went wrong; the poll only shows its own state again.
    } finally {
      setSending(null)
    }
  }
  function press(option: number) {
    if (answered) return
    if (!poll.multiple) return void vote([option])
    setTicked(ticked.includes(option) ? ticked.filter(each => each !== option) : [...ticked, option])
  }

  return (
    <div className={css.poll} style={{ width }}>
      <Txt variant="bodyStrong">{question}</Txt>
      <Txt variant="caption" tone="muted">
        {kindOf(poll, text.polls)}
        {poll.closed && ` · ${text.polls.closed}`}
      </Txt>
      {options.map((option, index) => {
        const chosen = answered ? (mine?.includes(index) ?? false) : ticked.includes(index)
        const words = option || poll.options[index]
        return (
          <Pressable
            key={index}
            className={css.option}
            accessibilityRole={poll.multiple ? 'checkbox' : 'radio'}
            accessibilityLabel={answered ? `${words}, ${shares[index]}%` : words}
            aria-checked={chosen}
            onPress={() => press(index)}
          >
            {answered ? (
              <Result
                words={words}
                share={shares[index] ?? 0}
                some={Boolean(counts[index])}
                mark={markOf(poll, index, chosen)}
              />
            ) : (
              <>
                <Icon className={css.choice} name={choiceIcon(poll.multiple, chosen)} size={20} />
                <span className={css.words}>{words}</span>
              </>
            )}
          </Pressable>
        )
      })}
      {!answered && poll.multiple ? (
        <Pressable className={css.vote} disabled={ticked.length === 0} onPress={() => void vote(ticked)}>
          {text.polls.vote}
        </Pressable>
      ) : (
        <Txt className={css.voters} variant="caption" tone="muted">
          {sending && <Spinner size={12} />}
          {votes(poll.voters + Number(early !== null))}
        </Txt>
      )}
    </div>
  )
}

type Texts = { kindQuizAnonymous: string; kindQuiz: string; kindAnonymous: string; kindPublic: string }

function kindOf({ quiz, anonymous }: Poll, texts: Texts) {
  if (quiz) return anonymous ? texts.kindQuizAnonymous : texts.kindQuiz
  return anonymous ? texts.kindAnonymous : texts.kindPublic
}

function choiceIcon(multiple: boolean, chosen: boolean): IconName {
  if (!multiple) return 'ellipse-outline'
  return chosen ? 'checkbox' : 'square-outline'
}

type Mark = 'right' | 'wrong' | 'mine'

function markOf({ quiz, correct }: Poll, option: number, chosen: boolean): Mark | undefined {
  if (quiz && correct === option) return 'right'
  if (!chosen) return undefined
  return quiz && correct !== null ? 'wrong' : 'mine'
}

type ResultProps = { words?: string; share: number; some: boolean; mark?: Mark }

function Result({ words, share, some, mark }: ResultProps) {
  return (
    <span className={`${css.result} ${mark ? css[mark] : ''}`}>
      <span className={css.share}>{share}%</span>
      <span className={css.words}>{words}</span>
      {mark && (
        <Icon className={css.mark} name={mark === 'wrong' ? 'close-circle' : 'checkmark-circle'} size={18} />
      )}
      <span className={css.bar} data-contrast="share">
        <span style={{ width: `${Math.max(share, some ? 2 : 0)}%` }} />
      </span>
    </span>
  )
}
