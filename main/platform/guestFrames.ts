// What the core asks of a guest runs in a world of its own: the site shares its elements, but can neither see nor change the
// scripts that look at them. Frames of other sites are targets of their own, so a question follows the keyboard or the pointer down.
import type { Channel } from './pipe.ts'

const world = 'ombrix-core'

export interface Frames {
  readonly main: { channel: Channel; frameId: string }
  /** The target of an inner frame of another site. */
  readonly inner: ReadonlyMap<string, Channel>
}

async function evaluate(channel: Channel, frameId: string, expression: string, returnByValue: boolean, userGesture = false) {
  // Asked for again, the world of this name is the same one, as long as the document lives.
  const { executionContextId: contextId } = await channel.send('Page.createIsolatedWorld', { frameId, worldName: world })
  const how = { expression, contextId, userGesture, awaitPromise: true, returnByValue }
  const { result, exceptionDetails } = await channel.send('Runtime.evaluate', how)
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result
}

/** `asPress`: the site may take it for a press of its user, and open a window for it. */
export const runApart = async (frames: Frames, script: string, asPress: boolean): Promise<unknown> =>
  (await evaluate(frames.main.channel, frames.main.frameId, script, true, asPress)).value

/** `describe`: a function, as text, that is given the element with the keyboard, or the one at the point. null when there is none. */
export async function askElement(frames: Frames, at: { x: number; y: number } | null, describe: string): Promise<unknown> {
  let { channel, frameId } = frames.main
  let point = at
  for (let depth = 0; depth < 8; depth++) {
    const find = point
      ? `document.elementFromPoint(${Number(point.x)}, ${Number(point.y)})`
      : '(document.activeElement === document.body ? null : document.activeElement)'
    // Open shadow trees are looked into as well.
    const deep = `(() => { let e = ${find}; while (e?.shadowRoot) { const next = ${point ? `e.shadowRoot.elementFromPoint(${Number(point.x)}, ${Number(point.y)})` : 'e.shadowRoot.activeElement'}; if (!next || next === e) break; e = next } return e })()`
    const found = await evaluate(channel, frameId, deep, false)
    if (!found.objectId) return null
    const { node } = await channel.send('DOM.describeNode', { objectId: found.objectId })
    if (!node.frameId || !/^i?frame$/i.test(node.nodeName)) {
      const how = { objectId: found.objectId, functionDeclaration: `function () { return (${describe})(this) }`, returnByValue: true }
      return (await channel.send('Runtime.callFunctionOn', how)).result.value
    }
    if (point) {
      const corner = `function () { const { x, y } = this.getBoundingClientRect(), { paddingLeft, paddingTop } = getComputedStyle(this)
        return { x: x + this.clientLeft + parseFloat(paddingLeft), y: y + this.clientTop + parseFloat(paddingTop) } }`
      const { result } = await channel.send('Runtime.callFunctionOn', {
        objectId: found.objectId,
        functionDeclaration: corner,
        returnByValue: true,
      })
      point = { x: point.x - result.value.x, y: point.y - result.value.y }
    }
    channel = frames.inner.get(node.frameId) ?? channel
    frameId = node.frameId
  }
  return null
}
