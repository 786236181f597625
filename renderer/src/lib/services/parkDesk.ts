// Clears the desk for a while. What was parked is one press away, and the notice says so.
import { collides, findFreeSpot } from '../../../../shared/placement/overlaps.ts'
import type { Spot } from '../../../../shared/placement/types.ts'
import { looseObstacles } from '../deskGeometry/sections.ts'
import { showNotice, useNoticeStore, type WindowNotice } from '../notice/notices.ts'
import { useWidgetStore } from '../stores/widgets.ts'
import { recordUndo } from '../undo/undo.ts'

const NOTICE_MS = 12_000

export const parkedWidgets = () => useWidgetStore.getState().widgets.filter(({ archived }) => archived)

const work = (count: number) => `${count} work ${count === 1 ? 'widget' : 'widgets'}`
const archiveAll = (ids: readonly string[]) => Promise.all(ids.map(useWidgetStore.getState().archive))
const restoreAll = (ids: readonly string[]) => Promise.all(ids.map(useWidgetStore.getState().restore))

/** Where something else stands by now, a parked widget would come back below it: these stand beside it. */
function placesBeside(ids: readonly string[]): { id: string; from: Spot; to: Spot }[] {
  const { widgets } = useWidgetStore.getState()
  const all = looseObstacles(widgets.map((widget) => (ids.includes(widget.id) ? { ...widget, archived: false } : widget)))
  const standing = all.filter(({ id }) => !ids.includes(id))
  return all.flatMap((own) => {
    if (!ids.includes(own.id) || !standing.some((other) => collides(own, other, 0))) return []
    const from = { x: own.x, y: own.y }
    const others = all.filter((other) => other !== own)
    const to = findFreeSpot(own, others)
    // The next one must not go there, too.
    Object.assign(own, to)
    return { id: own.id, from, to }
  })
}

export async function bringBack(ids: readonly string[]): Promise<void> {
  const moved = placesBeside(ids)
  const move = (end: 'from' | 'to') =>
    Promise.allSettled(moved.map(({ id, [end]: spot }) => useWidgetStore.getState().update(id, spot, { record: false })))
  await move('to')
  const answers = await Promise.allSettled(ids.map(useWidgetStore.getState().restore))
  const back = ids.filter((_, at) => answers[at]?.status === 'fulfilled')
  if (back.length) {
    recordUndo({
      label: `Bring back ${work(back.length)}`,
      undo: () => archiveAll(back).then(() => move('from')),
      redo: () => move('to').then(() => restoreAll(back)),
    })
  }
  if (answers.some(({ status }) => status === 'rejected'))
    showNotice({ text: 'Not everything could be brought back. Please try again.', icon: 'warning' }, NOTICE_MS)
}

/** The notice offers a way back only while there is something to bring. */
function endWithLast(notice: WindowNotice) {
  const stop = useWidgetStore.subscribe(() => {
    const { notice: shown, clear } = useNoticeStore.getState()
    if (shown && parkedWidgets().length) return
    stop()
    clear(notice)
  })
}

/** How many went. The widget one is working in stays. */
export async function parkEverything(): Promise<number> {
  const before = new Set(parkedWidgets().map(({ id }) => id))
  const count = await useWidgetStore.getState().parkAll(true)
  const parked = parkedWidgets().flatMap(({ id }) => (before.has(id) ? [] : [id]))
  if (!count) return 0
  recordUndo({ label: `Park ${work(count)}`, undo: () => restoreAll(parked), redo: () => archiveAll(parked) })
  const notice = { text: `${count} parked`, icon: 'inventory_2', action: { label: 'Bring back', run: () => bringBack(parked) } }
  showNotice(notice, NOTICE_MS)
  endWithLast(notice)
  return count
}
