// Where an address in the application's own scheme leads, and what waits until a page asks for it.
import { isAbsolute } from 'node:path'
import { mdext } from '../../bridge/families/mdext.ts'
import { meet } from '../../bridge/families/meet.ts'
import { share } from '../../bridge/families/share.ts'
import type { Event } from '../../bridge/family.ts'
import { takeSignInLink } from '../account/signInLinks.ts'
import { tellWindows } from '../calls/events.ts'
import { platform } from '../platform/contract.ts'
import { takeLiteRoomLink } from '../sharing/liteRoom/pending.ts'
import { takeDeskHandoffLink } from '../sharing/pendingHandoff.ts'
import { isKnownDeepLinkProtocol } from './schemes.ts'

const NAME = /^[A-Za-z0-9._-]{1,200}$/

/** The latest of its kind, kept until a page has asked once: before that, nobody listens. */
function makeBox(event: Event<[value: string]>) {
  let kept: string | null = null
  let listening = false
  return {
    deliver(value: string) {
      if (listening && platform().windows.all().length) tellWindows(event, value)
      else kept = value
    },
    take(): string | null {
      const value = kept
      kept = null
      listening = true
      return value
    },
    /** A new page has to ask again. */
    rest() {
      listening = false
    },
  }
}
export const shareTokens = makeBox(share.onIncomingToken)
export const meetingRooms = makeBox(meet.onIncomingRoom)
export const markdownFiles = makeBox(mdext.onIncomingPath)

type Take = (link: URL) => boolean
const named =
  (host: string, key: string, holds: (value: string) => boolean, deliver: (value: string) => void): Take =>
  (link) => {
    const value = link.searchParams.get(key)
    if (link.host !== host || value === null || !holds(value)) return false
    deliver(value)
    return true
  }

const takers: readonly Take[] = [
  takeSignInLink,
  named('share', 'token', (token) => NAME.test(token), shareTokens.deliver),
  takeDeskHandoffLink,
  takeLiteRoomLink,
  named('meet', 'room', (room) => NAME.test(room), meetingRooms.deliver),
  named('edit-md', 'path', isAbsolute, markdownFiles.deliver),
]

/** True when the address was one of ours and did something. */
export function handleAuthUrl(address: string): boolean {
  if (!URL.canParse(address)) return false
  const link = new URL(address)
  return isKnownDeepLinkProtocol(link.protocol) && takers.some((take) => take(link))
}
