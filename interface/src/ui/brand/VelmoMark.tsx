import { useId } from 'react'
import { PLANET } from '@/theme/tokens'

/** The planet on its tile. */
export function VelmoMark({ size }: { size: number }) {
  // Marks on one page must not share a gradient: the one that goes away would take it along.
  const gradient = `velmo${useId().replace(/[^a-z\d]/gi, '')}`
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 512 512"
      style={{ display: 'block', flex: 'none' }}
      aria-hidden
    >
      <linearGradient id={gradient} x1="0" y1="0" x2="1" y2="1">
        <stop stopColor="#2B4EFF" />
        <stop offset="1" stopColor="#16C79A" />
      </linearGradient>
      <rect width="512" height="512" rx="115" fill={`url(#${gradient})`} />
      <g transform="translate(76.8 76.8) scale(3.584)" fill="none" stroke="#FFF" strokeWidth="4.5">
        <ellipse cx="50" cy="50" rx="38" ry="14" transform="rotate(-20 50 50)" stroke={PLANET} />
        <circle cx="50" cy="50" r="27" />
        <g strokeWidth="2.4" opacity="0.85">
          <path d="M50 23a13.5 27 0 0 1 0 54" />
          <path d="M23 50a27 7 0 0 0 54 0" />
        </g>
        <circle cx="82" cy="46.9" r="5.4" fill={PLANET} strokeWidth="2" />
      </g>
    </svg>
  )
}
