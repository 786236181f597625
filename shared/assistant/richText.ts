// A page as the model describes it, as a rich-text document.
import { isObject } from '../records/common.ts'
import { readText } from './readText.ts'

export interface RichTextNode {
  type: string
  text?: string
  attrs?: Record<string, unknown>
  content?: RichTextNode[]
}
const textNode = (text: string): RichTextNode[] => (text ? [{ type: 'text', text }] : [])

/** A heading for each section, then a paragraph for each part of its body between blank lines. */
export function sectionsToTiptap(sections: readonly unknown[]): RichTextNode {
  const content = sections.flatMap((section): RichTextNode[] => {
    const { heading, body } = isObject(section) ? section : { heading: '', body: section }
    const title = readText(heading).trim()
    const paragraphs = readText(body)
      .split(/\n{2,}/)
      .map((part) => part.trim())
      .filter((part) => part)
    return [
      ...(title ? [{ type: 'heading', attrs: { level: 2 }, content: textNode(title) }] : []),
      ...paragraphs.map((part) => ({ type: 'paragraph', content: textNode(part) })),
    ]
  })
  return { type: 'doc', content }
}
