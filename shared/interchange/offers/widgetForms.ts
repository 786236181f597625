// A work widget in the forms of other places.
import { markdownToNodes } from '../../markdown/markdownToPage.ts'
import { isObject, parseJson } from '../../records/common.ts'
import type { SnippetBody } from '../../records/snippet.ts'
import { type ClipboardForm, type DocNode, form, normaliseLines, paragraphNode } from '../forms.ts'
import { joinLosses } from '../losses.ts'
import { docForms } from './docForms.ts'

type WidgetBody = Pick<Extract<SnippetBody, { kind: 'widget' }>, 'widgetKind' | 'title' | 'content'>

function nodesOfPage(content: string): DocNode[] {
  const value = parseJson(content)
  const tree = isObject(value) && isObject(value.doc) ? value.doc : value
  return isObject(tree) && Array.isArray(tree.content) ? (tree.content as DocNode[]) : []
}

/** Without the widget itself. */
export function widgetTextForms({ widgetKind, title, content }: WidgetBody): ClipboardForm[] {
  if (!content.trim()) return []
  switch (widgetKind) {
    case 'sticky': {
      const text = normaliseLines(content).trim()
      const rows = text.split('\n').flatMap((line) => (line.trim() ? [[line.trim()]] : []))
      return [form('docNodes', text.split('\n').map(paragraphNode)), form('text', text), form('rows', { rows, header: false })]
    }
    case 'note':
    case 'markdown':
      return docForms(markdownToNodes(content) as DocNode[]).map((one) => (one.kind === 'markdown' ? form('markdown', content) : one))
    case 'page':
      return docForms(nodesOfPage(content))
    case 'image':
      return [form('image', { src: content.trim(), ...(title.trim() && { alt: title.trim() }) })]
    default:
      return []
  }
}

export const withLosses = (forms: readonly ClipboardForm[], losses: readonly string[]): ClipboardForm[] =>
  losses.length ? forms.map((one) => (one.kind === 'native' ? one : { ...one, lossy: joinLosses(losses, one.lossy) })) : [...forms]
