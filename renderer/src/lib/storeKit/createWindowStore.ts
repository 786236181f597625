// Every piece of state that several screens share lives in a store made here.
import { createStore, type StateCreator, type StoreApi, useStore } from 'zustand'

export interface WindowStore<T> extends Omit<StoreApi<T>, 'setState'> {
  (): T
  <U>(selector: (state: T) => U): U
  setState(part: Partial<T> | ((state: T) => Partial<T>)): void
}
export type Initialiser<T> = (set: WindowStore<T>['setState'], get: () => T) => T

export function createWindowStore<T extends object>(initialiser: Initialiser<T>): WindowStore<T>
export function createWindowStore<T extends object>(): (initialiser: Initialiser<T>) => WindowStore<T>
export function createWindowStore<T extends object>(initialiser?: Initialiser<T>) {
  return initialiser ? make(initialiser) : make<T>
}

function make<T extends object>(initialiser: Initialiser<T>): WindowStore<T> {
  const store = createStore<T>(((set, get) => initialiser(set, get)) as StateCreator<T>)
  const use = <U>(selector: (state: T) => U = (state) => state as unknown as U) => useStore(store, selector)
  return Object.assign(use, store) as WindowStore<T>
}
