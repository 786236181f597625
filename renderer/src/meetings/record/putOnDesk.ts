// A desk for what follows from a meeting, with the meeting's record on it.

import type { MeetingRecord } from '../../../../shared/meetings/records.ts'
import { formatFullDay } from '../../lib/dates.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { useMeetingsStore } from '../meetingsStore.ts'

const CORNER = 40

export async function putOnDesk({ id, title, createdAt }: MeetingRecord): Promise<string> {
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    const name = `${title} — ${formatFullDay(createdAt)}`
    const desk = await useNodeStore.getState().create({ kind: 'task', title: name, parentId: null })
    const kind = findWidgetKind('meeting-record')
    const size = { width: kind?.defaultWidth, height: kind?.defaultHeight }
    await useWidgetStore.getState().create({ taskId: desk.id, kind: 'meeting-record', title, content: id, x: CORNER, y: CORNER, ...size })
    await useMeetingsStore.getState().update(id, { deskNodeId: desk.id })
    return desk.id
  } finally {
    endBatch('Make a desk for the meeting')
  }
}
