// Plain text and Markdown as the body of a page. Marks within a line stay as they were typed.

export interface DocBody {
  type: string
  attrs?: Record<string, unknown>
  content?: DocBody[]
  text?: string
}

const leaf = (text: string): DocBody[] | undefined => (text ? [{ type: 'text', text }] : undefined)
function block(type: string, text: string, attrs?: Record<string, unknown>): DocBody {
  const content = leaf(text)
  return { type, ...(attrs && { attrs }), ...(content && { content }) }
}
const paragraph = (text: string) => block('paragraph', text)

export function textToDocBody(text: string, isMarkdown: boolean): DocBody {
  const lines = text.replaceAll('\r\n', '\n').replaceAll('\r', '\n')
  const content = isMarkdown ? readMarkdown(lines.split('\n')) : readParagraphs(lines)
  return { type: 'doc', content: content.length ? content : [paragraph('')] }
}

const readParagraphs = (text: string): DocBody[] =>
  text
    .split(/\n{2,}/)
    .map((piece) => piece.replace(/\n+/g, ' ').trim())
    .filter(Boolean)
    .map(paragraph)

const TASK = /^-\s\[([ xX])\]\s+(.*)$/
const BULLET = /^[-*]\s+(.*)$/
const NUMBER = /^\d+\.\s+(.*)$/
const QUOTE = /^> (.*)$/
const FENCE = /^```/

const listItem = (text: string): DocBody => ({ type: 'listItem', content: [paragraph(text.trim())] })

function readMarkdown(lines: readonly string[]): DocBody[] {
  const blocks: DocBody[] = []
  let at = 0
  /** Every directly following line of this form. */
  const take = (form: RegExp): RegExpExecArray[] => {
    const found: RegExpExecArray[] = []
    for (let match = form.exec(lines[at] ?? ''); match && at < lines.length; match = form.exec(lines[at] ?? '')) {
      found.push(match)
      at++
    }
    return found
  }
  while (at < lines.length) {
    const line = lines[at] ?? ''
    const heading = /^(#{1,4})\s+(.+)$/.exec(line)
    if (heading) {
      blocks.push(block('heading', heading[2]?.trim() ?? '', { level: heading[1]?.length }))
      at++
    } else if (!line.trim()) at++
    else if (FENCE.test(line)) {
      const end = lines.findIndex((other, position) => position > at && FENCE.test(other))
      blocks.push(block('codeBlock', lines.slice(at + 1, end < 0 ? undefined : end).join('\n')))
      at = end < 0 ? lines.length : end + 1
    } else if (QUOTE.test(line)) {
      const text = take(QUOTE).map((match) => match[1])
      blocks.push({ type: 'blockquote', content: [paragraph(text.join(' '))] })
    } else if (TASK.test(line)) {
      const items = take(TASK).map(([, mark, text = '']) => ({
        type: 'taskItem',
        attrs: { checked: mark !== ' ' },
        content: [paragraph(text.trim())],
      }))
      blocks.push({ type: 'taskList', content: items })
    } else if (BULLET.test(line)) blocks.push({ type: 'bulletList', content: take(BULLET).map(([, text = '']) => listItem(text)) })
    else if (NUMBER.test(line)) blocks.push({ type: 'orderedList', content: take(NUMBER).map(([, text = '']) => listItem(text)) })
    else {
      const text = take(/^.*\S.*$/).map(([all]) => all.trim())
      blocks.push(paragraph(text.join(' ').trim()))
    }
  }
  return blocks
}
