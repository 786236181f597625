// Lets the text of a widget say what the widget shows: tables, documents, mail, people and tasks from the workspace.
import { docBodyToText } from '../../../shared/contentText/documentText.ts'
import type { TextTable, TextTask } from '../../../shared/contentText/lists.ts'
import type { TextContact, TextMail, WidgetSource, WidgetTextResolvers } from '../../../shared/contentText/resolvers.ts'
import { matchesMailFilter, readInboxRules } from '../../../shared/mailFilter.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { Node } from '../../../shared/records/node.ts'
import { namesInContent } from '../../../shared/widgetContent/names.ts'
import { parseDueValue } from '../../../shared/workItems/due.ts'
import { isLiveWorkItem } from '../../../shared/workItems/items.ts'
import { isTerminalWorkItemState } from '../../../shared/workItems/states.ts'
import { listContactsForNode } from '../../calendar/contacts.ts'
import { getFile } from '../../db/files.ts'
import { listNodes } from '../../db/nodes.ts'
import { withNames } from '../../db/references.ts'
import { sql } from '../../db/statements.ts'
import { getTable, listRows } from '../../db/tables.ts'
import { getAccountKey } from '../../mail/account.ts'
import { listWorkItems } from '../../workItems/reads.ts'
import { namesForAllIn } from './forAll.ts'
import { shortDocument } from './shortDocument.ts'

/** Newest messages that a filter looks through, and those told at most. */
const MAIL_SCANNED = 600
const MAIL_TOLD = 60

const jsonOf = ({ content }: WidgetSource): Record<string, unknown> => {
  const json = parseJson(content)
  return isObject(json) ? json : {}
}

export function tableText(id: string): TextTable | null {
  const table = getTable(id)
  if (!table) return null
  const named = withNames(table.schema.columns, namesForAllIn(id))
  return { title: table.title, columns: table.schema.columns, rows: listRows(id).map(({ cells }) => named(cells)) }
}

type MailRow = Omit<TextMail, 'seen' | 'flagged' | 'hasAttachments'> & Record<'seen' | 'flagged' | 'hasAttachments', number>
function mailItems(widget: WidgetSource): TextMail[] | null {
  const { uids, rules } = jsonOf(widget)
  const pinned = Array.isArray(uids) ? JSON.stringify(uids) : null
  // Messages of an account that is no longer connected are nobody's business.
  const accountKey = getAccountKey()
  if (!accountKey) return null
  const rows = sql<[string, string | null, string | null, number], MailRow>(
    `SELECT uid, from_name AS fromName, from_address AS fromAddress, subject, nullif(date, 0) AS date, seen, flagged,
       has_attachments AS hasAttachments FROM mail_messages
     WHERE mailbox = 'INBOX' AND account_key = ? AND (? IS NULL OR uid IN (SELECT value FROM json_each(?))) ORDER BY mail_messages.date DESC LIMIT ?`,
  ).all(accountKey, pinned, pinned, MAIL_SCANNED)
  if (!rows.length && !pinned) return null
  const filter = readInboxRules(rules)
  const now = Date.now()
  return rows
    .map((row) => ({ ...row, seen: row.seen === 1, flagged: row.flagged === 1, hasAttachments: row.hasAttachments === 1 }))
    .filter((mail) => !filter || matchesMailFilter(mail, filter, now))
    .slice(0, MAIL_TOLD)
}

const contacts = ({ taskId }: WidgetSource): TextContact[] | null => (taskId ? listContactsForNode(taskId) : null)

/** Of the desk that the widget stands on, and not of the whole workspace. */
export const deskTasksOf = (widget: WidgetSource): TextTask[] | null => (jsonOf(widget).scope === 'all' ? null : tasks(widget))

function tasks(widget: WidgetSource): TextTask[] | null {
  const { scope, filter } = jsonOf(widget)
  const { taskId } = widget
  if (scope === 'own' || (scope !== 'all' && !taskId)) return null
  const nodes = listNodes()
  const byId = new Map(nodes.map((node) => [node.id, node]))
  const children = new Map<string | null, Node[]>()
  for (const node of nodes) {
    const beside = children.get(node.parentId)
    if (beside) beside.push(node)
    else children.set(node.parentId, [node])
  }
  const below = (): Node[] => {
    const found: Node[] = []
    const seen = new Set([taskId])
    for (let row = [taskId]; row.length; ) {
      const next = row.flatMap((id) => children.get(id) ?? []).filter(({ id }) => !seen.has(id))
      for (const { id } of next) seen.add(id)
      found.push(...next)
      row = next.map(({ id }) => id)
    }
    return found
  }
  const isSubtask = ({ parentId }: Node) => parentId !== null && parentId !== taskId && byId.get(parentId)?.kind === 'task'
  const own = (scope === 'all' ? nodes : below())
    .filter((node) => node.kind === 'task' && !node.archived && !isSubtask(node))
    .map(({ title, status, dueDate }): TextTask => ({ title, status, done: status === 'done', dueAt: dueDate }))
  // What was captured for the desk stands in its list too.
  const captured = listWorkItems()
    .filter(({ kind, parentId }) => kind === 'work_item' && (scope === 'all' || parentId === taskId))
    .map(({ title, workItemState, dueAt }): TextTask => {
      const done = isTerminalWorkItemState(workItemState)
      return { title, status: done ? 'done' : 'open', done, dueAt: parseDueValue(dueAt)?.ms ?? null }
    })
  return [...own, ...captured].filter(({ done }) => filter === 'all' || (filter === 'done') === done)
}

function workItems(widget: WidgetSource) {
  const all = jsonOf(widget).scope === 'all'
  const now = Date.now()
  return listWorkItems()
    .filter((item) => (all || item.parentId === widget.taskId) && isLiveWorkItem(item, now))
    .map(({ title, workItemState, status, dueAt }) => ({ title, state: workItemState ?? status, dueAt }))
}

function fileRefs({ kind, content }: WidgetSource) {
  // Its files lie in a folder.
  if (kind === 'drive') return null
  return namesInContent(kind, content).files.flatMap((id) => {
    const file = getFile(id)
    return file ? [{ name: file.originalName, mimeType: file.mimeType }] : []
  })
}

/** Everything but live web pages: only the window sees how they look. */
export const mainWidgetResolvers = (): WidgetTextResolvers => ({
  table: tableText,
  named: (column, value) => withNames([column])({ [column.id]: value })[column.id],
  docText(id) {
    const document = shortDocument(id)
    return document && docBodyToText(document.docType, document.body)
  },
  mailItems,
  contacts,
  workItems,
  tasks,
  fileRefs,
})
