// Desks, documents and tables as resources that a person can hand to their agent.
import type { WorkspaceDeps } from '../deps/index.ts'
import { wellFormed } from './results.ts'
import { day, documentToText, giveWay, readWidget, rowLine, tableHead } from './texts.ts'
import type { McpResource, McpServerSpec } from './types.ts'

const PAGE = 100
const MARKDOWN = 'text/markdown'
const TABBED = 'text/tab-separated-values'

function workspaceResources(deps: WorkspaceDeps): McpResource[] {
  const desks = deps.listNodes().filter(({ kind, status }) => kind === 'task' && status !== 'done')
  return [
    ...desks.map(({ id, title, description }) => ({
      uri: `ombrix://desk/${id}`,
      name: title || 'Untitled desk',
      title: `Desk — ${title || 'Untitled'}`,
      description: description || 'Everything on this desk, as text.',
      mimeType: MARKDOWN,
    })),
    ...deps.listDocuments().map(({ id, title, docType, updatedAt }) => ({
      uri: `ombrix://document/${id}`,
      name: title || 'Untitled',
      title: `${docType} — ${title || 'Untitled'}`,
      description: `Last edited ${day(updatedAt)}.`,
      mimeType: MARKDOWN,
    })),
    ...deps.listTables().map(({ id, title, schema }) => ({
      uri: `ombrix://table/${id}`,
      name: title || 'Untitled table',
      title: `Table — ${title || 'Untitled'}`,
      description: schema.columns.map(({ label }) => label).join(', '),
      mimeType: TABBED,
    })),
  ]
}

export function parseResourceUri(uri: string): { kind: 'desk' | 'document' | 'table'; id: string } | null {
  const [, kind, id] = /^ombrix:\/\/(desk|document|table)\/([\w-]+)$/.exec(uri.trim()) ?? []
  return kind && id ? { kind: kind as 'desk', id } : null
}

async function deskText(id: string, deps: WorkspaceDeps): Promise<string | null> {
  const desk = deps.getNode(id)
  if (!desk) return null
  const resolvers = deps.widgetResolvers()
  const sections: string[] = []
  for (const widget of deps.listWidgetsByTask(id)) {
    const shown = readWidget(widget, resolvers)
    if (shown) sections.push(`## ${shown.title || shown.kind} (${shown.kind})\n${shown.text}`)
    await giveWay()
  }
  return `# ${desk.title}\n\n${sections.join('\n\n') || '(Nothing readable on this desk yet.)'}`
}

function documentText(id: string, deps: WorkspaceDeps): string | null {
  const document = deps.getDocument(id)
  return document && `# ${document.title}\n\n${documentToText(document, deps) || '(empty)'}`
}

function tableText(id: string, deps: WorkspaceDeps): string | null {
  const table = deps.getTable(id)
  return table && [tableHead(table), ...deps.listRows(id).map(rowLine(table))].join('\n')
}

export const resources: NonNullable<McpServerSpec['resources']> = {
  list(cursor, deps) {
    const all = workspaceResources(deps).map((entry) => ({
      ...entry,
      name: wellFormed(entry.name),
      title: wellFormed(entry.title),
      description: wellFormed(entry.description),
    }))
    const from = /^\d+$/.test(cursor ?? '') ? Number(cursor) : 0
    const next = from + PAGE
    const page = all.slice(from, next)
    return next < all.length ? { resources: page, nextCursor: String(next) } : { resources: page }
  },
  async read(uri, deps) {
    const asked = parseResourceUri(uri)
    if (!asked) return null
    const readers = { desk: deskText, document: documentText, table: tableText }
    const text = await readers[asked.kind](asked.id, deps)
    return text === null ? null : { uri, mimeType: asked.kind === 'table' ? TABBED : MARKDOWN, text }
  },
}
