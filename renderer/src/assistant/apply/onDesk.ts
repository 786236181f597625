// Widgets for the handlers: found wherever they are, made on any desk, written so that one Undo takes it back.

import { deskObstacles } from '../../../../shared/placement/newWidget.ts'
import { placeOnDesk, REFERENCE_VIEW } from '../../../../shared/placement/zones.ts'
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'
import type { WidgetSize } from '../../../../shared/widgetSizes.ts'
import { api } from '../../lib/api/index.ts'
import { chooseNewWidgetSpot } from '../../lib/deskGeometry/newWidget.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { type ResolvedWidget, resolveWidgetRef } from '../../lib/stores/widgetFiles.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recordUndo } from '../../lib/undo/undo.ts'
import { findWidgetKind, widgetName } from '../../lib/widgetKinds.ts'
import { type Asked, type ProposalApplyResult, refused } from './types.ts'

export const kindLabel = (kind: string): string => findWidgetKind(kind)?.label ?? kind
export const noWidget = (id: string): ProposalApplyResult => refused(`No work widget found with id ${id.slice(0, 8)}…`)

/** Of a widget on the open desk. */
export const kindOfWidget = (id: string): string | undefined => widgetById(id)?.kind

export const askedNow = (): Asked => ({
  at: Date.now(),
  contents: new Map([
    ...useNodeStore.getState().nodes.map(({ id, description }) => [id, description] as const),
    ...useWidgetStore.getState().widgets.map(({ id, content }) => [id, content] as const),
  ]),
  rows: useTableStore.getState().rows,
  written: new Map(),
})
/** Whether somebody else has written in it since. */
export function isTextUnread({ id, content, updatedAt }: Pick<Widget, 'id' | 'content' | 'updatedAt'>, { at, contents }: Asked): boolean {
  const known = contents.get(id)
  return known === undefined ? updatedAt > at : known !== content
}

/** Of the open desk, of any other, or only a file. */
export async function findWidget(id: string): Promise<ResolvedWidget | null> {
  await flushDrafts(id)
  const found = await resolveWidgetRef(id)
  if (found) return found
  const widget = id ? await api.widgets.get(id).catch(() => null) : null
  return widget && { widget, writeId: widget.id, isFile: false }
}

export async function widgetsOf(deskId: string): Promise<readonly Widget[]> {
  const { deskId: open, widgets, loadingFor } = useWidgetStore.getState()
  return open === deskId && loadingFor !== deskId ? widgets : api.widgets.listByTask(deskId)
}

interface NewWidget {
  kind: string
  title?: string
  content?: string
  color?: string
  width?: number
  height?: number
}
/** `fallback`: the size for choosing the spot when the catalogue has none. */
export async function addWidget(taskId: string, draft: NewWidget, fallback: WidgetSize): Promise<Widget> {
  const entry = findWidgetKind(draft.kind)
  const width = draft.width ?? entry?.defaultWidth
  const height = draft.height ?? entry?.defaultHeight
  const size = { width: width ?? fallback.width, height: height ?? fallback.height }
  const spot =
    useWidgetStore.getState().deskId === taskId
      ? chooseNewWidgetSpot(size.width, size.height, draft.kind)
      : placeOnDesk({ kind: draft.kind, ...size, view: REFERENCE_VIEW, obstacles: deskObstacles(await widgetsOf(taskId)) })
  const { x, y } = spot
  return useWidgetStore.getState().create({ ...draft, taskId, x, y, width, height })
}

/** False when the widget is gone. */
async function write({ writeId }: ResolvedWidget, patch: WidgetPatch): Promise<boolean> {
  await useWidgetStore.getState().update(writeId, patch, { record: false })
  return (await findWidget(writeId)) !== null
}

/** One step to undo, which leaves alone what the user has changed since. */
export async function changeWidget(target: ResolvedWidget, patch: WidgetPatch, label: string, asked?: Asked): Promise<boolean> {
  const fields = Object.keys(patch) as (keyof WidgetPatch)[]
  const valuesOf = (widget: Widget): WidgetPatch => Object.fromEntries(fields.map((field) => [field, widget[field]]))
  const before = valuesOf(target.widget)
  if (!(await write(target, patch))) return false
  const written = await findWidget(target.writeId)
  const after = written ? valuesOf(written.widget) : patch
  // What the assistant has written itself, it knows.
  if (written && asked && !isTextUnread(target.widget, asked)) asked.contents.set(target.widget.id, written.widget.content)
  /** Exchanges what still is as `from` left it. */
  const exchange = async (from: WidgetPatch, to: WidgetPatch) => {
    const now = await findWidget(target.writeId)
    if (!now) return
    const own = fields.filter((field) => now.widget[field] === from[field])
    if (own.length < fields.length) {
      showNotice({ text: `“${widgetName(now.widget)}” has been changed since, so what you wrote stays.`, icon: 'info' }, 8000)
    }
    if (own.length) await write(target, Object.fromEntries(own.map((field) => [field, to[field]])))
  }
  recordUndo({ label, undo: () => exchange(after, before), redo: () => exchange(before, after) })
  return true
}
