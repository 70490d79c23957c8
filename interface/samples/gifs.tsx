/*
 * Shows two GIF grids and a bar for trimming. A pick in either grid prints its title, and a change
 * of the bar replaces cut, which feeds both the bar and the text below it.
 */
import { useState } from 'react'
import { GifGrid } from '@/features/gifs/entry'
import { TrimBar } from '@/ui/trim/TrimBar'
import { useTrimTexts } from '@/ui/trim/texts'
import css from './panel.module.css'

export const title = 'GIFs'

const LIMITS = { min: 0.5, max: 15 }
const nothing = () => {}

export default function Gifs() {
  // Runs from 5 to 20 of the bar's 40, with a length equal to LIMITS.max.
  const [cut, setCut] = useState({ start: 5, length: 15 })
  const [picked, pick] = useState('nothing')
  const { piece } = useTrimTexts()
  return (
    <div className={css.column}>
      <p>Picked: {picked}</p>
      <GifGrid height={300} onPick={({ title }) => pick(title)} onPickMine={nothing} />
      <GifGrid justified height={300} onPick={({ title }) => pick(title)} />
      <TrimBar duration={40} cut={cut} onChange={setCut} limits={LIMITS} />
      <p>{piece(cut)}</p>
    </div>
  )
}
