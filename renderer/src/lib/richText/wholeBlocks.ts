// Quotes around lists and tables, several lines as one piece of code, and Enter over lines of different kinds: the library's own commands
// know single paragraphs.
import { commands, Extension } from '@tiptap/core'
import type { Node, NodeType } from '@tiptap/pm/model'
import { AllSelection, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { findWrapping, liftTarget } from '@tiptap/pm/transform'

function toggleQuote(tr: Transaction, isRun: boolean): boolean {
  const quote = tr.doc.type.schema.nodes.blockquote as NodeType
  const { $from, $to } = tr.selection
  const quoted = $from.blockRange($to, ({ type }) => type === quote)
  if (quoted) {
    const target = liftTarget(quoted)
    if (target !== null && isRun) tr.lift(quoted, target)
    return target !== null
  }
  // An item alone can't be quoted, but its list can.
  for (const range of [$from.blockRange($to), $from.blockRange($to, ({ type }) => !!type.contentMatch.matchType(quote))]) {
    const around = range && findWrapping(range, quote)
    // With more around it, rows would become a table within their table.
    if (!range || around?.length !== 1) continue
    if (isRun) tr.wrap(range, around)
    return true
  }
  return false
}

/** Code has no footnotes: the words of those that a change into code drops go on in the line. */
export function writeNotesOut<Result>(tr: Transaction, change: () => Result): Result {
  const { $from, $to } = tr.selection
  const notes: { at: number; words: string }[] = []
  tr.doc.nodesBetween($from.start(), $to.end(), (node, at) => {
    if (node.type.name === 'footnote' && node.attrs.text) notes.push({ at, words: ` (${node.attrs.text})` })
  })
  const done = tr.steps.length
  const result = change()
  const changed = tr.mapping.slice(done)
  for (const { at, words } of notes.reverse()) {
    const { pos, deletedAfter } = changed.mapResult(at)
    if (deletedAfter) tr.insertText(words, pos)
  }
  return result
}

function joinCode(tr: Transaction): void {
  const { from, to } = tr.selection
  const code = tr.doc.type.schema.nodes.codeBlock
  const edges: number[] = []
  tr.doc.nodesBetween(from, to, (node, at, parent, index) => {
    if (node.type === code && at > from && index && parent?.child(index - 1).type === code) edges.push(at)
  })
  for (const edge of edges.reverse()) tr.insertText('\n', edge - 1).join(edge + 1)
}

export const wholeBlocks = Extension.create({
  name: 'wholeBlocks',
  // Its commands stand in for those of the same name.
  priority: 1,
  addKeyboardShortcuts: () => ({
    // An item that can go no further in stays, and so does who writes it: the key would lead to a button.
    Tab: ({ editor }) => /Item$/.test(editor.state.selection.$from.node(-1)?.type.name ?? ''),
  }),
  addCommands: () => ({
    splitBlock: (options) => (props) => {
      const { tr, dispatch } = props
      const { $from, $to } = tr.selection
      // The library looks for the heading once more, where a list or quote stands by then, and breaks off.
      if (dispatch && $from.parent.type.name === 'heading' && !$from.parentOffset && $to.depth > $from.depth) tr.deleteSelection()
      if (commands.splitBlock(options)(props)) return true
      // Whole lines leave nothing to split. An empty one takes their place.
      const { paragraph } = tr.doc.type.schema.nodes
      const { selection } = tr
      const isWhole =
        selection instanceof AllSelection || (selection instanceof TextSelection && !selection.$from.sameParent(selection.$to))
      if (isWhole && paragraph && dispatch) {
        const done = tr.steps.length
        tr.replaceSelectionWith(paragraph.create(), false)
        tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.slice(done).map(selection.from, -1)))).scrollIntoView()
      }
      return isWhole
    },
    clearNodes: () => (props) => {
      const { tr, dispatch } = props
      const { codeBlock, paragraph } = tr.doc.type.schema.nodes
      // The lines of code become lines of a paragraph, not mere blanks on paper.
      const breakLines = (node: Node, at: number) =>
        void (node.type === codeBlock && paragraph && tr.setBlockType(at + 1, at + 1, paragraph))
      if (dispatch) for (const { $from, $to } of tr.selection.ranges) tr.doc.nodesBetween($from.pos, $to.pos, breakLines)
      return commands.clearNodes()(props)
    },
    toggleBlockquote:
      () =>
      ({ tr, dispatch }) =>
        toggleQuote(tr, !!dispatch),
    toggleCodeBlock:
      (attributes) =>
      ({ commands, dispatch, editor, tr }) => {
        const isPlain = dispatch && !editor.storage.trackChanges?.active
        const toggle = () => commands.toggleNode('codeBlock', 'paragraph', attributes)
        const isDone = isPlain ? writeNotesOut(tr, toggle) : toggle()
        if (isDone && isPlain) joinCode(tr)
        return isDone
      },
    toggleSubscript:
      () =>
      ({ commands }) =>
        commands.unsetMark('superscript') && commands.toggleMark('subscript'),
    toggleSuperscript:
      () =>
      ({ commands }) =>
        commands.unsetMark('subscript') && commands.toggleMark('superscript'),
  }),
})
