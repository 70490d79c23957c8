/*
 * Finds GIFs by words and, while there are none, shows the recent ones above those in fashion.
 * `words` drives everything: it feeds `useGifSearch`, names the scroll area so that a new search
 * begins at the top, and decides whether the recent ones appear. Reaching the end of the scroll
 * asks the same hook for more. Both lists are drawn by `Tiles` with `Found`, and a picked GIF goes
 * to `onPick`.
 */
import { memo, useMemo, useState } from 'react'
import type { UiDictionary } from '@/i18n/dictionary'
import { useI18n } from '@/i18n/i18n'
import { StickerToolsError } from '@/lib/backend/sticker-tools'
import { hasOwnGifs } from '@/lib/gifs/host'
import { recentGifs } from '@/lib/gifs/recent'
import type { GifItem } from '@/lib/gifs/search'
import { later } from '@/lib/timers'
import { useLook } from '@/theme/appearance'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { SearchField } from '@/ui/kit/SearchField'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { Still } from '@/ui/stickers/StickerImage'
import { GifScroll, type Sight } from './GifScroll'
import css from './gifs.module.css'
import { columnsIn } from './layout'
import { type TileProps, Tiles } from './Tiles'
import { useGifSearch } from './use-gif-search'

/** Whoever sends it remembers it meanwhile. */
const REMEMBERED_MS = 600
/**
 * Rows have no fixed number of GIFs, so they get a plain count. Columns get two for each column
 * instead: a width of 500 has 3 columns and so shows at most 6.
 */
const RECENT_IN_ROWS = 8

type Acts = { pick: (gif: GifItem) => void }

/**
 * A far tile keeps its place but loads no picture. The moving preview is used for a tile in sight
 * when autoplay is on; otherwise `still` is shown, or, where there is none, the preview drawn
 * through `Still`.
 */
const Found = memo(({ gif, acts, distance, style }: TileProps<GifItem, Acts>) => {
  const { chat } = useI18n().text
  const autoplay = useLook('gifAutoplay')
  const { title, preview, still } = gif
  const moves = autoplay && distance === 'seen'
  return (
    <Pressable
      className={css.tile}
      style={style}
      accessibilityLabel={title || chat.gif}
      onPress={() => acts.pick(gif)}
    >
      {distance !== 'far' &&
        (moves || still ? (
          <Picture className={css.picture} src={moves || !still ? preview : still} />
        ) : (
          <Still className={css.picture} src={preview} fills />
        ))}
    </Pressable>
  )
})

/**
 * Only a `StickerToolsError` has a code to go by; another error has an empty one and ends as the
 * general failure.
 */
function whyNot(error: unknown, { busy, off, failed }: UiDictionary['gifs']): string {
  const code = error instanceof StickerToolsError ? error.code : ''
  if (code === 'gifs_off') return off
  return ['gifs_busy', 'too_many'].includes(code) ? busy : failed
}

type Props = { height: number; justified?: boolean; onPick: (gif: GifItem) => void }

/** GIFs by words, and without words those sent lately and those that many people send. */
export function SearchShelf({ height, justified, onPick }: Props) {
  const { gifs } = useI18n().text
  const [words, setWords] = useState('')
  const { items, loading, error, retry, more } = useGifSearch(words)
  // The function itself is passed, so React calls it for the first state and not on each later
  // render.
  const [recent, setRecent] = useState(recentGifs)
  // Kept the same while `onPick` is, because a new object would make each `Found` draw anew.
  const acts = useMemo(
    () => ({
      pick(gif: GifItem) {
        onPick(gif)
        // Read again only after the delay: the sender stores the GIF in the meantime, and reading
        // at once could miss it.
        later(REMEMBERED_MS, () => setRecent(recentGifs()))
      },
    }),
    [onPick],
  )
  // Spaces alone count as no words.
  const isBlank = !words.trim()
  // Both lists share `acts` and the sight; `most` is given for the recent ones only, so the found
  // ones aren't cut off.
  const tiles = (found: readonly GifItem[], sight: Sight, most?: number) => (
    <Tiles gifs={found} Tile={Found} {...{ most, sight, justified, acts }} />
  )
  // Found GIFs are drawn whatever comes after them, so when a later page fails, the earlier ones
  // stay with the reason and the retry button below. An error goes before the spinner, and the
  // words for an empty result need a finished search that had words and found nothing.
  return (
    <>
      <SearchField
        flat
        className={css.search}
        value={words}
        onChangeText={setWords}
        placeholder={gifs.search}
      />
      <GifScroll height={height} name={words} onEnd={more}>
        {sight => (
          <>
            {isBlank && recent.length > 0 && (
              <>
                <Txt variant="callout" tone="muted" className={css.label}>
                  {gifs.recent}
                </Txt>
                {tiles(recent, sight, justified ? RECENT_IN_ROWS : 2 * columnsIn(sight.width))}
                <Txt variant="callout" tone="muted" className={css.label}>
                  {gifs.trending}
                </Txt>
              </>
            )}
            {items.length > 0 && tiles(items, sight)}
            {error ? (
              <div className={css.notice}>
                <Txt variant="callout" tone="muted" role="status">
                  {whyNot(error, gifs)}
                </Txt>
                <PrimaryButton label={gifs.retry} onPress={retry} />
              </div>
            ) : loading ? (
              <div className={css.notice}>
                <Spinner />
              </div>
            ) : (
              !isBlank &&
              !items.length && (
                <Txt variant="callout" tone="muted" className={css.notice} role="status">
                  {gifs.empty}
                </Txt>
              )
            )}
            {!hasOwnGifs() && (
              <Txt variant="caption" tone="faint" className={css.powered}>
                {gifs.powered}
              </Txt>
            )}
          </>
        )}
      </GifScroll>
    </>
  )
}
