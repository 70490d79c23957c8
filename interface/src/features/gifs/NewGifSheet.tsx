/*
 * Lets the person pick a film or GIF, cut a piece from it and hand the prepared file to `onSave`.
 * `pick` makes an object URL, probes the file and sets both `gif` and `cut`; the preview and the
 * trim bar work on those two, and `save` prepares the piece from them. Picking and saving both run
 * through `inWords`, so that what fails reaches the form or the attempt as text for the person.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { prepareMyGif } from '@/lib/gifs/make'
import { MY_GIF_MAX_MS } from '@/lib/gifs/mine'
import { needsClip, type ProbedGif, probeGifSource } from '@/lib/gifs/source'
import { pickFiles } from '@/lib/media/pick'
import { clampWindow } from '@/lib/media/trim'
import type { GifToSave } from '@/lib/messenger/areas/gifs'
import { FormSheet, SheetForm } from '@/ui/kit/FormSheet'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import { TrimBar } from '@/ui/trim/TrimBar'
import { useTrimTexts } from '@/ui/trim/texts'
import { ClipPreview } from './ClipPreview'
import { inWords } from './failure'
import css from './gifs.module.css'

/**
 * In seconds, like the cut; the limit itself is in milliseconds.
 */
const LIMITS = { min: 0.5, max: MY_GIF_MAX_MS / 1000 }
/**
 * The longest piece, from the beginning. It is the first value of `cut` and is fitted to each
 * newly picked file.
 */
const WHOLE = { start: 0, length: LIMITS.max }

type Props = { visible: boolean; onClose: () => void; onSave: (gif: GifToSave) => Promise<unknown> }

/** A film or GIF of the person's, or a piece of it, to be kept. */
export function NewGifSheet({ visible, onClose, onSave }: Props) {
  const { myGifs } = useI18n().text
  return (
    <FormSheet card visible={visible} accessibilityLabel={myGifs.newTitle} onClose={onClose}>
      <NewGif onSave={onSave} />
    </FormSheet>
  )
}

/**
 * Its state, the picked file and the cut, lives inside the sheet's content and not in
 * `NewGifSheet`.
 */
function NewGif({ onSave }: Pick<Props, 'onSave'>) {
  const { text } = useI18n()
  const { myGifs } = text
  const { piece } = useTrimTexts()
  const { attempt, busy } = useAttempt()
  const [gif, setGif] = useState<ProbedGif | null>(null)
  const [cut, setCut] = useState(WHOLE)
  // The object URL in use. It is a ref because `pick` must read the newest value after its wait,
  // which state caught in the closure wouldn't give.
  const address = useRef<string>(undefined)
  // An object URL holds on to its file until it is revoked, so the last one is released when the
  // form is taken down.
  useEffect(() => () => URL.revokeObjectURL(address.current ?? ''), [])
  const seconds = (gif?.durationMs ?? 0) / 1000

  // Picking nothing leaves the earlier choice as it was. With a new file the old URL is revoked
  // and `gif` emptied at once, so the preview doesn't go on with a dead address while the new file
  // is probed.
  async function pick(accept?: string) {
    const [file] = (await pickFiles({ accept })) ?? []
    if (!file) return
    const uri = URL.createObjectURL(file)
    URL.revokeObjectURL(address.current ?? '')
    address.current = uri
    setGif(null)
    const probed = await probeGifSource({ uri, mime: file.type, size: file.size, file })
    // Another one was picked meanwhile, or the sheet has closed.
    if (address.current !== uri) return
    // The probe counts in milliseconds, the cut in seconds: 4500 goes in as 4.5.
    setCut(clampWindow(WHOLE, probed.durationMs / 1000, LIMITS))
    setGif(probed)
  }
  // `gif!` relies on `canSave` being false until a file is probed. The cut is clamped once more
  // because the trim bar writes to it directly.
  const save = async () => onSave(await prepareMyGif(gif!, clampWindow(cut, seconds, LIMITS)))
  const ways = [
    { label: myGifs.gallery, icon: 'images-outline', accept: 'video/*,image/*' },
    { label: myGifs.files, icon: 'folder-outline', accept: undefined },
  ] as const
  // While a pick runs, `busy` holds the icon of the way that was taken: that one shows a spinner,
  // both are disabled and saving is off. The preview is keyed by its URL, so another file begins
  // with a new player and its sound off. Without the trim bar the cut stays as `pick` set it.
  return (
    <SheetForm
      title={myGifs.newTitle}
      saveLabel={myGifs.save}
      canSave={gif !== null && !busy}
      onSave={() => inWords(text, save)}
    >
      <Txt variant="callout" tone="muted">
        {myGifs.newHint}
      </Txt>
      <div className={css.ways}>
        {ways.map(({ label, icon, accept }) => (
          <Pressable
            key={icon}
            className={css.way}
            disabled={busy !== null}
            onPress={() => void attempt(() => inWords(text, () => pick(accept)), { title: '', mark: icon })}
          >
            {busy === icon ? <Spinner /> : <Icon name={icon} size={20} />}
            {label}
          </Pressable>
        ))}
      </div>
      {gif && <ClipPreview key={gif.source.uri} gif={gif} cut={cut} />}
      {gif && gif.kind !== 'gif' && seconds > LIMITS.max && needsClip(gif) && (
        <>
          <TrimBar duration={seconds} cut={cut} onChange={setCut} limits={LIMITS} />
          <Txt variant="callout">{piece(cut)}</Txt>
          <Txt variant="caption" tone="muted">
            {myGifs.trimHint}
          </Txt>
        </>
      )}
    </SheetForm>
  )
}
