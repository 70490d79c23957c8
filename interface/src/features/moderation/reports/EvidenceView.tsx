/*
 * Draws what `evidence.ts` has gathered: files as tiles or rows, and recent messages as a list in
 * which each may carry files of its own. Links arrive ready to use, and a press on a file opens
 * its link.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { openWebLink } from '@/router/open-link'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import parts from '../parts.module.css'
import { Said } from '../Said'
import css from './EvidenceView.module.css'
import type { ContextMessage, Evidence } from './evidence'

/**
 * The path is the key because the link changes whenever it is signed again; with the url as key
 * each renewal would mount the item anew.
 */
export const Media = ({ items }: { items: readonly Evidence[] }) => (
  <div className={css.items}>
    {items.map(item => (
      <Item key={item.path} item={item} />
    ))}
  </div>
)

function Item({ item }: { item: Evidence }) {
  const { mod, chat } = useI18n().text
  const { url, poster, kind, name } = item
  const open = () => void openWebLink(url)
  // Neither has a picture to show, so they become a row of icon and label. A file with an empty
  // name gets the general wording.
  if (kind === 'audio' || kind === 'file')
    return (
      <Pressable className={css.file} onPress={open}>
        <Icon name={kind === 'audio' ? 'mic' : 'document'} size={18} />
        <span>{kind === 'audio' ? mod.listenVoice : name || mod.openFile}</span>
      </Pressable>
    )
  const isFilm = kind === 'video'
  // A film without a poster shows just the play mark, since its url leads to no image.
  const picture = poster ?? (isFilm ? undefined : url)
  return (
    <Pressable
      className={css.thumb}
      accessibilityLabel={isFilm ? chat.videoTitle : chat.photo}
      onPress={open}
    >
      {picture && <Picture src={picture} />}
      {isFilm && (
        <span className={css.play}>
          <Icon name="play" size={20} />
        </span>
      )}
    </Pressable>
  )
}

/**
 * After id, time and media are taken out, `said` holds the type, body and stickers, which go to
 * `Said` as they are.
 */
export function Context({ messages }: { messages: readonly ContextMessage[] }) {
  const { mod } = useI18n().text
  const { listTime } = useFormat()
  return (
    <>
      <Txt variant="caption" tone="muted">
        {mod.recentMessages}
      </Txt>
      <ul className={parts.posts}>
        {messages.map(({ id, at, media, ...said }) => (
          <li key={id} className={parts.names}>
            <Txt variant="caption" tone="muted">
              {listTime(at)}
            </Txt>
            <Said {...said} lines={8} />
            {media.length > 0 && <Media items={media} />}
          </li>
        ))}
      </ul>
    </>
  )
}
