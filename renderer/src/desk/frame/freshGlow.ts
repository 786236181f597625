// A faint warm ring around what was added in the last minutes, so that it is found again. It is part of the frame's own shadow.

const FRESH_FOR = 3 * 60_000
const TICK = 15_000

/** 1 when new, falling to 0. */
export const freshness = (createdAt: number, now: number) => Math.max(0, Math.min(1, 1 - (now - createdAt) / FRESH_FOR)) ** 1.5

function shadow(f: number, variant: 'widget' | 'section'): string {
  const [hue, saturation] = variant === 'widget' ? [35, 60] : [30, 45]
  const ring = `0 0 0 1px hsl(${hue} ${saturation}% 50% / ${(0.32 * f).toFixed(3)})`
  return `${ring}, 0 0 ${(6 + 14 * f).toFixed(1)}px hsl(${hue} ${saturation + 10}% 45% / ${(0.22 * f).toFixed(3)})`
}

// One clock for all frames; it stands still when nothing is new.
const fresh = new Map<HTMLElement, () => boolean>()
let timer: ReturnType<typeof setInterval> | undefined

function tick() {
  for (const [element, draw] of fresh) if (!draw()) fresh.delete(element)
  if (fresh.size) return
  clearInterval(timer)
  timer = undefined
}

/** Returns what ends it early. */
export function glowWhileFresh(element: HTMLElement, createdAt: number, variant: 'widget' | 'section'): () => void {
  const draw = () => {
    const f = freshness(createdAt, Date.now())
    if (f > 0) element.style.setProperty('--glow', shadow(f, variant))
    else element.style.removeProperty('--glow')
    return f > 0
  }
  if (!draw()) return () => {}
  fresh.set(element, draw)
  timer ??= setInterval(tick, TICK)
  return () => {
    fresh.delete(element)
    element.style.removeProperty('--glow')
  }
}
