// "/" while typing offers blocks to insert. The menu itself is drawn by `SlashMenu`, which watches the state kept here.
import { type Editor, Extension, type Range } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { leaveWord } from '../../lib/richText/besideWords.ts'

/**
 * A hook may stay null: choosing its row then still removes the typed text and does nothing more.
 */
export interface SlashHooks {
  onInsertWidget: (() => void) | null
  onInsertDoc: (() => void) | null
  onInsertSnippet: (() => void) | null
}
export interface SlashCommandItem {
  title: string
  subtitle: string
  icon: string
  /** The range holds the typed "/" and what follows it. */
  command: (editor: Editor, range: Range) => unknown
}

/**
 * `from` stands before the "/" and `to` at the caret, so deleting the range clears all that was
 * typed. `query` leaves the "/" out.
 */
export interface SlashQuery extends Range {
  query: string
  /** The "/" continues a word, as in "and/or": then Enter stays a new line until a row is chosen. */
  isInWord: boolean
}
interface SlashStorage extends SlashHooks {
  query: SlashQuery | null
  watchers: Set<(query: SlashQuery | null) => void>
  /**
   * Returns true when it has used the key, which keeps the editor from handling it as well.
   */
  onKeyDown: ((event: KeyboardEvent) => boolean) | null
}

declare module '@tiptap/core' {
  interface Storage {
    slashCommand: SlashStorage
  }
}

/**
 * Returns a chain that has not run yet. The caller adds its own step and calls `run()`, so that
 * removing the typed text and putting in the block are one transaction.
 */
const at = (editor: Editor, range: Range) => editor.chain().focus().deleteRange(range)
/**
 * The typed text goes first, in a transaction of its own, because the hook gets neither the editor
 * nor the range and could not remove it.
 */
const hook = (name: keyof SlashHooks) => (editor: Editor, range: Range) => {
  at(editor, range).run()
  editor.storage.slashCommand[name]?.()
}
const heading = (level: 1 | 2 | 3, subtitle: string): SlashCommandItem => ({
  title: `Heading ${level}`,
  subtitle,
  icon: 'title',
  command: (editor, range) => at(editor, range).setNode('heading', { level }).run(),
})

export const SLASH_COMMAND_ITEMS: readonly SlashCommandItem[] = [
  heading(1, 'Large section title'),
  heading(2, 'Medium section title'),
  heading(3, 'Small section title'),
  {
    title: 'Bullet list',
    subtitle: 'A simple bulleted list',
    icon: 'format_list_bulleted',
    command: (editor, range) => at(editor, range).toggleBulletList().run(),
  },
  {
    title: 'Numbered list',
    subtitle: 'An ordered list',
    icon: 'format_list_numbered',
    command: (editor, range) => at(editor, range).toggleOrderedList().run(),
  },
  {
    title: 'Checklist',
    subtitle: 'A list of tasks',
    icon: 'checklist',
    command: (editor, range) => at(editor, range).toggleTaskList().run(),
  },
  {
    title: 'Table',
    subtitle: 'Insert a 3x3 table',
    icon: 'grid_on',
    command: (editor, range) => at(editor, range).command(leaveWord).insertTable({ rows: 3, cols: 3, withHeaderRow: true }).run(),
  },
  {
    title: 'Quote',
    subtitle: 'A block quotation',
    icon: 'format_quote',
    command: (editor, range) => at(editor, range).toggleBlockquote().run(),
  },
  {
    title: 'Code block',
    subtitle: 'Syntax-highlighted code',
    icon: 'code',
    command: (editor, range) => at(editor, range).toggleCodeBlock().run(),
  },
  {
    title: 'Divider',
    subtitle: 'A horizontal rule',
    icon: 'horizontal_rule',
    command: (editor, range) => at(editor, range).command(leaveWord).setHorizontalRule().run(),
  },
  { title: 'Insert work widget from a desk', subtitle: 'Embed a live work widget', icon: 'widgets', command: hook('onInsertWidget') },
  { title: 'Insert office file', subtitle: 'Embed a document, sheet or slides', icon: 'description', command: hook('onInsertDoc') },
  {
    title: 'Insert saved snippet',
    subtitle: 'A reusable block from your library, as a copy or live',
    icon: 'bookmarks',
    command: hook('onInsertSnippet'),
  },
]

/**
 * An empty query finds every row, so "/" alone offers the full list. The line break between title
 * and subtitle keeps a query from matching across the two. "list" finds the bullet list, the
 * numbered list and the checklist.
 */
export function findSlashCommands(query: string): readonly SlashCommandItem[] {
  const wanted = query.toLowerCase()
  return SLASH_COMMAND_ITEMS.filter(({ title, subtitle }) => `${title}\n${subtitle}`.toLowerCase().includes(wanted))
}

const key = new PluginKey<number | null>('slashCommand')

export const slashCommand = Extension.create<object, SlashStorage>({
  name: 'slashCommand',
  addStorage: () => ({ onInsertWidget: null, onInsertDoc: null, onInsertSnippet: null, query: null, watchers: new Set(), onKeyDown: null }),
  addProseMirrorPlugins() {
    const { storage, editor } = this
    // Silent when there was no query and still is none, which is the case for most typing. The
    // storage is set before the watchers run, so they read the same query there as they are given.
    const tell = (query: SlashQuery | null) => {
      if (!query && !storage.query) return
      storage.query = query
      for (const watch of storage.watchers) watch(query)
    }
    return [
      new Plugin<number | null>({
        key,
        // Where the "/" stands that opened the menu. Passing by an older one opens nothing.
        state: {
          init: () => null,
          apply(transaction, slash) {
            // Wrapped in an object, a null position still counts as given and puts the menu away.
            const given = transaction.getMeta(key) as { slash: number | null } | undefined
            if (given) return given.slash
            if (slash === null) return null
            // Mapped with 1, the place stays with the "/" when text is put in right before it: two
            // characters inserted at 5 move it from 5 to 7. Once the "/" itself is deleted, the
            // place is forgotten.
            const mapped = transaction.mapping.mapResult(slash, 1)
            return mapped.deletedAfter ? null : mapped.pos
          },
        },
        props: {
          handleTextInput(view, from, to, text) {
            if (text !== '/' || view.state.selection.$from.parent.type.spec.code) return false
            // While suggesting, the words that are written over have to stay.
            if (from < to && editor.storage.trackChanges?.active) return false
            // The character and its place go in one transaction, so the view's update finds both
            // together. Returning true then keeps the editor from inserting the "/" again.
            view.dispatch(view.state.tr.insertText('/', from, to).setMeta(key, { slash: from }))
            return true
          },
          handleKeyDown: (_view, event) => !!storage.query && (storage.onKeyDown?.(event) ?? false),
        },
        view: () => ({
          update({ state }) {
            const slash = key.getState(state) ?? null
            const { empty, from, $from } = state.selection
            // The caret has to be behind the "/" and in the same block. This only hides the menu:
            // the place is kept, and the menu can come back when the caret returns.
            if (slash === null || !empty || from <= slash || slash < $from.start()) return tell(null)
            // Anything without text counts as one character here, so it stays in the query and
            // matches no row.
            const text = state.doc.textBetween(slash, from, '\n', '\ufffc')
            const query = text.slice(1)
            const word = state.doc.textBetween($from.start(), slash, undefined, ' ').split(/\s/).at(-1) ?? ''
            const isInWord = /[\p{L}\p{N}]$/u.test(word)
            // A space is allowed as long as rows match: "/bullet l" still finds the bullet list,
            // "/bullet x" ends it. Within a word, as in "and/or ", the first space ends it.
            const isOver = /\s/.test(query) && (isInWord || !findSlashCommands(query).length)
            // With a colon or another "/" before it, an address is being written.
            if (text[0] !== '/' || query.includes('\n') || isOver || /[:/]/.test(word)) return tell(null)
            tell({ from: slash, to: from, query, isInWord })
          },
          destroy: () => tell(null),
        }),
      }),
    ]
  },
})

/** Puts the menu away and leaves the "/" as a character. */
export const dismissSlash = (editor: Editor) => editor.view.dispatch(editor.state.tr.setMeta(key, { slash: null }))
