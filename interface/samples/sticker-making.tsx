/*
 * Walks through the making of a sticker: the editor, the sheet for one or many new stickers, and
 * the sheet for a sound. `open` names the step, and finishing one step moves it to the next, so
 * the editor leads to the sheet for one sticker. The picture and the sound are held here, outside
 * the steps, so they last while the sheets change places.
 */
import { useState } from 'react'
import { StickerEditor } from '@/features/sticker-making/editor/StickerEditor'
import { NewStickerSheet } from '@/features/sticker-making/NewStickerSheet'
import { StickerSoundSheet } from '@/features/sticker-making/SoundSheet'
import type { StickerFile, StickerSoundFile } from '@/lib/messenger/areas/stickers'
import { STICKER_PACKS } from '@/lib/stickers/catalogue'
import { useMyStickers } from '@/providers/messenger/stickers'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import css from './panel.module.css'

export const title = 'Making stickers'

/**
 * Needs a first pack with at least one sticker in it; otherwise the lines below fail as the module
 * loads.
 */
const pictures = STICKER_PACKS[0]!.stickers
  .slice(0, 12)
  .map(({ source }) => ({ uri: source.uri, animated: true }))
/**
 * Marked as a still picture, unlike the entries of `pictures`, though it uses the first one's
 * address.
 */
const source = { uri: pictures[0]!.uri, mime: 'image/webp', video: false, animated: false, fileSize: 40_000 }

export default function StickerMaking() {
  const { packs, createPack } = useMyStickers()
  // 'one' and 'many' open the same sheet, which differs only in its pictures and its `batch` flag.
  const [open, setOpen] = useState<'nothing' | 'editor' | 'one' | 'many' | 'sound'>('nothing')
  // Kept after closing, so "One new sticker" shows the last one made, and the first picture of the
  // catalogue until then. Closing the sound sheet looks at it too, to decide whether to go back to
  // the single sticker.
  const [made, setMade] = useState<StickerFile | null>(null)
  // Null means no sound. The sticker sheet either asks to choose one, which opens the sound sheet,
  // or has it cleared.
  const [sound, setSound] = useState<StickerSoundFile | null>(null)
  const close = () => setOpen('nothing')
  return (
    <div className={css.column}>
      <ListGroup header="Over the page">
        <ListRow title="The editor" onPress={() => setOpen('editor')} />
        <ListRow title="One new sticker" onPress={() => setOpen('one')} />
        <ListRow title="Twelve at once" onPress={() => setOpen('many')} />
        <ListRow title="A sticker’s sound" onPress={() => setOpen('sound')} />
      </ListGroup>
      <StickerEditor
        source={open === 'editor' ? source : null}
        onClose={close}
        onDone={file => {
          setMade(file)
          setOpen('one')
        }}
      />
      <NewStickerSheet
        visible={open === 'one' || open === 'many'}
        pictures={open === 'many' ? pictures : [made ? { uri: made.uri, animated: true } : pictures[0]!]}
        batch={open === 'many'}
        done={0}
        packs={packs}
        initialPack={null}
        sound={sound}
        onSound={change => (change === 'choose' ? setOpen('sound') : setSound(null))}
        onCreatePack={createPack}
        onSave={close}
        onClose={close}
      />
      <StickerSoundSheet
        visible={open === 'sound'}
        current={sound !== null}
        onSave={setSound}
        onClose={() => setOpen(made ? 'one' : 'nothing')}
      />
    </div>
  )
}
