// What stands around a guest page before its site loads: our scripts in worlds of their own, the page's own addresses, and a watch over
// the frames within it.
import { randomBytes } from 'node:crypto'
import type { Protocol } from 'devtools-protocol'
import type { AddressBook } from './addresses.ts'
import type { KeptGuest } from './guest.ts'
import { guestBinding, guestScript, guestWorld, sendWhenBound } from './guestScripts.ts'
import type { Channel, Pipe } from './pipe.ts'
import type { GuestSession } from './session.ts'

export interface GuardParts {
  pipe: Pipe
  addresses: AddressBook
  userAgent: string | null | undefined
  /** News of our own script, from the page or a frame in it. */
  hear(guest: KeptGuest, payload: string): void
  /** `isWanted`: its user has just pressed something. */
  onWindowOpen(guest: KeptGuest, asked: { address: string; name: string; isWanted: boolean }): void
  isInside(address: string): Promise<boolean>
  /** It was led into this computer or its network, and stays where it is. */
  onHeld(guest: KeptGuest, address: string): void
  guestOf(channel: Channel): KeptGuest | undefined
}

/** Resolves when the page is guarded, which one that is about to open may be only once it has a process. */
export function guardGuest(guest: KeptGuest, parts: GuardParts): Promise<unknown> {
  const { channel, session } = guest
  const { addresses } = parts
  channel.on('Runtime.bindingCalled', ({ name, payload }) => name === guestBinding && parts.hear(guest, payload))
  const isHeld = async (address: string) => {
    const { entered } = guest
    return !!entered && !entered.has(URL.parse(address)?.origin ?? '') && (await parts.isInside(address).catch(() => false))
  }
  channel.on('Fetch.requestPaused', async ({ requestId, request, frameId, resourceType }) => {
    if (resourceType === 'Document' && frameId === guest.targetId && (await isHeld(request.url))) {
      parts.onHeld(guest, request.url)
      return void channel.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => {})
    }
    addresses
      .fulfil(channel, session.name, requestId, request.url, request.headers)
      .then(async (ours) => {
        if (!ours) await channel.send('Fetch.continueRequest', { requestId })
      })
      .catch(() => {})
  })
  channel.on('Page.frameStoppedLoading', session.look)
  guardFrames(guest, channel, parts)
  const steps: Promise<unknown>[] = [
    channel.send('Page.enable'),
    ...addScripts(channel, session, parts),
    channel.send('Target.setAutoAttach', FOLLOW),
  ]
  const agent = session.userAgent ?? parts.userAgent
  if (agent) steps.push(channel.send('Network.setUserAgentOverride', { userAgent: agent }))
  const patterns: Protocol.Fetch.RequestPattern[] = addresses.patterns(session.name).map((urlPattern) => ({ urlPattern }))
  if (guest.entered)
    patterns.push({ urlPattern: 'http://*', resourceType: 'Document' }, { urlPattern: 'https://*', resourceType: 'Document' })
  if (patterns.length) steps.push(channel.send('Fetch.enable', { patterns }))
  return Promise.allSettled(steps)
}

const FOLLOW = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'iframe' }] }

/** Frames of other sites are targets of their own, and a shortcut pressed there acts just the same. */
function guardFrames(guest: KeptGuest, parent: Channel, parts: GuardParts): void {
  parent.on('Page.windowOpen', ({ url: address, windowName: name, userGesture: isWanted }) =>
    parts.onWindowOpen(guest, { address, name, isWanted }),
  )
  parent.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId }, waitingForDebugger }) => {
    const frame = parts.pipe.channel(sessionId)
    guest.inner.set(targetId, frame)
    frame.onGone(() => guest.inner.get(targetId) === frame && guest.inner.delete(targetId))
    frame.on('Runtime.bindingCalled', ({ name, payload }) => name === guestBinding && parts.hear(guest, payload))
    guardFrames(guest, frame, parts)
    const steps = [...addScripts(frame, guest.session, parts), frame.send('Page.enable'), frame.send('Target.setAutoAttach', FOLLOW)]
    if (waitingForDebugger) steps.push(frame.send('Runtime.runIfWaitingForDebugger'))
    for (const step of steps) step.catch(() => {})
  })
}

function addScripts(channel: Channel, session: GuestSession, parts: GuardParts): Promise<unknown>[] {
  const own = [...session.pageScripts].flatMap(([id, source]) => addPageScript(channel, session, { id, source }, parts))
  return [bind(channel, { name: guestBinding, executionContextName: guestWorld }), addScript(channel, guestScript, guestWorld), ...own]
}

const addScript = (channel: Channel, source: string, worldName?: string): Promise<unknown> =>
  channel.send('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true, ...(worldName && { worldName }) })

/**
 * A page of another site runs in a new process, which has forgotten the bindings. (They would last with the runtime domain switched on,
 * but sites can tell that and take the user for a robot.) A binding goes only to worlds that are there already, and on a busy computer a
 * page has none for a while, so its world is made first.
 */
async function bind(channel: Channel, how: { name: string; executionContextName?: string }): Promise<void> {
  const again = (frameId: string) => {
    const world = how.executionContextName
      ? channel.send('Page.createIsolatedWorld', { frameId, worldName: how.executionContextName })
      : channel.send('Runtime.evaluate', { expression: '0' })
    for (const step of [world, channel.send('Runtime.addBinding', how)]) step.catch(() => {})
  }
  channel.on('Page.frameNavigated', ({ frame }) => again(frame.id))
  await channel.send('Runtime.addBinding', how)
  // A page that has opened by itself was there before anybody listened.
  const { frameTree } = await channel.send('Page.getFrameTree')
  if (/^https?:/.test(frameTree.frame.url)) again(frameTree.frame.id)
}

/** A script that runs in the site's own world and asks us things. */
function addPageScript(
  channel: Channel,
  session: GuestSession,
  { id, source }: { id: string; source: string },
  { guestOf }: GuardParts,
): Promise<unknown>[] {
  // The site finds neither the binding nor the way back under a name it could know.
  const binding = `_${id.replace(/\W/g, '')}${randomBytes(6).toString('hex')}`
  channel.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    const guest = guestOf(channel)
    if (name !== binding || !guest) return
    const [key, value] = parse(payload) as [number, unknown]
    session.heard(guest, value, (answer) => {
      const expression = `globalThis.${binding}Reply?.(${Number(key)}, ${JSON.stringify(answer) ?? 'undefined'})`
      channel.send('Runtime.evaluate', { expression, contextId: executionContextId }).catch(() => {})
    })
  })
  const wrapped = `if (/^https?:$/.test(location.protocol) && !('${binding}Reply' in globalThis)) { const waiting = new Map(); let last = 0; let bound = globalThis.${binding}
    ${sendWhenBound}
    const send = sendWhenBound(() => bound)
    Object.defineProperty(globalThis, '${binding}', { set: (binding) => { bound = binding } })
    Object.defineProperty(globalThis, '${binding}Reply', { value: (key, value) => { waiting.get(key)?.(value); waiting.delete(key) } })
    ;((tell) => { ${source}\n })((value) => new Promise((done) => { waiting.set(++last, done); send(JSON.stringify([last, value])) })) }`
  return [bind(channel, { name: binding }), addScript(channel, wrapped)]
}

export function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
