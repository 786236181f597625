// Serves every declared call. A family's handlers stand in the file of its name and are loaded when it is first called.
import { channelOf, families } from '../../bridge/api.ts'
import type { Call } from '../../bridge/family.ts'
import { type Caller, platform } from '../platform/contract.ts'
import { type Contract, guarded, isTrustedCaller } from './guard.ts'

type Run = (this: Caller, ...args: unknown[]) => unknown
type Load = () => Promise<{ handlers?: Record<string, Run> }>

const files = import.meta.glob<{ handlers?: Record<string, Run> }>([
  './*.ts',
  '!./*.test.ts',
  '!./*.start.ts',
  '!./{events,guard,handlers,notices,registry}.ts',
]) as Record<string, Load | undefined>

async function findHandler(from: typeof files, family: string, name: string): Promise<Run> {
  const handler = (await from[`./${family}.ts`]?.())?.handlers?.[name]
  if (!handler) throw new Error('This is not available in this version.')
  return handler
}

/** What the window asks for before its first screen stands. */
const FIRST = ['account', 'accountService', 'nodes', 'documents', 'workItems', 'widgets', 'session', 'connectedApps', 'app', 'update']

/** One family after the other, so that whatever the browser asks meanwhile is answered between two. */
export async function loadFirstFamilies(): Promise<void> {
  for (const family of FIRST) {
    await files[`./${family}.ts`]?.()
    await new Promise((done) => setImmediate(done))
  }
}

export interface DeclaredCall {
  family: string
  name: string
  channel: string
  contract: Contract
}
export function declaredCalls(): DeclaredCall[] {
  return Object.entries(families).flatMap(([family, members]) =>
    Object.entries(members).flatMap(([name, member]) =>
      'args' in member ? [{ family, name, channel: channelOf(family, name, member), contract: member as Call }] : [],
    ),
  )
}

/** Once, before any handler is registered. */
export function installIpcErrorBoundary(): void {
  const { bridge } = platform()
  const contracts = new Map(declaredCalls().map(({ channel, contract }) => [channel, contract]))
  bridge.guard((channel, handler) => guarded(channel, handler, contracts.get(channel), bridge.page))
}

/** Returns what ends the listening to one-way messages. */
export function registerCalls(from = files): () => void {
  const { bridge } = platform()
  for (const { family, name, channel, contract } of declaredCalls()) {
    // Handlers are often functions of a store, whose further parameters are not the page's to set.
    const most = contract.args?.length
    let handler: Run | null = null
    bridge.serve(channel, async (caller, args) => {
      handler ??= await findHandler(from, family, name)
      return handler.apply(caller, args.slice(0, most))
    })
  }
  const posts = Object.entries(families).flatMap(([family, members]) =>
    Object.entries(members).flatMap(([name, member]) => {
      if (!('post' in member)) return []
      return bridge.listen(member.post, async (caller, value) => {
        if (!isTrustedCaller(caller, bridge.page)) return
        try {
          await (await findHandler(from, family, name)).call(caller, value)
        } catch (fault) {
          console.error(`[ipc] ${member.post} failed:`, fault)
        }
      })
    }),
  )
  return () => {
    for (const remove of posts) remove()
  }
}
