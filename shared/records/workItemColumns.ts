// Work items are nodes with extra attributes. This one list of columns drives the schema, the readers,
// sync and the edit stream: a column added here is stored, read, synced and emitted at once.
export const WORK_ITEM_COLUMNS = [
  { column: 'work_item_state', attribute: 'workItemState', type: 'TEXT', emitted: true },
  { column: 'intent_class', attribute: 'intentClass', type: 'TEXT', emitted: true },
  { column: 'intent_sub', attribute: 'intentSub', type: 'TEXT', emitted: true },
  { column: 'group_id', attribute: 'groupId', type: 'TEXT', emitted: true },
  { column: 'tags', attribute: 'tags', type: 'TEXT', emitted: true },
  { column: 'mentions', attribute: 'mentions', type: 'TEXT', emitted: true },
  { column: 'originator_id', attribute: 'originatorId', type: 'TEXT', emitted: true },
  { column: 'recipient_id', attribute: 'recipientId', type: 'TEXT', emitted: true },
  { column: 'assignee_ids', attribute: 'assigneeIds', type: 'TEXT', emitted: true },
  { column: 'due_at', attribute: 'dueAt', type: 'TEXT', emitted: true },
  { column: 'wi_urgency', attribute: 'wiUrgency', type: 'TEXT', emitted: true },
  { column: 'source_ref', attribute: 'sourceRef', type: 'TEXT', emitted: true },
  { column: 'source_type', attribute: 'sourceType', type: 'TEXT', emitted: true },
  { column: 'source_url', attribute: 'sourceUrl', type: 'TEXT', emitted: true },
  { column: 'confidence', attribute: 'confidence', type: 'REAL', emitted: true },
  { column: 'approval_state', attribute: 'approvalState', type: 'TEXT', emitted: true },
  { column: 'reason_code', attribute: 'reasonCode', type: 'TEXT', emitted: true },
  { column: 'wi_origin', attribute: 'wiOrigin', type: 'TEXT', emitted: true },
  { column: 'meet_start_at', attribute: 'meetStartAt', type: 'TEXT', emitted: true },
  { column: 'meet_duration_min', attribute: 'meetDurationMin', type: 'INTEGER', emitted: true },
  { column: 'meet_url', attribute: 'meetUrl', type: 'TEXT', emitted: true },
  { column: 'meet_location', attribute: 'meetLocation', type: 'TEXT', emitted: true },
  { column: 'meet_attendees', attribute: 'meetAttendees', type: 'TEXT', emitted: true },
  { column: 'meet_rsvp', attribute: 'meetRsvp', type: 'TEXT', emitted: true },
  { column: 'schema_epoch', attribute: 'schemaEpoch', type: 'INTEGER', emitted: false },
] as const satisfies readonly { column: string; attribute: string; type: 'TEXT' | 'REAL' | 'INTEGER'; emitted: boolean }[]

type Manifest = (typeof WORK_ITEM_COLUMNS)[number]
/** Every attribute of the manifest, null when absent. */
export type WorkItemAttributes = {
  [Entry in Manifest as Entry['attribute']]: (Entry['type'] extends 'TEXT' ? string : number) | null
}
