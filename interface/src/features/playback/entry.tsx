import { useStore } from '@/lib/store'
import { lazyView } from '@/ui/kit/lazy-view'
import type { BarProps } from './Bar'
import { noteInChat, playback } from './playing'

// Voices, songs and video notes. One player has them all (`player`), and a chat's views of them stand in `chat-part`.

const Bar = lazyView<BarProps>(async () => (await import('./Bar')).Bar)
const Tile = lazyView(async () => (await import('./NoteTile')).NoteTile)

const isPlaying = () => playback.get().current !== null

/** What plays now, over a chat or the list of chats. */
export const PlaybackBar = (props: BarProps) => useStore(playback, isPlaying) && <Bar {...props} />

/** The playing note, while it isn't seen in its chat. */
export function NoteFloating() {
  const hasNote = useStore(playback, ({ current }) => current?.kind === 'note')
  const seen = useStore(noteInChat)
  return hasNote && !seen && <Tile />
}

/** For whoever is about to record. */
export async function stopPlayback() {
  if (isPlaying()) (await import('./player')).stop()
}
