// A button that leans a little towards the pointer.
import { type RefCallback, useCallback } from 'react'

const CATCH_UP = 0.18
const SETTLE_MS = 220
const clamped = (share: number) => Math.min(1, Math.max(-1, share))

class Leaning {
  readonly #element: HTMLElement
  readonly #strength: number
  readonly #reach: number
  #target = { x: 0, y: 0 }
  #at = { x: 0, y: 0 }
  #frame = 0
  #settling: ReturnType<typeof setTimeout> | undefined

  constructor(element: HTMLElement, strength: number, reach: number) {
    this.#element = element
    this.#strength = strength
    this.#reach = reach
    element.addEventListener('pointerenter', this.#enter)
    element.addEventListener('pointerleave', this.#leave)
  }

  end(): void {
    this.#element.removeEventListener('pointerenter', this.#enter)
    this.#element.removeEventListener('pointerleave', this.#leave)
    removeEventListener('pointermove', this.#follow)
    clearTimeout(this.#settling)
    this.#stand()
  }

  #enter = (): void => {
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
    clearTimeout(this.#settling)
    addEventListener('pointermove', this.#follow)
    this.#frame ||= requestAnimationFrame(this.#step)
  }

  #leave = (): void => {
    removeEventListener('pointermove', this.#follow)
    this.#target = { x: 0, y: 0 }
    clearTimeout(this.#settling)
    this.#settling = setTimeout(() => this.#stand(), SETTLE_MS)
  }

  #follow = ({ clientX, clientY }: PointerEvent): void => {
    const { left, top, width, height } = this.#element.getBoundingClientRect()
    this.#target = {
      x: clamped((clientX - left - width / 2) / (width / 2 + this.#reach)) * this.#strength,
      y: clamped((clientY - top - height / 2) / (height / 2 + this.#reach)) * this.#strength,
    }
  }

  #step = (): void => {
    this.#at.x += (this.#target.x - this.#at.x) * CATCH_UP
    this.#at.y += (this.#target.y - this.#at.y) * CATCH_UP
    this.#element.style.transform = `translate(${this.#at.x.toFixed(2)}px, ${this.#at.y.toFixed(2)}px)`
    this.#frame = requestAnimationFrame(this.#step)
  }

  #stand(): void {
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
    this.#at = { x: 0, y: 0 }
    this.#element.style.transform = ''
  }
}

/** The `ref` of the one element that leans. Where people want less motion, it stands still. */
export function useMagneticHover<Target extends HTMLElement>(strength = 5, reach = 14): RefCallback<Target> {
  return useCallback(
    (element: Target | null) => {
      if (!element) return
      const leaning = new Leaning(element, strength, reach)
      return () => leaning.end()
    },
    [strength, reach],
  )
}
