import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BrandLogo, type LogoMotion } from './BrandLogo.tsx'
import { keyframesOf } from './cycle.ts'

const cancelled = vi.fn()
const animate = vi.fn(() => ({ cancel: cancelled }))
let reduced = false
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('matchMedia', () => ({ matches: reduced }))
  Element.prototype.animate = animate as never
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  animate.mockClear()
  cancelled.mockClear()
  reduced = false
})
const later = (time: number) => act(() => void vi.advanceTimersByTime(time))
/** Five parts move together. */
const cycles = () => animate.mock.calls.length / 5
const isMoving = () => animate.mock.calls.length > cancelled.mock.calls.length

test('the mark hops in whole cycles', () => {
  render(<BrandLogo motion="once+hover" />)
  const logo = screen.getAllByLabelText('Ombrix')[0] as Element
  expect(isMoving()).toBe(true)
  later(2900)
  fireEvent.pointerEnter(logo)
  later(200)
  expect(isMoving()).toBe(true)
  fireEvent.pointerLeave(logo)
  later(2000)
  expect(isMoving()).toBe(true)
  later(1000)
  expect(isMoving()).toBe(false)
})

test.each<[LogoMotion, boolean, number]>([
  ['off', false, 0],
  ['once', false, 1],
  ['loop', false, 1],
  ['loop', true, 0],
  ['once+hover', true, 0],
])('"%s" with reduced motion %s', (motion, reduce, expected) => {
  reduced = reduce
  render(<BrandLogo motion={motion} />)
  later(3100)
  const logo = screen.getAllByLabelText('Ombrix')[0] as Element
  fireEvent.pointerEnter(logo)
  expect([cycles(), isMoving()]).toEqual([expected, expected > 0 && motion === 'loop'])
})

test('every cycle begins and ends as the still mark, in order', () => {
  for (const part of ['body', 'stem', 'eyes', 'left', 'right'] as const) {
    const frames = keyframesOf(part, true)
    expect(frames.at(0)?.transform).toBe(frames.at(-1)?.transform)
    const offsets = frames.map((frame) => frame.offset as number)
    expect(offsets).toEqual(offsets.toSorted((a, b) => a - b))
    expect([offsets.at(0), offsets.at(-1)]).toEqual([0, 1])
  }
})
