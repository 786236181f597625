// The application's mark or its wordmark, still or hopping.
import { type PointerEvent, useEffect, useId, useRef, useState } from 'react'
import { CYCLE } from './cycle.ts'
import { Mark } from './Mark.tsx'

export type LogoMotion = 'loop' | 'once' | 'once+hover' | 'hover' | 'off'

export interface BrandLogoProps {
  wordmark?: boolean
  /** Pixels. */
  height?: number
  motion?: LogoMotion
  /** In place of the gradient. */
  color?: string
  letterColor?: string
  className?: string
  /** null hides the drawing from assistive technology. */
  title?: string | null
}

export function BrandLogo(props: BrandLogoProps) {
  const {
    wordmark = false,
    height = 20,
    motion = 'once+hover',
    color,
    letterColor = 'var(--ombrix-logo-ink)',
    className,
    title = 'Ombrix',
  } = props
  const gradient = useId()
  const { moving, enter, leave } = useMotion(motion)
  const fill = color ?? `url(#${gradient})`
  const width = wordmark ? (height * 1952.9) / 812 : height
  return (
    <span
      role="img"
      aria-label="Ombrix"
      className={className}
      style={{ display: 'inline-flex', flex: 'none', userSelect: 'none' }}
      onPointerEnter={enter}
      onPointerLeave={leave}
    >
      <svg
        width={width}
        height={height}
        viewBox={wordmark ? '0 0 1952.9 812' : '0 0 922 922'}
        overflow="visible"
        aria-hidden={title === null ? true : undefined}
        aria-label={title ?? undefined}
      >
        {!color && (
          <linearGradient id={gradient} gradientUnits="userSpaceOnUse" x1="0" x2="0" y1="189.9" y2="882">
            <stop stopColor="#A38CF3" />
            <stop offset="1" stopColor="#7C66E8" />
          </linearGradient>
        )}
        {wordmark ? (
          <>
            <Letters color={letterColor} />
            <g transform="translate(1793.56 652.11) scale(0.76) translate(-461 -882)">
              <Mark moving={moving} calm fill={fill} />
            </g>
          </>
        ) : (
          <Mark moving={moving} fill={fill} />
        )}
      </svg>
    </span>
  )
}

/** The name in one stroke of even width, standing on the line of the mark. */
const Letters = ({ color }: { color: string }) => (
  <g
    transform="translate(0 652) scale(0.8) translate(0 -652)"
    fill="none"
    stroke={color}
    strokeWidth="80"
    strokeLinecap="round"
    strokeLinejoin="round"
  >
    <circle cx="226" cy="426" r="186" />
    <path d="M550 612V366m0 80a80 80 0 0 1 160 0v166M710 446a80 80 0 0 1 160 0v166" />
    <path d="M1000 240v372" />
    <circle cx="1123" cy="489" r="123" />
    <path d="M1378 612V366m0 100a100 100 0 0 1 100-100" />
    <path d="M1592 612V366M1592 250v.1" />
    <path d="m1712 366 200 246M1912 366l-200 246" />
  </g>
)

/** Moves in whole cycles: a stop falls where the moving and the still mark are the same. */
function useMotion(motion: LogoMotion) {
  const [moving, setMoving] = useState(false)
  const hovered = useRef(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const byHover = motion === 'hover' || motion === 'once+hover'

  const run = useRef(() => {})
  run.current = () => {
    setMoving(true)
    clearTimeout(timer.current)
    timer.current = setTimeout(() => {
      if (byHover && hovered.current) run.current()
      else setMoving(false)
    }, CYCLE)
  }

  useEffect(() => {
    hovered.current = false
    setMoving(false)
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
    if (motion === 'loop') setMoving(true)
    if (motion === 'once' || motion === 'once+hover') run.current()
    return () => clearTimeout(timer.current)
  }, [motion])

  return {
    moving,
    enter: (event: PointerEvent) => {
      if (!byHover || event.pointerType === 'touch') return
      hovered.current = true
      if (!moving && !matchMedia('(prefers-reduced-motion: reduce)').matches) run.current()
    },
    leave: () => {
      hovered.current = false
    },
  }
}
