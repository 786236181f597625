// A desk for what follows from a meeting, with the meeting's record on it.

import type { MeetingRecord } from '../../../../shared/meetings/records.ts'
import { putOnDesk as putNewOnDesk } from '../../lib/services/putOnDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { useMeetingsStore } from '../meetingsStore.ts'
import { nameWithDay } from './model.ts'

const CORNER = 40
const BESIDE_RECORD = 500

interface Placing {
  /** A desk that is there already. */
  deskNodeId?: string | null
  transcriptDocId?: string | null
}

export async function putOnDesk({ id, title, createdAt }: MeetingRecord, { deskNodeId, transcriptDocId }: Placing = {}): Promise<string> {
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    const name = nameWithDay(title, createdAt)
    const taskId = deskNodeId ?? (await useNodeStore.getState().create({ kind: 'task', title: name, parentId: null })).id
    const place = async (kind: string, { x, ...widget }: { title: string; content: string; x: number }) => {
      // Nothing that lies there is covered.
      if (deskNodeId) return void (await putNewOnDesk(taskId, { kind, ...widget }))
      const { defaultWidth: width, defaultHeight: height } = findWidgetKind(kind) ?? {}
      await useWidgetStore.getState().create({ taskId, kind, x, y: CORNER, width, height, ...widget })
    }
    await place('meeting-record', { title, content: id, x: CORNER })
    if (transcriptDocId) await place('doc', { title: `${title} — transcript`, content: transcriptDocId, x: BESIDE_RECORD })
    await useMeetingsStore.getState().update(id, { deskNodeId: taskId })
    return taskId
  } finally {
    endBatch('Make a desk for the meeting')
  }
}
