// One socket of the account service. The core holds it, since a page may open none but its own.
import type { SocketPath } from '../../../../bridge/families/realtime.ts'
import { newId } from '../../../../shared/newId.ts'
import { api } from '../api/index.ts'

export interface SocketEvents {
  opened(): void
  text(text: string): void
  closed(code: number): void
}
export interface OpenSocket {
  /** Lost unless it is open. */
  send(text: string): void
  /** Nothing is heard of it afterwards. */
  close(): void
}

const UNREACHABLE = 1006

export function openServiceSocket(path: SocketPath, events: SocketEvents): OpenSocket {
  const id = newId()
  let isEnded = false
  const end = () => {
    isEnded = true
    for (const remove of removers) remove()
  }
  const mine =
    <Values extends unknown[]>(run: (...values: Values) => void) =>
    (of: string, ...values: Values) => {
      if (of === id && !isEnded) run(...values)
    }
  const closed = (code: number) => {
    end()
    events.closed(code)
  }
  const removers = [
    api.realtime.onOpened(mine(() => events.opened())),
    api.realtime.onText(mine((text: string) => events.text(text))),
    api.realtime.onClosed(mine(closed)),
  ]
  api.realtime.open(id, path).catch(() => !isEnded && closed(UNREACHABLE))
  return {
    send: (text) => {
      if (!isEnded) api.realtime.send({ id, text })
    },
    close: () => {
      if (isEnded) return
      end()
      api.realtime.close(id).catch(() => {})
    },
  }
}
