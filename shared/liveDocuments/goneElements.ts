// A slide, a shape or a tab that one person deletes while another writes in it comes back with the words that the first had not seen. It is
// only taken out of the order: so all that anybody writes in it goes on into one and the same element. A very long one is deleted as a whole,
// and whoever still has new words puts it back.
import * as Y from 'yjs'
import { isObject } from '../records/common.ts'
import { beginAlike } from './beginAlike.ts'
import type { KeyedElement } from './keyedLists.ts'
import { writtenIn } from './mergeBodies.ts'

/** For each writer, the last of their changes in it that was known here. */
type Seen = Record<string, number>
type Item = Y.Item | null
type Type = Y.AbstractType<unknown>

function visitItems(type: Type, visit: (item: Y.Item) => void): void {
  const visitOne = (item: Y.Item) => {
    visit(item)
    if (item.content instanceof Y.ContentType) visitItems(item.content.type as Type, visit)
  }
  for (const item of type._map.values()) visitOne(item)
  for (let item: Item = type._start; item; item = item.right) visitOne(item)
}
const lastOf = ({ id, length }: Y.Item) => id.clock + length - 1

function seenIn(element: Type): Seen {
  const seen: Seen = {}
  visitItems(element, (item) => {
    seen[item.id.client] = Math.max(seen[item.id.client] ?? -1, lastOf(item))
  })
  return seen
}

function hasWords({ content, parentSub }: Y.Item): boolean {
  if (content instanceof Y.ContentString) return content.str.trim() !== ''
  if (!(content instanceof Y.ContentAny)) return false
  const isCell = parentSub?.includes(':') === true
  return writtenIn({ [isCell ? 'text' : (parentSub ?? '')]: content.arr }).some((words) => words.trim() !== '')
}

const goneKey = (id: string) => `gone ${id}`
const partsOf = (list: Y.Map<unknown>) => ({ order: list.get('order') as Y.Map<string>, elements: list.get('elements') as Y.Map<unknown> })

/** Pictures and long tables would stay in the document for good. */
const MOST_KEPT = 50_000

/** Its place in the order goes with the change that this is part of. */
export function deleteElement(list: Y.Map<unknown>, id: string): void {
  const { order, elements } = partsOf(list)
  const element = elements.get(id)
  if (element instanceof Y.AbstractType) {
    list.set(goneKey(id), { place: order.get(id) ?? '', seen: seenIn(element) })
    if (JSON.stringify(element).length <= MOST_KEPT) return
  }
  elements.delete(id)
}

function hasNewWords(element: Type, seen: Seen, isLeft: (item: Y.Item) => boolean = () => true): boolean {
  let isNew = false
  visitItems(element, (item) => {
    isNew ||= lastOf(item) > Number(seen[item.id.client] ?? -1) && isLeft(item) && hasWords(item)
  })
  return isNew
}

type IsList = (value: unknown) => value is Y.Map<unknown>
/** The elements that others took out of their list, or wrote in. */
function touchedBy(event: Y.YEvent<Type>, isList: IsList): [list: Y.Map<unknown>, id: string][] {
  const { target } = event
  const list: unknown = target.parent
  if (isList(list) && (partsOf(list).order as unknown) === target) return Array.from(event.changes.keys.keys(), (id) => [list, id])
  const touched: [Y.Map<unknown>, string][] = []
  for (let type: Type | null = target; type; type = type.parent) {
    const above: unknown = type.parent?.parent
    if (isList(above) && (partsOf(above).elements as unknown) === type.parent) touched.push([above, String(type._item?.parentSub)])
  }
  return touched
}

/** All in which somebody has written or put something: to move or colour an element is not to go on in it. */
export function goneOnIn(events: readonly Y.YEvent<Type>[], isList: IsList): Type[] {
  const isNew = (item: Y.Item | undefined, isElement: boolean) => {
    if (!item || item.deleted) return false
    return isElement || hasWords(item) || (item.content instanceof Y.ContentType && hasNewWords(item.content.type as Type, {}))
  }
  const touched = events.flatMap((event) => {
    const { target, changes } = event
    const list: unknown = target.parent
    const isOfList = isList(list) && (partsOf(list).elements as unknown) === target
    const items = [...changes.added, ...Array.from(changes.keys.keys(), (key) => target._map.get(key))]
    // A text tells its new letters only so.
    const hasLetters = changes.delta.some(({ insert }) => typeof insert === 'string' && insert.trim() !== '')
    return hasLetters || items.some((item) => isNew(item, isOfList)) ? touchedBy(event, isList) : []
  })
  return touched.map(([list, id]) => partsOf(list).elements.get(id)).filter((element) => element instanceof Y.AbstractType)
}

export function bringBackWritten(events: readonly Y.YEvent<Type>[], isList: IsList): void {
  for (const [list, id] of events.flatMap((event) => touchedBy(event, isList))) {
    const { order, elements } = partsOf(list)
    const gone = order.has(id) ? undefined : list.get(goneKey(id))
    const element = elements.get(id)
    if (!isObject(gone) || !isObject(gone.seen) || typeof gone.place !== 'string' || !(element instanceof Y.AbstractType)) continue
    const { place, seen } = gone
    if (place && hasNewWords(element, seen as Seen, (item) => !item.deleted))
      list.doc?.transact(() => order.set(id, place as string), 'brought back')
  }
}

/** Two who put the same one back make the same of it. */
function inOrder(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(inOrder)
  if (!isObject(value)) return value
  const entries = Object.entries(value).map(([key, one]) => [key, inOrder(one)] as const)
  return Object.fromEntries(entries.sort(([a], [b]) => (a < b ? -1 : Number(a > b))))
}

interface Before {
  /** As it was shown here until now. */
  shown(element: object): unknown
  make(element: KeyedElement): unknown
}
export function bringBackElements(list: Y.Map<unknown>, events: readonly Y.YEvent<Type>[], { shown, make }: Before): void {
  const { order, elements } = partsOf(list)
  const changes = events.filter(({ target }) => (target as unknown) === elements).flatMap((event) => [...event.changes.keys])
  for (const [id, { action, oldValue }] of changes) {
    const gone = list.get(goneKey(id))
    if (action !== 'delete' || !(oldValue instanceof Y.AbstractType) || !isObject(gone) || !isObject(gone.seen)) continue
    const { place, seen } = gone
    const element = hasNewWords(oldValue, seen as Seen) ? shown(oldValue) : undefined
    if (!isObject(element) || typeof place !== 'string' || !place) continue
    const same = inOrder(element) as KeyedElement
    beginAlike(elements, id, make(same), same)
    list.doc?.transact(() => order.set(id, place), 'brought back')
  }
}
