/*
 * Draws a Bubble for each entry of kinds, with callbacks that mostly just write to the console. As
 * a conversation each kind appears twice, with mine false and true; as a feed it appears once,
 * with views and comments. Playing a link is the exception: its address goes into state here and
 * on to LinkPlayer, until the player closes and clears it.
 */
import { useState } from 'react'
import { LinkPlayer } from '@/features/link-player/LinkPlayer'
import { pause } from '@/lib/timers'
import { Bubble } from '@/ui/message/Bubble'
import css from './bubbles.module.css'
import { Lane } from './parts/Lane'
import { kinds, messageOf } from './parts/messages'

export const title = 'Messages of every kind'

/**
 * Called in two steps so that the label is fixed first: say('react') gives a handler that logs
 * "react" and then whatever arguments it is called with.
 */
const say =
  (what: string) =>
  (...details: unknown[]) =>
    console.info(what, ...details)

const actions = {
  onReact: say('react'),
  onLink: say('link'),
  onTag: say('tag'),
  onMention: say('mention'),
  onJump: say('jump'),
  onOpenAuthor: say('author'),
  onOpenForward: say('forward'),
  onSwipeReply: say('reply'),
  onSwipeHold: say('hold'),
  onActions: say('actions'),
  onFailed: say('failed'),
  onOpenPhoto: say('photo'),
  onOpenAlbum: say('album'),
  onHoldPhoto: say('held photo'),
  onOpenFile: say('file'),
  onCancelUpload: say('cancel'),
  onOpenStickerPack: say('pack'),
  onOpenStickers: say('stickers'),
  onReplayEffect: say('effect'),
  onToggleOriginal: say('original'),
  onBotButton: say('bot'),
  // The promise settles a second after the log line, so a caller that awaits the vote has a
  // waiting state to show.
  onVotePoll: async (choices: number[]) => {
    say('vote')(choices)
    await pause(1000)
  },
}

export function Samples({ feed = false }: { feed?: boolean }) {
  const [playing, setPlaying] = useState<{ embed: string; page: string } | null>(null)
  // parent and parentPending are split off from each kind because Bubble takes them as props of
  // its own; the remaining fields go into the message. With playing null the player stays mounted
  // and gets a null url and an empty page.
  return (
    <Lane className={`${css.lane} ${feed ? css.feed : ''}`}>
      {Object.entries(kinds).flatMap(([name, { parent, parentPending, ...part }]) =>
        (feed ? [false] : [false, true]).map(mine => (
          <div key={`${name} ${mine}`} data-kind={name}>
            <Bubble
              {...actions}
              onPlayLink={(embed, page) => setPlaying({ embed, page })}
              conversationId="sample"
              message={messageOf(`${name} ${mine}`, { ...part, mine })}
              {...{ parent, parentPending, feed }}
              headed={!mine && !feed}
              tailed
              perAuthor
              showViews={feed}
              views={feed ? 1204 : undefined}
              translated={name === 'translated' ? 'See you by the old bridge' : undefined}
              quickReaction="👍"
              botBusy="0:1"
              onComments={feed ? say('comments') : undefined}
            />
          </div>
        )),
      )}
      <LinkPlayer url={playing?.embed ?? null} page={playing?.page ?? ''} onClose={() => setPlaying(null)} />
    </Lane>
  )
}

export default () => <Samples />
