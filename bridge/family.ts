// How a family of calls is declared. The page's object, the handlers' types and the argument check all come from it.
import type { ReadyJson } from './wire.ts'

export interface Argument {
  readonly kind: 'string' | 'number' | 'boolean' | 'object' | 'any'
  readonly optional?: boolean
  readonly nullable?: boolean
  /** What the page sends when its caller gives nothing. */
  readonly otherwise?: unknown
}
export const string: Argument = { kind: 'string' }
export const number: Argument = { kind: 'number' }
export const boolean: Argument = { kind: 'boolean' }
export const object: Argument = { kind: 'object' }
export const any: Argument = { kind: 'any' }
export const nullable = (argument: Argument): Argument => ({ ...argument, nullable: true })
export const optional = (argument: Argument, otherwise?: unknown): Argument => ({ ...argument, optional: true, otherwise })

/** What the page has of the way to the core. */
export interface Link {
  readonly os: string
  call(channel: string, args: readonly unknown[]): Promise<unknown>
  post(channel: string, value: unknown): void
  /** Each call adds a listener of its own; the answer removes it, once. */
  on(channel: string, run: (...values: unknown[]) => void): () => void
}

type Run = (...args: never[]) => unknown
type Unread = (...args: unknown[]) => unknown

interface Options {
  /** `family:member` unless it says otherwise. */
  channel?: string
  /** Carries document bodies or files: the guard's wide limits hold. */
  large?: boolean
}
export interface Call<F extends Run = Run> extends Options {
  /** null: the handler checks its own arguments. */
  args: readonly Argument[] | null
  run?: F
}
/** `call<(id: string) => Node | null>([string])`: the type is the contract, the list is what the guard checks. */
export const call = <F extends Run = Unread>(args: Call['args'], options?: Options): Call<F> => ({ args, ...options })

export interface Event<V extends unknown[] = never> {
  event: string
  values?: (...values: V) => void
}
/** `event<[id: string]>('snippets:changed')`: what the core sends and the page's listener receives. */
export const event = <V extends unknown[] = [value: unknown]>(channel: string): Event<V> => ({ event: channel })

export interface Post<V = never> {
  post: string
  value?: (value: V) => void
}
export const post = <V = unknown>(channel: string): Post<V> => ({ post: channel })

/** `page` makes the page's function where it does more than pass things on. */
export type Member = (Call | Event | Post) & { page?: (link: Link) => Run }
export type Family = Record<string, Member>

type PageMember<M> = M extends { page: (link: Link) => infer P }
  ? P
  : M extends Event<infer V>
    ? (run: (...values: V) => void) => () => void
    : M extends Post<infer V>
      ? (value: V) => void
      : M extends Call<infer F>
        ? (...args: Parameters<F>) => Promise<Awaited<ReturnType<F>>>
        : never
export type Page<T> = { readonly [K in keyof T]: PageMember<T[K]> }

/** What is text already may go to the page as it is. */
type Answer<R> = R | ReadyJson | Promise<R | ReadyJson>
/** What the core has to answer; `this` is who asked. */
export type Handlers<T, Caller = unknown> = {
  [K in keyof T as T[K] extends { event: string } ? never : K]: T[K] extends Post<infer V>
    ? (this: Caller, value: V) => void
    : T[K] extends Call<infer F>
      ? (this: Caller, ...args: Parameters<F>) => Answer<Awaited<ReturnType<F>>>
      : never
}
