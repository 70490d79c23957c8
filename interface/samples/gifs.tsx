import { useState } from 'react'
import { TrimBar } from '@/ui/trim/TrimBar'
import { useTrimTexts } from '@/ui/trim/texts'
import css from './panel.module.css'

export const title = 'GIFs'

const LIMITS = { min: 0.5, max: 15 }

export default function Gifs() {
  const [cut, setCut] = useState({ start: 5, length: 15 })
  const { piece } = useTrimTexts()
  return (
    <div className={css.column}>
      <TrimBar duration={40} cut={cut} onChange={setCut} limits={LIMITS} />
      <p>{piece(cut)}</p>
    </div>
  )
}
