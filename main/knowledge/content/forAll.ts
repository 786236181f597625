// What is read for a desk goes back to it: agents, living pages and custom widgets write there what they have read. On a desk that several
// people share, any of them can name the things of another one in a widget, or put one there that lists the mail of whoever looks at it.
// So only what all of them have is read there.
import type { Mention } from '../../../shared/mentions/mentions.ts'
import { isObject, PERSONAL_ORG_ID, parseJson } from '../../../shared/records/common.ts'
import type { Node } from '../../../shared/records/node.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { sqlValue } from '../../db/statements.ts'
import { getTable } from '../../db/tables.ts'
import { getWidget } from '../../db/widgets.ts'
import { orgScope, type Scope, scopeOfRow } from '../../sync/scopes.ts'
import { fileIdsIn } from '../../sync/sharedFileNames.ts'

const MAIL = new Set(['inbox', 'mail-thread', 'email'])
/** Everybody sees their own in them, unless the desk is an organisation's. */
const OF_THE_VIEWER = new Set(['contacts', 'attention'])
/** All that they say stands in themselves. */
const OWN_WORDS = new Set(['sticky', 'note', 'markdown', 'page', 'living-doc', 'card', 'mindmap', 'custom', 'agent', 'webview'])

const scopeOfDesk = (deskId: string): Scope => scopeOfRow('node', deskId) ?? PERSONAL_ORG_ID
const isSharedDesk = (scope: Scope) => scope.startsWith('desk:')

function isFileElsewhere(id: string, scope: Scope): boolean {
  if (!isSharedDesk(scope)) return (scopeOfRow('file', id) ?? scope) !== scope
  const state = sqlValue<[string, string], string>('SELECT state FROM shared_files WHERE scope = ? AND id = ?').get(scope, id)
  // Others name their own files, tables and documents too: only what is stored here as a file of this person is theirs alone.
  return state === 'kept' || (state === 'named' && scopeOfRow('file', id) !== null)
}
const isElsewhere = (id: string, scope: Scope): boolean =>
  (['node', 'table', 'document'] as const).some((type) => (scopeOfRow(type, id) ?? scope) !== scope) || isFileElsewhere(id, scope)

/** The same for what is only named on a desk, by an id that anybody may have written there. */
export function isNamedForAll(deskId: string, id: string): boolean {
  const scope = scopeOfDesk(deskId)
  return scope === PERSONAL_ORG_ID || !isElsewhere(id, scope)
}

/** Others write into the cells of their tables too, and whoever knows the id of a private document would be told its title. */
export function namesForAllIn(tableId: string): (id: string) => boolean {
  const scope = scopeOfRow('table', tableId) ?? PERSONAL_ORG_ID
  return (id) => scope === PERSONAL_ORG_ID || !isElsewhere(id, scope)
}

/** False for what a widget shows to one person alone, on a desk that others have too. */
export function isReadForAll({ taskId, kind, content }: Pick<Widget, 'taskId' | 'kind' | 'content'>): boolean {
  const scope = scopeOfDesk(taskId)
  if (scope === PERSONAL_ORG_ID || OWN_WORDS.has(kind)) return true
  if (MAIL.has(kind)) return false
  const json = parseJson(content)
  if (isSharedDesk(scope) && (OF_THE_VIEWER.has(kind) || (isObject(json) && json.scope === 'all'))) return false
  const ids = [content.trim(), ...fileIdsIn(content)]
  return ![...ids, ...ids.flatMap(relatedTables)].some((id) => isElsewhere(id, scope))
}
/** A relation tells records of another table by their names, whoever has set it. */
const relatedTables = (tableId: string): string[] => getTable(tableId)?.schema.columns.flatMap(({ config }) => config.tableId ?? []) ?? []

export function isWidgetForAll(id: string): boolean {
  const widget = getWidget(id)
  return widget !== null && isReadForAll(widget)
}

/** Others write there too, and a site on it shows each of them what they see signed in. */
export const isDeskOfSeveral = (deskId: string): boolean => scopeOfDesk(deskId) !== PERSONAL_ORG_ID

/** Which widgets are read for something on this desk. */
export const readFor = (deskId: string): ((widget: Widget) => boolean) => (isDeskOfSeveral(deskId) ? isReadForAll : () => true)

/** Tasks that somebody keeps on a shared desk are theirs alone. */
export function isTaskForAll(deskId: string, { id }: Pick<Node, 'id'>): boolean {
  const scope = scopeOfDesk(deskId)
  return scope === PERSONAL_ORG_ID || scopeOfRow('node', id) === scope
}

/** The same for what the words of a widget mention. */
export function isMentionForAll(deskId: string, { kind, id }: Pick<Mention, 'kind' | 'id'>): boolean {
  const scope = scopeOfDesk(deskId)
  if (scope === PERSONAL_ORG_ID || kind === 'person') return true
  if (kind === 'widget') {
    const widget = getWidget(id)
    return widget !== null && scopeOfDesk(widget.taskId) === scope && isReadForAll(widget)
  }
  if (kind === 'knowledge') {
    const org = sqlValue<[string], string>('SELECT org_id FROM zv_knowledge WHERE id = ?').get(id)
    return org !== undefined && orgScope(org) === scope
  }
  return !isElsewhere(id, scope)
}
