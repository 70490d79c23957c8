/*
 * Draws one document as a list row. A press opens it, a long press offers its menu, and a pin
 * takes the place of the kind's own icon and tint.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { useToday } from '@/lib/today'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { KINDS, titleOf } from '../docs/kinds'
import type { SpaceDocMeta } from '../docs/store'
import { openDoc } from '../open'
import { useDocMenu } from './useDocMenu'

export function DocRow({ doc, owner }: { doc: SpaceDocMeta; owner: string }) {
  const { text } = useI18n()
  const { listTime } = useFormat()
  useToday()
  const openMenu = useDocMenu(owner)
  const { icon, tint, empty } = KINDS[doc.kind]
  // Missing parts drop out before joining: checks of [2, 5] read "☑ 2/5", and without a preview
  // the kind's empty text stands in, if it has one.
  const says = [
    listTime(doc.updatedAt),
    doc.checks && `☑ ${doc.checks.join('/')}`,
    doc.preview || empty?.(text),
  ]
  return (
    <ListRow
      icon={doc.pinned ? 'pin' : icon}
      tint={doc.pinned ? TILE_COLOR.orange : tint}
      title={titleOf(doc, text)}
      subtitle={says.filter(Boolean).join(' · ')}
      chevron={false}
      onPress={() => openDoc(doc)}
      onLongPress={() => openMenu(doc)}
    />
  )
}
