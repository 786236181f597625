// Who is there, calls and meetings: the payloads of the frames.

export type PresenceStatus = 'online' | 'focus' | 'away' | 'busy' | 'offline'
export interface Person {
  accountId: string
  handle: string
  firstName: string | null
  lastName: string | null
}
export interface PresencePeer extends Person {
  status: PresenceStatus
  workingOn: string | null
  location: { kind: 'desk'; id: string } | null
  updatedAt: number
}
/** GET /calls/servers: for an RTCPeerConnection. The password of a relay holds for an hour. */
export interface CallServers {
  ok: true
  iceServers: { urls: string[]; username?: string; credential?: string }[]
}
/** Frames of the socket /body-double, from the window and to it. */
export type DoubleRequest =
  | { type: 'announce'; payload: { mode: string; workingOn: string | null; handle: string; token: string } }
  | { type: 'chat'; payload: { text: string } }
  | { type: 'ping' | 'cancel' | 'end' | 'block' }
export type DoubleAnswer =
  | {
      type: 'matched'
      payload: { partner: { handle: string; workingOn: string | null; joinedAt: number }; meeting: { roomId: string } }
    }
  | { type: 'chat'; payload: { id: string; senderHandle: string; text: string; ts: number } }
  | { type: 'partnerLeft' }
  /** `bd_sign_in` and `bd_bad_request` end the session. */
  | { type: 'error'; payload: { code: 'bd_sign_in' | 'bd_bad_request'; message: string } }
