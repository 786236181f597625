// Notes in the history of the workspace that something was changed on another device: once an object and hour, and not for what is
// new here, since events are kept for good.
import { emitObjectEvent } from '../db/events.ts'
import type { Written } from './written.ts'

const AGAIN_AFTER_MS = 3_600_000
const noted = new Map<string, number>()

export function noteChangedElsewhere({ type, id, values, before }: Written): void {
  if (!before || (type !== 'widget' && type !== 'node') || values.trashed_at != null) return
  const now = Date.now()
  if (now - (noted.get(id) ?? 0) < AGAIN_AFTER_MS) return
  noted.set(id, now)
  const above = type === 'widget' ? values.task_id : values.parent_id
  emitObjectEvent({
    eventType: type === 'widget' ? 'WidgetUpdated' : 'DeskUpdated',
    category: 'system',
    objectId: id,
    deskId: typeof above === 'string' ? above : null,
    changeSummary: 'Changed on another device',
    ...(typeof values.org_id === 'string' ? { organisationId: values.org_id } : {}),
  })
}
