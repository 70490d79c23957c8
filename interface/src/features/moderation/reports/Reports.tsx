/*
 * Lists the desk's cards in the order the store holds them, or says that there are none. It needs
 * a `DeskContext` provider above it.
 */
import { useContext } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { EmptyState } from '@/ui/kit/EmptyState'
import { DeskContext } from '../desk'
import css from '../parts.module.css'
import { ReportCard } from './ReportCard'
import { useStillList } from './useStillList'

/** What people have reported, the oldest first. */
export function Reports() {
  const { state } = useContext(DeskContext)!
  const cards = useStore(state, now => now.cards)
  const { mod } = useI18n().text
  // Keeps the card under the pointer in place when cards above it change height.
  const list = useStillList<HTMLDivElement>()
  return (
    <div ref={list} className={css.column}>
      {cards.length ? (
        cards.map(card => <ReportCard key={card.id} card={card} />)
      ) : (
        <EmptyState icon="checkmark-done" title={mod.empty} />
      )}
    </div>
  )
}
