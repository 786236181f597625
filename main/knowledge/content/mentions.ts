// What the user mentions, as text for the AI: each thing within bounds, with where it came from or why there is nothing.
import { open } from 'node:fs/promises'
import type { MentionReport } from '../../../shared/assistant/types.ts'
import { isPlaceholderText, plural } from '../../../shared/contentText/plainText.ts'
import type { WidgetTextResolvers } from '../../../shared/contentText/resolvers.ts'
import { DOC_WIDGET_KINDS, WEB_WIDGET_KINDS, widgetToText } from '../../../shared/contentText/widgetText.ts'
import type { Mention } from '../../../shared/mentions/mentions.ts'
import { personDisplayName } from '../../../shared/records/people.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { getFile } from '../../db/files.ts'
import { getKnowledge } from '../../db/knowledge.ts'
import { getNode, selectNodes } from '../../db/nodeRecords.ts'
import { getDirectoryPerson } from '../../db/session.ts'
import { getWidget, listWidgetsByTask } from '../../db/widgets.ts'
import { DOC_TEXT_CAP, extractDocText, loadFormulas, WITH_FORMULAS } from './documentText.ts'
import { deskTasksOf, tableText } from './resolvers.ts'
import { shortDocument } from './shortDocument.ts'

const PER_MENTION = 8_000
const DESK_WIDGET_LIMIT = 12
const DESK_PER_WIDGET = 1_200
const FILE_READ_LIMIT = 200_000
/** Enough for every character to take four bytes. */
const FILE_READ_BYTES = 4 * FILE_READ_LIMIT
const TEXT_EXTS = new Set('txt md markdown csv tsv json yaml yml log xml html htm css js ts sql'.split(' '))

/** Which widgets of a mentioned desk are read. */
type IsRead = (widget: Widget) => boolean
interface MentionContent {
  text: string | null
  /** Short, such as "on desk "Studio"". */
  source: string | null
  /** Why there is no text. */
  reason: string | null
  /** The reader itself had cut, so nobody knows the full length. */
  upstreamTruncated?: boolean
}
export interface MentionResolution {
  ref: Mention
  kindLabel: string
  text: string | null
  source: string | null
  reason: string | null
  truncated: boolean
  fullLength: number | null
}

const nothing = (reason: string): MentionContent => ({ text: null, source: null, reason })
const found = (text: string, source: string | null, upstreamTruncated = false): MentionContent => ({
  text,
  source,
  reason: null,
  upstreamTruncated,
})

/** What a mentioned widget may bring along: its table, its document and the tasks it lists, not the mail or the people of its desk. */
const resolvers: WidgetTextResolvers = {
  table: tableText,
  docText(id) {
    const document = shortDocument(id)
    return document && extractDocText(document.docType, document.body, WITH_FORMULAS)
  },
  tasks: deskTasksOf,
}

function widgetContent(widget: Widget): MentionContent {
  if (WEB_WIDGET_KINDS.has(widget.kind)) {
    const address = widget.content.trim()
    const head = `${widget.title || widget.kind}${address && ` (${address})`}`
    const note =
      "[This work widget's live page was not read — only its address is known from here. Its rendered content rides automatically when the desk it lives on is open in front of the user.]"
    return found(`${head}\n${note}`, address || null)
  }
  const { text, source } = widgetToText(widget, resolvers)
  if (isPlaceholderText(text)) return nothing('this work widget has no readable content')
  const desk = getNode(widget.taskId)
  const isCut = DOC_WIDGET_KINDS.has(widget.kind) && text.trim().length >= DOC_TEXT_CAP
  return found(text.trim(), source ?? (desk && `on desk "${desk.title || 'Untitled'}"`), isCut)
}

function deskContent(id: string, isRead: IsRead): MentionContent {
  const desk = getNode(id)
  if (desk?.kind !== 'task') return nothing('this desk no longer exists')
  const lines = [desk.title || 'Untitled desk', ...(desk.description ? [desk.description] : [])]
  let used = 0
  let skipped = 0
  let cut = false
  for (const widget of listWidgetsByTask(id).filter(isRead)) {
    if (used === DESK_WIDGET_LIMIT) {
      skipped++
      continue
    }
    const { text } = widgetContent(widget)
    if (text === null) continue
    used++
    cut ||= text.length > DESK_PER_WIDGET
    lines.push(`• ${widget.title || widget.kind}: ${text.slice(0, DESK_PER_WIDGET)}`)
  }
  if (skipped)
    lines.push(
      `[${plural(skipped, 'more widget')} on this desk ${skipped === 1 ? 'was' : 'were'} not read — mention one directly to read it in full.]`,
    )
  const source = skipped ? `read ${used} of ${used + skipped} work widgets` : `${plural(used, 'work widget')} read`
  return found(lines.join('\n'), source, skipped > 0 || cut)
}

function roomContent(id: string): MentionContent {
  const room = getNode(id)
  if (room?.kind !== 'folder') return nothing('this room no longer exists')
  const children = selectNodes(
    "parent_id = ? AND kind IN ('folder', 'task') AND archived = 0 AND trashed_at IS NULL ORDER BY sort_order, created_at",
    id,
  )
  const names = children.map(({ title, kind }) => `${title || 'Untitled'} (${kind === 'task' ? 'desk' : 'room'})`)
  const lines = [room.title || 'Untitled room', room.description, names.length ? `Contains: ${names.join(', ')}` : '']
  return found(lines.filter((line) => line).join('\n'), plural(children.length, 'item'))
}

/** The beginning only: a mentioned log may be larger than the memory. */
async function readStart(path: string): Promise<string> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read({ buffer: Buffer.alloc(FILE_READ_BYTES) })
    return buffer.toString('utf8', 0, bytesRead).slice(0, FILE_READ_LIMIT)
  } finally {
    await file.close()
  }
}
async function fileContent(id: string): Promise<MentionContent> {
  const file = getFile(id)
  if (!file) return nothing('this file no longer exists')
  const { originalName, mimeType, sizeBytes, storedPath } = file
  const ext = file.ext.replace(/^\./, '').toLowerCase()
  const head = `${originalName} (${mimeType || ext || 'unknown type'}, ${Math.round(sizeBytes / 1024)} KB)`
  if (!TEXT_EXTS.has(ext)) return found(`${head}\n[This file's contents were not read — only text files are readable here.]`, originalName)
  try {
    const start = await readStart(storedPath)
    const isCut = start.length === FILE_READ_LIMIT || sizeBytes > FILE_READ_BYTES
    return start.trim() ? found(`${head}\n${start.trim()}`, originalName, isCut) : nothing('this file is empty')
  } catch {
    return nothing('this file could not be read from disk')
  }
}

function documentContent(id: string): MentionContent {
  const document = shortDocument(id)
  if (!document) return nothing('this document no longer exists')
  const text = extractDocText(document.docType, document.body, WITH_FORMULAS)
  if (!text) return nothing('this document is empty')
  return found(`${document.title || 'Untitled'}\n${text}`, document.docType, text.length >= DOC_TEXT_CAP)
}
function knowledgeContent(id: string): MentionContent {
  const entry = getKnowledge(id)
  if (!entry) return nothing('this OmbrixBrain entry no longer exists')
  const text = `${entry.title}\n${entry.tags.join(' ')}\n${entry.body}`.trim()
  return text ? found(text, entry.pinned ? 'pinned entry' : null) : nothing('this OmbrixBrain entry is empty')
}
function personContent(id: string): MentionContent {
  const person = getDirectoryPerson(id)
  if (!person) return nothing('this person is not in the workspace directory you have loaded')
  const lines = [
    `${personDisplayName(person)} (@${person.handle})`,
    `Role in this workspace: ${person.role}.`,
    'This is who they are, for context. You have no way to message or notify them from here — do not claim you have contacted them.',
  ]
  return found(lines.join('\n'), `@${person.handle}`)
}

const KINDS: Readonly<Record<string, { label: string; read: (id: string, isRead: IsRead) => MentionContent | Promise<MentionContent> }>> = {
  document: { label: 'document', read: documentContent },
  desk: { label: 'desk', read: deskContent },
  room: { label: 'room', read: roomContent },
  widget: {
    label: 'widget',
    read(id) {
      const widget = getWidget(id)
      return widget ? widgetContent(widget) : nothing('this work widget no longer exists')
    },
  },
  file: { label: 'file', read: fileContent },
  knowledge: { label: 'OmbrixBrain entry', read: knowledgeContent },
  person: { label: 'person', read: personContent },
}
export const mentionKindLabel = (kind: string): string => (Object.hasOwn(KINDS, kind) ? (KINDS[kind]?.label ?? kind) : kind)

export async function resolveOne(ref: Mention, isRead: IsRead = () => true): Promise<MentionResolution> {
  const kind = Object.hasOwn(KINDS, ref.kind) ? KINDS[ref.kind] : undefined
  let content = nothing('this reference could not be read')
  try {
    await loadFormulas()
    content = (await kind?.read(ref.id, isRead)) ?? content
  } catch (error) {
    console.error(`[knowledge] a mentioned ${ref.kind} could not be read:`, error)
  }
  const { text, source, reason, upstreamTruncated = false } = content
  return {
    ref,
    kindLabel: mentionKindLabel(ref.kind),
    text: text?.slice(0, PER_MENTION) ?? null,
    source,
    reason,
    truncated: upstreamTruncated || (text?.length ?? 0) > PER_MENTION,
    fullLength: upstreamTruncated || text === null ? null : text.length,
  }
}
export const resolveMentions = (refs: readonly Mention[], isRead?: IsRead): Promise<MentionResolution[]> =>
  Promise.all(refs.map((ref) => resolveOne(ref, isRead)))

export function mentionedDeskIds(refs: readonly Mention[]): string[] {
  const ids = refs.flatMap(({ kind, id, taskId }) => (kind === 'desk' ? [id] : kind === 'widget' && taskId ? [taskId] : []))
  return [...new Set(ids)]
}

/** `admitted`: what found room in the prompt, by kind, ":" and id. */
export function reportResolutions(
  resolutions: readonly MentionResolution[],
  admitted: ReadonlyMap<string, { chars: number; truncated: boolean }>,
): MentionReport[] {
  return resolutions.map(({ ref: { kind, id, title }, text, reason }) => {
    const taken = admitted.get(`${kind}:${id}`)
    if (taken) return { kind, id, title, resolved: true, ...taken, reason: null }
    const why = text
      ? 'left out to fit the size budget — it still exists; remove other references to include it'
      : 'this reference produced no readable content'
    return { kind, id, title, resolved: false, chars: 0, truncated: false, reason: reason ?? why }
  })
}
