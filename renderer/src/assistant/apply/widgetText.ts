// Text written into a widget, as its kind keeps text.

import { thingsIn } from '../../../../shared/markdown/footnotes.ts'
import { markdownToNodes } from '../../../../shared/markdown/markdownToPage.ts'
import type { PageNode } from '../../../../shared/markdown/pageText.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { appendToWidgetText } from '../../../../shared/widgetContent/text.ts'
import { bodyWithTree, emptyTree, treeOfBody } from '../../lib/richText/body.ts'

export type TextOperation = 'replace' | 'append' | 'prepend'

const isEmptyParagraph = (node: unknown) =>
  isObject(node) && node.type === 'paragraph' && !(Array.isArray(node.content) && node.content.length)

export function joinBlocks<T>(old: readonly T[], added: readonly T[], operation: TextOperation): T[] {
  if (operation === 'replace') return [...added]
  if (operation === 'prepend') return [...added, ...old]
  // The empty line that editors keep at the end would stand as a gap between the two.
  return [...old.slice(0, old.findLastIndex((node) => !isEmptyParagraph(node)) + 1), ...added]
}

function intoPage(content: string, text: string, operation: TextOperation): string | null {
  const tree = treeOfBody(content)
  // A page of an older form is read by its editor alone.
  if (content.trim() && !tree) return null
  const old = (tree?.content ?? []).filter((node, _at, all) => !(all.length === 1 && isEmptyParagraph(node)))
  const kept = operation === 'replace' ? thingsIn(old as PageNode[]) : []
  const next = { ...(tree ?? emptyTree()), content: joinBlocks(old, [...markdownToNodes(text), ...kept], operation) }
  return JSON.stringify(bodyWithTree(parseJson(content), next))
}

const before = (old: string, text: string) => (old ? `${text}${text.endsWith('\n') ? '' : '\n'}${old}` : text)

/** null: a widget of that kind takes no text. */
export function writeText(kind: string, content: string, text: string, operation: TextOperation): string | null {
  if (kind === 'page') return intoPage(content, text, operation)
  if (operation !== 'prepend') return appendToWidgetText(kind, content, text, operation)
  if (kind !== 'card') return appendToWidgetText(kind, content, before(content, text), 'replace')
  const card = parseJson(content)
  const body = isObject(card) ? (typeof card.body === 'string' ? card.body : '') : content
  return appendToWidgetText(kind, content, before(body, text), 'replace')
}

const TASK = /^(\s*[-*]\s+)\[[ xX]\](\s+.*)$/
const BULLET = /^(\s*[-*])\s+(.*)$/

/** Every task line that holds the words is ticked or opened; a plain list line becomes a task only while none has been changed. */
export function toggleTasks(content: string, words: string, checked: boolean): string {
  const wanted = words.trim().toLowerCase()
  const box = checked ? '[x]' : '[ ]'
  let changed = false
  const lines = content.split('\n').map((line) => {
    if (!line.toLowerCase().includes(wanted)) return line
    const [, lead, rest] = TASK.exec(line) ?? []
    if (lead && rest !== undefined) {
      changed = true
      return `${lead}${box}${rest}`
    }
    const [, mark, text] = BULLET.exec(line) ?? []
    if (changed || !mark) return line
    changed = true
    return `${mark} ${box} ${text}`
  })
  return lines.join('\n')
}

const wordsIn = (node: unknown): string => {
  if (!isObject(node)) return ''
  if (typeof node.text === 'string') return node.text
  return Array.isArray(node.content) ? node.content.map(wordsIn).join('') : ''
}
/** The same in a page, whose tasks are nodes of a tree. Unchanged when none of them holds the words. */
export function togglePageTasks(content: string, words: string, checked: boolean): string {
  const tree = treeOfBody(content)
  const wanted = words.trim().toLowerCase()
  if (!tree || !wanted) return content
  let changed = false
  const walk = <T>(node: T): T => {
    if (!isObject(node) || !Array.isArray(node.content)) return node
    // A list below a task has words of its own.
    const own =
      node.type === 'taskItem'
        ? wordsIn({ content: node.content.filter((child) => !isObject(child) || !/List$/.test(String(child.type))) })
        : ''
    const isMeant = node.type === 'taskItem' && own.toLowerCase().includes(wanted)
    const attrs = isObject(node.attrs) ? node.attrs : {}
    if (isMeant && attrs.checked !== checked) changed = true
    return { ...node, ...(isMeant && { attrs: { ...attrs, checked } }), content: node.content.map(walk) }
  }
  const next = walk(tree)
  return changed ? JSON.stringify(bodyWithTree(parseJson(content), next)) : content
}
