// The group that is worked in, over a veil that lies on everything else.
import type { DrawDocV2, DrawGroup, DrawNode } from '../../../../shared/draw/doc/types.ts'
import { allArtboardsBox } from '../../../../shared/draw/ops/artboards.ts'
import { parentsMatrix } from '../../../../shared/draw/ops/tree.ts'
import type { Picture } from '../../../../shared/draw/render/paint.ts'
import { pictureOf } from '../../../../shared/draw/render/picture.ts'
import { elementOf } from './elements.ts'

/** Their live content can stand in one place only. */
function withoutWidgets<Object extends DrawNode>(object: Object): Object {
  if (object.type === 'widget') return { ...object, hidden: true }
  return object.type === 'group' ? { ...object, children: object.children.map(withoutWidgets) } : object
}

/** `path`: the groups it lies in, and itself. */
export function isolated(group: DrawGroup, path: readonly DrawGroup[], doc: DrawDocV2, prefix: string): SVGElement[] {
  const defs: Picture[] = []
  const picture = pictureOf(withoutWidgets(group), { doc, defs, onScreen: true, prefix: `${prefix}iso-` })
  const { x, y, w, h } = allArtboardsBox(doc)
  const by = 4 * Math.max(w, h)
  const sheets = doc.artboards.map((board) => `M${board.x} ${board.y}h${board.w}v${board.h}h${-board.w}z`).join('')
  const around = `M${x - by} ${y - by}h${w + 2 * by}v${h + 2 * by}h${-w - 2 * by}z`
  const veils: Picture[] = [
    ['path', { d: around + sheets, fill: 'var(--canvas)', 'fill-rule': 'evenodd', opacity: 0.55 }, []],
    ['path', { d: sheets, fill: '#ffffff', opacity: 0.55 }, []],
  ]
  const outer = `matrix(${parentsMatrix(path.slice(0, -1)).join(' ')})`
  const shown: Picture[] = picture ? [['g', { transform: outer }, [picture]]] : []
  return [['defs', {}, defs] as const, ...veils, ...shown].map((one) => elementOf(one))
}
