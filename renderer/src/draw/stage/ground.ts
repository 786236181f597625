// The sheets of the artboards, below the drawing.
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import { fillAttributes, type Picture } from '../../../../shared/draw/render/paint.ts'
import { elementOf } from './elements.ts'

/** Behind an artboard without a ground of its own. */
const CHECKER: Picture = [
  'pattern',
  { id: 'no-ground', width: 16, height: 16, patternUnits: 'userSpaceOnUse' },
  [
    ['rect', { width: 16, height: 16, fill: '#ffffff' }, []],
    ['path', { d: 'M0 0H8V16H16V8H0Z', fill: '#e7e5e4' }, []],
  ],
]

export function groundOf(doc: DrawDocV2, prefix: string): SVGElement[] {
  const defs: Picture[] = []
  const context = { doc, defs, prefix }
  const checker = `${prefix}no-ground`
  const boards = doc.artboards.map(({ background, id, x, y, w, h }): Picture => {
    const paint = fillAttributes(background, context, `board-${id}`)
    const look = paint.fill === 'none' ? { fill: `url(#${checker})` } : paint
    return ['rect', { x, y, width: w, height: h, ...look }, []]
  })
  if (boards.some(([, { fill }]) => fill === `url(#${checker})`)) defs.push(['pattern', { ...CHECKER[1], id: checker }, CHECKER[2]])
  return [elementOf(['defs', {}, defs]), ...boards.map(elementOf)]
}
