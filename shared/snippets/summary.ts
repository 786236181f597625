// A saved piece on one line, and the name it is offered.
import { titleMatchScore } from '../mentions/titleMatch.ts'
import type { Snippet, SnippetBody, SnippetQuery } from '../records/snippet.ts'

const many = (count: number, what: string) => `${count} ${what}${count === 1 ? '' : 's'}`

export function summarizeSnippetBody(body: SnippetBody): string {
  switch (body.kind) {
    case 'doc': {
      const text = body.text.replace(/\s+/g, ' ').trim()
      if (text) return text.length > 120 ? `${text.slice(0, 117)}…` : text
      return body.content.length ? `${many(body.content.length, 'block')}, no text` : 'Empty'
    }
    case 'widget':
      return `${body.title.trim() || 'Untitled widget'} · ${body.widgetKind}`
    case 'sheet':
      return body.rows.length
        ? `${body.rows.length} × ${body.rows.reduce((longest, row) => Math.max(longest, row.length), 0)} cells`
        : 'Empty'
    case 'slide':
    case 'design':
      return body.elements.length ? many(body.elements.length, 'element') : 'Empty'
    case 'diagram':
      return body.nodes.length || body.edges.length
        ? `${many(body.nodes.length, 'shape')}, ${many(body.edges.length, 'connector')}`
        : 'Empty'
    case 'draw':
      return body.objects.length ? many(body.objects.length, 'object') : 'Empty'
  }
}

/** A first line, short enough for a name and without the signs at its ends. */
export function nameFromText(text: string): string {
  const line = text
    .split('\n')
    .map((one) => one.replace(/^#+\s*/, '').trim())
    .find(Boolean)
  if (!line) return ''
  const short = line.length > 60 ? line.slice(0, 57).replace(/\s+\S*$/, '') : line
  return short.replace(/[\s:.,;]+$/, '') || short
}

export function suggestCellsSnippetName({ rows }: Extract<SnippetBody, { kind: 'sheet' }>): string {
  const first = rows.flat().find((text) => text.trim() && !text.trim().startsWith('='))
  const width = rows.reduce((longest, row) => Math.max(longest, row.length), 0)
  return (first && nameFromText(first)) || (rows.length === 1 && width === 1 ? 'Cell' : `${rows.length} × ${width} cells`)
}

/** As the library searches: words of texts count, what stands in cells and shapes does not. */
export function matchesQuery(
  { kind, scope, name, description, tags, body }: Snippet,
  { kinds, scope: wanted, search = '' }: SnippetQuery,
): boolean {
  if ((kinds && !kinds.includes(kind)) || (wanted && scope !== wanted)) return false
  return titleMatchScore([name, description, ...tags, body.kind === 'doc' ? body.text : ''].join(' '), search) > 0
}
