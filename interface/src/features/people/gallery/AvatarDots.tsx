import css from './gallery.module.css'

const MOST = 10

/** Tells that there is more than one picture. */
export const AvatarDots = ({ count, tint = 'var(--text-muted)' }: { count: number; tint?: string }) =>
  count > 1 && (
    <span className={css.dots} style={{ color: tint }} aria-hidden>
      {Array.from({ length: Math.min(count, MOST) }, (_, at) => (
        <i key={at} />
      ))}
    </span>
  )
