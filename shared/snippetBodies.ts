// The rules that core and window apply to the body of a snippet.
import { isObject } from './records/common.ts'
import { SNIPPET_KINDS, type SnippetBody, type SnippetKind } from './records/snippet.ts'

export const isSnippetKind = (value: unknown): value is SnippetKind => (SNIPPET_KINDS as readonly unknown[]).includes(value)

/** What a stored body that cannot be read stands for. */
export function emptySnippetBody(kind: SnippetKind): SnippetBody {
  switch (kind) {
    case 'doc':
      return { kind, content: [], text: '' }
    case 'widget':
      return { kind, widgetKind: '', title: '', content: '', width: 2, height: 2, color: null }
    case 'sheet':
      return { kind, rows: [] }
    case 'slide':
    case 'design':
      return { kind, elements: [] }
    case 'diagram':
      return { kind, nodes: [], edges: [] }
    case 'draw':
      return { kind, objects: [], assets: {}, swatches: [] }
  }
}

const isIndex = (value: unknown) => Number.isInteger(value) && Number(value) >= 0

export function snippetBodyMatchesKind(kind: string, body: unknown): body is SnippetBody {
  if (!isObject(body) || body.kind !== kind || !isSnippetKind(kind)) return false
  if (kind !== 'sheet') return true
  const { rows, origin } = body
  if (!Array.isArray(rows) || !rows.every(Array.isArray)) return false
  return origin === undefined || (isObject(origin) && isIndex(origin.r) && isIndex(origin.c))
}

const isEmptyList = (value: unknown) => !Array.isArray(value) || value.length === 0

/** Whether there is nothing in it worth saving. Bodies come from editors and files, so no list is taken for granted. */
export function snippetBodyIsEmpty(body: SnippetBody): boolean {
  switch (body.kind) {
    case 'doc':
      return isEmptyList(body.content)
    case 'widget':
      return !body.widgetKind
    case 'sheet': {
      const hasText = body.rows.some((row) => row.some((cell) => String(cell ?? '').trim()))
      const hasForm = Object.keys(body.formats ?? {}).length > 0 || !isEmptyList(body.merges) || !isEmptyList(body.validations)
      return body.rows.length === 0 || (!hasText && !hasForm)
    }
    case 'slide':
    case 'design':
      return isEmptyList(body.elements)
    case 'diagram':
      return isEmptyList(body.nodes) && isEmptyList(body.edges)
    case 'draw':
      return isEmptyList(body.objects)
  }
}
