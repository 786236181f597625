// A small chart inside a cell, in the colour of its text.
import { createElement } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { Sparkline } from '../../../../shared/sheets/functions/sparkline.ts'

const HEIGHT = 18
const MARGIN = 2

interface Shape {
  tag: 'line' | 'rect' | 'path'
  attributes: Readonly<Record<string, string | number>>
}

function shapesOf({ values, type }: Sparkline, width: number): Shape[] {
  const largest = values.reduce((most, value) => Math.max(most, value), Number.NEGATIVE_INFINITY)
  const smallest = values.reduce((least, value) => Math.min(least, value), Number.POSITIVE_INFINITY)
  if (values.length < (type === 'bar' ? 1 : 2)) {
    const y = HEIGHT - 2
    return [{ tag: 'line', attributes: { x1: 0, y1: y, x2: width, y2: y, stroke: 'currentColor', 'stroke-dasharray': '2 2' } }]
  }
  if (type === 'bar') {
    const gap = values.length > 20 ? 0.5 : 1
    const bar = Math.max(0.5, (width - gap * (values.length - 1)) / values.length)
    const top = largest > 0 ? largest : 1
    return values.map((value, index) => {
      const height = Math.max(1, (Math.max(0, value) / top) * (HEIGHT - MARGIN))
      const attributes = { x: (bar + gap) * index, y: HEIGHT - height, width: bar, height, rx: 0.5, fill: 'currentColor' }
      return { tag: 'rect', attributes }
    })
  }
  const spread = largest - smallest || 1
  const points = values.map((value, index) => {
    const x = MARGIN + (index / (values.length - 1)) * (width - 2 * MARGIN)
    const y = HEIGHT - MARGIN - ((value - smallest) / spread) * (HEIGHT - 2 * MARGIN)
    return `${x.toFixed(1)} ${y.toFixed(1)}`
  })
  const line = { fill: 'none', stroke: 'currentColor', 'stroke-width': 1.25, 'stroke-linecap': 'round', 'stroke-linejoin': 'round' }
  return [{ tag: 'path', attributes: { d: `M${points.join('L')}`, ...line } }]
}

const frame = (given: number) => {
  const width = Math.max(24, Math.round(given))
  return { width, height: HEIGHT, viewBox: `0 0 ${width} ${HEIGHT}` }
}
const written = (attributes: Readonly<Record<string, string | number>>) =>
  Object.entries(attributes)
    .map(([name, value]) => ` ${name}="${value}"`)
    .join('')

/** The same drawing as text, for the printer. */
export function sparklineSvg(sparkline: Sparkline, given: number): string {
  const size = frame(given)
  const shapes = shapesOf(sparkline, size.width).map(({ tag, attributes }) => `<${tag}${written(attributes)}/>`)
  return `<svg xmlns="http://www.w3.org/2000/svg"${written(size)}>${shapes.join('')}</svg>`
}

const camel = (name: string) => name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())

export function SheetSparkline({ sparkline, width }: { sparkline: Sparkline; width: number }) {
  const size = frame(width)
  const { length } = sparkline.values
  const words = `Sparkline of ${counted(length, 'value')}`
  return (
    <svg role="img" aria-label={words} {...size}>
      <title>{words}</title>
      {shapesOf(sparkline, size.width).map(({ tag, attributes }, index) =>
        createElement(tag, {
          key: index,
          ...Object.fromEntries(Object.entries(attributes).map(([name, value]) => [camel(name), value])),
        }),
      )}
    </svg>
  )
}
