// What goes over the one socket between this window and the account service.
import type { ChangeLogEntry } from '../../../../bridge/families/crdt.ts'
import type { DocCommentFrame } from '../../../../shared/service/liveDocuments.ts'
import type { TeamMessage } from '../../../../shared/service/messages.ts'
import type { Person, PresencePeer, PresenceStatus } from '../../../../shared/service/people.ts'

export interface OwnPresence {
  status: PresenceStatus
  workingOn: string | null
  location: PresencePeer['location']
  visible: boolean
}
interface OfDocument {
  docId: string
  /** Base64 of a Yjs update. */
  update?: string
  /** The window's name in the document, and how many updates it has sent: whoever gets the next but one has missed something. */
  from?: number
  number?: number
}
interface ToCaller {
  callId: string
  to: string
}
export type CallMedia = 'audio' | 'video'

export interface SentFrames {
  authenticate: { token: string }
  /** How many frames went before it on this socket. */
  ping: { said: number }
  typing: { conversationId: string }
  knock: { to: string; note: string }
  presenceJoin: OwnPresence
  presenceUpdate: OwnPresence
  presenceLeave: undefined
  yjsJoin: OfDocument
  yjsUpdate: OfDocument
  yjsAwareness: OfDocument
  yjsLeave: OfDocument
  /** Only the service sends it; here so that {@link sendRealtimeFrame} takes the frames of a live document as they are. */
  yjsSync: OfDocument
  /** `after`: the last `seq` known here. */
  crdtJoin: { partitionKey: string; after?: number }
  crdtPush: { event: ChangeLogEntry }
  crdtLeave: { partitionKey: string }
  callInvite: ToCaller & { media: CallMedia }
  callAccept: ToCaller
  callDecline: ToCaller
  callEnd: ToCaller
  callSignal: ToCaller & { data: unknown }
  meetingJoin: { roomId: string; title?: string }
  meetingLeave: { roomId: string }
  meetingInvite: { roomId: string; to: string; title?: string }
  /** Answered by `meetingInviteOver` once nobody is there any more. */
  meetingInviteOpen: { roomId: string }
  /** `data`: the JSON text of one signalling message. */
  meetingSignal: { roomId: string; to: string; data: string }
}
export type SentKind = keyof SentFrames
export interface RealtimeMessage<Kind extends SentKind = SentKind> {
  type: Kind
  payload?: SentFrames[Kind]
}

/** A frame as it came. Its payload was written by others: read it field by field. */
export interface ReceivedFrame {
  type: string
  payload: Record<string, unknown>
}
interface OfMessage {
  conversationId: string
  messageId: string
}

/** Who hears what. */
export interface RealtimeHandlers {
  /** After each sign-in of the socket, in this order: whatever was sent while it was down is lost, so announce it again. */
  reconnect: () => void
  presenceRejoin: () => void
  replicationRejoin: () => void
  message: (message: { conversationId: string; message: TeamMessage }) => void
  edited: (edit: OfMessage & { body: string; editedAt: number }) => void
  deleted: (message: OfMessage) => void
  reaction: (reaction: OfMessage & { emoji: string; accountId: string; added: boolean }) => void
  typing: (person: Person & { conversationId: string }) => void
  /** The list of conversations is another one: ask for it again. */
  conversations: () => void
  knock: (knock: { from: Person; note: string }) => void
  /** `presenceSnapshot`, `presenceUpdate`. */
  presence: (frame: ReceivedFrame) => void
  docComment: (comment: DocCommentFrame) => void
  /** `yjsSync`, `yjsUpdate`, `yjsKept`, `yjsAwareness`: for `LiveConnection.handleFrame`. */
  yjs: (frame: ReceivedFrame) => void
  /** `crdtSync`, `crdtEvent`. */
  replication: (frame: ReceivedFrame) => void
  orgWorkspace: (orgId: string) => void
  /** Somebody came to an organisation, left it, or is somebody else in it now. */
  orgPeople: (orgId: string) => void
  sharedWorkspace: (rootId: string) => void
  /** `callIncoming`, `callAccepted`, `callDeclined`, `callEnded`, `callSignal`. */
  call: (frame: ReceivedFrame) => void
  /** `meetingRoster`, `meetingPeerJoined`, `meetingPeerLeft`, `meetingSignal`, `meetingInvited`, `meetingInviteOver`. */
  meeting: (frame: ReceivedFrame) => void
  /** The service no longer knows this session. */
  signedOut: () => void
}
export type RealtimeSlot = keyof RealtimeHandlers
