// What of this person's own stands on desks that others have too: the widgets that show a private file, and the desk that a document went
// to. Others can write any id into their rows, so it is believed only from the entry that Files has of it, which reaches nobody but the
// person's other devices.
import { PERSONAL_ORG_ID, parseTextList } from '../../shared/records/common.ts'
import type { RowValues } from '../../shared/sync/items.ts'
import { toWidgetFileRef } from '../../shared/widgetFiles.ts'
import { placeDocument } from '../db/fileEntries.ts'
import { asSyncApply } from '../db/origin.ts'
import { scopeExpression } from '../db/schema/sync.ts'
import { inTransaction, sql, sqlValue } from '../db/statements.ts'
import { groupWithin, type Scope, scopeOfRow } from './scopes.ts'

/** A document's desk, or the widget there that shows a file. */
const placeOf = (scope: Scope, widgetId?: string) => (widgetId ? `${scope} ${widgetId}` : scope)

const OWN_ENTRY = `doc_id = ? AND org_id = '${PERSONAL_ORG_ID}'`
export function isPlacedByPerson(documentId: string, scope: Scope, widgetId?: string): boolean {
  const lists = sqlValue<[string], string | null>(`SELECT placed_json FROM zv_files WHERE ${OWN_ENTRY}`).all(documentId)
  return lists.some((list) => parseTextList(list).includes(placeOf(scope, widgetId)))
}

function notePlace(documentId: string, scope: Scope, widgetId?: string): void {
  if (isPlacedByPerson(documentId, scope, widgetId)) return
  const add = sql(`UPDATE zv_files SET placed_json = json_insert(coalesce(placed_json, '[]'), '$[#]', ?) WHERE ${OWN_ENTRY}`)
  const place = placeOf(scope, widgetId)
  if (add.run(place, documentId).changes) return
  placeDocument(documentId, null, PERSONAL_ORG_ID)
  add.run(place, documentId)
}

/** Before rows go out to others: what was put there, or taken away again, since the last time. */
export function notePlacings(): void {
  inTransaction(() => {
    leaveFilesOfOrganisations()
    const documents = sql<[], { id: string; scope: Scope }>(
      "SELECT id, 'desk:' || shared_root_id AS scope FROM documents WHERE needs_sync = 1 AND shared_root_id IS NOT NULL AND from_others = 0",
    ).all()
    for (const { id, scope } of documents) notePlace(id, scope)
    const widgets = sql<[], Placed>(
      `SELECT w.id, iif(w.trashed_at IS NULL, w.sync_group_id, NULL) AS "group", ${scopeExpression('widget', 'w')} AS scope, (SELECT d.id FROM documents d WHERE d.id = substr(w.sync_group_id, 4)
         AND w.sync_group_id GLOB 'wf:*' AND d.org_id = '${PERSONAL_ORG_ID}' AND w.trashed_at IS NULL) AS file
       FROM widgets w WHERE w.needs_sync = 1`,
    ).all()
    forgetOldPlaces(new Map(widgets.map((widget) => [widget.id, widget])))
    for (const { id, scope, file } of widgets) if (file && scope !== PERSONAL_ORG_ID) notePlace(file, scope, id)
  })
}

/** A widget on a shared desk and the file of an organisation each have people of their own: neither follows the other. */
function leaveFilesOfOrganisations(): void {
  asSyncApply(() =>
    sql(`UPDATE widgets SET sync_group_id = 'wf:desk:' || shared_root_id || substr(sync_group_id, 3)
      WHERE shared_root_id IS NOT NULL AND sync_group_id IN (SELECT 'wf:' || id FROM documents WHERE doc_type = 'widget' AND org_id != '${PERSONAL_ORG_ID}')`).run(),
  )
}

interface Placed {
  id: string
  /** None in the trash. */
  group: string | null
  scope: Scope
  /** The private one that it shows. */
  file: string | null
}
/** `now`: each changed widget. One that never came here may be on its way from another device. */
function forgetOldPlaces(now: ReadonlyMap<string, Placed>): void {
  const noted = sql<[], { file: string; place: string }>(
    'SELECT e.doc_id AS file, p.value AS place FROM zv_files e, json_each(e.placed_json) p WHERE e.placed_json IS NOT NULL',
  ).all()
  for (const { file, place } of noted) {
    const [scope = '', id] = place.split(' ')
    if (!id) continue
    const widget = now.get(id)
    // It came with its desk, and was not tied here yet: nobody has taken the file away.
    const isUntied = widget?.scope === scope && widget.file === null && widget.group?.endsWith(`:${file}`)
    if (isUntied) tie(id, toWidgetFileRef(file))
    else if (widget ? widget.file !== file || widget.scope !== scope : isDeleted(id, scope)) forgetPlaces(place, file)
  }
}
const tie = (widgetId: string, group: string) =>
  asSyncApply(() =>
    sql('UPDATE widgets SET sync_group_id = @group WHERE id = @widgetId AND sync_group_id IS NOT @group').run({ widgetId, group }),
  )
/** That it left another scope may only be the first half of its way there. */
const isDeleted = (widgetId: string, scope: string) =>
  sqlValue<[string, string], number>(
    "SELECT 1 FROM sync_gone g WHERE g.type = 'widget' AND g.id = ? AND g.scope = ? AND NOT EXISTS (SELECT 1 FROM widgets w WHERE w.id = g.id)",
  ).get(widgetId, scope) !== undefined

/** `place` may be a desk with all that stands there. */
export function forgetPlaces(place: string, documentId?: string): void {
  sql(`UPDATE zv_files SET placed_json = (SELECT nullif(json_group_array(value), '[]') FROM json_each(placed_json)
      WHERE instr(value || ' ', @place || ' ') != 1)
    WHERE instr(placed_json, @place) AND doc_id = coalesce(@documentId, doc_id) AND org_id = '${PERSONAL_ORG_ID}'`).run({
    place,
    documentId: documentId ?? null,
  })
}

/** Another device of this person has put a file on such a desk, or taken it away: the widget there follows here. */
export function followPlacings(entry: RowValues, before: RowValues | null): void {
  // It went to the trash as it was: what it names may show another file by now.
  if (entry === before) return
  const group = toWidgetFileRef(String(entry.doc_id))
  const places = parseTextList(entry.placed_json)
  const left = parseTextList(before?.placed_json).filter((place) => !places.includes(place))
  const isHere = (scope: Scope, id = '') => scopeOfRow('widget', id) === scope
  asSyncApply(() => {
    for (const [scope = '', id] of left.map((place) => place.split(' ')))
      if (isHere(scope, id))
        sql('UPDATE widgets SET sync_group_id = ? WHERE id = ? AND sync_group_id = ?').run(groupWithin(scope, group), id, group)
    for (const [scope = '', id] of places.map((place) => place.split(' '))) if (isHere(scope, id)) tie(id ?? '', group)
  })
}
