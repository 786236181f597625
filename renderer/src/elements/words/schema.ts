// Words of text boxes and shapes as a document that can be typed in, and back. Each field of a run is a mark, so that nothing of it
// gets lost on the way.
import { Fragment, type Mark, type Node, Schema } from '@tiptap/pm/model'
import type { Paragraph, TextRun } from '../../../../shared/slides/types.ts'

export type RunLook = Partial<Omit<TextRun, 'text'>>
export type LineLook = Omit<Paragraph, 'runs'>

/** The first ones stand around the later ones: a line below words has their colour and grows with them. */
const LOOKS = ['fontSize', 'color', 'bold', 'italic', 'underline'] as const satisfies readonly (keyof RunLook)[]
type Look = (typeof LOOKS)[number]

const STYLES: Readonly<Record<Look, (value: never) => string>> = {
  fontSize: (size: number) => `font-size: ${size}px`,
  color: (color: string) => `color: ${color}`,
  bold: () => 'font-weight: 700',
  italic: () => 'font-style: italic',
  underline: () => 'text-decoration: underline',
}
/** What people copy from elsewhere comes without its colours and sizes: it is to look like the words around it. */
const FOREIGN: Readonly<Partial<Record<Look, readonly object[]>>> = {
  bold: [{ tag: 'b' }, { tag: 'strong' }, { style: 'font-weight', getAttrs: (weight: string) => /^(?:bold|[6-9]00)/.test(weight) && null }],
  italic: [{ tag: 'i' }, { tag: 'em' }, { style: 'font-style=italic' }],
  underline: [{ tag: 'u' }, { style: 'text-decoration=underline' }],
}
const OWN = 'data-run-look'

const markOf = (look: Look) => ({
  attrs: { value: { default: true } },
  toDOM: ({ attrs: { value } }: Mark) =>
    ['span', { style: STYLES[look](value as never), [OWN]: look, 'data-value': JSON.stringify(value) }, 0] as const,
  parseDOM: [
    { tag: `span[${OWN}="${look}"]`, getAttrs: (span: HTMLElement) => ({ value: readValue(span.dataset.value) }) },
    ...(FOREIGN[look] ?? []),
  ],
})
function readValue(text = 'true'): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return true
  }
}

const SIDES = { left: 'start', center: 'center', right: 'end', justify: 'start' } as const
function listOf(line: Element): LineLook {
  let bulletLevel = 0
  for (let item = line.closest('li')?.parentElement?.closest('li'); item; item = item.parentElement?.closest('li')) bulletLevel++
  return { listStyle: line.closest('ol, ul')?.tagName === 'OL' ? 'number' : 'bullet', ...(bulletLevel && { bulletLevel }) }
}

export const wordsSchema = new Schema({
  nodes: {
    doc: { content: 'line+' },
    line: {
      content: 'text*',
      whitespace: 'pre',
      /** `empty`: how the next words look while there are none. */
      attrs: { look: { default: {} }, empty: { default: {} } },
      parseDOM: [
        { tag: 'p[data-line]', getAttrs: (line: HTMLElement) => ({ look: readValue(line.dataset.line) }) },
        { tag: 'li > p', getAttrs: (line: HTMLElement) => ({ look: listOf(line) }) },
        { tag: 'li', getAttrs: (line: HTMLElement) => !line.querySelector('p') && { look: listOf(line) } },
        { tag: 'p, h1, h2, h3, h4, h5, h6, td, th, pre' },
      ],
      toDOM({ attrs }) {
        const { align = 'left', bulletLevel = 0 } = attrs.look as LineLook
        const indent = bulletLevel ? `; --level: ${bulletLevel}` : ''
        const line = { style: `justify-content: ${SIDES[align]}${indent}`, 'data-line': JSON.stringify(attrs.look) }
        return ['p', line, ['span', { style: `text-align: ${align}` }, 0]]
      },
    },
    text: {},
  },
  marks: Object.fromEntries(LOOKS.map((look) => [look, markOf(look)])) as unknown as Record<Look, object>,
})

export const marksOf = (look: RunLook): Mark[] =>
  LOOKS.flatMap((name) => (look[name] ? [wordsSchema.marks[name].create({ value: look[name] })] : []))
export const lookOf = (marks: readonly Mark[]): RunLook => Object.fromEntries(marks.map(({ type, attrs }) => [type.name, attrs.value]))

export function docOf(paragraphs: readonly Paragraph[]): Node {
  const lines = (paragraphs.length ? paragraphs : [{ runs: [] }]).map(({ runs, ...look }) => {
    const texts = runs.flatMap(({ text, ...own }) => (text ? [wordsSchema.text(text, marksOf(own))] : []))
    const { text: _, ...empty } = runs[0] ?? { text: '' }
    return wordsSchema.nodes.line.create({ look, empty }, Fragment.fromArray(texts))
  })
  return wordsSchema.nodes.doc.create(null, lines)
}

export function paragraphsOf(doc: Node): Paragraph[] {
  return doc.children.map((line) => {
    const runs = line.children.map(({ text = '', marks }): TextRun => ({ text, ...lookOf(marks) }))
    return { ...(line.attrs.look as LineLook), runs: runs.length ? runs : [{ text: '', ...(line.attrs.empty as RunLook) }] }
  })
}
