// Whatever arrives, as shapes of a diagram, from their common corner on.
import { createDiagramShape } from '../../diagrams/pages.ts'
import { nodeSize } from '../../diagrams/registry.ts'
import { DIAGRAM_LIMITS, type MapNode } from '../../diagrams/types.ts'
import { normaliseLines, pickBestForm } from '../forms.ts'
import { cameAsPicture, joinLosses, linesLeftOut, lossesOf, pictureFrom } from '../losses.ts'
import { plainTextOfNodes } from '../nodes.ts'
import { lossesOfPlainText } from '../offers/docForms.ts'
import { addressOfSvg, fitInto, linkText } from './pictures.ts'
import { explainInsertRefusal } from './refusals.ts'
import type { Conversion, Converted } from './types.ts'

const LARGEST = { width: 800, height: 800 }
const MOST_NOTES = 20
const CELL = { width: 120, height: 32 }
const MOST = { width: 1600, height: 2000 }

export const toDiagram: Conversion<'diagram'> = ({ body, forms, verb }) => {
  const made = (nodes: MapNode[], lossy: readonly string[]): Converted<'diagram'> =>
    nodes.length
      ? { ok: true, body: { kind: 'diagram', nodes, edges: [] }, lossy: [...lossy] }
      : explainInsertRefusal(body, 'diagram', verb)
  const picture = (image: string, size: { width: number; height: number }, description: string) =>
    createDiagramShape('image', 0, 0, { image, label: '', ...fitInto(size, LARGEST), ...(description && { description }) }, 'image-0')
  if (body?.kind === 'diagram') return { ok: true, body: structuredClone(body), lossy: [] }
  const best = pickBestForm(forms, ['rows', 'image', 'svg', 'docNodes', 'text', 'link'])
  switch (best?.kind) {
    case 'rows': {
      const { header } = best.value
      const rows = best.value.rows.slice(0, DIAGRAM_LIMITS.rows)
      const columns = rows.reduce((longest, row) => Math.max(longest, row.length), 0)
      const kept = Math.min(columns, DIAGRAM_LIMITS.columns)
      if (!kept) return explainInsertRefusal(body, 'diagram', verb)
      // Lines of words are no table.
      if (columns === 1 && !header)
        return notes(
          rows.map(([line = '']) => line),
          best.lossy,
        )
      const cells = rows.map((row) => Array.from({ length: kept }, (_, at) => row[at] ?? ''))
      const size = { width: Math.min(MOST.width, kept * CELL.width), height: Math.min(MOST.height, rows.length * CELL.height) }
      const cut = rows.length < best.value.rows.length || kept < columns ? ['Only the beginning of a large table came along.'] : []
      return made(
        [createDiagramShape(header ? 'table-header' : 'table-3x3', 0, 0, { label: '', cells, ...size }, 'table-0')],
        joinLosses(best.lossy, cut),
      )
    }
    case 'image': {
      const { src, width = 240, height = 160, alt = '' } = best.value
      return made([picture(src, { width, height }, alt)], best.lossy)
    }
    case 'svg': {
      const { app, width, height, vector } = best.value
      const note = body || !vector ? [cameAsPicture(app)] : []
      return made([picture(addressOfSvg(best.value), { width, height }, pictureFrom(app))], joinLosses(note, best.lossy))
    }
    case 'docNodes': {
      const [only] = best.value
      if (best.value.length === 1 && only?.type === 'image' && only.attrs?.src)
        return made([picture(String(only.attrs.src), { width: 480, height: 320 }, String(only.attrs.alt ?? ''))], best.lossy)
      // A label shows no tabs.
      const lines = plainTextOfNodes(best.value).replaceAll('\t', ' · ').split('\n')
      return notes(lines, joinLosses(best.lossy, lossesOfPlainText(best.value)))
    }
    case 'text':
    case 'link':
      return notes(normaliseLines(best.kind === 'link' ? linkText(best.value) : best.value).split('\n'), best.lossy)
    default:
      return explainInsertRefusal(body, 'diagram', verb)
  }

  function notes(given: readonly string[], lossy: readonly string[]): Converted<'diagram'> {
    const lines = given.map((line) => line.trim()).filter(Boolean)
    const step = Math.max(64, nodeSize({ shape: 'note' }).h + 16)
    const left = lines.length - MOST_NOTES
    const shapes = lines.slice(0, MOST_NOTES).map((label, at) => createDiagramShape('note', 0, at * step, { label }, `note-${at}`))
    return made(shapes, joinLosses(lossy, lossesOf([shapes.length > 1 && 'eachParagraphNote']), left > 0 ? [linesLeftOut(left)] : []))
  }
}
