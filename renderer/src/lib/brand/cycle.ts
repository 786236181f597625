// The three seconds in which the mark breathes, blinks, hops, lands and hops again. The first and the last frame are the still mark.

export const CYCLE = 3000
const FRAMES = 90

const out = 'cubic-bezier(0.16, 0.84, 0.44, 1)'
const into = 'cubic-bezier(0.55, 0.06, 0.86, 0.36)'
const over = 'cubic-bezier(0.34, 1.56, 0.64, 1)'

type Body = readonly [frame: number, rise: number, x: number, y: number, ease?: string]
const body: readonly Body[] = [
  [0, 0, 1, 1],
  [8, 0, 0.998, 1.015],
  [15, 0, 1, 1],
  [22, 0, 1, 1],
  [27, 0, 1.02, 0.97],
  [31, 0, 1.08, 0.88, out],
  [33, 30, 0.94, 1.12, out],
  [37, 103.33, 0.97, 1.06, out],
  [41, 146.67, 1, 1],
  [44, 150, 1, 1, into],
  [48, 86.67, 0.97, 1.06, into],
  [52, 0, 1.12, 0.84, over],
  [55, 0, 1.08, 0.9, over],
  [58, 10, 0.98, 1.04],
  [60, 0, 1.01, 0.99],
  [66, 0, 1, 1],
  [69, 0, 1.05, 0.93, out],
  [71, 16.67, 0.97, 1.06, out],
  [74, 60, 1, 1, into],
  [77, 13.33, 0.98, 1.04, into],
  [78, 0, 1.07, 0.9, over],
  [81, 0, 1.02, 0.98],
  [85, 0, 1, 1],
  [90, 0, 1, 1],
]

/** Downwards; they trail behind the body. */
const eyes: readonly (readonly [frame: number, offset: number])[] = [
  [0, 0],
  [15, 0],
  [22, -15],
  [27, -10],
  [31, 0],
  [33, 20],
  [38, 6.67],
  [41, 0],
  [52, 0],
  [54, 23.33],
  [57, -8.33],
  [60, 5],
  [63, 0],
  [78, 0],
  [79, 11.67],
  [82, -3.33],
  [85, 0],
  [90, 0],
]

const stem: readonly (readonly [frame: number, height: number])[] = [
  [0, 1],
  [52, 1],
  [53, 0.96],
  [55, 1.02],
  [58, 1],
  [78, 1],
  [79, 0.975],
  [81, 1.01],
  [83, 1],
  [90, 1],
]

const blink: readonly (readonly [after: number, x: number, y: number])[] = [
  [0, 1, 1],
  [1, 1.02, 0.55],
  [2, 1.12, 0.12],
  [3, 1.12, 0.12],
  [4, 1.08, 0.6],
  [5, 0.98, 1.06],
  [6, 1, 1],
]

const at = (frame: number, transform: string, easing = 'linear'): Keyframe => ({ offset: frame / FRAMES, transform, easing })
const toward = (scale: number, share: number) => 1 + (scale - 1) * share

function blinks(first: number, second: number): Keyframe[] {
  const from = (start: number) => blink.map(([after, x, y]) => at(start + after, `scale(${x}, ${y})`))
  return [at(0, 'scale(1, 1)'), ...from(first), ...from(second), at(FRAMES, 'scale(1, 1)')]
}

export type MarkPart = 'body' | 'stem' | 'eyes' | 'left' | 'right'

/** `calm`: the smaller hops of the mark within the wordmark. */
export function keyframesOf(part: MarkPart, calm: boolean): Keyframe[] {
  if (part === 'left') return blinks(15, 78)
  if (part === 'right') return blinks(16, 79)
  if (part === 'eyes') return eyes.map(([frame, offset]) => at(frame, `translateY(${offset}px)`))
  if (part === 'stem') return stem.map(([frame, height]) => at(frame, `scaleY(${height})`))
  const [rises, scales] = calm ? [0.5, 0.8] : [1, 1]
  return body.map(([frame, rise, x, y, ease]) =>
    at(frame, `translateY(${-rise * rises}px) scale(${toward(x, scales)}, ${toward(y, scales)})`, ease),
  )
}
