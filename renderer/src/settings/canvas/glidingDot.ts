// The dot of the preview: it moves by the same preferences as a desk, so that a setting can be felt before it is used.
import type { CanvasNavPrefs } from '../../desk/index.ts'

export interface Dot {
  x: number
  y: number
  vx: number
  vy: number
  /** When it came to rest; 0 while it moves. */
  idleSince: number
}
type Room = { width: number; height: number }
type Prefs = Pick<CanvasNavPrefs, 'momentumEnabled' | 'slingshot' | 'dragSensitivity'>

export const RADIUS = 9
const SLOWEST = 0.25
const FASTEST = 40
const REST = 1800

export const restingDot = (): Dot => ({ x: 70, y: 55, vx: 0, vy: 0, idleSince: 0 })

function bounce(at: number, speed: number, length: number): [at: number, speed: number] {
  if (at < RADIUS) return [RADIUS, Math.abs(speed) * 0.7]
  if (at > length - RADIUS) return [length - RADIUS, -Math.abs(speed) * 0.7]
  return [at, speed]
}

function kick(dot: Dot, slingshot: number) {
  const turn = (dot.x + dot.y) % (2 * Math.PI) || 1
  const strength = 6 + slingshot
  dot.vx = Math.cos(1.7 * turn) * strength
  dot.vy = Math.sin(2.3 * turn) * strength
}

/** One frame of a dot that nobody holds. `decay` is the share of its speed that it keeps. */
export function glide(dot: Dot, room: Room, decay: number, now: number, slingshot: number, demonstrates: boolean) {
  dot.x += dot.vx
  dot.y += dot.vy
  dot.vx *= decay
  dot.vy *= decay
  ;[dot.x, dot.vx] = bounce(dot.x, dot.vx, room.width)
  ;[dot.y, dot.vy] = bounce(dot.y, dot.vy, room.height)
  if (Math.hypot(dot.vx, dot.vy) >= SLOWEST) dot.idleSince = 0
  else if (!dot.idleSince) dot.idleSince = now
  else if (demonstrates && now - dot.idleSince > REST) {
    kick(dot, slingshot)
    dot.idleSince = 0
  }
}

export function launch(dot: Dot, speed: { x: number; y: number }, { momentumEnabled, slingshot, dragSensitivity }: Prefs) {
  if (!momentumEnabled) return
  const strength = slingshot * dragSensitivity
  dot.vx = Math.min(FASTEST, Math.max(-FASTEST, speed.x * strength))
  dot.vy = Math.min(FASTEST, Math.max(-FASTEST, speed.y * strength))
}
