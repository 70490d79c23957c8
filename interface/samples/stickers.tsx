import { useState } from 'react'
import { ReactionPicker } from '@/features/stickers/ReactionPicker'
import { StickerPanel } from '@/features/stickers/StickerPanel'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import css from './panel.module.css'

export const title = 'Emoji and stickers'

const AT_FIRST = { pack: null }

export default function Stickers() {
  const [picked, setPicked] = useState('nothing')
  const [isOpen, open] = useState(false)
  return (
    <div className={css.column}>
      <p>Picked: {picked}</p>
      <ListGroup header="Reactions">
        <ListRow title="More reactions" onPress={() => open(true)} />
      </ListGroup>
      <div style={{ position: 'relative', marginTop: 540 }}>
        <StickerPanel
          bottom={12}
          open={AT_FIRST}
          onClose={() => setPicked('nothing')}
          onPick={setPicked}
          onEmoji={setPicked}
        />
      </div>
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
