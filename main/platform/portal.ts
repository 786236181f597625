// Questions to the Linux desktop over its message bus: dialogs that belong to the desktop, and notifications.
import type { MessageBus } from '@jellybrick/dbus-next'

export interface PortalAnswer {
  /** 0: done; 1: cancelled by the user; 2: ended some other way. */
  code: number
  results: Record<string, { value: unknown }>
}

/** An object on the bus; which calls it knows is settled when it answers. */
export interface BusObject {
  call(method: string, ...args: unknown[]): Promise<unknown>
  on(signal: string, run: (...values: unknown[]) => void): void
  off(signal: string, run: (...values: unknown[]) => void): void
}

let opening: Promise<MessageBus | null> | null = null

export function hasBus(): boolean {
  return process.platform === 'linux' && Boolean(process.env.DBUS_SESSION_BUS_ADDRESS)
}

export function sessionBus(): Promise<MessageBus | null> {
  if (!hasBus()) return Promise.resolve(null)
  opening ??= import('@jellybrick/dbus-next')
    .then(({ sessionBus }) => {
      const bus = sessionBus({ negotiateUnixFd: true })
      const forget = () => {
        opening = null
      }
      ;(bus as { on(event: string, run: () => void): void }).on('error', forget)
      return bus
    })
    .catch(() => null)
  return opening
}

export async function busObject(name: string, path: string, kind: string): Promise<BusObject | null> {
  const bus = await sessionBus()
  if (!bus) return null
  // A bus that never answers must not hold whoever asks.
  const late = new Promise<null>((done) => setTimeout(() => done(null), 2000).unref())
  const found = bus.getProxyObject(name, path).then((object) => object.getInterface(kind) as unknown as Record<string, unknown> & BusObject)
  const object = await Promise.race([found, late]).catch(() => null)
  if (!object) return null
  return {
    call: async (method, ...args) => {
      const run = object[method]
      if (typeof run !== 'function') throw new Error(`${kind} has no call ${method}.`)
      return run.apply(object, args)
    },
    on: (signal, run) => void object.on(signal, run),
    off: (signal, run) => void object.off(signal, run),
  }
}

export interface Wrap {
  text(value: string): unknown
  flag(value: boolean): unknown
  of(signature: string, value: unknown): unknown
  fd(value: number): unknown
}

/** null when the desktop has no such dialog. */
export async function askPortal(dialog: string, method: string, args: (wrap: Wrap) => unknown[]): Promise<PortalAnswer | null> {
  const desktop = 'org.freedesktop.portal.Desktop'
  const found = await busObject(desktop, '/org/freedesktop/portal/desktop', `org.freedesktop.portal.${dialog}`)
  if (!found) return null
  const { Variant } = await import('@jellybrick/dbus-next')
  const wrap: Wrap = {
    text: (value) => new Variant('s', value),
    flag: (value) => new Variant('b', value),
    of: (signature, value) => new Variant(signature, value),
    fd: (value) => value,
  }
  try {
    const handle = String(await found.call(method, '', ...args(wrap)))
    const request = await busObject(desktop, handle, 'org.freedesktop.portal.Request')
    if (!request) return null
    return await new Promise((done) => {
      request.on('Response', (code, results) => done({ code: Number(code), results: results as PortalAnswer['results'] }))
    })
  } catch {
    return null
  }
}
