import { useId } from 'react'
import { classNames } from './class-names.ts'

/** The brand's mark: three bars of a voice. Decoration only; the name stands beside it. */
export function Mark({ className }: { className?: string }) {
  const gradient = useId()
  return (
    <svg className={classNames('mark', className)} viewBox="0 0 18 18" aria-hidden="true">
      <linearGradient id={gradient} x1="0" y1="0" x2="1" y2="1">
        <stop stopColor="#0a98a6" />
        <stop offset="1" stopColor="#1a73cf" />
      </linearGradient>
      <rect width="18" height="18" rx="5" fill={`url(#${gradient})`} />
      <g fill="#fff">
        <rect x="4.1" y="6.6" width="2" height="4.8" rx="1" />
        <rect x="8" y="4.2" width="2" height="9.6" rx="1" />
        <rect x="11.9" y="6.6" width="2" height="4.8" rx="1" />
      </g>
    </svg>
  )
}
