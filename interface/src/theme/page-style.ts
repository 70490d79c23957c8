/*
 * Sets up what the whole document shares: one style element with fonts, rules and size tokens, and
 * a class on the root that tells whether scrollbars take up room. applyWebStyle does this once and
 * leaves listeners behind that measure the scrollbars again. paintScrollbars stands apart from it
 * and may run at each change of the text colour, since it only overwrites properties on the root.
 */
import { hearNoLoops } from './css-loop'
import rules from './page.css?inline'
import { tokenProperties } from './properties'
import { channels, fonts } from './tokens'

/** Scrollers always show their bars here. */
export const BARS_ON_WEB = true

const STYLE_ID = 'velmo-web-style'
const PROBE_PAUSE_MS = 2000

const ARABIC = 'U+0600-06FF, U+0750-077F, U+0870-08FF, U+FB50-FDFF, U+FE70-FEFF'
const PLAIN = ['Geeza Pro', 'GeezaPro', 'Segoe UI', 'SegoeUI', 'Noto Naskh Arabic UI', 'Tahoma']
const GEEZA_BOLD = ['Geeza Pro Bold', 'GeezaPro-Bold']
const SEGOE_BOLD = ['Segoe UI Bold', 'SegoeUI-Bold']
const NASKH_BOLD = 'Noto Naskh Arabic UI Bold'
const TAHOMA_BOLD = ['Tahoma Bold', 'Tahoma-Bold']

/**
 * The browser takes the first local font it finds, so each list runs from the preferred face to
 * the last resort. Most faces appear under both their full and their PostScript name, because
 * browsers differ in which one local() matches.
 */
const arabicFonts: Record<keyof typeof fonts, string[]> = {
  regular: ['Noto Sans Arabic', 'NotoSansArabic-Regular', ...PLAIN],
  medium: ['Noto Sans Arabic Medium', 'NotoSansArabic-Medium', ...PLAIN],
  semibold: [
    'Noto Sans Arabic SemiBold',
    'NotoSansArabic-SemiBold',
    ...GEEZA_BOLD,
    'Segoe UI Semibold',
    'SegoeUI-Semibold',
    NASKH_BOLD,
    ...TAHOMA_BOLD,
  ],
  bold: [
    'Noto Sans Arabic Bold',
    'NotoSansArabic-Bold',
    ...GEEZA_BOLD,
    ...SEGOE_BOLD,
    NASKH_BOLD,
    ...TAHOMA_BOLD,
  ],
  black: [
    'Noto Sans Arabic ExtraBold',
    'NotoSansArabic-ExtraBold',
    ...GEEZA_BOLD,
    'Segoe UI Black',
    'SegoeUI-Black',
    ...SEGOE_BOLD,
    ...TAHOMA_BOLD,
  ],
}

/** The interface font has no Arabic letters; the system's take their place under its names. */
const arabicFaces = () =>
  Object.entries(arabicFonts).map(([weight, names]) => {
    const sources = names.map(name => `local("${name}")`).join(', ')
    const family = fonts[weight as keyof typeof fonts]
    return `@font-face { font-family: "${family}"; src: ${sources}; unicode-range: ${ARABIC}; font-display: swap; }`
  })

/** Only where the system's scrollbars take room do ours replace them. */
function probeScrollbars() {
  const root = document.documentElement
  const probe = document.createElement('div')
  probe.dataset.velmoScrollProbe = ''
  probe.style.cssText =
    'position: absolute; top: -9999px; left: -9999px; width: 100px; height: 100px; overflow: scroll; visibility: hidden;'
  root.append(probe)
  // The border box includes the scrollbar and clientWidth does not, so they differ only if the bar
  // takes room; bars that float over the content leave both at 100.
  root.classList.toggle('velmo-thin-bars', probe.offsetWidth > probe.clientWidth)
  probe.remove()
}

/** Plugging in a mouse can change the kind of scrollbar. */
function watchScrollbars() {
  // Minus infinity lets the very first mouse move through; after that, moves within 2000 ms of the
  // last probe are dropped, as each probe forces a layout.
  let last = Number.NEGATIVE_INFINITY
  document.addEventListener(
    'mousemove',
    ({ timeStamp }) => {
      if (timeStamp - last < PROBE_PAUSE_MS) return
      last = timeStamp
      probeScrollbars()
    },
    { passive: true },
  )
  window.addEventListener('focus', probeScrollbars)
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') probeScrollbars()
  })
}

/** What the whole page needs before its first view: tokens, selection, scrollbars. */
export function applyWebStyle() {
  // The element's id doubles as the mark that all this has run. Without the check a second call
  // would also add the listeners again and wrap addEventListener twice.
  if (typeof document === 'undefined' || document.getElementById(STYLE_ID)) return
  const tokens = Object.entries(tokenProperties()).map(([name, value]) => `${name}: ${value};`)
  const sheet = document.createElement('style')
  sheet.id = STYLE_ID
  sheet.textContent = [...arabicFaces(), rules, `:root { ${tokens.join(' ')} }`].join('\n')
  document.head.append(sheet)
  probeScrollbars()
  watchScrollbars()
  // Screens live in the first, dialogs and sheets in the second.
  for (const mount of [document.getElementById('root'), document.body]) if (mount) hearNoLoops(mount)
}

/** Scrollbars and the browser's own controls follow the text colour. */
export function paintScrollbars(textColor: string) {
  if (typeof document === 'undefined') return
  const color = textColor.trim()
  // Only the `#rrggbb` form is read here; anything else, even `#abc`, falls back to the grey below
  // and counts as dark text.
  const rgb = color.length === 7 ? channels(color) : null
  const [red, green, blue] = rgb ?? [128, 138, 160]
  // Weighted brightness from 0 to 255: light text means a dark page behind it.
  const lightText = rgb !== null && 0.299 * red + 0.587 * green + 0.114 * blue > 140
  const scheme = lightText ? 'dark' : 'light'
  const { style } = document.documentElement
  style.setProperty('--velmo-bar', `rgba(${red}, ${green}, ${blue}, 0.3)`)
  style.setProperty('--velmo-bar-strong', `rgba(${red}, ${green}, ${blue}, 0.55)`)
  style.setProperty('--velmo-scheme', scheme)
  style.colorScheme = scheme
}
