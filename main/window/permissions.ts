// What guest pages may use. Some things never; camera, microphone and the clipboard when the user agrees, once a site and run.
import { platform } from '../platform/contract.ts'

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
  media: 'your camera and microphone',
  audioCapture: 'your microphone',
  videoCapture: 'your camera',
  'clipboard-read': 'what you have copied',
  clipboardRead: 'what you have copied',
  clipboardReadWrite: 'what you have copied',
}

type NotificationSites = (session: string, origin: string) => boolean
let notificationsAllowed: NotificationSites = (session) => session.startsWith('persist:connectedapp-')
/** The list of sites stands with the browser's settings. */
export function setNotificationSites(allowed: NotificationSites): void {
  notificationsAllowed = allowed
}

const answers = new Map<string, Promise<boolean>>()

export function decidePermission(session: string, permission: string, address: string): boolean | Promise<boolean> {
  if (DENIED_PERMISSIONS.has(permission) || !URL.canParse(address)) return false
  const { origin, host, protocol } = new URL(address)
  if (permission === 'notifications') return notificationsAllowed(session, origin)
  if (HARMLESS.has(permission)) return true
  if (!/^https?:$/.test(protocol)) return false
  const key = `${session} ${origin} ${permission}`
  let answer = answers.get(key)
  if (!answer) {
    answer = ask(host, WORDS[permission] ?? `“${permission}”`)
    answers.set(key, answer)
  }
  return answer
}

async function ask(host: string, what: string): Promise<boolean> {
  const { dialogs, windows } = platform()
  const chosen = await dialogs.ask({
    title: `Let ${host} use ${what}?`,
    text: 'Your answer holds for this site until you close OmbrixDesk.',
    buttons: ["Don't allow", 'Allow'],
    normal: 0,
    cancel: 0,
    over: windows.focused(),
  })
  return chosen === 1
}
