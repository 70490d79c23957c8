/*
 * Shows what was read from an export before anything is sent: its source and title, how many
 * messages it holds, the period and the media. Below that the person picks which author they are,
 * and the button starts the import. The view keeps no state of its own: a pick goes out through
 * `onMe` and comes back as `me`, which sets the checked row and enables the button.
 */
import { useI18n } from '@/i18n/i18n'
import type { ChatPreview } from '@/lib/chat-import/export-reader'
import { haptics } from '@/lib/haptics'
import { ListFooter, ListGroup, ListHeader } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { LongGroup } from '@/ui/kit/LongGroup'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import css from './chat-import.module.css'

const NAMES = { telegram: 'Telegram', whatsapp: 'WhatsApp' }

type Props = {
  preview: ChatPreview
  /** The author who is the person; nobody yet when null. */
  me: string | null
  /**
   * Gets the name as the export has it, which may be empty. An empty name is still an answer,
   * since the start button only waits while `me` is null.
   */
  onMe: (name: string) => void
  onStart: () => void
}

/** What the export holds, and who of it the person is. */
export function Preview({ preview, me, onMe, onStart }: Props) {
  const { text, fill, locale } = useI18n()
  const { chatImport } = text
  const { title, summary, authors } = preview
  const source = NAMES[preview.source]
  // A null end of the period becomes a dash, as `format` would otherwise take null for the first
  // day of 1970.
  const day = (time: number | null) =>
    time === null ? '—' : new Intl.DateTimeFormat(locale, { dateStyle: 'short' }).format(time)
  // Kinds that count zero get no row, so an export with 12 photos, none missing and no other media
  // adds just the photo line.
  const counted = [
    { text: chatImport.previewPhotos, count: summary.photos, lines: 1 },
    { text: chatImport.previewPhotosMissing, count: summary.photosMissing, lines: 2 },
    { text: chatImport.previewOther, count: summary.otherMedia, lines: 3 },
  ].filter(({ count }) => count > 0)
  return (
    <>
      <ListGroup header={title ? `${source} · ${title}` : source} inset={ROW_PAD}>
        <ListRow title={fill(chatImport.previewCount, { count: summary.count })} />
        <ListRow title={fill(chatImport.previewPeriod, { from: day(summary.from), to: day(summary.to) })} />
        {counted.map(({ text, count, lines }) => (
          <ListRow key={text} title={fill(text, { count })} titleLines={lines} />
        ))}
      </ListGroup>
      <div className={css.list}>
        <ListHeader>{chatImport.whoAreYou}</ListHeader>
        <LongGroup rows={authors.map(author => ({ ...author, id: author.name }))} inset={ROW_PAD}>
          {({ name, count }) => (
            <ListRow
              title={name || chatImport.noName}
              value={fill(chatImport.authorCount, { count })}
              checked={name === me}
              accessibilityRole="radio"
              onPress={() => {
                haptics.select()
                onMe(name)
              }}
            />
          )}
        </LongGroup>
        <ListFooter>{chatImport.whoCopy}</ListFooter>
      </div>
      <Txt className={css.lead} variant="caption" tone="muted">
        {fill(chatImport.honest, { source })}
      </Txt>
      <PrimaryButton
        icon="swap-horizontal"
        label={chatImport.start}
        disabled={me === null || !summary.count}
        onPress={onStart}
      />
    </>
  )
}
