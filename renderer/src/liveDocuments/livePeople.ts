// Who else has a live document open, and where they are in it. Their windows say so themselves, so each field is read with care.
import type { Awareness } from 'y-protocols/awareness'
import { isObject } from '../../../shared/records/common.ts'
import type { LivePeople, LivePerson, LivePlace } from '../lib/documents/liveEditing.ts'

const MOST_NAME = 60
const MOST_ITEMS = 50
const UNKNOWN = '#888888'

export interface LiveUser {
  name: string
  color: string
}

export const readColour = (value: unknown): string => (typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value : UNKNOWN)
export const readName = (value: unknown): string => (typeof value === 'string' && value.trim().slice(0, MOST_NAME)) || 'Someone'

function readPlace(value: unknown): LivePlace | null {
  if (!isObject(value) || typeof value.page !== 'string' || !Array.isArray(value.items)) return null
  return { page: value.page, items: value.items.filter((item): item is string => typeof item === 'string').slice(0, MOST_ITEMS) }
}

export class PeopleHere implements LivePeople {
  readonly #awareness: Awareness
  #others: readonly LivePerson[] = []
  #said = '[]'
  #comments: readonly LivePerson[] = []
  #marks: readonly LivePerson[] = []
  #here: LivePlace | null = null
  readonly #listeners = new Set<() => void>()
  readonly #guides = new Set<(place: LivePlace) => void>()

  constructor(awareness: Awareness, user: LiveUser) {
    this.#awareness = awareness
    awareness.setLocalStateField('user', user)
    this.#read()
  }

  get others(): readonly LivePerson[] {
    this.#read()
    return this.#others
  }
  onChange(listener: () => void): () => void {
    this.#awareness.on('change', listener)
    this.#listeners.add(listener)
    return () => {
      this.#awareness.off('change', listener)
      this.#listeners.delete(listener)
    }
  }
  get marks(): readonly LivePerson[] {
    this.#read()
    return this.#marks
  }
  /** Where this person is. */
  get here(): LivePlace | null {
    return this.#here
  }
  markComments(comments: readonly LivePerson[]): void {
    if (JSON.stringify(comments) === JSON.stringify(this.#comments)) return
    this.#comments = comments
    this.#marks = [...this.#others, ...comments]
    for (const listener of [...this.#listeners]) listener()
  }
  go(place: LivePlace): void {
    for (const guide of this.#guides) guide(place)
  }
  onGo(guide: (place: LivePlace) => void): () => void {
    this.#guides.add(guide)
    return () => void this.#guides.delete(guide)
  }
  show(place: LivePlace): void {
    this.#here = place
    this.#awareness.setLocalStateField('place', place)
  }

  #read(): void {
    const others = [...this.#awareness.getStates()].flatMap(([id, state]): LivePerson[] => {
      if (id === this.#awareness.clientID || !isObject(state?.user)) return []
      return [{ id, name: readName(state.user.name), colour: readColour(state.user.color), place: readPlace(state.place) }]
    })
    const said = JSON.stringify(others)
    if (said === this.#said) return
    this.#said = said
    this.#others = others
    this.#marks = [...others, ...this.#comments]
  }
}
