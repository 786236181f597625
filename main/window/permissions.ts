// What guest pages may use. Some things never; camera, microphone and the clipboard when the user agrees, once a site and run.
import { type Guest, platform } from '../platform/contract.ts'
import { isAgentDriven } from '../web/agent/runs.ts'

export const DENIED_PERMISSIONS: ReadonlySet<string> = new Set([
  'geolocation',
  'hid',
  'serial',
  'usb',
  'midiSysex',
  'idle-detection',
  'speaker-selection',
  // Other programs and devices behind the user's own door.
  'local-network-access',
  'local-network',
  'loopback-network',
])
/** Ends with the page and takes nothing from the user. */
const HARMLESS: ReadonlySet<string> = new Set(['fullscreen', 'pointerLock'])

const WORDS: Readonly<Record<string, string>> = {
  download: 'save files in your Downloads',
  media: 'use your camera and microphone',
  audioCapture: 'use your microphone',
  videoCapture: 'use your camera',
  'clipboard-read': 'use what you have copied',
  clipboardRead: 'use what you have copied',
  clipboardReadWrite: 'use what you have copied',
}

type NotificationSites = (session: string, origin: string) => boolean
let notificationsAllowed: NotificationSites = (session) => session.startsWith('persist:connectedapp-')
/** The list of sites stands with the browser's settings. */
export function setNotificationSites(allowed: NotificationSites): void {
  notificationsAllowed = allowed
}

/** null: nobody has answered. */
type Decision = boolean | Promise<boolean | null>

const NO_ANSWER = -1
const ASKS_AGAIN_MS = 60_000
const answers = new Map<string, Promise<boolean | null>>()

export function decidePermission(session: string, permission: string, address: string, asker: Guest | null = null): Decision {
  if (DENIED_PERMISSIONS.has(permission) || !URL.canParse(address)) return false
  const { origin, host, protocol } = new URL(address)
  if (permission === 'notifications') return notificationsAllowed(session, origin)
  if (HARMLESS.has(permission)) return true
  if (!/^https?:$/.test(protocol)) return false
  const key = `${session} ${origin} ${permission}`
  const known = answers.get(key)
  if (known) return known
  const answer = ask(host, WORDS[permission] ?? `use “${permission}”`, asker)
  answers.set(key, answer)
  // A site may ask again what nobody has answered, but not all the time.
  void answer.then((chosen) => chosen === null && setTimeout(() => answers.delete(key), ASKS_AGAIN_MS).unref())
  return answer
}

/** A file that somebody has pressed for comes at once. What a program presses for it must not save at all. */
export function decideDownload(guest: Guest, address: string): Decision {
  if (isAgentDriven(guest.id)) return false
  return guest.takePress(address) || decidePermission(guest.session.name, 'download', guest.address(), guest)
}

async function ask(host: string, what: string, asker: Guest | null): Promise<boolean | null> {
  const { dialogs, windows } = platform()
  const chosen = await dialogs.ask({
    title: `Let ${host} ${what}?`,
    text: 'Your answer holds for this site until you close OmbrixDesk.',
    buttons: ["Don't allow", 'Allow'],
    normal: NO_ANSWER,
    cancel: NO_ANSWER,
    over: asker?.window ?? windows.focused(),
    asker,
  })
  return chosen === NO_ANSWER ? null : chosen === 1
}
