/*
 * Draws a strip of theme tiles and a strip of accent swatches, and writes each press to the shared
 * appearance settings. What is marked as chosen is read back from those settings through
 * `useLook`, so no selection is held here. Each tile builds a palette of its own for the current
 * scheme, and mounts its backdrop only once the tile has come into view.
 */
import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { ACCENTS, accentOf, PICKER_THEMES, setAppearance, themeById, useLook } from '@/theme/appearance'
import { SceneStillContext } from '@/theme/motion'
import { buildPalette } from '@/theme/palette'
import { useTheme } from '@/theme/provider'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import { Icon } from '@/ui/kit/Icon'
import { ListFooter, ListHeader } from '@/ui/kit/ListGroup'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import css from './appearance.module.css'

/** The theme, and the colour of one's own messages in it. */
export function Colors() {
  const { appearance } = useI18n().text
  const names: Record<string, string> = appearance.themes
  const theme = useLook('theme')
  const accent = useLook('accent')
  const { scheme } = useTheme()
  // A stored accent of null stands for the theme's own, so the swatch to mark has to be worked out
  // from both values.
  const present = accentOf({ theme, accent })
  // Takes a partial change. A theme press sends `accent: null` along, which drops an accent picked
  // under the previous theme. A press on the accent that the theme has anyway stores null instead
  // of its id.
  const choose = (change: Parameters<typeof setAppearance>[0]) => {
    haptics.select()
    setAppearance(change)
  }
  return (
    <>
      <Strip title={appearance.theme}>
        {PICKER_THEMES.map(({ id }) => (
          <ThemeTile
            key={id}
            id={id}
            name={names[id]!}
            chosen={id === theme}
            onPress={() => choose({ theme: id, accent: null })}
          />
        ))}
      </Strip>
      <Strip title={appearance.accent} footer={appearance.accentLead}>
        {ACCENTS.map(({ id, bubble, ...ring }) => (
          <Pressable
            key={id}
            className={css.swatch}
            data-contrast="colours"
            style={{ '--bubble': bubble, '--ring': ring[scheme] } as CSSProperties}
            accessibilityLabel={`${appearance.accent}: ${names[id]}`}
            aria-pressed={id === present.id}
            onPress={() => choose({ accent: id === themeById(theme).accent ? null : id })}
          />
        ))}
      </Strip>
    </>
  )
}

const Strip = ({ title, footer, children }: { title: string; footer?: string; children: ReactNode }) => (
  <div className={css.part}>
    <ListHeader>{title}</ListHeader>
    <TabStop className={css.strip}>{children}</TabStop>
    {footer && <ListFooter>{footer}</ListFooter>}
  </div>
)

/** Once it was in view; until then its scene has no pictures to load. */
function useWasSeen() {
  const ref = useRef<HTMLElement>(null)
  const [seen, setSeen] = useState(false)
  useEffect(() => {
    // When `seen` turns true the effect runs again: the old observer is disconnected and no new
    // one is made, so a tile that scrolls away keeps its scene.
    if (seen) return
    const watch = new IntersectionObserver(entries => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) setSeen(true)
    })
    // The caller must put `ref` on an element mounted in the same render, as `observe` throws on
    // null.
    watch.observe(ref.current!)
    return () => watch.disconnect()
  }, [seen])
  return { ref, seen }
}

type TileProps = { id: string; name: string; chosen: boolean; onPress: () => void }

/** A theme in its own colours. Nothing moves in it. */
function ThemeTile({ id, name, chosen, onPress }: TileProps) {
  const { scheme } = useTheme()
  const night = useLook('night')
  const { ref, seen } = useWasSeen()
  // With `accent: null` the tile shows what a press on it would set, whatever accent is in use
  // now.
  const palette = buildPalette(scheme, { theme: id, accent: null, night })
  const { bg, line, bubbleTheirs, bubbleMine } = palette
  return (
    <Pressable ref={ref} className={css.theme} aria-pressed={chosen} onPress={onPress}>
      <span
        className={css.tile}
        style={{ background: bg, borderColor: chosen ? undefined : line }}
        data-contrast="colours"
      >
        <SceneStillContext value={true}>
          {seen && <Backdrop palette={palette} scale={0.28} />}
        </SceneStillContext>
        <span className={css.theirs} style={{ background: bubbleTheirs, borderColor: line }} />
        <span className={css.mine} style={{ background: bubbleMine }} />
        {chosen && (
          <span className={css.check}>
            <Icon name="checkmark" size={13} />
          </span>
        )}
      </span>
      <span className={css.name}>{name}</span>
    </Pressable>
  )
}
