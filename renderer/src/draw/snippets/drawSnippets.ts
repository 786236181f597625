// Saved pieces in a drawing: chosen objects that are kept, and pieces of any kind that come in as objects.

import type { DrawDocV2, DrawNode, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { moveDrawObject } from '../../../../shared/draw/ops/transform.ts'
import { DRAWING_KIND } from '../../../../shared/interchange/drawing.ts'
import type { SnippetBody } from '../../../../shared/records/snippet.ts'
import { nameFromText } from '../../../../shared/snippets/summary.ts'
import type { InsertTarget } from '../../lib/pastePayload/insertOffer.ts'
import { keepInserted } from '../clipboard/clipboard.ts'
import { atTop, centredAt, pasteDrawingNodes } from '../clipboard/insert.ts'
import { boundsOfNodes, leftOut, mergeDrawingAssets, parseDrawingPayload, partsOfSelection } from '../clipboard/payload.ts'
import { plainPictures } from '../clipboard/plainPictures.ts'
import type { DrawEditor } from '../core/editor.ts'

export type DrawSnippetBody = Extract<SnippetBody, { kind: 'draw' }>
export const emptyDrawSnippetBody = (): DrawSnippetBody => ({ kind: 'draw', objects: [], assets: {}, swatches: [] })

/** From their common corner on. */
export function drawSnippetBodyFromSelection(doc: DrawDocV2, ids: Iterable<string>): DrawSnippetBody | undefined {
  const parts = partsOfSelection(doc, ids)
  if (!parts) return undefined
  const { x, y } = boundsOfNodes(parts.nodes)
  const objects = parts.nodes.map((node) => moveDrawObject(node, -x, -y))
  return structuredClone({ kind: 'draw', objects, assets: { ...parts.assets }, swatches: [...parts.swatches] })
}

/** Names that the studio gives by itself say nothing about a piece. */
const GIVEN = /^(?:Clipping path|Gradient|Marker|Cropped image|Rasterised .*|Path with markers|Text)$/

function firstName(nodes: readonly DrawNode[]): string {
  for (const node of nodes) {
    const name = node.type === 'opaque' ? '' : node.name?.trim()
    if (name && !GIVEN.test(name)) return name
    if (node.type === 'text' && node.text.trim()) return node.text.trim()
    const inner = node.type === 'group' ? firstName(node.children) : ''
    if (inner) return inner
  }
  return ''
}
export const suggestSnippetName = ({ objects }: DrawSnippetBody): string => nameFromText(firstName(objects as DrawNode[]))

/** In the middle of what is seen, or around the point where it was dropped. */
export function drawTarget(editor: DrawEditor, at?: DrawPoint): InsertTarget<'draw'> {
  return {
    kind: 'draw',
    async insert({ assets, objects, swatches }) {
      if (editor.get().readOnly) return { declined: 'This document is read-only, so nothing can be added to it.' }
      const read = parseDrawingPayload({ kind: DRAWING_KIND, nodes: objects, assets, swatches })
      if (!read?.nodes.length)
        return { declined: read?.dropped ? 'Everything in it was made in a newer OmbrixDraw.' : 'It holds nothing this drawing can show.' }
      const nodes = read.nodes.map((node) => (node.type === 'text' && !node.lines ? editor.text.measure(node) : node))
      const parts = { nodes, assets: await plainPictures(read.assets), swatches: read.swatches }
      const insert = () => {
        if (!at) return pasteDrawingNodes(editor, parts, 'paste')
        const merged = mergeDrawingAssets(editor.doc(), parts)
        const placed = centredAt(merged.nodes, at)
        return { doc: atTop(merged.doc, placed), ids: placed.map(({ id }) => id) }
      }
      const error = keepInserted(editor, insert(), at ? 'Drop' : 'Insert snippet', 'insert')
      if (error !== undefined) return { declined: error }
      const note = leftOut(read.dropped)
      return note === undefined || { lossy: [note] }
    },
  }
}
