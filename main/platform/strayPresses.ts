// Presses that were meant for a site and reached the page that holds it: where a site has just moved, changed its size or been
// uncovered, the browser looks for it at its former place for a moment. Each part of a press may go astray by itself.
import type { Channel } from './pipe.ts'

export interface StrayPress {
  type: 'mousedown' | 'mousemove' | 'mouseup'
  x: number
  y: number
  button: number
  buttons: number
  clickCount: number
  keys: { alt: boolean; ctrl: boolean; meta: boolean; shift: boolean }
  /** In milliseconds since 1970, as all who hear parts of a press can tell it. */
  at: number
}

const types = { mousedown: 'mousePressed', mousemove: 'mouseMoved', mouseup: 'mouseReleased' } as const
const buttons = ['left', 'middle', 'right', 'back', 'forward'] as const
/** The clocks of two pages may differ by some milliseconds; nobody presses again as soon as that. */
const CLOCKS_MS = 20

export class StrayPresses {
  readonly #channel: Pick<Channel, 'send'>
  #begun: StrayPress | null = null
  #letGoAt = Number.NEGATIVE_INFINITY

  constructor(channel: Pick<Channel, 'send'>) {
    this.#channel = channel
  }

  handOn(press: StrayPress): void {
    const { type, x, y, button, clickCount, keys } = press
    if (type === 'mousedown') this.#begun = press
    if (type === 'mouseup') this.#begun = null
    const modifiers = Number(keys.alt) + 2 * Number(keys.ctrl) + 4 * Number(keys.meta) + 8 * Number(keys.shift)
    const event = { type: types[type], x, y, button: buttons[button] ?? 'none', buttons: press.buttons, clickCount, modifiers } as const
    this.#channel.send('Input.dispatchMouseEvent', event).catch(() => {})
    this.#endTogether()
  }

  /** The site has heard the end of a press, and not its beginning. */
  letGo(at: number): void {
    this.#letGoAt = at
    this.#endTogether()
  }

  /** The end often arrives first. */
  #endTogether(): void {
    const begun = this.#begun
    if (begun && this.#letGoAt > begun.at - CLOCKS_MS) this.handOn({ ...begun, type: 'mouseup', buttons: 0 })
  }
}
