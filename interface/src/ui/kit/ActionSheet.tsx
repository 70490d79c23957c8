/*
 * Draws a sheet of choices in two layers: the outer one brings the sheet and its cancel row, the
 * inner one the glass card with heading and rows. Pressing a row only hands its action to `pick`;
 * what is pending runs when the sheet reports that it was dismissed. The inner card takes `pick`
 * from its caller, so it can also be used without the sheet.
 */
import { Fragment, type ReactNode } from 'react'
import { Glass } from '@/ui/backdrop/Glass'
import styles from './ActionSheet.module.css'
import type { OnLock } from './AppModal'
import { CardSheet } from './CardSheet'
import type { IconName } from './glyphs'
import { SheetCancel, SheetRow, SheetSeparator, useSheetPick } from './sheet'
import { TabStop } from './TabStop'
import { Txt } from './Txt'
import { useParagraphStyle } from './text-direction'

export type SheetAction = {
  /**
   * Has to be unique within one sheet, as React tells the rows apart by it.
   */
  key: string
  label: string
  hint?: string
  icon?: IconName
  danger?: boolean
  selected?: boolean
  /** Runs once the sheet closes. */
  onPress?: () => void
}

type Props = {
  visible: boolean
  title?: string
  /** It says all there is to say. */
  wholeTitle?: boolean
  copy?: string
  actions: readonly SheetAction[]
  /** `picked`: closed by one of the actions, which is about to run. */
  onClose: (picked: boolean) => void
  /** Stands above the rows and picks as they do. */
  top?: (pick: (action?: () => void) => void) => ReactNode
  lock?: OnLock
}

/** Choices that rise from the bottom edge, with a card to cancel. */
export function ActionSheet({ visible, onClose, lock, ...card }: Props) {
  const { pick, runPending } = useSheetPick(onClose)
  // Both the cancel row and the sheet's own way of closing end here, and `false` tells the caller
  // that no action follows.
  const cancel = () => onClose(false)
  const label = card.title || card.copy
  return (
    <CardSheet visible={visible} lock={lock} label={label} onClose={cancel} onDismiss={runPending}>
      <ActionCard {...card} pick={pick} takesFocus />
      <SheetCancel onPress={cancel} />
    </CardSheet>
  )
}

type CardProps = Pick<Props, 'title' | 'wholeTitle' | 'copy' | 'actions' | 'top'> & {
  /**
   * An action without `onPress` is picked too, with undefined.
   */
  pick: (action?: () => void) => void
  takesFocus?: boolean
}

/**
 * The rows keep the caller's order, and a separator stands only where a dangerous row follows a
 * harmless one: plain, danger, danger gets one, before the second row. A dangerous first row gets
 * none.
 */
export function ActionCard({ title, wholeTitle, copy, actions, top, pick, takesFocus }: CardProps) {
  const paragraph = useParagraphStyle()
  return (
    <Glass strong className={styles.sheet} contentClassName={styles.scroll}>
      {(title || copy) && (
        <div className={styles.head}>
          {title && (
            <Txt variant="callout" tone="muted" numberOfLines={wholeTitle ? 0 : 2} style={paragraph}>
              {title}
            </Txt>
          )}
          {copy && (
            <Txt variant="caption" tone="muted" style={paragraph}>
              {copy}
            </Txt>
          )}
        </div>
      )}
      <TabStop takesFocus={takesFocus}>
        {top && <div className={styles.top}>{top(pick)}</div>}
        {actions.map(({ key, onPress, ...row }, i) => (
          <Fragment key={key}>
            {row.danger && i > 0 && !actions[i - 1]!.danger && <SheetSeparator />}
            <SheetRow {...row} onPress={() => pick(onPress)} />
          </Fragment>
        ))}
      </TabStop>
    </Glass>
  )
}
