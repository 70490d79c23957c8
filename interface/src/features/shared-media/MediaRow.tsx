/*
 * Turns a found link, file or recording into a list row. useLooks settles icon, tint, title and
 * the detail beside the day, and MediaRow adds the gestures. A press on a link opens its address,
 * while other kinds lead to their message in the chat. Because a link's press is taken, its row
 * also gets a button to the message. A long press offers that same way and deletion.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { choose } from '@/lib/dialogs'
import { requestDelete } from '@/lib/hand-off/delete-request'
import { haptics } from '@/lib/haptics'
import { fileTint } from '@/lib/media-kinds/file-tint'
import { extOf, isVideoNote } from '@/lib/media-kinds/media-kinds'
import { shortLink } from '@/lib/text/short-link'
import { useByClock } from '@/lib/today'
import { useContactName } from '@/providers/messenger/contact-names'
import { openLink } from '@/router/open-link'
import { IconButton } from '@/ui/kit/IconButton'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import type { SharedMediaItem } from './items'
import { openFound } from './opening'

/** How an item looks in a list, and what it is called in the question about it. */
function useLooks(item: SharedMediaItem) {
  const { chat } = useI18n().text
  const { callDuration } = useFormat()
  const { mine, senderId, senderName } = item.message
  // Asked before the kind is looked at, since hooks must run in the same order on each render;
  // just the link branch uses the answer.
  const contact = useContactName(mine ? null : senderId)
  if (item.kind === 'links') {
    const title = shortLink(item.url)
    return {
      icon: 'link-outline',
      tint: TILE_COLOR.blue,
      title,
      name: title,
      about: contact ?? senderName,
    } as const
  }
  const { name, durationMs } = item.media
  // Milliseconds become whole seconds, 61500 giving 62. A missing or zero length gives undefined,
  // which the row filters out, so the day then stands without a dot.
  const about = durationMs ? callDuration(Math.round(durationMs / 1000)) : undefined
  const called = name || chat.voice
  // Has to come before the check for voice: video notes are listed under that kind too and would
  // otherwise get the microphone.
  if (isVideoNote(item.media))
    return {
      icon: 'videocam-outline',
      tint: TILE_COLOR.purple,
      title: chat.videoNote,
      name: called,
      about,
    } as const
  if (item.kind === 'voice')
    return { icon: 'mic-outline', tint: TILE_COLOR.orange, title: called, name: called, about } as const
  const tint = fileTint(extOf(called), TILE_COLOR.gray)
  return { icon: 'document-outline', tint, title: called, name: called, about } as const
}

/** A file, a link or a recording. */
export function MediaRow({ item, chatId }: { item: SharedMediaItem; chatId: string }) {
  const { text } = useI18n()
  const { dayLabel } = useFormat()
  const { icon, tint, title, name, about } = useLooks(item)
  const { id, createdAt } = item.message
  const day = useByClock(() => dayLabel(createdAt))
  const toMessage = () => openFound(chatId, id)

  function ask() {
    haptics.tap()
    choose(name, '', [
      { label: text.media.toMessage, onPress: toMessage },
      {
        label: text.chat.deleteAction,
        danger: true,
        // The request is handed over with chat and message id first, then the chat opens at that
        // message.
        onPress() {
          requestDelete(chatId, id)
          toMessage()
        },
      },
    ])
  }
  return (
    <ListRow
      icon={icon}
      tint={tint}
      title={title}
      subtitle={[day, about].filter(Boolean).join(' · ')}
      chevron={false}
      onPress={item.kind === 'links' ? () => openLink(item.url) : toMessage}
      onLongPress={ask}
      accessory={
        item.kind === 'links' && (
          <IconButton
            icon="chatbubble-outline"
            tone="plain"
            accessibilityLabel={text.media.toMessage}
            onPress={toMessage}
          />
        )
      }
    />
  )
}
