import type { ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { stickerSource } from '@/lib/media-kinds/sticker-source'
import type { MessageView } from '@/lib/messenger/records/message'
import { LOCK_OFF_BODY, LOCK_ON_BODY, SCREENSHOT_BODY } from '@/lib/messenger/service-notices'
import { Glass } from '@/ui/backdrop/Glass'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import measures from './metrics.module.css'
import css from './notices.module.css'

export const WAVE_STICKER = 'dragons/hello'
const SCREENSHOT_STICKER = 'axolotl/eye-roll'

function Sticker({ id, className }: { id: string; className?: string }) {
  const source = stickerSource(id)
  return source && <img className={className} src={source} alt="" />
}

type DayProps = { label: string; hint?: string; onPress?: () => void }

export function DaySeparator({ label, hint, onPress }: DayProps) {
  const chip = `${measures.day} ${css.chip}`
  return (
    <div className={`${measures.dayWrap} ${css.line}`}>
      {onPress ? (
        <Pressable className={chip} title={hint} onPress={onPress}>
          {label}
        </Pressable>
      ) : (
        <span className={chip}>{label}</span>
      )}
    </div>
  )
}

export const UnreadDivider = ({ label }: { label: string }) => (
  <div className={`${measures.unreadWrap} ${css.unread}`}>
    <span className={measures.unreadLine} />
    <span className={css.label}>{label}</span>
    <span className={measures.unreadLine} />
  </div>
)

/** By the whole text of a system message; every other one tells that somebody joined. */
const SERVICE = {
  [SCREENSHOT_BODY]: ['screenshotMine', 'screenshotBy', 'screenshotSomeone'],
  [LOCK_ON_BODY]: ['lockOnMine', 'lockOnBy', 'lockOnSomeone'],
  [LOCK_OFF_BODY]: ['lockOffMine', 'lockOffBy', 'lockOffSomeone'],
} as const

const serviceTexts = (body: string) =>
  Object.hasOwn(SERVICE, body) ? SERVICE[body as keyof typeof SERVICE] : undefined

export const isServiceNotice = ({ system, body }: MessageView) => Boolean(system && serviceTexts(body))

type NoticeProps = { message: MessageView }

/** Somebody took a screenshot, or turned the chat's protection on or off. */
export function ServiceNotice({ message: { body, mine, senderName } }: NoticeProps) {
  const { text, fill } = useI18n()
  const texts = serviceTexts(body)
  if (!texts) return null
  const [byMe, byName, bySomeone] = texts
  const says = mine
    ? text.vanish[byMe]
    : senderName
      ? fill(text.vanish[byName], { name: senderName })
      : text.vanish[bySomeone]
  const shot = body === SCREENSHOT_BODY
  const on = body === LOCK_ON_BODY
  return (
    <Notice
      className={`${measures.shotNotice} ${shot && stickerSource(SCREENSHOT_STICKER) ? '' : measures.lockNotice}`}
    >
      {shot ? (
        <Sticker id={SCREENSHOT_STICKER} className={measures.shotSticker} />
      ) : (
        <Icon
          name={on ? 'shield-checkmark' : 'shield-outline'}
          size={16}
          color={on ? 'var(--brand)' : 'var(--text-muted)'}
        />
      )}
      {says}
    </Notice>
  )
}

const Notice = ({
  className = '',
  children,
  below,
}: {
  className?: string
  children: ReactNode
  below?: ReactNode
}) => (
  <div className={measures.joinNoticeWrap}>
    <span className={`${measures.day} ${css.chip} ${className}`}>{children}</span>
    {below}
  </div>
)

type JoinProps = NoticeProps & {
  /** I have greeted them already. */
  waved: boolean
  canWave: boolean
  onWave: () => void
}

export function JoinNotice({ message: { mine, senderName }, waved, canWave, onWave }: JoinProps) {
  const { text, fill } = useI18n()
  const { chat } = text
  const says = mine
    ? chat.joinedGroupMine
    : senderName
      ? fill(chat.joinedGroup, { name: senderName })
      : chat.joinedGroupSomeone
  const wave = waved ? (
    <Txt variant="caption" tone="faint">
      {chat.waved}
    </Txt>
  ) : (
    <Pressable className={`${measures.waveButton} ${css.wave}`} onPress={onWave}>
      <Sticker id={WAVE_STICKER} className={measures.waveSticker} />
      {chat.waveAction}
    </Pressable>
  )
  return <Notice below={canWave && wave}>{says}</Notice>
}

type SayHiProps = { edge: number; onWave: () => void; onHide: () => void }

/** Invites somebody new in a group to greet it. */
export function SayHiBar({ edge, onWave, onHide }: SayHiProps) {
  const { chat } = useI18n().text
  return (
    <div style={{ paddingInline: edge }}>
      <Glass className={measures.sayHiShell} radius={22} contentClassName={css.sayHi}>
        <Pressable className={css.greet} onPress={onWave}>
          <Sticker id={WAVE_STICKER} className={measures.sayHiSticker} />
          <span className={css.texts}>
            <Txt className={css.greeting} variant="calloutStrong" numberOfLines={1}>
              {chat.sayHiTitle}
            </Txt>
            <Txt variant="caption" tone="muted" numberOfLines={2}>
              {chat.sayHiHint}
            </Txt>
          </span>
        </Pressable>
        <Pressable className={css.hide} hitSlop={8} accessibilityLabel={chat.sayHiClose} onPress={onHide}>
          <Icon name="close" size={22} />
        </Pressable>
      </Glass>
    </div>
  )
}
