// Reads the plan of a desk that a model wrote, also when it was cut off.
import { isObject } from '../records/common.ts'
import { StreamingEnvelopeScanner } from './envelopeScanner.ts'
import { extractJson, parseLoosely } from './looseJson.ts'
import type { RichTextNode } from './richText.ts'

export const BUILD_KINDS = [
  'sticky',
  'note',
  'markdown',
  'webview',
  'pdf',
  'gdoc',
  'gsheet',
  'gslide',
  'email',
  'calculator',
  'color',
  'image',
  'video',
  'timer',
  'section',
  'task-link',
  'local-app-launcher',
  'file',
  'field',
  'page',
  'table',
] as const
export type BuildKind = (typeof BUILD_KINDS)[number]

/** The other fields are those of its kind, as the model wrote them. */
export interface BuildSuggestion extends Record<string, unknown> {
  id: string
  kind: BuildKind
  title: string
  reason: string
}
export type DeskBuild =
  /** `recovered`: the plan was cut off or damaged, and `dropped` suggestions are lost. */
  | { ok: true; intent?: string; suggestions: BuildSuggestion[]; recovered: boolean; dropped: number }
  | { ok: false; reason: 'no-json' }
  | { ok: false; reason: 'unreadable'; dropped: number }

export function readStringField(text: string, name: string): string | undefined {
  const [, raw] = new RegExp(`"${name}"\\s*:\\s*("[^"\\\\]*(?:\\\\[\\s\\S][^"\\\\]*)*")`).exec(text) ?? []
  const value = raw === undefined ? undefined : parseLoosely(raw)
  return typeof value === 'string' ? value : undefined
}

type ToDocument = (markdown: string) => RichTextNode

type Unnamed = Record<string, unknown> & Pick<BuildSuggestion, 'kind' | 'title' | 'reason'>
function normaliseOne(value: unknown, toDocument: ToDocument): Unnamed | null {
  const kind = isObject(value) ? BUILD_KINDS.find((known) => known === value.kind) : undefined
  if (!isObject(value) || !kind) return null
  const { pageMarkdown, title, reason, ...fields } = value
  const hasDocument = isObject(fields.pageContent) && Array.isArray(fields.pageContent.content)
  const isWritten = kind === 'page' && !hasDocument && typeof pageMarkdown === 'string' && pageMarkdown.trim()
  return {
    ...fields,
    kind,
    title: typeof title === 'string' ? title : '',
    reason: typeof reason === 'string' ? reason : '',
    ...(isWritten && { pageContent: toDocument(pageMarkdown) }),
  }
}

function normaliseAll(values: readonly unknown[], toDocument: ToDocument): BuildSuggestion[] {
  const used = new Set<string>()
  return values
    .flatMap((value) => normaliseOne(value, toDocument) ?? [])
    .map((suggestion, at) => {
      let id = typeof suggestion.id === 'string' ? suggestion.id.trim() : ''
      for (let next = at + 1; !id || used.has(id); next++) id = `s${next}`
      used.add(id)
      return { ...suggestion, id }
    })
}

/** `toDocument` makes the rich text of pages that are given as Markdown. */
export function parseDeskBuild(text: string, toDocument: ToDocument): DeskBuild {
  const json = extractJson(text)
  const plan = json === null ? null : parseLoosely(json)
  if (isObject(plan) && Array.isArray(plan.suggestions)) {
    const intent = typeof plan.intent === 'string' && { intent: plan.intent }
    return { ok: true, ...intent, suggestions: normaliseAll(plan.suggestions, toDocument), recovered: false, dropped: 0 }
  }
  if (!/[{[]/.test(text)) return { ok: false, reason: 'no-json' }
  const scanner = new StreamingEnvelopeScanner('suggestions')
  scanner.push(text)
  scanner.end()
  const found: unknown[] = []
  for (let item = scanner.nextItem(); item; item = scanner.nextItem()) found.push(item)
  const dropped = scanner.lostItems
  if (!found.length) return { ok: false, reason: 'unreadable', dropped }
  const intent = readStringField(text.slice(0, text.indexOf('"suggestions"')), 'intent')
  return { ok: true, ...(intent !== undefined && { intent }), suggestions: normaliseAll(found, toDocument), recovered: true, dropped }
}
