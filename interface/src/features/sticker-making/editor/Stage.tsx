/*
 * Shows the edit as a square of layers: the picture or film, the ground wherever something was
 * erased, the texts, and on top whatever the editor puts over it. The layers read the edit's store
 * themselves, and gestures, wheel and texts write to it. A loaded picture or film reports its
 * natural size to the edit, and stays hidden until a size is known. Places are kept as fractions
 * of the side, so the square can change its size without touching the edit.
 */
import { type CSSProperties, memo, type ReactNode, type SyntheticEvent, useId, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { useWheelZoom } from '@/ui/kit/use-wheel-zoom'
import { type Editing, type EraseStroke, fittedSize, type Size } from './edit'
import css from './editor.module.css'
import { createGestures } from './gestures'
import { Letters } from './Letters'

type Props = {
  edit: Editing
  /** What is shown; null until it can be. */
  uri: string | null
  video: boolean
  side: number
  /** It is no picture. */
  onBroken: () => void
  /** Over all of it, while something is being made. */
  children?: ReactNode
}

/** The square that becomes the sticker. */
export function Stage({ edit, uri, video, side, onBroken, children }: Props) {
  const { stickerEditor } = useI18n().text
  const square = useRef<HTMLDivElement>(null)
  // Made once, so edit must stay the same for as long as the stage is there. The width is asked
  // for through a function, because the element does not exist yet in the first render and its
  // size may change later.
  const [gestures] = useState(() => createGestures(edit, () => square.current!.clientWidth))
  useWheelZoom(square, factor => edit.zoom(factor))
  const texts = useStore(edit.state, now => now.texts)
  const selected = useStore(edit.state, now => now.selected)
  /** Arrow keys move the picture, and not a screen reader. */
  const area = { role: 'application', 'aria-label': stickerEditor.hint, tabIndex: 0 }
  return (
    <div
      className={css.square}
      style={{ width: side, height: side, '--cell': `${side / 8}px` } as CSSProperties}
    >
      <div ref={square} className={css.stage} {...area} {...gestures}>
        {uri && <Shown {...{ edit, uri, video, side, onBroken }} />}
        <Holes {...{ edit, side }} />
        {texts.map(text => (
          <Letters key={text.id} {...{ edit, text, side }} chosen={text.id === selected} />
        ))}
      </div>
      {children}
    </div>
  )
}

type LayerProps = { edit: Editing; side: number }

type ShownProps = LayerProps & Pick<Props, 'video' | 'onBroken'> & { uri: string }

function Shown({ edit, uri, video, side, onBroken }: ShownProps) {
  const { scale, x, y } = useStore(edit.state, now => now.view)
  const cutout = useStore(edit.state, now => now.cutout)
  const natural = useStore(edit.state, now => now.natural)
  const size = fittedSize({ cutout, natural }, side)
  // Shared by film and picture, so that both lie alike. The element is centred first and then
  // moved by the view. The translation stands before the scale and is not enlarged by it: x 0.1
  // with a side of 400 moves 40 px at any zoom. It is hidden and not left out before it is
  // measured, since it has to load to be measured.
  const looks = {
    className: css.shown,
    style: {
      ...size,
      left: (side - size.width) / 2,
      top: (side - size.height) / 2,
      transform: `translate(${x * side}px, ${y * side}px) scale(${scale})`,
      visibility: cutout || natural ? undefined : ('hidden' as const),
    },
  }
  // A cutout is a picture, even if the source is a film, and is drawn by the img below.
  if (video && !cutout) {
    // Of a film in a format that the browser lacks only the sound may play.
    const measure = ({ currentTarget: { videoWidth, videoHeight } }: SyntheticEvent<HTMLVideoElement>) =>
      videoWidth ? edit.measure({ width: videoWidth, height: videoHeight }) : onBroken()
    // Browsers let a film start by itself only when it is muted, and phones may open it full
    // screen without playsInline.
    const plays = { muted: true, loop: true, autoPlay: true, playsInline: true }
    return <video {...looks} {...plays} src={uri} onLoadedMetadata={measure} onError={onBroken} />
  }
  // The cutout loads in this same element. Its size must not replace the natural size of the
  // source, so nothing is measured then.
  const measure = ({ currentTarget: { naturalWidth, naturalHeight } }: SyntheticEvent<HTMLImageElement>) =>
    cutout || edit.measure({ width: naturalWidth, height: naturalHeight })
  return (
    <img {...looks} alt="" draggable={false} src={cutout?.uri ?? uri} onLoad={measure} onError={onBroken} />
  )
}

/** What was erased shows the square's own ground, which stays where it is when the picture moves. */
function Holes({ edit, side }: LayerProps) {
  // Ground follows the view and is there only when there are strokes, so without any this layer
  // does not draw again as the picture moves.
  const strokes = useStore(edit.state, now => now.strokes)
  return strokes.length > 0 && <Ground {...{ edit, side, strokes }} />
}

function Ground({ edit, side, strokes }: LayerProps & { strokes: readonly EraseStroke[] }) {
  // Ids count for the whole document, so each stage needs its own for the pattern and the mask.
  const id = useId()
  const { scale, x, y } = useStore(edit.state, now => now.view)
  const cutout = useStore(edit.state, now => now.cutout)
  const natural = useStore(edit.state, now => now.natural)
  const { width, height } = fittedSize({ cutout, natural }, side)
  // The same eighth of the side that the square gets as --cell. The two must agree, or the ground
  // in the holes would not meet the ground around the picture.
  const cell = side / 8
  // Read from right to left: the picture's middle goes to the origin, is scaled there, and then
  // goes to its place in the square. With a side of 400, x 0.1, scale 2 and a width of 300, the
  // left edge goes from 0 to -150, to -300, to -60, around a middle of 240. This has to match the
  // transform in Shown, or the holes would slip off the picture.
  const lie = `translate(${(0.5 + x) * side} ${(0.5 + y) * side}) scale(${scale}) translate(${-width / 2} ${-height / 2})`
  // Only the mask moves with the picture; the pattern is laid out in the square itself. The path
  // draws the two dark cells of a tile of two by two.
  return (
    <svg className={css.holes} width={side} height={side} aria-hidden>
      <pattern id={`${id}ground`} width={2 * cell} height={2 * cell} patternUnits="userSpaceOnUse">
        <rect className={css.light} width={2 * cell} height={2 * cell} />
        <path className={css.dark} d={`M${cell} 0h${cell}v${cell}H0v${cell}h${cell}z`} />
      </pattern>
      <mask id={`${id}holes`} maskUnits="userSpaceOnUse" width={side} height={side}>
        <g transform={lie} fill="none" stroke="#fff" strokeLinecap="round" strokeLinejoin="round">
          {strokes.map((stroke, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: only the last one comes and goes
            <Hole key={at} stroke={stroke} width={width} height={height} />
          ))}
        </g>
      </mask>
      <rect width={side} height={side} fill={`url(#${id}ground)`} mask={`url(#${id}holes)`} />
    </svg>
  )
}

/**
 * Points are fractions of the picture's width and height, and the thickness is a fraction of its
 * shorter side: 0.1 on 300 by 200 gives 20 px before zooming. A stroke must have at least one
 * point. Moving the view changes only the group around it, so memo spares drawing old strokes
 * again.
 */
const Hole = memo(function Hole({ stroke, width, height }: Size & { stroke: EraseStroke }) {
  const { size, points } = stroke
  // A line needs two points, though they may be the same.
  const line = points.length > 1 ? points : [points[0]!, points[0]!]
  return (
    <polyline
      points={line.map(([x, y]) => `${x * width},${y * height}`).join(' ')}
      strokeWidth={size * Math.min(width, height)}
    />
  )
})
