/*
 * Shows what an archive holds as a count and a list of rows, each with an icon, a name and a size.
 * It unpacks nothing itself: a press hands the archive and the entry to the caller, which decides
 * what to open.
 */
import { useMemo } from 'react'
import { fill } from '@/i18n/fill'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { stripBidi } from '@/lib/text/safety'
import { SectionLabel } from '@/ui/kit/Blocks'
import { Icon } from '@/ui/kit/Icon'
import { ListRow } from '@/ui/kit/ListRow'
import { LongGroup } from '@/ui/kit/LongGroup'
import { viewKindOf } from '../names'
import type { ShownArchive } from './shown-file'
import css from './viewer.module.css'
import type { ZipIndexEntry } from './zip-entries'

function iconOf({ encrypted, name }: ZipIndexEntry) {
  // Comes before the kind, so a locked picture shows the lock and not the picture icon.
  if (encrypted) return 'lock-closed-outline'
  const kind = viewKindOf(name)
  if (kind === 'image') return 'image-outline'
  // Text, Markdown, PDF and an archive within the archive share one icon; the plain one marks an
  // entry the app has no view for.
  return kind ? 'document-text-outline' : 'document-outline'
}

type Props = { archive: ShownArchive; onOpen: (archive: ShownArchive, entry: ZipIndexEntry) => void }

/**
 * The rows are made anew only when `entries` is another array. An empty archive still shows its
 * count, without a group.
 */
export function ArchiveList({ archive, onOpen }: Props) {
  const { entries } = archive
  const { archiveCount } = useI18n().text.fileView
  const { bytes } = useFormat()
  // Two entries may have one name.
  const rows = useMemo(() => entries.map((entry, at) => ({ id: `${at}`, entry })), [entries])
  return (
    <>
      <SectionLabel>{fill(archiveCount, { count: entries.length })}</SectionLabel>
      {rows.length > 0 && (
        <LongGroup rows={rows} inset={48}>
          {({ entry }) => (
            <ListRow
              left={
                <span className={css.icon}>
                  <Icon name={iconOf(entry)} size={20} />
                </span>
              }
              title={stripBidi(entry.name)}
              titleLines={2}
              value={bytes(entry.size)}
              chevron={false}
              onPress={() => onOpen(archive, entry)}
            />
          )}
        </LongGroup>
      )}
    </>
  )
}
