// Puts the widgets of the open desk in order. The desk's menu, its toolbar and the assistant call these.
import type { Spot } from '../../../../../shared/placement/types.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { api } from '../../../lib/api/index.ts'
import {
  drawnRect,
  looseWidgets,
  normaliseSectionLayout,
  SECTION_INSET,
  SECTION_PALETTE,
  sectionSizeFor,
} from '../../../lib/deskGeometry/sections.ts'
import { boundsOf } from '../../../lib/deskGeometry/view.ts'
import { showNotice } from '../../../lib/notice/notices.ts'
import type { WidgetChangeOfMany } from '../../../lib/stores/widgetState.ts'
import { useWidgetStore, widgetById } from '../../../lib/stores/widgets.ts'
import { useUndoStore } from '../../../lib/undo/undo.ts'
import { findWidgetKind, WIDGET_CATEGORIES } from '../../../lib/widgetKinds.ts'
import { settleFrames } from '../../frame/frameElements.ts'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import { isArrangingBlocked } from '../../menus/arrangeGate.ts'
import { travelTo } from '../camera.ts'
import { typeIntoNew } from '../earlyTyping.ts'
import { canvasElement, viewport } from '../surface.ts'
import { fitAllToView } from '../views.ts'
import { type Alignment, alignRects, distributeRects } from './alignRects.ts'
import { layoutTidy, type TidyOptions } from './layouts.ts'

const GAP = 40
const SECTION_MARGIN = 80
const TIDY_MARGIN = 60

const store = useWidgetStore.getState

async function inOneStep(label: string, run: () => Promise<unknown>) {
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    await run()
  } catch (error) {
    console.error('[desk] the widgets could not be arranged', error)
    tellNotSaved()
  } finally {
    endBatch(label)
  }
}

async function moveAll(wanted: readonly WidgetChangeOfMany[], label: string) {
  const widgets = new Map(store().widgets.map((widget) => [widget.id, widget]))
  const isNew = ({ id, patch }: WidgetChangeOfMany) =>
    Object.entries(patch).some(([key, value]) => widgets.get(id)?.[key as keyof Widget] !== value)
  const changes = wanted.filter(isNew)
  if (!changes.length) return
  settleFrames(changes.map(({ id }) => id))
  const saving = store().updateMany(changes, label)
  store().bumpLayoutVersion()
  await saving.catch(tellNotSaved)
}

/** One section for each kind of widget. */
export async function arrangeByType(layout: 'stacks' | 'grid'): Promise<void> {
  const { widgets, deskId, zoom } = store()
  if (!deskId || isArrangingBlocked('move')) return
  const kinds = new Map<string, Widget[]>()
  const loose = looseWidgets(widgets)
  for (const widget of loose) {
    if (widget.kind !== 'section') kinds.set(widget.kind, [...(kinds.get(widget.kind) ?? []), widget])
  }
  if (!kinds.size) return
  const present = boundsOf(loose.filter(({ kind }) => kind === 'section').map((section) => drawnRect(section, widgets)))
  const { width: seen, inset } = viewport()
  const limit = SECTION_MARGIN + (seen ? (seen - inset) / zoom : 1800)
  const next: Spot = { x: SECTION_MARGIN, y: present ? present.y + present.height + GAP : SECTION_MARGIN }
  let rowHeight = 0
  await inOneStep(layout === 'grid' ? 'Group by type' : 'Stack by type', async () => {
    for (const [kind, members] of kinds) {
      const size = sectionSizeFor(
        members.map(({ width, height }) => ({ x: 0, y: 0, width, height })),
        layout,
      )
      if (next.x > SECTION_MARGIN && next.x + size.width > limit) {
        next.x = SECTION_MARGIN
        next.y += rowHeight + GAP
        rowHeight = 0
      }
      const entry = findWidgetKind(kind)
      const color = SECTION_PALETTE[WIDGET_CATEGORIES.indexOf(entry?.category ?? 'Notes')] ?? null
      const title = entry?.label ?? kind
      const section = await store().create({ taskId: deskId, kind: 'section', title, content: '', color, layout, ...next, ...size })
      await store().updateMany(members.map(({ id }) => ({ id, patch: { parentSectionId: section.id, x: 0, y: 0 } })))
      next.x += size.width + GAP
      rowHeight = Math.max(rowHeight, size.height)
    }
  })
  store().bumpLayoutVersion()
  fitAllToView()
}

/** Kinds that belong together stand together, older ones first, and what is wired stays side by side. */
async function inOrder(items: readonly Widget[], deskId: string): Promise<Widget[]> {
  const ownKey = ({ kind, createdAt }: Widget) => WIDGET_CATEGORIES.indexOf(findWidgetKind(kind)?.category ?? 'Notes') * 1e16 + createdAt
  const parents = new Map(items.map(({ id }) => [id, id]))
  const rootOf = (id: string): string => {
    const parent = parents.get(id) ?? id
    return parent === id ? id : rootOf(parent)
  }
  const wires = await api.widgetLinks.listByTask(deskId).catch(() => [])
  for (const { sourceWidgetId: a, targetWidgetId: b } of wires) if (parents.has(a) && parents.has(b)) parents.set(rootOf(a), rootOf(b))
  const clusters = new Map<string, number>()
  for (const widget of items) {
    const root = rootOf(widget.id)
    clusters.set(root, Math.min(clusters.get(root) ?? Number.POSITIVE_INFINITY, ownKey(widget)))
  }
  const clusterKey = ({ id }: Widget) => clusters.get(rootOf(id)) ?? 0
  return items.toSorted((a, b) => clusterKey(a) - clusterKey(b) || ownKey(a) - ownKey(b))
}

/** What was enlarged to fill a row, and from what: the next time begins there, or it would grow each time. */
const enlarged = new Map<string, { from: { w: number; h: number }; to: { w: number; h: number } }>()

function sizeBeforeRows(id: string, w: number, h: number) {
  const known = enlarged.get(id)
  return { w: known?.to.w === w ? known.from.w : w, h: known?.to.h === h ? known.from.h : h }
}

export async function cleanUpDesk(options: TidyOptions = { mode: 'flow' }): Promise<void> {
  const { widgets, deskId, zoom } = store()
  if (!deskId || !canvasElement() || isArrangingBlocked('move')) return
  const loose = looseWidgets(widgets)
  if (!loose.length) return
  const { width: seen, inset } = viewport()
  const width = (seen - inset) / zoom - 2 * TIDY_MARGIN
  const items = (await inOrder(loose, deskId)).map((widget) => {
    const { width: w, height: h } = drawnRect(widget, widgets)
    return { id: widget.id, ...(options.mode === 'flow' ? sizeBeforeRows(widget.id, w, h) : { w, h }) }
  })
  const sections = new Set(loose.filter(({ kind }) => kind === 'section').map(({ id }) => id))
  const placed = layoutTidy(items, options, width, GAP, TIDY_MARGIN)
  if (options.mode === 'flow') {
    const sizes = new Map(items.map((item) => [item.id, item]))
    for (const to of placed) enlarged.set(to.id, { from: sizes.get(to.id) ?? to, to })
  }
  const changes = placed.map(({ id, x, y, w, h }) => ({
    id,
    patch: { x, y, ...(!sections.has(id) && { width: w, height: h }) },
  }))
  await moveAll(changes, 'Tidy the desk')
  // Rows were made for what is seen at this zoom; other layouts may be larger.
  if (options.mode === 'flow') travelTo({ zoom, panX: inset, panY: 0 })
  else fitAllToView()
}

const rectsOf = (widgets: readonly Widget[]) => {
  const all = store().widgets
  return looseWidgets(all)
    .filter(({ id }) => widgets.some((widget) => widget.id === id))
    .map((widget) => ({ id: widget.id, ...drawnRect(widget, all) }))
}

/** Widgets of one section are lined up within it, where its layout leaves their places to the user. */
function rectsToLineUp(widgets: readonly Widget[]) {
  const loose = rectsOf(widgets)
  if (loose.length > 1) return loose
  const section = widgetById(widgets[0]?.parentSectionId ?? '')
  const areTogether = widgets.every(({ parentSectionId }) => parentSectionId === section?.id)
  if (areTogether && normaliseSectionLayout(section?.layout) === 'free') return widgets
  showNotice({ text: 'What stands in a section keeps its place there', icon: 'crop_free' }, 5000)
  return []
}
const asChanges = (placed: readonly (Spot & { id: string })[]) => placed.map(({ id, x, y }) => ({ id, patch: { x, y } }))

export const alignWidgets = (widgets: readonly Widget[], how: Alignment) =>
  moveAll(asChanges(alignRects(rectsToLineUp(widgets), how)), 'Align work widgets')
export const distributeWidgets = (widgets: readonly Widget[], direction: 'horizontal' | 'vertical') =>
  moveAll(asChanges(distributeRects(rectsToLineUp(widgets), direction)), 'Distribute work widgets')

/** Puts a section around them. */
export async function groupInSection(widgets: readonly Widget[]) {
  const { deskId, create, updateMany, clearSelection, setActive, bumpLayoutVersion, widgets: all } = store()
  const members = rectsOf(widgets.filter(({ kind }) => kind !== 'section'))
  const bounds = boundsOf(members)
  if (!deskId || isArrangingBlocked('move')) return
  if (!bounds) {
    // Sections themselves go into none.
    if (widgets.some(({ kind }) => kind !== 'section')) showNotice({ text: 'These are in a section already', icon: 'crop_free' }, 5000)
    return
  }
  const used = all.filter(({ kind }) => kind === 'section').map(({ color }) => color)
  await inOneStep('Group in a section', async () => {
    const color = SECTION_PALETTE.find((one) => !used.includes(one)) ?? SECTION_PALETTE[0]
    const inside = members.map((rect) => ({ ...rect, x: rect.x - bounds.x, y: rect.y - bounds.y }))
    const size = sectionSizeFor(inside, 'free')
    const at = { x: bounds.x - SECTION_INSET, y: bounds.y - SECTION_INSET }
    // A name may follow, but is not asked for: the next key is as likely a command.
    const section = await typeIntoNew('group', () => create({ taskId: deskId, kind: 'section', content: '', color, ...at, ...size }), true)
    if (!section) return
    await updateMany(inside.map(({ id, x, y }) => ({ id, patch: { parentSectionId: section.id, x, y } })))
    // It reaches further than its widgets did: its name and its edges must not end up out of sight.
    clearSelection()
    setActive(section.id)
  })
  bumpLayoutVersion()
}
