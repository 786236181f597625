// What the record handlers note in the history of events. Changes that came from another device are noted where they are applied.
import type { WriteOrigin } from '../../shared/records/common.ts'
import type { Node } from '../../shared/records/node.ts'
import type { Widget } from '../../shared/records/widget.ts'
import { emitObjectEvent, isNews, markReviewed } from '../db/events.ts'
import type { ShownChange } from '../db/notices.ts'
import { byOrigin } from '../db/origin.ts'
import { inTransaction } from '../db/statements.ts'

/** The write and the events about it reach the disk together. */
export function writeAndReport<T>(origin: WriteOrigin | undefined, write: () => T, report: (result: T) => void): T {
  if (origin === 'sync') return byOrigin(origin, write)
  return inTransaction(() => {
    const result = write()
    report(result)
    return result
  })
}

const BOOKKEEPING = new Set(['updatedAt', 'updated_at', 'syncRev', 'sync_rev', 'needsSync', 'needs_sync'])
/** Whether two records differ in more than times and sync markers. */
export function stateChanged(before: object, after: object): boolean {
  const [old, next] = [before, after] as Record<string, unknown>[]
  return [...new Set([...Object.keys(before), ...Object.keys(after)])].some(
    (key) => !BOOKKEEPING.has(key) && !isSame(old?.[key], next?.[key]),
  )
}
const isSame = (a: unknown, b: unknown) => a === b || (typeof a === 'object' && JSON.stringify(a) === JSON.stringify(b))

function reportNode(eventType: string, node: Node, changeSummary: string): void {
  const { id, title, kind, importance, status } = node
  emitObjectEvent({
    eventType,
    category: 'user',
    objectId: id,
    deskId: kind === 'task' ? id : node.parentId,
    currentState: { title, kind, importance, status },
    changeSummary,
  })
}

export function reportNodeCreated(node: Node): void {
  reportNode(node.kind === 'folder' ? 'RoomCreated' : 'DeskCreated', node, `Created task "${node.title}"`)
  markReviewed(node.id)
}

export function reportNodeUpdated(before: Node | null, after: Node | null): void {
  if (!before || !after || !stateChanged(before, after)) return
  if (after.status === 'done' && before.status !== 'done') reportNode('DeskCompleted', after, `Completed "${after.title}"`)
  else reportNode('DeskUpdated', after, `Updated "${after.title}"`)
}

export function reportNodeDeleted(node: Node): void {
  reportNode('DeskDeleted', node, `Permanently deleted "${node.title}" (memory purged)`)
}

export function reportWidget(eventType: 'WidgetCreated' | 'WidgetUpdated' | 'WidgetDeleted', widget: Widget): void {
  const verb = { WidgetCreated: 'Added', WidgetUpdated: 'Updated', WidgetDeleted: 'Removed' }[eventType]
  const { id, kind, title, taskId } = widget
  emitObjectEvent({
    eventType,
    category: 'user',
    objectId: id,
    deskId: taskId,
    currentState: { kind, title: title || null },
    changeSummary: title ? `${verb} ${kind} "${title}"` : `${verb} ${kind}`,
  })
  if (eventType === 'WidgetCreated') markReviewed(id)
}

const ONE_TEXT_MS = 60_000
const toldAt = new Map<string, number>()
/** A text is stored twice a second while somebody writes in it, and events are kept for good: one a minute says the same. */
export function isNewText({ id: objectId, taskId: deskId }: Widget): boolean {
  const at = Date.now()
  const isKnown = at - (toldAt.get(objectId) ?? 0) < ONE_TEXT_MS && !isNews({ eventType: 'WidgetUpdated', objectId, deskId, at })
  if (!isKnown) toldAt.set(objectId, at)
  return !isKnown
}

/** A change of a table or document is one of every widget that shows it. */
export function reportShownChange({ widgets, at, isReceived }: ShownChange): void {
  for (const { id: objectId, kind, title, taskId: deskId } of widgets) {
    const eventType = 'WidgetUpdated'
    if (!isNews({ eventType, objectId, deskId, at })) continue
    emitObjectEvent({
      eventType,
      category: isReceived ? 'system' : 'user',
      objectId,
      deskId,
      currentState: { kind, title: title || null },
      changeSummary: title ? `Updated ${kind} "${title}"` : `Updated ${kind}`,
    })
  }
}
