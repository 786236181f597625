// The mark: two stems with an eye above each, on a grid of 922.
import { useLayoutEffect, useRef } from 'react'
import { CYCLE, keyframesOf, type MarkPart } from './cycle.ts'

const from = (x: number, y: number) => ({ transformOrigin: `${x}px ${y}px` })

/** Belongs into a drawing of that grid. While `moving` it repeats its cycle. */
export function Mark({ moving, calm = false, fill }: { moving: boolean; calm?: boolean; fill: string }) {
  const whole = useRef<SVGGElement>(null)

  useLayoutEffect(() => {
    if (!moving) return
    const parts = [...(whole.current?.querySelectorAll<SVGElement>('[data-part]') ?? [])]
    const running = parts.map((part) =>
      part.animate?.(keyframesOf(part.dataset.part as MarkPart, calm), { duration: CYCLE, iterations: Number.POSITIVE_INFINITY }),
    )
    return () => {
      for (const animation of running) animation?.cancel()
    }
  }, [moving, calm])

  return (
    <g ref={whole} fill={fill}>
      <g data-part="body" style={from(461, 882)}>
        <rect x="298.5" y="382" width="100" height="500" rx="50" />
        <rect data-part="stem" style={from(573.5, 882)} x="523.5" y="382" width="100" height="500" rx="50" />
        <g data-part="eyes" style={from(461, 239.24)}>
          <rect data-part="left" style={from(348.5, 239.24)} x="298.5" y="189.89" width="100" height="98.68" rx="31.83" />
          <rect data-part="right" style={from(573.5, 239.24)} x="523.5" y="189.89" width="100" height="98.68" rx="31.83" />
        </g>
      </g>
    </g>
  )
}
