/*
 * Gathers the places where emoji and stickers are picked: pinned stickers, suggestions, the panel,
 * the reaction picker, the peek at a message's stickers and the sheet of a pack. Most choices end
 * in `picked`, which is printed at the top. The pack sheet has its own state, since it opens by a
 * sticker's id and not by a name.
 */
import { useState } from 'react'
import { PackSheet } from '@/features/stickers/PackSheet'
import { PinnedStickers } from '@/features/stickers/PinnedStickers'
import { ReactionPicker } from '@/features/stickers/ReactionPicker'
import { StickerPanel } from '@/features/stickers/StickerPanel'
import { StickerPeek } from '@/features/stickers/StickerPeek'
import { Suggestions } from '@/features/stickers/Suggestions'
import { STICKER_PACKS } from '@/lib/stickers/catalogue'
import { useMyStickers } from '@/providers/messenger/stickers'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import css from './panel.module.css'

export const title = 'Emoji and stickers'

/**
 * Stands outside the component so that the panel gets the same object in each render.
 */
const AT_FIRST = { pack: null }
/**
 * One sticker is there twice on purpose of the sample list, so removal goes by place: taking out
 * place 1 leaves 'dance/disco' and one 'beach/surf'. The peek shows this fixed list, not the
 * pinned state.
 */
const PINNED = ['dance/disco', 'beach/surf', 'beach/surf']

export default function Stickers() {
  const { createPack, create } = useMyStickers()
  const [picked, setPicked] = useState('nothing')
  const [open, setOpen] = useState<'nothing' | 'reactions' | 'peek'>('nothing')
  const [pinned, pin] = useState(PINNED)
  // The id of a sticker, not of a pack; null closes the sheet. 'u/none' tries a sticker that is
  // expected to have no pack.
  const [ofPack, setOfPack] = useState<string | null>(null)
  const close = () => setOpen('nothing')

  // The pack has to exist first, because each sticker is created with its id.
  async function makePack() {
    const { id } = await createPack('Tea time')
    // `map` doesn't wait, so up to seven stickers are being created side by side.
    const made = STICKER_PACKS[0]!.stickers.slice(0, 7).map(({ source, emoji }) => {
      const picture = { bytes: new Uint8Array(), mime: 'image/webp', uri: source.uri, animated: true }
      return create(picture, emoji, id)
    })
    // Waits for the first sticker only, as one id is enough to open the sheet; the others may
    // still be on their way.
    setOfPack((await made[0]!).id)
  }

  return (
    <div className={css.column}>
      <p>Picked: {picked}</p>
      <ListGroup header="Over the page">
        <ListRow title="More reactions" onPress={() => setOpen('reactions')} />
        <ListRow title="The stickers of a message" onPress={() => setOpen('peek')} />
        <ListRow title="A pack of one’s own" onPress={() => void makePack()} />
        <ListRow title="A sticker without a pack" onPress={() => setOfPack('u/none')} />
      </ListGroup>
      <PinnedStickers ids={pinned} edge={0} onRemove={at => pin(pinned.filter((_, n) => n !== at))} />
      <Suggestions
        emoji="👍"
        attaches={false}
        edge={0}
        onSend={setPicked}
        onAttach={id => pin([...pinned, id])}
      />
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
        visible={open === 'reactions'}
        onClose={close}
        onPick={({ emoji, sticker }) => {
          // A sticker goes before the emoji, which is used only when `sticker` is null or
          // undefined.
          setPicked(sticker ?? emoji)
          close()
        }}
      />
      <StickerPeek
        stickers={open === 'peek' ? PINNED : null}
        body="Shall we *dance*?"
        onClose={close}
        onOpenPack={setPicked}
      />
      <PackSheet
        stickerId={ofPack}
        onSend={setPicked}
        onLoose={id => {
          // The prefix tells this way out from an ordinary send, which prints the bare id.
          setPicked(`loose: ${id}`)
          setOfPack(null)
        }}
        onClose={() => setOfPack(null)}
      />
    </div>
  )
}
