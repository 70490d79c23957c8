import type { ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { STICKER_PACKS } from '@/lib/stickers/catalogue'
import type { PickerTab } from '@/ui/stickers/recent'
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
