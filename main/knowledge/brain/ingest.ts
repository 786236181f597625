// Mirrors the workspace in the knowledge entries: one entry for each desk, document, text on a desk and stored file.
import type { Ingested } from '../../../bridge/families/brain.ts'
import { contentToPlainText } from '../../../shared/contentText/plainText.ts'
import { cutText } from '../../../shared/cutText.ts'
import { mentionsInWords } from '../../../shared/mentions/mentions.ts'
import type { KnowledgeDraft } from '../../../shared/records/knowledge.ts'
import type { Node } from '../../../shared/records/node.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { fromWidgetFileRef, readWidgetFileBody } from '../../../shared/widgetFiles.ts'
import { databaseIsOpen } from '../../db/database.ts'
import { listDocuments } from '../../db/documents.ts'
import { hasFileBytes, listIndexableFiles } from '../../db/files.ts'
import { listNodes } from '../../db/nodes.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { inTransaction } from '../../db/statements.ts'
import { listWidgetsByTask } from '../../db/widgets.ts'
import { ownWords } from '../chunks/documents.ts'
import { extractDocText, shortDocument } from '../content/index.ts'
import { knowledgeMirrors, pruneKnowledgeSources, updateKnowledge, upsertKnowledgeBySource } from '../entries/index.ts'
import { extractFileText, isFailureText } from '../files/index.ts'
import { takeBreath } from './breath.ts'

const BODY_CAP = 8000
const WRITTEN_AT_ONCE = 50
const TEXT_WIDGETS: ReadonlySet<string> = new Set(['note', 'page', 'markdown', 'card', 'living-doc', 'sticky'])
type Kind = 'node' | 'document' | 'widget' | 'file'

/** The tag of a desk, which joins everything that stands on it. */
const slug = (title: string): string =>
  title
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40)

async function ingest(): Promise<Ingested> {
  const org = getActiveOrgId()
  const counts: Ingested = { desks: 0, documents: 0, widgets: 0, files: 0, created: 0, updated: 0, removed: 0 }
  const mirrors = knowledgeMirrors()
  const live = new Set<string>()
  /** Kinds of which something could not be read: their mirrors stay, with the pins that the user gave them. */
  const unsure = new Set<Kind>()
  const breathe = takeBreath()
  /** Not once the application ends, or the user is in another organisation, whose entries these are not. */
  const isHere = () => databaseIsOpen() && getActiveOrgId() === org
  const goOn = async () => {
    await breathe()
    if (!isHere()) return false
    if (waiting.length >= WRITTEN_AT_ONCE) write()
    return true
  }
  const attempt = <T>(kind: Kind, name: string, work: () => T, otherwise: T): T => {
    try {
      return work()
    } catch (error) {
      unsure.add(kind)
      console.error(`[brain] ${name} could not be taken in:`, error)
      return otherwise
    }
  }
  const waiting: { kind: Kind; id: string; draft: KnowledgeDraft }[] = []
  const record = (kind: Kind, id: string, title: string, body: string, tags: readonly string[]) => {
    live.add(`${kind}:${id}`)
    waiting.push({ kind, id, draft: { title, body: cutText(body, BODY_CAP), tags: tags.filter(Boolean) } })
  }
  /** Many in one go: the disk is slow to confirm each by itself. */
  const write = () => {
    const entries = waiting.splice(0)
    inTransaction(() => {
      for (const { kind, id, draft } of entries) {
        const { created } = upsertKnowledgeBySource(kind, id, draft, mirrors.get(`${kind}:${id}`) ?? null)
        counts[created ? 'created' : 'updated']++
      }
    })
  }

  const desks: { node: Node; widgets: Widget[] }[] = []
  const deskTags = new Map<string, Set<string>>()
  for (const node of attempt('node', 'the list of desks', listNodes, [])) {
    if (!(await goOn())) return counts
    const title = node.title.trim() || `(untitled ${node.kind})`
    attempt(
      'node',
      `desk ${node.id}`,
      () => record('node', node.id, title, node.description ?? '', ['workspace', node.kind, node.status ?? '']),
      undefined,
    )
    counts.desks++
    const widgets = attempt('widget', `the widgets of desk ${node.id}`, () => listWidgetsByTask(node.id), [])
    desks.push({ node, widgets })
    for (const { syncGroupId } of widgets) {
      const file = fromWidgetFileRef(syncGroupId)
      const tag = slug(node.title)
      if (file && tag) deskTags.set(file, (deskTags.get(file) ?? new Set()).add(tag))
    }
  }

  const widgetFiles = new Set<string>()
  for (const { id, title, docType } of attempt('document', 'the list of documents', listDocuments, [])) {
    if (!(await goOn())) return counts
    attempt(
      'document',
      `document ${id}`,
      () => {
        const document = shortDocument(id)
        if (!document) return
        const isWidget = docType === 'widget'
        const tags = isWidget
          ? ['widget-file', readWidgetFileBody(document.body)?.kind || 'widget', ...(deskTags.get(id) ?? [])]
          : ['document', docType]
        record('document', id, title.trim() || 'Untitled document', ownWords(docType, extractDocText(docType, document.body)), tags)
        if (isWidget) widgetFiles.add(id)
        counts.documents++
      },
      undefined,
    )
  }

  for (const { node, widgets } of desks) {
    for (const { id, kind, title, content, syncGroupId, archived } of widgets) {
      if (!TEXT_WIDGETS.has(kind) || archived) continue
      if (!(await goOn())) return counts
      attempt(
        'widget',
        `widget ${id}`,
        () => {
          const text = mentionsInWords(contentToPlainText(content)).trim()
          if (!text) return
          counts.widgets++
          // The entry of its file stands for it.
          if (widgetFiles.has(fromWidgetFileRef(syncGroupId) ?? '')) return
          record('widget', id, title.trim() || `${kind} on ${node.title || 'a desk'}`, text, [kind, slug(node.title)])
        },
        undefined,
      )
    }
  }

  for (const { id, name, ext } of attempt('file', 'the list of files', listIndexableFiles, [])) {
    if (!(await goOn())) return counts
    counts.files++
    const title = name.trim() || 'File'
    const mirror = mirrors.get(`file:${id}`)
    if (mirror) {
      // Its words are dear to get: they are read once. Its name may be another by now.
      live.add(`file:${id}`)
      attempt('file', `the name of file ${id}`, () => updateKnowledge(mirror, { title }), null)
    } else if (hasFileBytes(id)) {
      const text = (await extractFileText(id).catch(() => null)) ?? ''
      if (!isHere()) return counts
      const body = isFailureText(text) ? '' : text
      attempt('file', `file ${id}`, () => record('file', id, title, body, ['file', ext.replace(/^\./, '')]), undefined)
    }
  }

  write()
  for (const key of mirrors.keys()) if (unsure.has(key.split(':')[0] as Kind)) live.add(key)
  counts.removed = pruneKnowledgeSources(live)
  return counts
}

let running: Promise<Ingested> | null = null
/** One at a time: who asks meanwhile gets the outcome of that one. */
export function ingestWorkspaceIntoBrain(): Promise<Ingested> {
  running ??= ingest().finally(() => {
    running = null
  })
  return running
}
