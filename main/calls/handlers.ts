// What a file of handlers is written against: `export const handlers: Handlers<typeof nodes> = { … }`.
import type { Handlers as HandlersFor } from '../../bridge/family.ts'
import type { Caller } from '../platform/contract.ts'

/** Inside a handler written as a method, `this.window` is the window that asked. */
export type Handlers<T> = HandlersFor<T, Caller>
