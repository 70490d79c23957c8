/*
 * Plays the part of the system handing things over to the app: it prepares shared items, keeps
 * them, and goes to the route that receives them. The items go through `keepShared` and not
 * through the route, whose parameters carry only short strings. One way leads to the screen where
 * a chat is picked, the other straight into one of the listed chats.
 */
import { armShare, keepShared, type SharedItem } from '@/lib/hand-off/shared'
import { useConversations } from '@/providers/messenger/chat-list/chat-list'
import { router } from '@/router/router'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import css from './panel.module.css'

export const title = 'What is shared into a chat'

async function picture(name: string, colour: string): Promise<SharedItem> {
  const canvas = new OffscreenCanvas(400, 300)
  const pen = canvas.getContext('2d')!
  pen.fillStyle = colour
  pen.fillRect(0, 0, 400, 300)
  // `convertToBlob` makes a PNG unless told otherwise, which agrees with the names ending in .png.
  return { kind: 'image', path: URL.createObjectURL(await canvas.convertToBlob()), name }
}

const words: SharedItem = { kind: 'text', text: 'Seen on the way' }
/**
 * A function, so that each share gets a new object URL and doesn't depend on one that an earlier
 * share may have used up.
 */
const notes = () => URL.createObjectURL(new Blob(['Bread, milk'], { type: 'text/plain' }))

/**
 * Functions and not ready lists, so nothing is painted until a row is pressed. The awaits inside
 * an array run in order, so the text stays between the two photos.
 */
const shares: Record<string, () => Promise<SharedItem[]>> = {
  'a text': async () => [words],
  'a text and two photos': async () => [
    await picture('sea.png', 'teal'),
    words,
    await picture('sun.png', 'orange'),
  ],
  'a file': async () => [{ kind: 'file', path: notes(), name: 'notes.txt' }],
  'a file that is gone and a text': async () => [{ kind: 'file', path: '/tmp/gone.pdf' }, words],
}

/**
 * Takes the promise itself. If making the items fails, nothing is kept and the route doesn't
 * change.
 */
async function share(id: string, items: Promise<SharedItem[]>) {
  // Must come before the push, so that the items are already there when the chat opens.
  keepShared(await items)
  router.push({ pathname: '/chat/[id]', params: { id, share: armShare() } })
}

/**
 * Numbered from one, "Text 1" to "Text 7", so a lost or misplaced item is easy to spot.
 */
const SEVEN = Array.from({ length: 7 }, (_, at): SharedItem => ({ kind: 'text', text: `Text ${at + 1}` }))

/**
 * Goes to the picking screen without calling `armShare`, since no chat has been chosen yet.
 */
function choose(items: readonly SharedItem[]) {
  keepShared(items)
  router.push({ pathname: '/share', params: { again: '1' } })
}

export default function Sharing() {
  const { items } = useConversations()
  return (
    <div className={css.column}>
      <ListGroup header="Into a chat that one picks">
        <ListRow title="Share seven texts" onPress={() => choose(SEVEN)} />
        <ListRow
          title="Share one of each kind"
          onPress={async () =>
            choose([
              await picture('sea.png', 'teal'),
              { kind: 'video', path: 'gone.mp4' },
              { kind: 'file', path: notes(), name: 'notes.txt' },
              words,
            ])
          }
        />
      </ListGroup>
      {items.slice(0, 12).map(({ id, title }) => (
        <ListGroup key={id} header={title}>
          {Object.entries(shares).map(([name, make]) => (
            <ListRow
              key={name}
              title={`Share ${name}`}
              accessibilityLabel={`Share ${name} into ${title}`}
              onPress={() => void share(id, make())}
            />
          ))}
        </ListGroup>
      ))}
    </div>
  )
}
