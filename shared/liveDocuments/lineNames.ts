// What the rows and columns of a shared sheet are called. A cell keeps its name when others insert rows above it, and whatever means
// the cell finds it by that name.

/** The first ones are numbered, so that they are named alike wherever the same body becomes a shared one. */
export const firstName = (kind: 'r' | 'c', at: number): string => kind + at.toString(36)

/** `before`: the free row that somebody begins here. Two people who begin the same one have a row each. */
export const newName = (before?: string): string => {
  const name = `n${crypto.randomUUID().replaceAll('-', '').slice(0, 9)}`
  return before === undefined ? name : `${name}~${firstOf(before)}`
}
export const isBegunName = (name: string): boolean => name.includes('~')
export const firstOf = (name: string): string => name.slice(name.indexOf('~') + 1)

/** Where the lines stand, also under the name that a row had while it was free. */
export class Places {
  readonly names: readonly string[]
  /** All are numbered from 0 on, as they were at first. */
  readonly isAsAtFirst: boolean
  readonly #places: ReadonlyMap<string, number>
  readonly #former: ReadonlyMap<string, number>

  constructor(names: readonly string[], kind: 'r' | 'c') {
    this.names = names
    this.#places = new Map(names.map((name, at) => [name, at]))
    this.#former = new Map(names.flatMap((name, at) => (isBegunName(name) ? [[firstOf(name), at]] : [])))
    this.isAsAtFirst = names.every((name, at) => firstOf(name) === firstName(kind, at))
  }
  has(name: string): boolean {
    return this.#places.has(name)
  }
  of(name: string): number | undefined {
    return this.#places.get(name) ?? this.#former.get(firstOf(name))
  }
}
