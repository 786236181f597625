// What an editor needs to know of a body that several people write in at once.
import { useSyncExternalStore } from 'react'

type Fields = Readonly<Record<string, unknown>>

/** Where somebody is: on which sheet, slide or page, and at which cell or with which elements. */
export interface LivePlace {
  page: string
  items: readonly string[]
}
export interface LivePerson {
  /** Of their window: one person may have two open. */
  id: number
  name: string
  colour: string
  place: LivePlace | null
}
export interface LivePeople {
  /** The others who have the document open. The same list as long as nothing changes. */
  readonly others: readonly LivePerson[]
  onChange(listener: () => void): () => void
  /** The places of the others, and those that have a comment. */
  readonly marks: readonly LivePerson[]
  /** Tells the others where this person is. */
  show(place: LivePlace): void
  /** Asked to show a place, such as that of a comment. */
  onGo(listener: (place: LivePlace) => void): () => void
}
export interface LiveSteps {
  readonly canUndo: boolean
  readonly canRedo: boolean
  /** Ends the step that is being made. */
  checkpoint(): void
  undo(): void
  redo(): void
}
export interface LiveEditing {
  /** As it is now. What nobody has changed stays the same value. */
  readonly body: Fields
  change(next: (body: Fields) => Fields): void
  onChange(listener: (body: Fields) => void): () => void
  /** Runs before words of the others come in, for whoever still holds words of their own. */
  beforeOthers?(run: () => void): () => void
  /** Only of what was done here. */
  readonly undo: LiveSteps
  readonly people: LivePeople
}

const NOBODY: readonly LivePerson[] = []
const never = () => () => {}
/** What the canvas marks: where the others are, and where comments stand. */
export const useLiveMarks = (people: LivePeople | undefined): readonly LivePerson[] =>
  useSyncExternalStore(people ? (run) => people.onChange(run) : never, () => people?.marks ?? NOBODY)
export const useLivePeople = (people: LivePeople | undefined): readonly LivePerson[] =>
  useSyncExternalStore(people ? (run) => people.onChange(run) : never, () => people?.others ?? NOBODY)
