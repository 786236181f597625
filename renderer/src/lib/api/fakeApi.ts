// The core's part in tests of the page: `const core = answerCalls({ nodes: { list: () => [desk] } })`.
import { type Api, channelOf, families } from '../../../../bridge/api.ts'
import { replaceWay } from './link.ts'

type Answer<M> = M extends (...args: infer A) => infer R ? (...args: A) => Awaited<R> | R : never
export type Answers = { [F in keyof Api]?: { [M in keyof Api[F]]?: Answer<Api[F][M]> } }

export interface FakeCore {
  /** Every call and message so far, the newest last. */
  readonly asked: { channel: string; args: readonly unknown[]; stop?: AbortSignal }[]
  /** The arguments of each call on one channel. */
  argsOf(channel: string): (readonly unknown[])[]
  /** Sends an event to the page. */
  tell(channel: string, ...values: unknown[]): void
  /** Adds answers or replaces them. */
  answer(more: Answers): void
}

/** A call without an answer fails, so that no test waits for ever. */
export function answerCalls(first: Answers = {}): FakeCore {
  const answers = new Map<string, (...args: unknown[]) => unknown>()
  const listeners = new Map<string, Set<(...values: unknown[]) => void>>()
  const asked: FakeCore['asked'] = []
  const answer = (more: Answers) => {
    for (const [family, members] of Object.entries(more)) {
      for (const [name, run] of Object.entries(members ?? {})) {
        const member = families[family]?.[name]
        if (member && 'args' in member) answers.set(channelOf(family, name, member), run as (...args: unknown[]) => unknown)
      }
    }
  }
  answer(first)
  replaceWay({
    async call(channel, args, stop) {
      asked.push({ channel, args, ...(stop && { stop }) })
      const run = answers.get(channel)
      if (!run) throw new Error(`This test gives no answer to "${channel}".`)
      return run(...args)
    },
    post: (channel, value) => void asked.push({ channel, args: [value] }),
    on(channel, run) {
      const own = listeners.get(channel) ?? new Set()
      const once = (...values: unknown[]) => run(...values)
      listeners.set(channel, own.add(once))
      return () => own.delete(once)
    },
  })
  return {
    asked,
    argsOf: (channel) => asked.filter((call) => call.channel === channel).map((call) => call.args),
    tell: (channel, ...values) => {
      for (const run of [...(listeners.get(channel) ?? [])]) run(...values)
    },
    answer,
  }
}
