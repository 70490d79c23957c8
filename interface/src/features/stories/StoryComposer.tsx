import { type RefObject, useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import type { ShrunkPhoto } from '@/lib/messenger/records/outgoing'
import { useStore } from '@/lib/store'
import { cutText } from '@/lib/text/cut'
import { AppModal } from '@/ui/kit/AppModal'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import { TextInput } from '@/ui/kit/TextInput'
import { useAttempt } from '@/ui/kit/useAttempt'
import { ASPECTS, type Aspect, createDraft, type StoryPhoto } from './draft'
import css from './StoryComposer.module.css'

const CAPTION_LENGTH = 200

type Props = {
  onCancel: () => void
  /** What it throws is told to the person, who can try again. */
  onPublish: (photo: ShrunkPhoto, caption: string) => Promise<void>
}

/** Where a photo is turned, cut and named before it is shown as a story. Open while there is one. */
export function StoryComposer({ asset, ...rest }: Props & { asset: StoryPhoto | null }) {
  const { stories } = useI18n().text
  const cancel = useRef<() => void>(null)
  return (
    <AppModal
      visible={asset !== null}
      animationType="slide"
      lock="keep"
      accessibilityLabel={stories.add}
      onRequestClose={() => cancel.current?.()}
    >
      {asset && <Editor key={asset.uri} asset={asset} cancelRef={cancel} {...rest} />}
    </AppModal>
  )
}

type EditorProps = Props & { asset: StoryPhoto; cancelRef: RefObject<(() => void) | null> }

function Editor({ asset, cancelRef, onCancel, onPublish }: EditorProps) {
  const { stories, common } = useI18n().text
  const { attempt } = useAttempt()
  const [draft] = useState(() => createDraft(asset))
  const { photo, aspect, doing } = useStore(draft.state)
  const [caption, setCaption] = useState('')
  const published = doing === 'publishing'
  const failed = { title: stories.publishFailed }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each photo
  useEffect(() => {
    void attempt(draft.open, failed).then(well => well || onCancel())
    return draft.close
  }, [draft])

  const cancel = () => {
    if (!published) onCancel()
  }
  useEffect(() => {
    cancelRef.current = cancel
  })
  const publish = () =>
    attempt(
      () => draft.publish(small => onPublish(small, cutText(caption.trim(), 0, CAPTION_LENGTH))),
      failed,
    )

  const labels: Record<Aspect, string> = {
    original: stories.cropOriginal,
    story: '9:16',
    portrait: '4:5',
    square: '1:1',
  }
  return (
    <div className={css.composer}>
      <div className={css.top}>
        <IconButton
          icon="close"
          tone="plain"
          className={css.tool}
          accessibilityLabel={common.cancel}
          disabled={published}
          onPress={cancel}
        />
        <IconButton
          icon="reload"
          tone="plain"
          className={`${css.tool} ${css.turn}`}
          accessibilityLabel={stories.rotate}
          disabled={doing !== null}
          onPress={() => void attempt(draft.turn)}
        />
      </div>
      <div className={css.stage} aria-busy={doing === 'opening' || doing === 'cutting'}>
        {photo && <img className={css.picture} src={photo.uri} alt="" draggable={false} />}
        {(doing === 'opening' || doing === 'cutting') && <Spinner size={36} />}
      </div>
      <TabStop className={css.aspects} role="radiogroup">
        {(Object.keys(ASPECTS) as Aspect[]).map(each => (
          <Pressable
            key={each}
            className={css.aspect}
            accessibilityRole="radio"
            aria-checked={each === aspect}
            disabled={doing !== null}
            onPress={() => {
              haptics.select()
              if (each !== aspect) void attempt(() => draft.crop(each))
            }}
          >
            {labels[each]}
          </Pressable>
        ))}
      </TabStop>
      <div className={css.foot}>
        <TextInput
          multiline
          className={css.caption}
          placeholder={stories.caption}
          maxLength={CAPTION_LENGTH}
          value={caption}
          onChangeText={setCaption}
          editable={!published}
        />
        <Pressable
          className={css.publish}
          accessibilityLabel={stories.publish}
          aria-busy={published || undefined}
          disabled={doing !== null || !photo}
          onPress={() => void publish()}
        >
          {published ? <Spinner size={20} /> : stories.publish}
        </Pressable>
      </div>
    </div>
  )
}
