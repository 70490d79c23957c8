/*
 * Opens a sheet with a heading, a way to cancel and a grid of emoji. The picked emoji goes
 * straight to the caller, who also decides whether the sheet is visible; nothing here closes it
 * after a pick.
 */
import { useI18n } from '@/i18n/i18n'
import { useWindowSize } from '@/lib/layout'
import { Glass } from '@/ui/backdrop/Glass'
import { CardSheet } from '@/ui/kit/CardSheet'
import { lazyView } from '@/ui/kit/lazy-view'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './EmojiPicker.module.css'

const EmojiGrid = lazyView(async () => (await import('@/ui/emoji/EmojiGrid')).EmojiGrid)

const SHARE_OF_WINDOW = 0.46

type Props = { visible: boolean; onPick: (emoji: string) => void; onClose: () => void }

/** All emoji, which load when it first opens. */
export function EmojiPicker({ visible, onPick, onClose }: Props) {
  const { settings, common } = useI18n().text
  // Follows the window: at a height of 800 the grid gets 368. The box around it has the same
  // minimum height, so the sheet doesn't jump when the grid arrives.
  const height = Math.round(SHARE_OF_WINDOW * useWindowSize().height)
  return (
    <CardSheet visible={visible} label={settings.reactions} onClose={onClose} className={css.sheet}>
      <Glass strong>
        <div className={css.head}>
          <Txt variant="headline" role="heading" aria-level={1}>
            {settings.reactions}
          </Txt>
          <Pressable className={css.cancel} hitSlop={8} onPress={onClose}>
            {common.cancel}
          </Pressable>
        </div>
        <div style={{ minHeight: height }}>
          <EmojiGrid height={height} onPick={onPick} />
        </div>
      </Glass>
    </CardSheet>
  )
}
