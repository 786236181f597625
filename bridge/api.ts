// The page's only road to the core, put together from every file in families/.
import type { Family, Link, Member } from './family.ts'

/** Each family adds itself here, beside its declaration. */
export interface Api {
  /** "darwin", "win32" or the system's own name. */
  readonly platform: string
}

/** A family's file may export a constant beside it. */
const isFamily = ([, value]: [string, unknown]) => typeof value === 'object'
const files = import.meta.glob<object>(['./families/*.ts', '!./families/*.test.ts'], { eager: true })
export const families = Object.fromEntries(Object.values(files).flatMap(Object.entries).filter(isFamily)) as Record<string, Family>

export const channelOf = (family: string, name: string, member: { channel?: string }): string => member.channel ?? `${family}:${name}`

function makeMember(link: Link, family: string, name: string, member: Member) {
  if (member.page) return member.page(link)
  if ('event' in member) return (run: (...values: unknown[]) => void) => link.on(member.event, run)
  if ('post' in member) return (value: unknown) => link.post(member.post, value)
  const channel = channelOf(family, name, member)
  const filled = member.args?.some((argument) => argument.otherwise !== undefined) ? member.args : null
  if (!filled) return (...args: unknown[]) => link.call(channel, args)
  return (...args: unknown[]) =>
    link.call(
      channel,
      filled.map((argument, at) => (argument.otherwise === undefined ? args[at] : (args[at] ?? argument.otherwise))),
    )
}

export function makeApi(link: Link): Api {
  const made = Object.entries(families).map(([family, members]) => [
    family,
    Object.freeze(Object.fromEntries(Object.entries(members).map(([name, member]) => [name, makeMember(link, family, name, member)]))),
  ])
  return Object.freeze({ platform: link.os, ...Object.fromEntries(made) })
}
