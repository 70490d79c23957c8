/*
 * Shows the person's own GIFs as a grid whose first tile adds another. The list from `useMyGifs`
 * becomes `tiles`, which `Tiles` lays out and draws with `Own`; the tiles answer through one
 * shared `acts` object. A tap hands the GIF to `onPick`, a long press or the menu opens `Preview`
 * by way of `previewed`, and the first tile opens the sheet for a new one. While the list is null,
 * a spinner or the error stands in for the grid.
 */
import { memo, useMemo, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm, notice } from '@/lib/dialogs'
import { MY_GIFS_LIMIT } from '@/lib/gifs/mine'
import { haptics } from '@/lib/haptics'
import type { SavedGif } from '@/lib/messenger/areas/gifs'
import { useMyGifs } from '@/providers/messenger/gifs'
import { Icon } from '@/ui/kit/Icon'
import { lazySheet } from '@/ui/kit/lazy-view'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Failed } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { myGifFailure } from './failure'
import { GifScroll } from './GifScroll'
import css from './gifs.module.css'
import { Preview } from './Preview'
import { type TileProps, Tiles } from './Tiles'

const NewGifSheet = lazySheet(async () => (await import('./NewGifSheet')).NewGifSheet)

type Acts = { add: () => void; pick: (gif: SavedGif) => void; preview: (gif: SavedGif) => void }
/**
 * Without `saved` it is the tile that adds; `Own` tells the two apart by that alone.
 */
type Tile = { id: string; width: number; height: number; saved?: SavedGif }

/**
 * It is made once, outside the component, so that it stays the same object and doesn't make `Own`
 * draw anew.
 */
const ADD: Tile = { id: 'add', width: 1, height: 1 }

/**
 * `memo` compares the properties by identity, so it helps only as long as `acts`, the tiles and
 * their styles stay the same objects between renders.
 */
const Own = memo(({ gif: { saved }, acts, distance, style }: TileProps<Tile, Acts>) => {
  const { chat, myGifs } = useI18n().text
  if (!saved)
    return (
      <Pressable
        className={`${css.tile} ${css.add}`}
        style={style}
        accessibilityLabel={myGifs.add}
        onPress={acts.add}
      >
        <Icon name="add" size={30} />
      </Pressable>
    )
  const { poster, sound } = saved
  return (
    <Pressable
      className={css.tile}
      style={style}
      accessibilityLabel={sound ? `${chat.gif}, ${myGifs.soundBadge}` : chat.gif}
      delayLongPress={350}
      onPress={() => acts.pick(saved)}
      onLongPress={() => acts.preview(saved)}
      onMenu={() => acts.preview(saved)}
    >
      {distance !== 'far' && poster ? (
        <Picture className={css.picture} src={poster} />
      ) : (
        <Icon name="play" size={24} />
      )}
      {sound && (
        <span className={css.sound}>
          <Icon name="volume-high" size={12} />
        </span>
      )}
    </Pressable>
  )
})

type Props = { height: number; justified?: boolean; onPick: (gif: SavedGif) => void }

/** The GIFs that the person keeps, and the way to another one. */
export function MyShelf({ height, justified, onPick }: Props) {
  const { text } = useI18n()
  const { myGifs, dbErrors } = text
  const { list, error, reload, add, remove } = useMyGifs()
  const [adding, setAdding] = useState(false)
  const [previewed, preview] = useState<SavedGif | null>(null)
  // Rebuilt only with a new list, because `Tiles` lays everything out again when the array
  // changes. The layout divides by these sizes, so a stored 0 is lifted to 1: 0 by 0 becomes a
  // square.
  const tiles = useMemo(
    () => [
      ADD,
      ...(list ?? []).map(saved => ({
        id: saved.id,
        width: Math.max(1, saved.width),
        height: Math.max(1, saved.height),
        saved,
      })),
    ],
    [list],
  )
  // A list that hasn't loaded counts as empty and so isn't full.
  const isFull = (list?.length ?? 0) >= MY_GIFS_LIMIT
  // `preview` is a state setter, which React keeps the same, so it needn't be among the
  // dependencies.
  const acts = useMemo(
    () => ({
      // At the limit the person is told so at once, before they pick and prepare a file in vain.
      add: () => (isFull ? notice(dbErrors.VE072) : setAdding(true)),
      pick: onPick,
      preview,
    }),
    [isFull, dbErrors, onPick],
  )
  // Nothing is removed until the question is confirmed. `Preview` has already closed by then, so a
  // failure is told in a notice of its own.
  const askRemoval = ({ id }: SavedGif) =>
    askConfirm(myGifs.removeTitle, myGifs.removeCopy, {
      label: myGifs.remove,
      danger: true,
      onPress: () => void remove(id).catch(error => notice(myGifFailure(error, text))),
    })
  return (
    <>
      <GifScroll height={height} name="mine">
        {sight =>
          list === null ? (
            error ? (
              <Failed error={error} onRetry={reload} />
            ) : (
              <div className={css.notice}>
                <Spinner />
              </div>
            )
          ) : (
            <>
              <Tiles gifs={tiles} Tile={Own} {...{ sight, justified, acts }} />
              {!list.length && (
                <Txt variant="callout" tone="muted" className={css.notice}>
                  {myGifs.empty}
                </Txt>
              )}
            </>
          )
        }
      </GifScroll>
      <Preview gif={previewed} onClose={() => preview(null)} onSend={onPick} onRemove={askRemoval} />
      <NewGifSheet
        visible={adding}
        onClose={() => setAdding(false)}
        onSave={async file => {
          // A failure must leave this function as a rejection: the sheet puts it into words, and
          // the haptic for success is then skipped.
          await add(file)
          haptics.success()
        }}
      />
    </>
  )
}
