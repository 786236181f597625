// Markdown in and out of editors, and pasted plain text read as Markdown.
import { type Editor, Extension, type JSONContent } from '@tiptap/core'
import { areOrderedListMarkersSequential } from '@tiptap/extension-list'
import { Markdown, type MarkdownManager } from '@tiptap/markdown'
import { DOMSerializer, type Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey } from '@tiptap/pm/state'
import type { DocNode } from '../../../../shared/interchange/forms.ts'
import { copiedTextOfNodes } from '../../../../shared/interchange/nodes.ts'
import { type DocTree, prepareTree } from './body.ts'
import { createMarkdownReader, markdownSections } from './markdownReader.ts'

/** The parser is made when it is first needed: a text that is stored as a tree may never ask for it. */
export const textAsMarkdown = (breaks: boolean) =>
  Markdown.extend({
    addStorage: () => ({ manager: undefined as unknown as MarkdownManager }),
    onBeforeCreate() {
      const { editor, options } = this
      let manager: MarkdownManager | undefined
      Object.defineProperty(editor, 'markdown', {
        get: () => {
          manager ??= createMarkdownReader({ ...options, extensions: editor.extensionManager.baseExtensions })
          return manager
        },
      })
      editor.getMarkdown = () => editor.markdown?.serialize(editor.getJSON()) ?? ''
    },
  }).configure({ markedOptions: { gfm: true, breaks } })

/** The parser needs seconds for thousands of marks that nothing closes, and compares those of one run of text with each other. */
const MOST_MARKS = 3000
const RUNS = /\n(?=[ \t]*(?:[-+*>#|\n]|\d+[.)]|$))/
export const isReadable = (text: string) =>
  !text.split(RUNS).some((run) => run.length > MOST_MARKS && run.split(/[*_~]/).length > MOST_MARKS)

const plainParagraphs = (text: string): JSONContent[] =>
  text.split(/\r?\n/).map((line) => ({ type: 'paragraph', ...(line && { content: [{ type: 'text', text: line }] }) }))

const wordsOf = ({ text, content = [] }: JSONContent): string => text ?? content.map(wordsOf).join(content[0]?.type === 'text' ? '' : '\n')

/** Never fails: what cannot be read as Markdown stays plain text. */
export function readMarkdown(editor: Editor, text: string): DocTree {
  let content: JSONContent[] | undefined
  try {
    // The parser takes a blank behind the mark of an empty first item for words.
    const written = text.replace(/(^|\n[ \t]*\n)([ \t]*[-+*])[ \t]+(?=\n|$)/g, '$1$2')
    content = isReadable(text) ? editor.markdown?.parse(written).content : undefined
  } catch {
    content = undefined
  }
  const tree = prepareTree({ type: 'doc', content: content ?? plainParagraphs(text) }, editor.schema)
  // A part that is kept aside would be missing from the Markdown written next.
  return {
    ...tree,
    content: tree.content?.flatMap((part) => (part.type === 'unknownBlock' ? plainParagraphs(wordsOf(part.attrs?.part)) : part)),
  }
}

/** Whether reading it as Markdown would make anything of it: other text is pasted by the editor itself. */
const hasMarkdown = (text: string) =>
  /^\s{0,3}(?:#{1,6}\s|[-*+]\s|\d+[.)]\s|>\s|```|\|.*\||(?:-{3,}|\*{3,})\s*$)/m.test(text) ||
  /\*\*\S|__\S|`[^`\n]+`|\[[^\]\n]+\]\([^)\n]+\)|~~\S|(?:^|\s)[*_]\S[^\n]*\S[*_](?=\s|$|[.,;:!?])/m.test(text)

/** `next`: what the list before it would go on with. */
const countsUp = (marks: string[], next: number) =>
  marks.every((mark) => mark === '1') || ((marks.length > 1 || Number(marks[0]) === next) && areOrderedListMarkersSequential(marks))

const OTHER_MARK = /^ {0,3}(?:#{1,6} |[-*+>] |`{3}|~{3}|-{3,}\s*$)/
/** What does not count is no list, which would give "12. March" and "3. November" other numbers. */
function withOwnNumbers(text: string): string {
  const lines = text.split('\n')
  let items: { at: number; mark: string }[] = []
  let indent = 0
  let next = 1
  let isInCode = false
  const end = () => {
    const marks = items.map(({ mark }) => mark)
    if (!countsUp(marks, next)) for (const { at } of items) lines[at] = lines[at]?.replace(/\d+/, '$&\\') ?? ''
    else if (marks.length) next = Number(marks[0]) + marks.length
    items = []
  }
  for (const [at, line] of lines.entries()) {
    if (/^ {0,3}(?:`{3}|~{3})/.test(line)) isInCode = !isInCode
    if (isInCode) continue
    const before = lines[at - 1] ?? ''
    const isBehindWords = !!before.trim() && !OTHER_MARK.test(before)
    const [, blanks = '', mark] = /^( {0,3})(\d{1,9})[.)][ \t]/.exec(line) ?? []
    if (mark && !items.length) {
      // Any other number goes on with the paragraph above it.
      if (mark !== '1' && isBehindWords) continue
      indent = blanks.length
      items = [{ at, mark }]
    } else if (mark && blanks.length < indent + 2) items.push({ at, mark })
    else if (/^\S/.test(line) && (!isBehindWords || OTHER_MARK.test(line))) end()
  }
  end()
  return lines.join('\n')
}

const LINES_AT_ONCE = 500
/** Pasted text as blocks, in parts that are each read in a moment. */
export function* readPastedText(editor: Editor, text: string): Generator<Fragment> {
  const { schema } = editor
  const written = withOwnNumbers(text)
  if (hasMarkdown(written)) for (const part of markdownSections(written)) yield schema.nodeFromJSON(readMarkdown(editor, part)).content
  else {
    const lines = plainParagraphs(text)
    for (let at = 0; at < lines.length; at += LINES_AT_ONCE)
      yield schema.nodeFromJSON({ type: 'doc', content: lines.slice(at, at + LINES_AT_ONCE) }).content
  }
}

/** An item, a heading or a quote, and nothing else. */
function isMarkedLine({ childCount, firstChild }: Fragment): boolean {
  let line = childCount === 1 && firstChild?.type.name !== 'paragraph' ? firstChild : null
  while (line && !line.isTextblock) line = line.childCount === 1 ? line.firstChild : null
  return line !== null
}
/** Those that are chosen go. */
function hasWordsAround({ pos, parent }: ResolvedPos, { selection: { $from, $to } }: EditorState): boolean {
  const chosen = pos === $from.pos && $from.sameParent($to) ? $to.pos - pos : 0
  return parent.isTextblock && parent.content.size > chosen
}
/** Among other words the sign is one of them, as in "5. May" or "- 3 °C". */
const withoutMark = (text: string) => text.replace(/^\s*(?:\d+(?=[.)]\s)|(?=(?:[-+*>]|#{1,6})\s))/, '$&\\')

/** Blocks from which on the library no longer looks through every pasted word again, once for each kind of mark. */
const MANY_BLOCKS = 500

export const pastedMarkdown = Extension.create({
  name: 'pastedMarkdown',
  // Before the library's own text of a copy, which puts every cell of a table on a line of its own.
  priority: 200,
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        key: new PluginKey('pastedMarkdown'),
        props: {
          handlePaste(view, event, slice) {
            if (slice.content.childCount < MANY_BLOCKS || event.clipboardData?.getData('text/html')) return false
            view.dispatch(view.state.tr.replaceSelection(slice).scrollIntoView().setMeta('paste', true))
            return true
          },
          clipboardTextSerializer: ({ content }) => copiedTextOfNodes((content.toJSON() ?? []) as DocNode[]),
          clipboardTextParser(text, $at, isPlain, { state }) {
            const read = (given: string) => {
              const written = withOwnNumbers(given)
              const tree =
                !isPlain && hasMarkdown(written) ? readMarkdown(editor, written) : { type: 'doc', content: plainParagraphs(text) }
              return editor.schema.nodeFromJSON(tree).content
            }
            const content = read(text)
            return Slice.maxOpen(isMarkedLine(content) && hasWordsAround($at, state) ? read(withoutMark(text)) : content)
          },
        },
      }),
    ]
  },
})

/** The document as markup, for exports. For the empty lines at its end, which the editor adds to write on, paper would have one more page. */
export function editorMarkup(editor: Editor, { content } = editor.state.doc): string {
  let text = content
  for (let end = text.lastChild; text.childCount > 1 && end?.type.name === 'paragraph' && !end.childCount; end = text.lastChild)
    text = text.cut(0, text.size - end.nodeSize)
  const inert = document.implementation.createHTMLDocument('')
  const holder = inert.createElement('div')
  holder.append(DOMSerializer.fromSchema(editor.schema).serializeFragment(text, { document: inert }))
  return holder.innerHTML
}
