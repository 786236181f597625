// A page as the model describes it, as a rich-text document.
import { markdownToNodes } from '../markdown/markdownToPage.ts'
import { isObject } from '../records/common.ts'
import { readText } from './readText.ts'

export interface RichTextNode {
  type: string
  text?: string
  attrs?: Record<string, unknown>
  content?: RichTextNode[]
}
const textNode = (text: string): RichTextNode[] => (text ? [{ type: 'text', text }] : [])

/** A heading for each section, then its body, in which models write Markdown. */
export function sectionsToTiptap(sections: readonly unknown[]): RichTextNode {
  const content = sections.flatMap((section): RichTextNode[] => {
    const { heading, body } = isObject(section) ? section : { heading: '', body: section }
    const title = readText(heading).trim()
    return [...(title ? [{ type: 'heading', attrs: { level: 2 }, content: textNode(title) }] : []), ...markdownToNodes(readText(body))]
  })
  return { type: 'doc', content }
}
