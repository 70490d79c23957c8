import { useI18n } from '@/i18n/i18n'
import type { GifItem } from '@/lib/gifs/search'
import type { SavedGif } from '@/lib/messenger/areas/gifs'
import { createSetting } from '@/lib/storage/setting'
import { useStore } from '@/lib/store'
import { useMyGifs } from '@/providers/messenger/gifs'
import { SegmentTabs } from '@/ui/kit/SegmentTabs'
import css from './gifs.module.css'
import { MyShelf } from './MyShelf'
import { SearchShelf } from './SearchShelf'

type Shelf = 'mine' | 'search'
const shelf = createSetting<Shelf>('velmo.gifs.shelf', text => (text === 'mine' ? 'mine' : 'search'))

type Props = {
  /** Of the part that scrolls. */
  height: number
  onPick: (gif: GifItem) => void
  /** Without it there are only those that can be found. */
  onPickMine?: (gif: SavedGif) => void
  /** In rows of one height instead of columns of one width. */
  justified?: boolean
}

/** The GIFs that can be found, and the person's own. */
export function GifGrid({ height, onPick, onPickMine, justified }: Props) {
  const { myGifs } = useI18n().text
  const chosen = useStore(shelf)
  const { offered } = useMyGifs(Boolean(onPickMine))
  const hasShelves = onPickMine && offered
  const tabs = [
    { key: 'mine', label: myGifs.tab },
    { key: 'search', label: myGifs.search },
  ] as const
  return (
    <div className={css.grid}>
      {hasShelves && (
        <div className={css.shelves}>
          <SegmentTabs tabs={tabs} chosen={chosen} onChoose={shelf.set} />
        </div>
      )}
      {hasShelves && chosen === 'mine' ? (
        <MyShelf height={height} justified={justified} onPick={onPickMine} />
      ) : (
        <SearchShelf height={height} justified={justified} onPick={onPick} />
      )}
    </div>
  )
}
