// The one list of editor extensions: documents, pages and notes all know the same nodes and marks, also where a surface cannot make them.
// Load this module when an editor is first shown; nothing that draws the window may import it.
import { type AnyExtension, flattenExtensions, InputRule } from '@tiptap/core'
import { Highlight } from '@tiptap/extension-highlight'
import { OrderedList, TaskItem, TaskList } from '@tiptap/extension-list'
import { Subscript } from '@tiptap/extension-subscript'
import { Superscript } from '@tiptap/extension-superscript'
import { TableKit } from '@tiptap/extension-table'
import { TextAlign } from '@tiptap/extension-text-align'
import { FontFamily, FontSize, LineHeight, TextStyle } from '@tiptap/extension-text-style'
import { Placeholder } from '@tiptap/extensions'
import type { Selection } from '@tiptap/pm/state'
import { StarterKit } from '@tiptap/starter-kit'
import { common, createLowlight } from 'lowlight'
import { alignedRows } from './alignedRows.ts'
import { cellShading } from './cellShading.ts'
import { ChosenCells } from './chosenCells.ts'
import { ChosenLook } from './chosenLook.ts'
import { ColouredCode } from './colouredCode.ts'
import { FootnoteNode, OfficeEmbed, SnippetEmbed, TableOfContents, WidgetEmbed } from './embeds.ts'
import { headerRepeat } from './headerRepeat.ts'
import { HeardCaret } from './heardCaret.ts'
import { Ink } from './ink.ts'
import { withMarkdownForm } from './markdownForm.ts'
import { MarkedTables } from './markedTables.ts'
import { OvertypedComment } from './overtypedComment.ts'
import { PastedEnd } from './pastedEnd.ts'
import { pastedMarkdown, textAsMarkdown } from './pastedMarkdown.ts'
import { pastedRows } from './pastedRows.ts'
import { PastedTable } from './pastedTable.ts'
import { PasteStep } from './pasteStep.ts'
import { Picture } from './picture.ts'
import { redoKey } from './redoKey.ts'
import { CommentMark, DeletionMark, InsertionMark, SuggestedBlocks } from './reviewMarks.ts'
import { taskInput } from './taskInput.ts'
import { withTypedMarks } from './typedMarks.ts'
import { UnknownBlock, UnknownInline, UnknownMark } from './unknownParts.ts'
import { wholeBlocks } from './wholeBlocks.ts'

export interface RichTextOptions {
  /** False for previews, which still know every node and mark. */
  interactive?: boolean
  placeholder?: string
  /** A live document brings its own history of steps. */
  ownHistory?: boolean
  /** Whether a single line feed of Markdown text begins a new line. */
  breaks?: boolean
  /** For texts that have no place to keep the width of a column. */
  fixedColumns?: boolean
  /** Stand in for extensions of the same name, or come on top: views of embeds, commands, review tools, live editing. */
  more?: readonly AnyExtension[]
}

export const PLACEHOLDER = 'Write something, press "/" for commands, or use Ask AI…'

type Lowlight = ReturnType<typeof createLowlight>
let colours: Lowlight | undefined
/** Learns its languages with the first block of code: most texts have none. */
const lowlight = Object.fromEntries(
  (['highlight', 'highlightAuto', 'listLanguages', 'registered'] as const).map((name) => [
    name,
    (...given: never[]) => {
      colours ??= createLowlight(common)
      return (colours[name] as (...all: never[]) => unknown)(...given)
    },
  ]),
)

/** The library works out an extension's options at every reading, thousands of times for one editor. They never change here. */
function settle(extension: AnyExtension): AnyExtension {
  Object.defineProperty(extension, 'options', { value: extension.options })
  return extension
}

const built = new Map<string, readonly AnyExtension[]>()

export function buildDocEditorExtensions({ more = [], ...options }: RichTextOptions = {}): AnyExtension[] {
  const key = JSON.stringify(options)
  const base = built.get(key) ?? listParts(options).map(settle)
  built.set(key, base)
  const replaced = new Set(more.map(({ name }) => name))
  return [...base.filter(({ name }) => !replaced.has(name)), ...more]
}

/** A number begins a list where it is the first, or goes on with the one before: "12. March" is a date. */
function isCounted({ $from }: Selection, number: number): boolean {
  if (number === 1) return true
  const before = $from.node(-1).content.content.slice(0, $from.index(-1))
  const list = before.findLast(({ type }) => type.name === 'orderedList')
  return list !== undefined && Number(list.attrs.start ?? 1) + list.childCount === number
}

const countedList = OrderedList.extend({
  // It reads pasted text by itself, and makes a list of "5. May" in the middle of a sentence.
  addProseMirrorPlugins: () => [],
  addInputRules() {
    return (this.parent?.() ?? []).map(
      (rule) =>
        new InputRule({
          ...rule,
          handler: (typed) => (isCounted(typed.state.selection, Number(typed.match[1])) ? rule.handler(typed) : null),
        }),
    )
  },
})

const KITS: ReadonlySet<string> = new Set(['starterKit', 'tableKit'])

/** The kits taken apart, so that each of their parts can be settled. What other extensions bring along, they go on bringing. */
function listParts(options: Omit<RichTextOptions, 'more'>): AnyExtension[] {
  const parts = flattenExtensions(listExtensions(options)).filter(({ name }) => !KITS.has(name))
  const brought = new Set(parts.flatMap((part) => flattenExtensions([part]).slice(1)).map(({ name }) => name))
  return parts
    .filter(({ name }) => !brought.has(name))
    .map(withMarkdownForm)
    .map(withTypedMarks)
}

function listExtensions(options: Omit<RichTextOptions, 'more'>): AnyExtension[] {
  const { interactive = true, placeholder = PLACEHOLDER, ownHistory = false, breaks = true, fixedColumns = false } = options
  return [
    StarterKit.configure({
      codeBlock: false,
      orderedList: false,
      heading: { levels: [1, 2, 3, 4, 5, 6] },
      ...(ownHistory && { undoRedo: false }),
      link: {
        openOnClick: false,
        autolink: true,
        HTMLAttributes: { rel: 'noopener noreferrer', target: '_blank' },
        isAllowedUri: (address, { defaultValidate }) => address.startsWith('ombrix://') || defaultValidate(address),
      },
    }),
    countedList,
    TextStyle,
    Ink,
    FontFamily,
    FontSize,
    Highlight.extend({ addKeyboardShortcuts: () => ({}) }).configure({ multicolor: true }),
    TextAlign.configure({ types: ['heading', 'paragraph', 'image'] }),
    // Its key opens the settings.
    Subscript.extend({ addKeyboardShortcuts: () => ({}) }),
    Superscript,
    TableKit.configure({ table: { resizable: interactive && !fixedColumns } }),
    alignedRows,
    headerRepeat,
    cellShading,
    LineHeight.configure({ types: ['paragraph'] }),
    TaskList,
    TaskItem.configure({ nested: true }),
    ...(interactive ? [taskInput] : []),
    ColouredCode.configure({ lowlight }),
    textAsMarkdown(breaks),
    CommentMark,
    InsertionMark,
    DeletionMark,
    SuggestedBlocks,
    WidgetEmbed,
    OfficeEmbed,
    SnippetEmbed,
    TableOfContents,
    FootnoteNode,
    UnknownBlock,
    UnknownInline,
    UnknownMark,
    Picture,
    ...(interactive
      ? [
          Placeholder.configure({ placeholder, showOnlyWhenEditable: false }),
          pastedMarkdown,
          PastedEnd,
          pastedRows,
          PastedTable,
          PasteStep,
          HeardCaret,
          ChosenCells,
          MarkedTables,
          ChosenLook,
          OvertypedComment,
          redoKey,
          wholeBlocks,
        ]
      : []),
  ]
}
