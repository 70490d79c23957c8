import type { ReactNode } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import type { Attachment } from '@/lib/messenger/records/message'
import { parseRich } from '@/lib/text/rich'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { PhotoImage } from '@/ui/message/PhotoImage'
import css from './waiting.module.css'

type Action = {
  label: string
  /** What goes for good is asked about first; `label`: what answers yes, unless it's the same. */
  ask?: { title: string; copy: string; label?: string }
  onPress: () => void
}

type Props = {
  head: ReactNode
  body: string
  photos: readonly Attachment[]
  /** Between the content and the buttons. */
  children?: ReactNode
  /** The first is the main one. */
  actions: readonly [Action, ...Action[]]
  /** One of them is under way. */
  busy: boolean
}

/** Something that waits to be sent, with all of its content and what can be done with it. */
export function Waiting({ head, body, photos, children, actions, busy }: Props) {
  const { common } = useI18n().text
  const format = useFormat()
  const press = ({ label, ask, onPress }: Action) =>
    ask
      ? askConfirm(ask.title, ask.copy, { label: ask.label ?? label, danger: true, onPress }, common.cancel)
      : onPress()
  return (
    <article className={css.item}>
      {head}
      {body && <Txt className={css.body}>{parseRich(body).plain}</Txt>}
      {photos.length > 0 && (
        <div className={css.tiles} role="img" aria-label={format.photos(photos.length)}>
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
        {actions.map((action, place) => (
          <Pressable
            key={action.label}
            className={`${css.button} ${place ? '' : css.primary} ${action.ask ? css.danger : ''}`}
            disabled={busy}
            onPress={() => press(action)}
          >
            {busy && !place && <Spinner size={16} />}
            {action.label}
          </Pressable>
        ))}
      </div>
    </article>
  )
}
