// The link as the API object holds it. The page draws at once; what it asks before the core has introduced itself waits.
import type { Link } from '../../../../bridge/family.ts'
import { connect } from '../link/connect.ts'

type Way = Omit<Link, 'os'>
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

export const link: Link = {
  os: findSystem(),
  // Once open, a call leaves at once: the caller may change its arguments right afterwards.
  call: (channel, args) => (way ? way.call(channel, args) : open().then((opened) => opened.call(channel, args))),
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
