/*
 * Shows a bot's page on a full screen: a header, the frame with the page and, if the page wants
 * one, a main button below. The route's key leads to the launch, from which `useMiniApp` makes the
 * state that all parts draw from. Presses in the header and on the main button go to that hook, as
 * do the frame's events and the measured height of the page's area.
 */
import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { choose } from '@/lib/dialogs'
import { useBottomEdge } from '@/lib/layout'
import { luminance } from '@/lib/luminance'
import { goBack } from '@/router/back'
import { openWebLink } from '@/router/open-link'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { EmptyState } from '@/ui/kit/EmptyState'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { forgetMiniApp, type MiniAppLaunch, miniAppLaunch } from './launches'
import { MiniAppFrame } from './MiniAppFrame'
import css from './mini-app.module.css'
import type { MainButtonState } from './protocol'
import { useMiniApp } from './useMiniApp'

/** The route `mini-app`: its parameter `k` names what `openMiniApp` keeps. */
export function MiniAppScreen() {
  const k = textOf(useParams().k)
  // Read once and kept in state, since the entry in the map goes away with the cleanup below and a
  // later render would find nothing.
  const [launch] = useState(() => miniAppLaunch(k))
  useEffect(() => {
    // No launch is left after a reload, or if the key is missing: there is nothing to show, so the
    // screen leaves.
    if (!launch) goBack()
    return () => forgetMiniApp(k)
  }, [launch, k])
  return launch ? <MiniApp launch={launch} /> : null
}

/** On a colour that the page has chosen, title and buttons turn light or dark. */
function headerStyle(color: string | null) {
  // Without a colour the header keeps what the stylesheet gives it.
  if (!color) return undefined
  // Dark backgrounds, below 0.5, get white ink and the others black: black on '#ffffff', white on
  // '#000000'.
  const ink = luminance(color) < 0.5 ? '#FFFFFF' : '#000000'
  const glass = `color-mix(in srgb, ${ink} 12%, transparent)`
  // Title and buttons inherit these variables, so they need no colours of their own. Muted text
  // gets the full ink too.
  return {
    background: color,
    '--text': ink,
    '--text-muted': ink,
    '--brand': ink,
    '--glass': glass,
    '--glass-rim': glass,
    '--glass-shadow': '0 0 transparent',
  } as CSSProperties
}

function MiniApp({ launch }: { launch: MiniAppLaunch }) {
  const { miniApp: text, common } = useI18n().text
  const app = useMiniApp(launch)
  // Measures the area between header and main button, so the height changes as well when that
  // button comes or goes.
  const area = useHeight(app.onHeight)

  function openMenu() {
    const reload = { label: text.reload, onPress: app.reload }
    // Takes the address from the launch, not `app.url`, which is what the frame loads.
    const outside = { label: text.openOutside, onPress: () => void openWebLink(launch.url) }
    // A page that keeps Back for itself must not keep the person.
    const close = app.takesBack ? [{ label: text.close, onPress: app.close }] : []
    choose(launch.title, '', [reload, outside, ...close], common.cancel)
  }

  // A changed `app.loaded` is a new key, with which React drops the frame and builds another
  // instead of navigating the old one. On failure the frame is taken away altogether, and the
  // spinner's cover with it; until there is a url, no frame is made.
  return (
    <main className={css.screen} aria-label={launch.title}>
      <header className={css.header} style={headerStyle(app.headerColor)}>
        <IconButton
          tone="glass"
          size={38}
          icon={app.takesBack ? 'chevron-back' : 'close'}
          accessibilityLabel={app.takesBack ? text.back : text.close}
          onPress={app.takesBack ? app.pressBack : app.close}
        />
        <div className={css.titles}>
          <Txt variant="calloutStrong" numberOfLines={1} role="heading" aria-level={1}>
            {launch.title}
          </Txt>
          <Txt variant="caption" tone="muted" numberOfLines={1}>
            {text.subtitle}
          </Txt>
        </div>
        <IconButton
          tone="glass"
          size={38}
          icon="ellipsis-horizontal"
          accessibilityLabel={text.more}
          onPress={openMenu}
        />
      </header>
      <div className={css.page} ref={area}>
        {app.failed ? (
          <EmptyState
            icon="cloud-offline"
            title={text.failedTitle}
            secondary={{ label: text.reload, onPress: app.reload }}
          />
        ) : (
          app.url && (
            <MiniAppFrame
              key={app.loaded}
              ref={app.frame}
              url={app.url}
              onEvent={app.onEvent}
              onLoaded={app.onLoaded}
              onFlood={app.onFlood}
            />
          )
        )}
        {app.loading && !app.failed && (
          <div className={css.cover} role="status">
            <Spinner size={28} />
          </div>
        )}
      </div>
      <MainButton state={app.mainButton} onPress={app.pressMain} />
    </main>
  )
}

function MainButton({ state, onPress }: { state: MainButtonState; onPress: () => void }) {
  // Stands before the early return, as hooks must run in the same order on each render.
  const end = useBottomEdge()
  const { visible, active, progress, text, color, textColor } = state
  // A visible button without text would be an empty bar, so it is left out too.
  if (!visible || !text) return null
  // Null becomes undefined, which leaves the colour to the stylesheet.
  const style = { background: color ?? undefined, color: textColor ?? undefined }
  // Progress blocks presses but doesn't dim the button; being inactive does both.
  return (
    <div className={css.foot} style={{ paddingBottom: end }}>
      <Pressable
        className={css.main}
        style={style}
        disabled={!active || progress}
        data-dim={!active || undefined}
        aria-busy={progress || undefined}
        accessibilityLabel={text}
        onPress={onPress}
      >
        {progress ? (
          <Spinner />
        ) : (
          <Txt className={css.label} variant="bodyStrong" numberOfLines={1}>
            {text}
          </Txt>
        )}
      </Pressable>
    </div>
  )
}

/** Tells the element's height in whole pixels whenever it changes. */
function useHeight(changed: (height: number) => void) {
  const element = useRef<HTMLDivElement>(null)
  // Calls the latest `changed` without the observer having to be set up again when a render brings
  // a new function.
  const tell = useEffectEvent(changed)
  useEffect(() => {
    // The observer also reports once when it starts, so the first height needs no call of its own.
    // A height of 611.6 is told as 612.
    const watch = new ResizeObserver(([entry]) => tell(Math.round(entry!.contentRect.height)))
    // The element must be there at mount and stay the same one: with no dependencies, the effect
    // doesn't look for another.
    watch.observe(element.current!)
    return () => watch.disconnect()
  }, [])
  // The caller has to put this ref on the element that is to be measured.
  return element
}
