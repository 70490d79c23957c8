/*
 * Shows markup as SVG over the photo. Finished shapes and the draft go through the same component
 * but sit in separate layers, so a moving finger redraws the draft alone. The caller's matrix
 * brings the photo's pixels into the layer's box, and a label adds its own matrix within that.
 * Later shapes in the list cover earlier ones.
 */
import { memo, type Ref, useImperativeHandle, useState } from 'react'
import { matrixString } from './geometry'
import css from './Layers.module.css'
import {
  MARKER_ALPHA,
  type MarkupShape,
  outlineOf,
  TEXT_OUTLINE,
  type TextShape,
  textLayout,
  textMatrix,
  WEB_FONT,
} from './shapes'

const Label = ({ shape }: { shape: TextShape }) => {
  const { color, size } = shape
  const outline = outlineOf(color)
  const lines = textLayout(shape)
  // Called twice, for all outlines and then all fills: done line by line, the outline of the
  // second line could cover letters of the first. The name keeps the keys of both passes apart.
  const write = (look: object, name: string) =>
    lines.map(({ line, y }, i) => (
      <text key={`${name}${i}`} y={y} {...look}>
        {line}
      </text>
    ))
  return (
    <g
      transform={matrixString(textMatrix(shape))}
      fontSize={size}
      fontWeight="bold"
      fontFamily={WEB_FONT}
      textAnchor="middle"
      strokeLinejoin="round"
    >
      {write({ fill: outline, stroke: outline, strokeWidth: size * TEXT_OUTLINE }, 'outline')}
      {write({ fill: color }, 'text')}
    </g>
  )
}

/**
 * The memo compares the shape object itself, so a change must come as a new object. Altered in
 * place, a shape would keep its old look.
 */
const ShapeNode = memo(function ShapeNode({ shape }: { shape: MarkupShape }) {
  if (shape.kind === 'text') return <Label shape={shape} />
  return (
    <path
      d={shape.d}
      fill="none"
      stroke={shape.color}
      strokeWidth={shape.width}
      strokeOpacity={shape.kind === 'marker' ? MARKER_ALPHA : 1}
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  )
})

type LayerProps = {
  shapes: readonly MarkupShape[]
  /** Left out: it is being moved or written. */
  hidden?: number | null
  /** From the photo's pixels into the box that the layer fills. */
  matrix: string
}

/** What has been drawn, over its photo. */
export const MarkupShapes = memo(function MarkupShapes({ shapes, hidden, matrix }: LayerProps) {
  // With hidden null or left out no id matches, and all shapes are drawn.
  return (
    <svg className={css.layer} aria-hidden>
      <g transform={matrix}>
        {shapes.map(shape => shape.id !== hidden && <ShapeNode key={shape.id} shape={shape} />)}
      </g>
    </svg>
  )
})

export type Draft = { set(shape: MarkupShape | null): void }

/** What is being drawn: the only layer that changes meanwhile. */
export function DraftLayer({ ref, matrix }: { ref: Ref<Draft>; matrix: string }) {
  // The state lives here and not in the parent, which needn't render for each point of a stroke.
  const [shape, set] = useState<MarkupShape | null>(null)
  // The parent calls set through its ref. The setter stays the same between renders, so the handle
  // is made once.
  useImperativeHandle(ref, () => ({ set }), [])
  return <MarkupShapes shapes={shape ? [shape] : []} matrix={matrix} />
}
