import { useState } from 'react'
import { ReactionPicker } from '@/features/stickers/ReactionPicker'
import { EmojiGrid } from '@/ui/emoji/EmojiGrid'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import css from './panel.module.css'

export const title = 'Emoji and stickers'

export default function Stickers() {
  const [picked, setPicked] = useState('nothing')
  const [isOpen, open] = useState(false)
  return (
    <div className={css.column}>
      <p>Picked: {picked}</p>
      <ListGroup header="Reactions">
        <ListRow title="More reactions" onPress={() => open(true)} />
      </ListGroup>
      <EmojiGrid height={300} onPick={setPicked} />
      <ReactionPicker
        visible={isOpen}
        onClose={() => open(false)}
        onPick={({ emoji, sticker }) => {
          setPicked(sticker ?? emoji)
          open(false)
        }}
      />
    </div>
  )
}
