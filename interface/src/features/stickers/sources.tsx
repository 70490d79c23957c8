import { type ReactNode, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import { STICKER_PACKS } from '@/lib/stickers/catalogue'
import { Icon } from '@/ui/kit/Icon'
import { type PickerTab, useRecentStickers } from '@/ui/stickers/recent'
import { BuiltinImage } from '@/ui/stickers/StickerImage'
import css from './stickers.module.css'

export type ShownSticker = { id: string; emoji: string }

/** The stickers behind one tab, wherever they come from. */
export type StickerSource = {
  key: string
  tab: PickerTab
  label: string
  face: ReactNode
  stickers: readonly ShownSticker[]
}

export const keyOfTab = (tab: PickerTab) => Object.values(tab).join(' ')

/** The packs that everybody has. */
export function useBuiltinSources(): StickerSource[] {
  const { language } = useI18n()
  return STICKER_PACKS.map(({ title, cover, stickers }, index) => {
    const tab = { kind: 'builtin', index } as const
    return {
      key: keyOfTab(tab),
      tab,
      label: title[language],
      face: <BuiltinImage source={cover} className={css.cover} lazy />,
      stickers,
    }
  })
}

/** What the panel offers: first what was sent lately. */
export function usePanelSources() {
  const { myStickers } = useI18n().text
  const builtin = useBuiltinSources()
  const recent = useRecentStickers()
  // Whatever is sent moves to the front; in sight it stays where it is, for a second press on the same spot.
  const [order, setOrder] = useState(recent)
  const known = (ids: readonly string[]) =>
    ids.flatMap(id => {
      const emoji = stickerEmoji(id)
      return emoji ? { id, emoji } : []
    })
  const lately: StickerSource = {
    key: 'recent',
    tab: { kind: 'recent' },
    label: myStickers.recent,
    face: <Icon name="time-outline" size={24} />,
    stickers: known(order),
  }
  return {
    sources: known(recent).length ? [lately, ...builtin] : builtin,
    refresh: () => setOrder(recent),
  }
}
