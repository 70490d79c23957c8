import type { ReactNode } from 'react'
import type { Attachment } from '@/lib/messenger/records/message'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { PhotoImage } from '@/ui/message/PhotoImage'
import css from './waiting.module.css'

type Action = { label: string; danger?: boolean; onPress: () => void }

type Props = {
  head: ReactNode
  body: string
  photos: readonly Attachment[]
  /** What the photos are called. */
  photosLabel?: string
  /** Between the content and the buttons. */
  children?: ReactNode
  /** The first is the main one. */
  actions: readonly [Action, ...Action[]]
  /** One of them is under way. */
  busy: boolean
}

/** Something that waits to be sent, with all of its content and what can be done with it. */
export const Waiting = ({ head, body, photos, photosLabel, children, actions, busy }: Props) => (
  <article className={css.item}>
    {head}
    {body && <Txt className={css.body}>{body}</Txt>}
    {photos.length > 0 && (
      <div className={css.tiles} role="img" aria-label={photosLabel}>
        {photos.map(({ path, url, previewPath, previewUrl }) => (
          <span key={path ?? url} className={css.tile}>
            <PhotoImage
              className={css.photo}
              path={path}
              url={url}
              previewPath={previewPath}
              preview={previewUrl}
              lazy
            />
          </span>
        ))}
      </div>
    )}
    {children}
    <div className={css.buttons}>
      {actions.map(({ label, danger, onPress }, place) => (
        <Pressable
          key={label}
          className={`${css.button} ${place ? '' : css.primary} ${danger ? css.danger : ''}`}
          disabled={busy}
          onPress={onPress}
        >
          {busy && !place && <Spinner size={16} />}
          {label}
        </Pressable>
      ))}
    </div>
  </article>
)
