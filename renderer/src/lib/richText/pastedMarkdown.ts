// Markdown in and out of editors, and pasted plain text read as Markdown.
import { type Editor, Extension, type JSONContent } from '@tiptap/core'
import { Markdown, MarkdownManager } from '@tiptap/markdown'
import { DOMSerializer, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { type DocTree, prepareTree } from './body.ts'

/** The parser is made when it is first needed: a text that is stored as a tree may never ask for it. */
export const textAsMarkdown = (breaks: boolean) =>
  Markdown.extend({
    addStorage: () => ({ manager: undefined as unknown as MarkdownManager }),
    onBeforeCreate() {
      const { editor, options } = this
      let manager: MarkdownManager | undefined
      Object.defineProperty(editor, 'markdown', {
        get: () => {
          manager ??= new MarkdownManager({ ...options, extensions: editor.extensionManager.baseExtensions })
          return manager
        },
      })
      editor.getMarkdown = () => editor.markdown?.serialize(editor.getJSON()) ?? ''
    },
  }).configure({ markedOptions: { gfm: true, breaks } })

/** The parser needs seconds for very long paragraphs of odd characters. */
const LONGEST = 10_000
export const isReadable = (text: string) => !text.split(/\n\s*\n/).some((paragraph) => paragraph.length > LONGEST)

const plainParagraphs = (text: string): JSONContent[] =>
  text.split(/\r?\n/).map((line) => ({ type: 'paragraph', ...(line && { content: [{ type: 'text', text: line }] }) }))

/** Never fails: what cannot be read as Markdown stays plain text. */
export function readMarkdown(editor: Editor, text: string): DocTree {
  let content: JSONContent[] | undefined
  try {
    content = isReadable(text) ? editor.markdown?.parse(text).content : undefined
  } catch {
    content = undefined
  }
  return prepareTree({ type: 'doc', content: content ?? plainParagraphs(text) }, editor.schema)
}

/** Whether reading it as Markdown would make anything of it: other text is pasted by the editor itself. */
const hasMarkdown = (text: string) =>
  /^\s{0,3}(?:#{1,6}\s|[-*+]\s|\d+[.)]\s|>\s|```|\|.*\||(?:-{3,}|\*{3,})\s*$)/m.test(text) ||
  /\*\*\S|__\S|`[^`\n]+`|\[[^\]\n]+\]\([^)\n]+\)|~~\S|(?:^|\s)[*_]\S[^\n]*\S[*_](?=\s|$|[.,;:!?])/m.test(text)

export const pastedMarkdown = Extension.create({
  name: 'pastedMarkdown',
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        key: new PluginKey('pastedMarkdown'),
        props: {
          clipboardTextParser(text, _context, isPlain) {
            const tree = !isPlain && hasMarkdown(text) ? readMarkdown(editor, text) : { type: 'doc', content: plainParagraphs(text) }
            return Slice.maxOpen(editor.schema.nodeFromJSON(tree).content)
          },
        },
      }),
    ]
  },
})

/** The document as markup, for exports. */
export function editorMarkup(editor: Editor): string {
  const holder = document.implementation.createHTMLDocument('').createElement('div')
  holder.append(DOMSerializer.fromSchema(editor.schema).serializeFragment(editor.state.doc.content))
  return holder.innerHTML
}
