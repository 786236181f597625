// Foreign markup as nodes of our own rich text. Loads the editor's schema: import it only when there is markup to read.
import { getSchema } from '@tiptap/core'
import { DOMParser as NodeParser, type Schema } from '@tiptap/pm/model'
import type { DocNode } from '../../../../shared/interchange/forms.ts'
import { buildDocEditorExtensions } from '../richText/extensions.ts'
import { sanitizeHtml } from '../services/sanitizeHtml.ts'

let schema: Schema | undefined

/** Browsers and office programs end a copy with breaks that nobody sees. */
const isEmptyParagraph = ({ type, content = [] }: DocNode) => type === 'paragraph' && content.every((one) => one.type === 'hardBreak')

/** Empty lines and tabs stay where they are part of a text's look, as in a letter. */
export function htmlToNodes(html: string, { keepEmpty = false } = {}): DocNode[] {
  schema ??= getSchema(buildDocEditorExtensions({ interactive: false }))
  const { body } = new DOMParser().parseFromString(sanitizeHtml(html), 'text/html')
  const tree = NodeParser.fromSchema(schema).parse(body, { preserveWhitespace: keepEmpty }).toJSON() as DocNode
  return (tree.content ?? []).filter((node) => keepEmpty || !isEmptyParagraph(node))
}
