/*
 * Lets someone write a post with words and photos for a channel, either as a suggestion or, with
 * `mode=schedule`, as a post planned for a chosen time. Words, time and stage live in `Post`, and
 * the photos in `usePhotos`, which also owns their object URLs. Sending prepares the photos, hands
 * everything to the messenger and counts the stored ones for the button. Success locks the form
 * and leaves the screen once it has focus; failure returns to writing with the content kept.
 */
import { useEffect, useRef, useState } from 'react'
import { readPicked } from '@/features/attach/entry'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { worksWithoutFinger } from '@/lib/last-press'
import { pickFiles } from '@/lib/media/pick'
import { photoToSend } from '@/lib/media/shrink'
import { ALBUM_MAX, type AlbumItem, albumLimit } from '@/lib/media-kinds/albums'
import { accountScope } from '@/lib/messenger/account-scope'
import { useMessenger } from '@/providers/messenger/context'
import { goBack } from '@/router/back'
import { textOf } from '@/router/params'
import { useFocused, useParams } from '@/router/router'
import { ChatAvatar } from '@/ui/chat/ChatAvatar'
import { useWhenLabel } from '@/ui/composer/useWhenLabel'
import { WhenPicker } from '@/ui/composer/WhenPicker'
import { useConversation } from '@/ui/conversation/useConversation'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { ListField } from '@/ui/kit/ListField'
import { ListAvatar, ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import type { TextInputElement } from '@/ui/kit/TextInput'
import { useAttempt } from '@/ui/kit/useAttempt'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import { PickedPhotos } from './PickedPhotos'

/**
 * Enforced by the field's `maxLength` alone; `send` passes the words on without measuring them.
 */
const LONGEST = 8000

/** The route `suggest/[id]`: a reader's post for the admins to look at or, by `mode`, an admin's for later. */
export function SuggestScreen() {
  const params = useParams()
  const id = textOf(params.id)
  // Any other mode, or none, means a suggestion. The choice also decides the right the gate asks
  // for: `post` for planning, `member` for suggesting.
  const plans = textOf(params.mode) === 'schedule'
  const { postQueue } = useI18n().text
  const title = plans ? postQueue.scheduleTitle : postQueue.suggestTitle
  return (
    <ConversationGate id={id} need={plans ? 'post' : 'member'} title={title}>
      <Post key={id} id={id} plans={plans} title={title} />
    </ConversationGate>
  )
}

/**
 * A revoked URL can't be loaded again, so this is only for photos that leave the list or were
 * never let into it.
 */
function release(gone: readonly AlbumItem[]) {
  for (const { uri } of gone) URL.revokeObjectURL(uri)
}

/** The photos that are picked so far. Their bytes go with the screen, unless they are `inUse`. */
function usePhotos(inUse: boolean) {
  const [photos, setPhotos] = useState<readonly AlbumItem[]>([])
  // Callbacks that outlive a render, such as `add` after the file picker or the cleanup on
  // unmount, read the current values here instead of the ones they closed over.
  const latest = useRef({ photos, inUse })
  useEffect(() => {
    latest.current = { photos, inUse }
  })
  // The empty dependency list makes this cleanup run on unmount and not after each change, which
  // would revoke photos still on show. While a post is being sent the URLs stay, since the work
  // goes on after the screen is gone.
  useEffect(
    () => () => {
      if (!latest.current.inUse) release(latest.current.photos)
    },
    [],
  )
  return {
    photos,
    // Builds on `latest`, so photos picked in the meantime aren't lost. What goes over the cap is
    // released at once: if `ALBUM_MAX` were 10, adding 5 to 8 would keep the first 10 and release
    // the last 3.
    add(more: readonly AlbumItem[]) {
      const all = [...latest.current.photos, ...more]
      release(all.slice(ALBUM_MAX))
      setPhotos(all.slice(0, ALBUM_MAX))
    },
    // Compares by identity, so it needs the very object from `photos`, not a copy.
    remove(photo: AlbumItem) {
      release([photo])
      setPhotos(photos.filter(each => each !== photo))
    },
  }
}

/**
 * Goes from `writing` to `sending`, then to `sent`, or back to `writing` when the attempt fails.
 */
type Stage = 'writing' | 'sending' | 'sent'

function Post({ id, plans, title }: { id: string; plans: boolean; title: string }) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const { postQueue, chat } = text
  const { attempt } = useAttempt()
  const whenLabel = useWhenLabel()
  const [words, write] = useState('')
  const [at, setAt] = useState<string | null>(null)
  const [picksTime, setPicksTime] = useState(false)
  const [stage, go] = useState<Stage>('writing')
  // How many photos the messenger reports as stored, shown on the button as in "2/5" and set back
  // to 0 at each new try.
  const [stored, setStored] = useState(0)
  // True for `sent` too, so nothing can be edited or sent twice between success and leaving the
  // screen.
  const sending = stage !== 'writing'
  const { photos, add, remove } = usePhotos(sending)

  const hasWords = words.trim() !== ''
  // The limit is worked out anew from whether there are words, so typing or clearing the text can
  // change whether the same photos are `ready`.
  const limit = albumLimit(hasWords)
  // Words or photos are enough on their own; spaces alone don't count as words. A planned post
  // also needs a time, and `send` relies on that when it uses `at!`.
  const ready = (hasWords || photos.length > 0) && photos.length <= limit && (!plans || at !== null)
  // Off as soon as sending starts, so that `goBack` after success isn't held up by it. A picked
  // time alone doesn't count as unsaved.
  useUnsaved(stage === 'writing' && (hasWords || photos.length > 0))

  // Whoever has gone on to another screen isn't taken away from it.
  const focused = useFocused()
  // With `focused` as a dependency, a post that finishes while another screen is in front closes
  // this one when the user comes back to it.
  useEffect(() => {
    if (stage === 'sent' && focused) goBack()
  }, [stage, focused])

  async function addPhotos() {
    // Nothing changes when the picker returns no files.
    const files = await pickFiles({ accept: 'image/*', multiple: true })
    if (!files) return
    haptics.tap()
    const { items, files: others, refused } = await readPicked(files)
    // Videos are left out even though `readPicked` can return them among the items.
    add(items.filter(({ video }) => !video))
    if (others.length || refused.length) notice(chat.fileOpenFailed)
  }

  async function send() {
    // Taken before the first wait, so that it is bound to the account that pressed send. If that
    // account is no longer the current one afterwards, no stage is set and no notice appears.
    const stillMine = accountScope(api)
    go('sending')
    setStored(0)
    const well = await attempt(
      async () => {
        // `Promise.all` keeps the order of the photos, and if a single one can't be prepared the
        // whole attempt fails before the post is handed over.
        const ready = await Promise.all(photos.map(photoToSend))
        if (plans) await api.schedulePost(id, words, ready, at!, setStored)
        else await api.suggestPost(id, words, ready, setStored)
      },
      { title: postQueue.failed },
    )
    if (!stillMine()) return
    go(well ? 'sent' : 'writing')
    if (!well) return
    haptics.success()
    if (plans) notice(postQueue.published, fill(postQueue.scheduledDone, { when: whenLabel(at!) }))
    else notice(postQueue.sent, postQueue.sentCopy)
  }

  return (
    <Screen
      title={title}
      narrow
      foot={
        <PrimaryButton
          label={plans ? postQueue.newScheduled : postQueue.send}
          disabled={!ready}
          loading={sending}
          progress={photos.length ? `${stored}/${photos.length}` : null}
          onPress={send}
        />
      }
    >
      <Channel id={id} />
      <ListGroup inset={0} footer={plans ? undefined : postQueue.suggestHint}>
        <Words value={words} editable={!sending} onChange={write} />
        {photos.length > 0 ? (
          <PickedPhotos photos={photos} limit={limit} fixed={sending} onAdd={addPhotos} onRemove={remove} />
        ) : (
          !sending && (
            <ListRow
              icon="images"
              tint={TILE_COLOR.blue}
              title={postQueue.addPhotos}
              chevron={false}
              onPress={addPhotos}
            />
          )
        )}
      </ListGroup>
      {plans && (
        <ListGroup>
          <ListRow
            icon="time"
            tint={TILE_COLOR.orange}
            title={postQueue.pickTime}
            subtitle={at ? whenLabel(at) : `${postQueue.inHour} · ${postQueue.tomorrowMorning} …`}
            disabled={sending}
            onPress={() => setPicksTime(true)}
          />
        </ListGroup>
      )}
      <WhenPicker
        visible={picksTime}
        initial={at ?? undefined}
        onPick={time => {
          // Only a picked time replaces `at`; closing the picker keeps the earlier one.
          setPicksTime(false)
          setAt(time)
        }}
        onClose={() => setPicksTime(false)}
      />
    </Screen>
  )
}

function Channel({ id }: { id: string }) {
  const { conversation } = useConversation(id)
  const { subscribers } = useFormat()
  // The form below doesn't depend on this row, so it can be used before the conversation is known.
  if (!conversation) return null
  // A count of 0 is treated like a missing one: no subtitle.
  const { title, membersCount } = conversation
  return (
    <ListGroup>
      <ListRow
        left={
          <ListAvatar size={44}>
            <ChatAvatar chat={conversation} size={44} />
          </ListAvatar>
        }
        title={title}
        subtitle={membersCount ? subscribers(membersCount) : undefined}
      />
    </ListGroup>
  )
}

type WordsProps = { value: string; editable: boolean; onChange: (words: string) => void }

function Words({ value, editable, onChange }: WordsProps) {
  const { postQueue } = useI18n().text
  const field = useRef<TextInputElement>(null)
  // Focuses once, on mount, and only where `worksWithoutFinger` says so; later renders never pull
  // the focus back.
  useEffect(() => {
    if (worksWithoutFinger()) field.current?.focus()
  }, [])
  return (
    <ListField
      ref={field}
      multiline
      minHeight={120}
      maxLength={LONGEST}
      placeholder={postQueue.placeholder}
      value={value}
      editable={editable}
      onChangeText={onChange}
    />
  )
}
