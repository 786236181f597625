// The one list of editor extensions: documents, pages and notes all know the same nodes and marks, also where a surface cannot make them.
// Load this module when an editor is first shown; nothing that draws the window may import it.
import type { AnyExtension } from '@tiptap/core'
import { CodeBlockLowlight } from '@tiptap/extension-code-block-lowlight'
import { Highlight } from '@tiptap/extension-highlight'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import { Subscript } from '@tiptap/extension-subscript'
import { Superscript } from '@tiptap/extension-superscript'
import { TableKit } from '@tiptap/extension-table'
import { TextAlign } from '@tiptap/extension-text-align'
import { Color, FontFamily, FontSize, LineHeight, TextStyle } from '@tiptap/extension-text-style'
import { Placeholder } from '@tiptap/extensions'
import { StarterKit } from '@tiptap/starter-kit'
import { common, createLowlight } from 'lowlight'
import { FootnoteNode, OfficeEmbed, SnippetEmbed, TableOfContents, WidgetEmbed } from './embeds.ts'
import { headerRepeat } from './headerRepeat.ts'
import { pastedMarkdown, textAsMarkdown } from './pastedMarkdown.ts'
import { Picture } from './picture.ts'
import { CommentMark, DeletionMark, InsertionMark } from './reviewMarks.ts'
import { UnknownBlock, UnknownInline, UnknownMark } from './unknownParts.ts'

export interface RichTextOptions {
  /** False for previews, which still know every node and mark. */
  interactive?: boolean
  placeholder?: string
  /** A live document brings its own history of steps. */
  ownHistory?: boolean
  /** Whether a single line feed of Markdown text begins a new line. */
  breaks?: boolean
  /** Stand in for extensions of the same name, or come on top: views of embeds, commands, review tools, live editing. */
  more?: readonly AnyExtension[]
}

export const PLACEHOLDER = 'Write something, press "/" for commands, or use Ask AI…'

const lowlight = createLowlight(common)

export function buildDocEditorExtensions(options: RichTextOptions = {}): AnyExtension[] {
  const { interactive = true, placeholder = PLACEHOLDER, ownHistory = false, breaks = true, more = [] } = options
  const base: AnyExtension[] = [
    StarterKit.configure({
      codeBlock: false,
      heading: { levels: [1, 2, 3, 4, 5, 6] },
      ...(ownHistory && { undoRedo: false }),
      link: {
        openOnClick: false,
        autolink: true,
        HTMLAttributes: { rel: 'noopener noreferrer', target: '_blank' },
        isAllowedUri: (address, { defaultValidate }) => address.startsWith('ombrix://') || defaultValidate(address),
      },
    }),
    TextStyle,
    Color,
    FontFamily,
    FontSize,
    Highlight.extend({ addKeyboardShortcuts: () => ({}) }).configure({ multicolor: true }),
    TextAlign.configure({ types: ['heading', 'paragraph'] }),
    Subscript,
    Superscript,
    TableKit.configure({ table: { resizable: interactive } }),
    headerRepeat,
    LineHeight.configure({ types: ['paragraph'] }),
    TaskList,
    TaskItem.configure({ nested: true }),
    CodeBlockLowlight.configure({ lowlight }),
    textAsMarkdown(breaks),
    CommentMark,
    InsertionMark,
    DeletionMark,
    WidgetEmbed,
    OfficeEmbed,
    SnippetEmbed,
    TableOfContents,
    FootnoteNode,
    UnknownBlock,
    UnknownInline,
    UnknownMark,
    Picture,
    ...(interactive ? [Placeholder.configure({ placeholder, showOnlyWhenEditable: false }), pastedMarkdown] : []),
  ]
  const replaced = new Set(more.map(({ name }) => name))
  return [...base.filter(({ name }) => !replaced.has(name)), ...more]
}
