// Texts that were open a moment ago: whoever looks at another item and comes back can still undo, and is where they were.
import type { Editor } from '@tiptap/core'
import { type EditorState, type SelectionBookmark, TextSelection } from '@tiptap/pm/state'
import { Step } from '@tiptap/pm/transform'
import { KeptSteps } from '../lib/documents/keptSteps.ts'

const kept = new KeptSteps<EditorState>()
export const keepSteps = (documentId: string, state: EditorState): void => kept.keep(documentId, state)

/** The library holds its steps so, and offers no way to hand them to another editor. */
interface Item {
  step?: Step
  selection?: SelectionBookmark
}
interface Items {
  forEach(visit: (item: Item) => void): void
  slice(from: number, to: number): Items
  append(items: readonly Item[]): Items
}
interface Branch {
  items: Items
}
interface History {
  done: Branch
  undone: Branch
  prevRanges: null
}
const HISTORY = 'history$'

const withChanges = <T extends object>(one: T, changes: Partial<T>): T =>
  Object.assign(Object.create(Object.getPrototypeOf(one)) as T, one, changes)

/** Each editor has a schema of its own, and takes only steps that are written in it. */
function moved(branch: Branch, { schema }: EditorState): Branch {
  const items: Item[] = []
  branch.items.forEach((item) => {
    items.push(item.step ? withChanges(item, { step: Step.fromJSON(schema, item.step.toJSON()) }) : item)
  })
  return withChanges(branch, { items: branch.items.slice(0, 0).append(items) })
}

/** Only when nobody has changed the text since: a step back would take their words along. */
export function recallSteps(documentId: string, editor: Editor): void {
  const { state } = editor
  const before = kept.recall(documentId, ({ doc }) => JSON.stringify(doc.toJSON()) === JSON.stringify(state.doc.toJSON()))
  if (!before) return
  try {
    const { done, undone, ...rest } = (before as unknown as Record<typeof HISTORY, History>)[HISTORY]
    const history = (state as unknown as Record<typeof HISTORY, History>)[HISTORY]
    const historyState = withChanges(history, { ...rest, done: moved(done, state), undone: moved(undone, state), prevRanges: null })
    // The caret alone: words that were still selected would give way to the first letter typed here.
    const selection = TextSelection.near(state.doc.resolve(before.selection.head))
    editor.view.updateState(state.apply(state.tr.setSelection(selection).setMeta(HISTORY, { historyState })))
  } catch (fault) {
    console.error('[docs] the steps of a text could not be taken along', fault)
  }
}
