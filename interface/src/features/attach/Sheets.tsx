/*
 * Draws what attaching lays over a chat: the sheet of ways, the staged album and the picker of a
 * time. One value per chat, `sheetIn(body)`, says which of them shows, so opening, closing and
 * going on to the next are writes to it. Picked photos go through `stage`, and the album reads
 * them back with `useStaged`. From there they leave by `sendStaged`, or by way of the time picker
 * and `scheduleStaged`.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { writeAlbumDraft } from '@/lib/drafts/album-photos'
import { readAlbumDraft } from '@/lib/drafts/albums'
import { readDraft } from '@/lib/drafts/texts'
import { haptics } from '@/lib/haptics'
import { worksWithoutFinger } from '@/lib/last-press'
import { isSavedChat } from '@/lib/messenger/chat-title'
import { schedulableKind } from '@/lib/messenger/send-later'
import { useStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { showToast } from '@/lib/toast'
import { type ChatNow, useBody } from '@/ui/chat/chat-body'
import { attachRowsOf } from '@/ui/chat/parts'
import { emptyComposer } from '@/ui/chat/writing'
import { useWhenLabel } from '@/ui/composer/useWhenLabel'
import { WhenPicker } from '@/ui/composer/WhenPicker'
import { lazySheet } from '@/ui/kit/lazy-view'
import { kinds } from '@/ui/message/kinds'
import { Drops } from './Drops'
import { moveItem } from './grid/geometry'
import { keepCaption, scheduleStaged, sendStaged } from './sending'
import { discard, exchange, type Sheet, sheetIn, stage, useStaged } from './staged'

const AttachSheet = lazySheet(async () => (await import('./AttachSheet')).AttachSheet)
const AlbumComposer = lazySheet(async () => (await import('./AlbumComposer')).AlbumComposer)

/** Only where somebody can open what vanishes. */
const canVanish = ({ conversation, privacy }: ChatNow) =>
  kinds.viewOnce !== undefined &&
  privacy !== null &&
  conversation?.kind === 'dm' &&
  !isSavedChat(conversation)

export function Sheets() {
  const body = useBody()
  const sheet = useStore(sheetIn(body))
  // Sheets asked for so far. One that was met stays mounted with `visible` false, so it keeps its
  // state between openings.
  const [met, meet] = useState<readonly Sheet[]>([])
  // Set while drawing, so React draws again at once with the longer list. The check ends that
  // loop: ['nothing'] becomes ['nothing', 'ways'], and the second pass adds nothing.
  if (!met.includes(sheet)) meet([...met, sheet])
  return (
    <>
      <Drops />
      {met.includes('ways') && <Ways visible={sheet === 'ways'} />}
      {met.includes('album') && <Album sheet={sheet} />}
    </>
  )
}

/**
 * Enters the sheet among the body's layers while it is visible. What `body.open` answers serves as
 * the effect's cleanup, and the callback lets the body close the sheet from its side.
 */
function useLayer(layer: 'attach' | 'album', visible: boolean) {
  const body = useBody()
  useEffect(
    () => (visible ? body.open(layer, () => sheetIn(body).set('nothing')) : undefined),
    [body, layer, visible],
  )
}

function Ways({ visible }: { visible: boolean }) {
  const body = useBody()
  useLayer('attach', visible)
  // Whoever is quick opens it before the chat itself has come, which says what it allows.
  body.use(({ conversation, canCompose }) => ({ conversation, canCompose }))
  // `attachRowsOf` is asked anew at each drawing, which is why the answer of `body.use` above can
  // go unused: the call is there to draw again.
  return (
    <AttachSheet
      visible={visible}
      ways={attachRowsOf(body)}
      onClose={() => sheetIn(body).set('nothing')}
      onPicked={photos =>
        void stage(
          body,
          photos.map(({ uri, width, height }) => ({ uri, width, height })),
        )
      }
    />
  )
}

/** The album over the chat, and the time at which it is to go out. */
function Album({ sheet }: { sheet: Sheet }) {
  const { text, fill } = useI18n()
  const body = useBody()
  const whenLabel = useWhenLabel()
  const items = useStaged(body.chatKey)
  const vanishes = body.use(canVanish)
  // A film among the items rules out a later time as well; that is checked where `onSchedule` is
  // passed.
  const canWait = body.use(
    ({ conversation, canCompose, editing }) => schedulableKind(conversation) && canCompose && !editing,
  )
  const editing = body.use(now => now.editing !== null)
  // False during 'time' too, though this component stays mounted and keeps `caption`. An album
  // without items is hidden even while the sheet still says 'album'.
  const visible = sheet === 'album' && items.length > 0
  useLayer('album', visible)
  useEffect(() => {
    if (!visible || body.now().editing) return
    // Runs when the album hides, and reads the draft only then, so the field gets the words as
    // they stand after the album. During an edit the field holds the edited message and is left
    // alone.
    return () => body.composer.current?.setText(readDraft(body.chatKey))
  }, [body, visible])
  // Carries the words from the album to `schedule`, across the time picker, which knows nothing of
  // them.
  const [caption, setCaption] = useState('')
  const go = (next: Sheet) => sheetIn(body).set(next)
  function leaveForField() {
    go('nothing')
    // Once the sheet has given back the focus that it took.
    later(0, () => {
      if (worksWithoutFinger()) body.composer.current?.takeCaret()
    })
  }

  async function schedule(sendAt: string) {
    leaveForField()
    // The sheet is already closed by now. A falsy answer ends here, without the toast that
    // confirms the time.
    if (!(await scheduleStaged(body, caption, sendAt))) return
    haptics.success()
    showToast({ text: fill(text.scheduled.saved, { when: whenLabel(sendAt) }) })
  }
  return (
    <>
      <AlbumComposer
        visible={visible}
        items={items}
        viewOnce={vanishes}
        effects={!editing && items.some(({ video }) => !video)}
        takeCaption={() => (body.now().editing ? '' : readDraft(body.chatKey))}
        onCaption={words => keepCaption(body, words)}
        onRemove={index => discard(body, [items[index]!])}
        onReplace={(item, photo) => exchange(body, item, photo)}
        onMove={(from, to) => writeAlbumDraft(body.chatKey, moveItem(readAlbumDraft(body.chatKey), from, to))}
        onClose={() => go('nothing')}
        onSend={(words, options) => {
          leaveForField()
          // `words` came as an argument, so emptying the field first loses nothing. Text in the
          // field stays there when the photos go as view-once or an edit is open.
          if (!options.viewOnce && !body.now().editing) emptyComposer(body)
          sendStaged(body, words, options)
        }}
        onSchedule={
          canWait && !items.some(({ video }) => video)
            ? words => {
                setCaption(words)
                go('time')
              }
            : undefined
        }
      >
        <Drops />
      </AlbumComposer>
      <WhenPicker
        visible={sheet === 'time'}
        title={text.scheduled.pickTime}
        onPick={schedule}
        onClose={() => go('nothing')}
      />
    </>
  )
}
