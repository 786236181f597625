// Files that wait to be put into the drawing, one after the other, where the pointer says.
import { putAsset } from '../../../../shared/draw/doc/assets.ts'
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { vectorLayer } from '../../../../shared/draw/doc/layers.ts'
import type { DrawBox, DrawDocV2, DrawNode, DrawPoint, VectorLayer } from '../../../../shared/draw/doc/types.ts'
import { boxBetween } from '../../../../shared/draw/geometry/boxes.ts'
import { addObjectToLayer } from '../../../../shared/draw/ops/layers.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { PlaceItem, PlaceQueue, PlaceReport } from '../core/placeQueue.ts'
import { dialogById } from '../core/registry.ts'

const MOST_NAME = 80
const LEAST_DRAG = 4

type MakeId = (prefix: string) => string
interface PlaceOptions {
  template?: boolean
  newId?: MakeId
}

/** Pictures are filed under what they hold, whatever the file called them. */
function withAssetIds(node: DrawNode, ids: ReadonlyMap<string, string>): DrawNode {
  if (node.type === 'group') return { ...node, children: node.children.map((child) => withAssetIds(child, ids)) }
  const id = node.type === 'image' ? ids.get(node.assetId) : undefined
  return node.type === 'image' && id !== undefined ? { ...node, assetId: id } : node
}

export function placeDrawItem(
  doc: DrawDocV2,
  item: PlaceItem,
  box: DrawBox,
  { newId = drawId, template = false }: PlaceOptions = {},
): { doc: DrawDocV2; ids: string[] } {
  const made = item.make(box)
  const renamed = new Map<string, string>()
  let { assets } = doc
  for (const [name, { dataUrl, h, w }] of Object.entries(made.assets)) {
    if (Object.hasOwn(assets, name)) continue
    const put = putAsset(assets, dataUrl, w && h ? { w, h } : undefined)
    assets = put.assets
    if (put.id !== name) renamed.set(name, put.id)
  }
  const nodes = renamed.size ? made.nodes.map((node) => withAssetIds(node, renamed)) : made.nodes
  const start = assets === doc.assets ? doc : { ...doc, assets }
  if (template) {
    const layer: VectorLayer = {
      ...vectorLayer(`Template: ${item.name}`.slice(0, MOST_NAME), nodes),
      id: newId('lyr'),
      locked: true,
      opacity: 0.5,
      template: true,
    }
    return { doc: { ...start, layers: [...start.layers, layer] }, ids: [] }
  }
  const next = nodes.reduce<DrawDocV2>((all, node) => addObjectToLayer(all, node), start)
  return { doc: next, ids: nodes.map(({ id }) => id) }
}

export function placeStatus({ items }: PlaceQueue): string {
  const [first] = items
  const more = items.length > 1 ? ` ${items.length} files are waiting.` : ''
  return first ? `Click to place ${first.name}, or drag to give it a size.${more}` : ''
}

const REPORT = 'import-report'
/** What was lost on the way, in its dialog or, where there is none, on the status line. */
export function showPlaceReports(editor: DrawEditor, reports: readonly PlaceReport[]): void {
  if (dialogById(REPORT)) editor.set({ dialog: { id: REPORT, props: { reports } } })
  else editor.status(reports.map(({ lines, name }) => `${name}: ${lines.join(' ')}`).join(' '))
}

export function placeNextItem(editor: DrawEditor, box: DrawBox, newId: MakeId = drawId): void {
  const { placing } = editor.get()
  const [item, ...rest] = placing?.items ?? []
  if (!placing || !item) return
  const { doc, ids } = placeDrawItem(editor.doc(), item, box, { template: placing.template, newId })
  editor.history.commit(doc, placing.template ? 'Place as template' : `Place ${item.label}`)
  editor.select(ids)
  const reports = item.report?.length ? [...placing.reports, { name: item.name, lines: item.report }] : placing.reports
  if (rest.length) {
    const next = { ...placing, items: rest, reports }
    editor.set({ placing: next, status: placeStatus(next) })
    return
  }
  editor.setTool('select')
  editor.status(`Placed ${item.name}.`)
  if (reports.length) showPlaceReports(editor, reports)
}

/** A click gives the file its own size, a drag the largest that fits into it with its sides kept. */
export function placeBox({ size }: PlaceItem, from: DrawPoint, to: DrawPoint | undefined, zoom: number): DrawBox {
  const dragged = to && boxBetween(from, to)
  if (!to || !dragged || Math.max(dragged.w, dragged.h) * zoom < LEAST_DRAG) return { ...from, w: size.w, h: size.h }
  const by = Math.max(dragged.w / Math.max(1e-6, size.w), dragged.h / Math.max(1e-6, size.h))
  const w = size.w * by
  const h = size.h * by
  return { x: to.x < from.x ? from.x - w : from.x, y: to.y < from.y ? from.y - h : from.y, w, h }
}
