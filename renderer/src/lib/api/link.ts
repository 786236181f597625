// The link as the API object holds it. The page draws at once; what it asks before the core has introduced itself waits.
import type { Link } from '../../../../bridge/family.ts'
import { connect } from '../link/connect.ts'

type Way = Omit<Link, 'os' | 'call'> & { call(channel: string, args: readonly unknown[], stop?: AbortSignal): Promise<unknown> }
let way: Way | null = null
let opening: Promise<Way> | null = null
/** For tests, which have no core. */
export function replaceWay(other: Way): void {
  way = other
}
export function open(): Promise<Way> {
  opening ??= connect().then((link) => {
    way ??= link
    return way
  })
  return opening
}

function findSystem(): string {
  if (/^Mac/.test(navigator.platform)) return 'darwin'
  return /^Win/.test(navigator.platform) ? 'win32' : 'linux'
}

let stop: AbortSignal | undefined
/** The calls that `ask` makes before it first waits end with the signal: down to the request that the core sends for them. */
export function stoppable<T>(signal: AbortSignal, ask: () => T): T {
  const before = stop
  stop = signal
  try {
    return ask()
  } finally {
    stop = before
  }
}

export const link: Link = {
  os: findSystem(),
  // Once open, a call leaves at once: the caller may change its arguments right afterwards.
  call(channel, args) {
    const signal = stop
    return way ? way.call(channel, args, signal) : open().then((opened) => opened.call(channel, args, signal))
  },
  post: (channel, value) => (way ? way.post(channel, value) : void open().then((opened) => opened.post(channel, value))),
  on(channel, run) {
    if (way) return way.on(channel, run)
    let remove: (() => void) | null = null
    let wanted = true
    void open().then((opened) => {
      if (wanted) remove = opened.on(channel, run)
    })
    return () => {
      wanted = false
      remove?.()
    }
  },
}
