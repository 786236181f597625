// Hands each frame to those who wait for its kind.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { RealtimeHandlers, RealtimeSlot, ReceivedFrame } from './frames.ts'
import { collectDeliveries, deliverToWidget } from './inboundHook.ts'

type Handler<Slot extends RealtimeSlot> = RealtimeHandlers[Slot]
type Run = (...values: unknown[]) => void
const handlers = new Map<RealtimeSlot, Set<Run>>()

/** Adds one listener; the answer removes it. */
export function onRealtime<Slot extends RealtimeSlot>(slot: Slot, run: Handler<Slot>): () => void {
  const own = handlers.get(slot) ?? new Set()
  // A wrapper of its own, so that the same function added twice is heard and removed each by itself.
  const once: Run = (...values) => (run as Run)(...values)
  handlers.set(slot, own.add(once))
  return () => void own.delete(once)
}

export function tellRealtime<Slot extends RealtimeSlot>(slot: Slot, ...values: Parameters<Handler<Slot>>): void {
  for (const run of [...(handlers.get(slot) ?? [])]) {
    try {
      run(...values)
    } catch (error) {
      console.error(`[realtime] a listener of "${slot}" failed:`, error)
    }
  }
}

/** Whole payloads go on as the service sent them. */
const PLAIN: Readonly<Record<string, RealtimeSlot>> = {
  messageEdited: 'edited',
  messageDeleted: 'deleted',
  reaction: 'reaction',
  typing: 'typing',
  knocked: 'knock',
  docComment: 'docComment',
}
const WITH_KIND: Readonly<Record<string, RealtimeSlot>> = {
  presenceSnapshot: 'presence',
  presenceUpdate: 'presence',
  yjsSync: 'yjs',
  yjsUpdate: 'yjs',
  yjsKept: 'yjs',
  yjsAwareness: 'yjs',
  crdtSync: 'replication',
  crdtEvent: 'replication',
  callIncoming: 'call',
  callSignal: 'call',
  callAccepted: 'call',
  callDeclined: 'call',
  callEnded: 'call',
  meetingRoster: 'meeting',
  meetingPeerJoined: 'meeting',
  meetingPeerLeft: 'meeting',
  meetingSignal: 'meeting',
  meetingInvited: 'meeting',
  meetingInviteOver: 'meeting',
}

export function readFrame(text: string): ReceivedFrame | null {
  const frame = parseJson(text)
  if (!isObject(frame) || typeof frame.type !== 'string') return null
  return { type: frame.type, payload: isObject(frame.payload) ? frame.payload : {} }
}
export function dispatchText(text: string): void {
  const frame = readFrame(text)
  if (frame) dispatch(frame)
}
/** The line is there (again): whoever follows something asks for what it has missed. */
export function tellOfNewLine(): void {
  tellRealtime('reconnect')
  tellRealtime('presenceRejoin')
  tellRealtime('replicationRejoin')
}

export function dispatch(frame: ReceivedFrame): void {
  const { type, payload } = frame
  const tellAny = tellRealtime as (slot: RealtimeSlot, value: unknown) => void
  const plain = Object.hasOwn(PLAIN, type) ? PLAIN[type] : undefined
  const withKind = Object.hasOwn(WITH_KIND, type) ? WITH_KIND[type] : undefined
  if (plain) tellAny(plain, payload)
  if (withKind) tellAny(withKind, frame)
  if (type === 'authenticated') {
    tellOfNewLine()
    void collectDeliveries()
  }
  if (type === 'conversationsChanged') tellRealtime('conversations')
  if (type === 'message' && isObject(payload.message) && typeof payload.conversationId === 'string') {
    const { conversationId, message } = payload
    tellAny('message', { conversationId, message: { ...message, conversationId } })
  }
  if (type === 'orgWorkspaceChanged' && typeof payload.orgId === 'string') tellRealtime('orgWorkspace', payload.orgId)
  if (type === 'orgPeopleChanged' && typeof payload.orgId === 'string') tellRealtime('orgPeople', payload.orgId)
  if (type === 'sharedWorkspaceChanged' && typeof payload.rootId === 'string') tellRealtime('sharedWorkspace', payload.rootId)
  if (type === 'webhookReceived') deliverToWidget(payload)
}
