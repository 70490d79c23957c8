import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { pickFiles } from '@/lib/media/pick'
import { areaEpoch, onAccountLeft } from '@/lib/messenger/account-scope'
import type { ShrunkPhoto } from '@/lib/messenger/records/outgoing'
import { useMessenger } from '@/providers/messenger/context'
import { reloadStories } from '@/providers/messenger/stories'
import { useAttempt } from '@/ui/kit/useAttempt'
import type { StoryPhoto } from './draft'
import { StoryComposer } from './StoryComposer'
import { publishing } from './shared'

/** Null: nothing was picked. Whoever has no more use for the photo revokes its address. */
export async function pickStoryPhoto(): Promise<StoryPhoto | null> {
  const [file] = (await pickFiles({ accept: 'image/*' })) ?? []
  return file ? { uri: URL.createObjectURL(file), width: 0, height: 0 } : null
}

/** From the picked photo to the published story, each time that `asked` rises. */
export function StoryMaker({ asked }: { asked: number }) {
  const { stories } = useI18n().text
  const api = useMessenger()
  const { attempt } = useAttempt()
  const [photo, setPhoto] = useState<StoryPhoto | null>(null)
  const open = useRef<StoryPhoto>(null)

  const show = useCallback((next: StoryPhoto | null) => {
    if (open.current) URL.revokeObjectURL(open.current.uri)
    publishing.set(false)
    open.current = next
    setPhoto(next)
  }, [])

  const begin = useEffectEvent(() => {
    if (open.current) return
    const epoch = areaEpoch()
    const pick = async () => {
      const picked = await pickStoryPhoto()
      // It was picked for the account that was left.
      if (picked && epoch === areaEpoch()) show(picked)
    }
    void attempt(pick, { title: stories.publishFailed })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each wish begins anew
  useEffect(() => begin(), [asked])
  useEffect(() => onAccountLeft(() => show(null)), [show])

  async function publish(small: ShrunkPhoto, caption: string) {
    const wanted = () => photo !== null && open.current === photo
    // The account was left while the photo was drawn.
    if (!wanted()) return
    publishing.set(true)
    try {
      const id = await api.addStory(small, caption)
      if (wanted()) {
        haptics.select()
        show(null)
      } else await attempt(() => api.removeStory(id), { title: stories.remove })
      void reloadStories(api)
    } catch (error) {
      // Whoever has cancelled it has nothing to try again.
      if (!wanted()) return
      publishing.set(false)
      throw error
    }
  }
  return <StoryComposer asset={photo} onCancel={() => show(null)} onPublish={publish} />
}
