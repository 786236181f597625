// Tells the page how much room the controls in its lower right corner take: floating cards stand above them, the desk's pill beside them.
import { type RefObject, useEffect } from 'react'
import { toStyleLength } from '../kit/place.ts'

const controls = new Map<Element, 'assistant' | 'corner'>()
const root = () => document.documentElement
const gap = 12

function write(name: string, value: number | null) {
  const text = value === null ? '' : `${Math.round(value)}px`
  // Others watch this attribute: an unchanged value must not wake them.
  if (root().style.getPropertyValue(name) !== text) root().style.setProperty(name, text)
}

function measure() {
  const boxes = [...controls].map(([element, kind]) => ({ kind, box: element.getBoundingClientRect() }))
  const shown = boxes.filter(({ box }) => box.width > 0)
  const button = shown.find(({ kind }) => kind === 'assistant')
  write('--zv-corner-stack-bottom', shown.length ? toStyleLength(innerHeight - Math.min(...shown.map(({ box }) => box.top))) + gap : null)
  write('--zv-pill-clear-right', button ? toStyleLength(innerWidth - button.box.left) + gap : null)
}

let observer: ResizeObserver | undefined

/** For the assistant's button and whatever else stands in that corner. Pass what moves it as `moves`. */
export function useCornerControl(element: RefObject<Element | null>, kind: 'assistant' | 'corner', moves?: unknown) {
  useEffect(() => {
    const own = element.current
    if (!own) return
    observer ??= new ResizeObserver(measure)
    controls.set(own, kind)
    observer.observe(own)
    observer.observe(document.body)
    return () => {
      controls.delete(own)
      observer?.unobserve(own)
      measure()
    }
  }, [element, kind])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `moves` says when to measure again
  useEffect(measure, [moves])
}
