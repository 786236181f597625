// A work widget in the forms of other places.
import { markdownToNodes } from '../../markdown/markdownToPage.ts'
import { mentionsInWords } from '../../mentions/mentions.ts'
import { isObject, parseJson } from '../../records/common.ts'
import type { SnippetBody } from '../../records/snippet.ts'
import { type ClipboardForm, type DocNode, form, normaliseLines } from '../forms.ts'
import { joinLosses } from '../losses.ts'
import { rowsOfNodes } from '../nodes.ts'
import { docForms } from './docForms.ts'

type WidgetBody = Pick<Extract<SnippetBody, { kind: 'widget' }>, 'widgetKind' | 'title' | 'content'>

function nodesOfPage(content: string): DocNode[] {
  const value = parseJson(content)
  const tree = isObject(value) && isObject(value.doc) ? value.doc : value
  return isObject(tree) && Array.isArray(tree.content) ? (tree.content as DocNode[]) : []
}

const BOLD = /\*\*(\S(?:.*?\S)?)\*\*/
const ITEM = /^\s*(?:[-*+•]\s+)?\[([ xX])\]\s+(.+)$|^\s*[-*+•]\s+(.+)$/

function wordsOf(line: string): DocNode[] {
  // Every second part stood between stars.
  return line.split(BOLD).flatMap((text, at): DocNode[] => {
    if (!text) return []
    return [{ type: 'text', text, ...(at % 2 === 1 && { marks: [{ type: 'bold' }] }) }]
  })
}

/** The few marks that a sticky shows as such: bold words, points and boxes to tick. All other signs are words. */
function nodesOfSticky(text: string): DocNode[] {
  const nodes: DocNode[] = []
  for (const line of text.split('\n')) {
    const [, box, task, point] = ITEM.exec(line) ?? []
    const words = wordsOf(task ?? point ?? line)
    const paragraph: DocNode = { type: 'paragraph', ...(words.length && { content: words }) }
    if (!task && !point) {
      nodes.push(paragraph)
      continue
    }
    const type = task ? 'taskList' : 'bulletList'
    const item: DocNode = task
      ? { type: 'taskItem', attrs: { checked: box !== ' ' }, content: [paragraph] }
      : { type: 'listItem', content: [paragraph] }
    const last = nodes.at(-1)
    if (last?.type === type) last.content?.push(item)
    else nodes.push({ type, content: [item] })
  }
  return nodes
}

/** Without the widget itself. */
export function widgetTextForms({ widgetKind, title, content }: WidgetBody): ClipboardForm[] {
  if (!content.trim()) return []
  switch (widgetKind) {
    case 'sticky': {
      const text = normaliseLines(mentionsInWords(content)).trim()
      const nodes = nodesOfSticky(text)
      return [form('docNodes', nodes), form('text', text), form('rows', { rows: rowsOfNodes(nodes), header: false })]
    }
    case 'note':
    case 'markdown': {
      // In a note each line stands by itself, where Markdown would join them.
      const read = widgetKind === 'note' ? content.replace(/\r?\n/g, '  \n') : content
      return docForms(markdownToNodes(read) as DocNode[]).map((one) => (one.kind === 'markdown' ? form('markdown', content) : one))
    }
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
