// Where a paragraph was deleted while another person wrote in it, that person has brought it back. Whoever deleted it has nothing left to
// undo there: with their undo it would stand there twice.
import * as Y from 'yjs'

type Step = Y.UndoManager['undoStack'][number]

const nameOf = ({ client, clock }: Y.ID) => `${client} ${clock}`
/** By the names of the elements that were deleted. */
const broughtBack = (doc: Y.Doc) => doc.getMap<true>('broughtBack')

/** For the same transaction as what is put in its place. */
export function noteBroughtBack(doc: Y.Doc, { _item: item }: Y.AbstractType<unknown>): void {
  if (item) broughtBack(doc).set(nameOf(item.id), true)
}

function isIn(names: ReadonlySet<string>, item: Y.Item): boolean {
  for (let one: Y.Item | null = item; one; one = one.parent instanceof Y.AbstractType ? one.parent._item : null)
    if (names.has(nameOf(one.id))) return true
  return false
}

function forget(step: Step, names: ReadonlySet<string>, transaction: Y.Transaction): void {
  const back = Y.createDeleteSet()
  Y.iterateDeletedStructs(transaction, step.deletions, (item) => {
    if (!(item instanceof Y.Item) || !isIn(names, item)) return
    const { client, clock } = item.id
    back.clients.set(client, [...(back.clients.get(client) ?? []), { clock, len: item.length }])
  })
  // What came and went within one step is never brought back by it.
  if (back.clients.size) step.insertions = Y.mergeDeleteSets([step.insertions, back])
}

/** Returns what ends it. */
export function followBroughtBack(doc: Y.Doc, steps: Pick<Y.UndoManager, 'undoStack'>): () => void {
  const look = ({ keysChanged }: Y.YMapEvent<true>, transaction: Y.Transaction) => {
    if (!transaction.local) for (const step of steps.undoStack) forget(step, keysChanged, transaction)
  }
  const names = broughtBack(doc)
  names.observe(look)
  return () => names.unobserve(look)
}
