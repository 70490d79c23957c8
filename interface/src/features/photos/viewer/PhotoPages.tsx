/*
 * Draws the page in front and one neighbour to either side, placed by their index so that the
 * strip can scroll between them. Each page follows its own loading: the full photo, else the
 * preview alone, else an icon for failure. When the network comes back, a page that fell short
 * starts again.
 */
import { type CSSProperties, useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { onNetworkBack } from '@/lib/net-wake'
import { AvatarVideo } from '@/ui/kit/AvatarVideo'
import { Icon } from '@/ui/kit/Icon'
import { Spinner } from '@/ui/kit/Spinner'
import { PhotoImage } from '@/ui/message/PhotoImage'
import type { ViewerPhoto } from './album'
import css from './PhotoViewer.module.css'

/** The photo in front and its neighbours, each where the strip has it. */
export function PhotoPages({ photos, front }: { photos: readonly ViewerPhoto[]; front: number }) {
  return (
    <>
      {[front - 1, front, front + 1].map(index => {
        // Before the first and after the last photo this is undefined, and no page is drawn. The
        // key holds the link as well, so a new link starts a page afresh.
        const photo = photos[index]
        return (
          photo && (
            <Page key={`${index} ${photo.url}`} photo={photo} index={index} isFront={index === front} />
          )
        )
      })}
      <span className={css.end} style={{ '--page': photos.length } as CSSProperties} />
    </>
  )
}

type PageProps = { photo: ViewerPhoto; index: number; isFront: boolean }

function Page({ photo, index, isFront }: PageProps) {
  const { chat } = useI18n().text
  // An error while loading leads to 'onlyPreview' if there is a preview, any other to 'failed'. A
  // size that arrives in 'onlyPreview' is the preview's and doesn't count as 'there'.
  const [state, setState] = useState<'loading' | 'there' | 'onlyPreview' | 'failed'>('loading')
  // Serves as the image's key: a new number mounts it anew, which makes it load again.
  const [tries, setTries] = useState(0)
  const { url, path, previewUrl, previewPath, videoUrl } = photo
  useEffect(() => {
    // Pages that load or are there need no second try. What `onNetworkBack` returns is the
    // effect's cleanup, so the waiting ends as soon as the state changes.
    if (state !== 'onlyPreview' && state !== 'failed') return
    return onNetworkBack(() => {
      setState('loading')
      setTries(n => n + 1)
    })
  }, [state])
  // Image errors don't bubble, so the figure listens in the capture phase.
  return (
    <figure
      className={`${css.page} ${isFront ? css.front : ''}`}
      style={{ '--page': index } as CSSProperties}
      aria-label={chat.photo}
      aria-hidden={!isFront}
      onErrorCapture={() => setState(now => (now === 'loading' && previewUrl ? 'onlyPreview' : 'failed'))}
    >
      {(state === 'loading' || state === 'failed') && (
        <span className={css.wait}>
          {state === 'failed' ? <Icon name="image-outline" size={56} /> : <Spinner size={28} />}
        </span>
      )}
      <PhotoImage
        key={tries}
        full={state !== 'onlyPreview'}
        priority={isFront}
        resizeMode="contain"
        className={`${css.photo} ${state === 'failed' ? css.broken : ''}`}
        {...{ url, path, previewPath }}
        preview={previewUrl}
        onSize={() => setState(now => (now === 'onlyPreview' ? now : 'there'))}
      />
      {isFront && videoUrl && <AvatarVideo uri={videoUrl} fit="contain" />}
    </figure>
  )
}
