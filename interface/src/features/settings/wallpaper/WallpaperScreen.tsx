/*
 * Offers the standard ground, the presets and a photo of one's own, and marks the one in use. The
 * standard ground and the presets are chosen at once on a press. A photo is picked, prepared as a
 * sharp and a blurred picture and held in `prepared`, which opens the preview; only from there
 * does it reach `choose`. Cancelling the preview thus leaves the wallpaper as it was.
 */
import { type CSSProperties, type ReactNode, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { pickFiles } from '@/lib/media/pick'
import { preparePhoto } from '@/lib/wallpaper/photo'
import { WALLPAPERS, type Wallpaper } from '@/lib/wallpaper/wallpaper'
import { useWallpaper } from '@/ui/chat/wallpaper'
import { Icon } from '@/ui/kit/Icon'
import { ListFooter } from '@/ui/kit/ListGroup'
import { Pressable } from '@/ui/kit/Pressable'
import { Screen } from '@/ui/kit/Screen'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import { useAttempt } from '@/ui/kit/useAttempt'
import { type Prepared, WallpaperPreview } from './WallpaperPreview'
import css from './wallpaper.module.css'

/**
 * Lends the file an address for just as long as the preparation takes, and gives it back on
 * failure too.
 */
async function prepare(file: File): Promise<Prepared> {
  const uri = URL.createObjectURL(file)
  try {
    // The `await` matters: with a bare `return`, `finally` would revoke the address while the
    // photo may still be in work.
    return await preparePhoto(uri)
  } finally {
    URL.revokeObjectURL(uri)
  }
}

/** What lies behind the messages of every chat. */
export function WallpaperScreen() {
  const { text } = useI18n()
  const { title, standard, own, lead } = text.wallpaper
  const { wallpaper, choose } = useWallpaper()
  const { attempt, busy } = useAttempt()
  const [prepared, setPrepared] = useState<Prepared | null>(null)
  // Null unless a photo is in use; gives the last tile its picture and the preview its first blur.
  const photo = wallpaper.kind === 'photo' ? wallpaper : null
  const put = (next: Wallpaper) => {
    haptics.tap()
    choose(next)
  }
  // Runs inside `attempt`, so a failure to pick or prepare rejects there and no preview opens.
  async function pick() {
    // Null and an empty list both leave `file` undefined, and nothing happens.
    const [file] = (await pickFiles({ accept: 'image/*' })) ?? []
    if (file) setPrepared(await prepare(file))
  }
  return (
    <Screen title={title} narrow>
      <TabStop className={css.tiles}>
        <Tile
          name={standard}
          ground="linear-gradient(var(--bg), var(--surface-alt))"
          chosen={wallpaper.kind === 'default'}
          onPress={() => put({ kind: 'default' })}
        />
        {WALLPAPERS.map((preset, at) => (
          <Tile
            key={preset.id}
            label={`${title} ${at + 1}`}
            ground={`linear-gradient(${preset.colors.join(', ')})`}
            chosen={wallpaper.kind === 'preset' && wallpaper.preset.id === preset.id}
            onPress={() => put({ kind: 'preset', preset })}
          />
        ))}
        <Tile
          name={own}
          ground="var(--surface-alt)"
          chosen={photo !== null}
          onPress={() => void attempt(pick, { mark: 'photo' })}
        >
          {busy ? (
            <Spinner size={26} />
          ) : photo ? (
            <img className={css.photo} src={photo.uri} alt="" />
          ) : (
            <Icon name="image-outline" size={32} />
          )}
        </Tile>
      </TabStop>
      <ListFooter>{lead}</ListFooter>
      <WallpaperPreview
        prepared={prepared}
        blurFirst={photo?.blur === true}
        onSet={choose}
        onClose={() => setPrepared(null)}
      />
    </Screen>
  )
}

type TileProps = {
  /** Written on it. */
  name?: string
  /**
   * For a tile with nothing written on it: the presets are counted from 1, as `at` starts at 0.
   */
  label?: string
  /**
   * Any CSS background, be it a variable or a gradient.
   */
  ground: string
  chosen: boolean
  onPress: () => void
  children?: ReactNode
}

const Tile = ({ name, label, ground, chosen, onPress, children }: TileProps) => (
  <Pressable
    className={css.tile}
    style={{ background: ground } as CSSProperties}
    accessibilityLabel={label}
    aria-pressed={chosen}
    data-contrast="colours"
    onPress={onPress}
  >
    {children}
    {name && <span className={css.name}>{name}</span>}
    {chosen && (
      <span className={css.check}>
        <Icon name="checkmark" size={15} />
      </span>
    )}
  </Pressable>
)
