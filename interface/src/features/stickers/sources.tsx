import { type ReactNode, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { stickerSource } from '@/lib/media-kinds/sticker-source'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import type { StickerPack } from '@/lib/messenger/areas/stickers'
import { STICKER_PACKS } from '@/lib/stickers/catalogue'
import { useMyStickers } from '@/providers/messenger/stickers'
import { Icon } from '@/ui/kit/Icon'
import { type PickerTab, useRecentStickers } from '@/ui/stickers/recent'
import { BuiltinImage, StickerImage } from '@/ui/stickers/StickerImage'
import css from './stickers.module.css'

export type ShownSticker = { id: string; emoji: string }

/** The stickers behind one tab, wherever they come from. */
export type StickerSource = {
  key: string
  tab: PickerTab
  label: string
  face: ReactNode
  stickers: readonly ShownSticker[]
  /** One that somebody made. */
  pack?: StickerPack
}

const keyOfTab = (tab: PickerTab) => Object.values(tab).join(' ')

/** The packs that everybody has. */
function useBuiltinSources(): StickerSource[] {
  const { language } = useI18n()
  return STICKER_PACKS.map(({ title, cover, stickers }, index) => {
    const tab = { kind: 'builtin', index } as const
    return {
      key: keyOfTab(tab),
      tab,
      label: title[language],
      face: <BuiltinImage source={cover} className={css.cover} otherwise={stickers[0]?.emoji} lazy />,
      stickers,
    }
  })
}

/** The person's own stickers and the packs that they made or added. */
function useOwnSources(): { mine: StickerSource; packs: StickerSource[]; known: boolean; hasOwn: boolean } {
  const { myStickers } = useI18n().text
  const { list, packs } = useMyStickers()
  const sourceOf = (pack: StickerPack): StickerSource => {
    const tab = { kind: 'pack', id: pack.id } as const
    const [cover] = pack.stickers
    const icon = <Icon name="albums-outline" size={24} />
    return {
      key: keyOfTab(tab),
      tab,
      label: pack.title,
      face: cover ? <StickerImage id={cover.id} className={css.cover} otherwise={icon} lazy /> : icon,
      stickers: pack.stickers,
      pack,
    }
  }
  return {
    hasOwn: list !== null,
    mine: {
      key: 'mine',
      tab: { kind: 'mine' },
      label: myStickers.tab,
      face: <Icon name="person-outline" size={24} />,
      stickers: list ?? [],
    },
    packs: (packs ?? []).map(sourceOf),
    known: packs !== null,
  }
}

const hasStickers = ({ stickers }: StickerSource) => stickers.length > 0

/** What can become a reaction. */
export function useReactionSources(): StickerSource[] {
  const { mine, packs } = useOwnSources()
  return [...[mine, ...packs].filter(hasStickers), ...useBuiltinSources()]
}

/** What the panel offers: first what was sent lately. `offered`: a sticker that the person may add to theirs. */
export function usePanelSources(offered: string | null) {
  const { myStickers } = useI18n().text
  const builtin = useBuiltinSources()
  const { mine, packs, known, hasOwn } = useOwnSources()
  const recent = useRecentStickers()
  // Whatever is sent moves to the front; in sight it stays where it is, for a second press on the same spot.
  const [order, setOrder] = useState(recent)
  const shownOf = (ids: readonly string[]) =>
    ids.filter(stickerSource).map(id => ({ id, emoji: stickerEmoji(id) ?? '🙂' }))
  const lately: StickerSource = {
    key: 'recent',
    tab: { kind: 'recent' },
    label: myStickers.recent,
    face: <Icon name="time-outline" size={24} />,
    stickers: shownOf(order),
  }
  const isMine = [mine, ...packs].some(({ stickers }) => stickers.some(({ id }) => id === offered))
  const offer = isMine ? null : offered
  const sources = [
    ...(shownOf(recent).length ? [lately] : []),
    ...(hasOwn || offer ? [mine] : []),
    ...packs,
    ...builtin,
  ]
  const find = (tab: PickerTab) => sources.find(({ key }) => key === keyOfTab(tab))
  return {
    sources,
    offer,
    /** The server keeps packs. */
    hasPacks: known,
    /** What shows for a tab: its pack may be gone. */
    shownFor(tab: PickerTab) {
      // The first pick from a pack makes the recent ones: they wait until they are chosen.
      if (tab.kind === 'recent' && !hasStickers(lately)) return builtin[0]!
      return find(tab) ?? (tab.kind === 'pack' && known ? find({ kind: 'mine' }) : undefined) ?? builtin[0]!
    },
    refresh: () => setOrder(recent),
  }
}
