/*
 * Shows the panels of a bot chat with made-up data: the command list, the keyboards, the inline
 * results in their phases and the start card. Small builders fill in the fields that a panel needs
 * but that don't vary here, so the lists below hold just what differs. No handler does anything,
 * so a press changes nothing on this page.
 */
import { BotCommandList } from '@/features/bots/chat/BotCommandList'
import { BotInlineResults } from '@/features/bots/chat/BotInlineResults'
import { BotKeyboardPanel } from '@/features/bots/chat/BotKeyboardPanel'
import { BotStartCard } from '@/features/bots/chat/BotStartCard'
import type { InlineResult } from '@/lib/messenger/areas/bots'
import css from './panel.module.css'

export const title = 'Bots'

/**
 * Fills the handlers, since this page has nothing to do with a pick or a press.
 */
const nothing = () => {}

/**
 * All commands belong to one bot. The description may be empty, as it is for 'help'.
 */
const command = (name: string, description: string) => ({
  botId: 'b',
  handle: 'help_bot',
  command: name,
  description,
})

/**
 * The colour is put in before the encoding, since its # would otherwise end the data address
 * early.
 */
const picture = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9" fill="${color}"/></svg>`)}`

/**
 * The id is made of type and title, for example 'photo Photo 1', so two results of one list must
 * not share both.
 */
const result = (
  type: string,
  title: string,
  description = '',
  thumbUrl: string | null = null,
): InlineResult => ({
  id: `${type} ${title}`,
  type,
  title,
  description,
  thumbUrl,
})

/**
 * A finished answer with no further page. The const assertion keeps phase as the literal 'ready'
 * instead of any string; an empty list is still ready, which sets it apart from 'loading' and
 * 'failed'.
 */
const answer = (results: InlineResult[]) => ({
  handle: 'help_bot',
  phase: 'ready' as const,
  queryId: 'q',
  answer: { results, nextOffset: null, button: null },
})

/**
 * Eight photos, 'Photo 1' to 'Photo 8', each a flat square of its own colour so that they can be
 * told apart. They form an answer of photos alone, unlike the mixed one below.
 */
const photos = ['#1b6ef3', '#12b0a0', '#e0603c', '#8b5cf6', '#f0a22e', '#e5397c', '#3ba55c', '#2aa5e0'].map(
  (color, n) => result('photo', `Photo ${n + 1}`, '', picture(color)),
)
/**
 * Mixes types in one answer, some with a description and one with a picture, so rows of different
 * content stand under each other.
 */
const found = [
  result(
    'article',
    'How bees find their way home',
    'They read the sky, the ground and each other, and come back.',
  ),
  result('audio', 'Evening train'),
  result('venue', 'The lake', 'Past the second bridge'),
  result('photo', 'Last summer', '', picture('#12b0a0')),
  result('contact', 'Vera Lind'),
]

/** Everything that stands over the field in a chat with bots, and what such a chat begins with. */
export default function Bots() {
  // The same value goes to the command list, the keyboards and the results, which keeps them
  // comparable.
  const edge = 8
  return (
    <>
      <section className={css.column}>
        <BotCommandList
          edge={edge}
          items={[
            command('start', 'Buttons under a message'),
            command('help', ''),
            command(
              'a_long_command_with_many_words',
              'A description that is too long for one line of a narrow window',
            ),
          ]}
          label={({ command }) => `/${command}`}
          onPick={nothing}
        />
        <BotKeyboardPanel
          edge={edge}
          message={{
            replyMarkup: {
              keyboard: [
                ['Yes', 'No'],
                ['An answer that takes more room than there is in one line of a key', 'Later'],
              ],
            },
          }}
          onPress={nothing}
        />
        <BotKeyboardPanel
          edge={edge}
          message={{ replyMarkup: { keyboard: [['1', '2', '3', '4']], resize_keyboard: true } }}
          onPress={nothing}
        />
      </section>
      <section className={css.column}>
        <BotInlineResults edge={edge} state={{ handle: 'help_bot', phase: 'loading' }} onPick={nothing} />
        <BotInlineResults edge={edge} state={{ handle: 'help_bot', phase: 'failed' }} onPick={nothing} />
        <BotInlineResults edge={edge} state={answer([])} onPick={nothing} />
        <BotInlineResults edge={edge} state={answer(found)} onPick={nothing} />
        <BotInlineResults edge={edge} state={answer(photos)} onPick={nothing} />
      </section>
      <section className={css.column}>
        <BotStartCard
          title="Helper"
          avatar={{ label: 'H', color: '#12b0a0' }}
          info={null}
          canStart
          onStart={nothing}
        />
      </section>
    </>
  )
}
