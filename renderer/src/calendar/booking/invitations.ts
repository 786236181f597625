// Invitations to a meeting by mail. They wait a little before they go, so that an undo can still hold them back.
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { formatDayTimeRange } from '../../workItems/index.ts'

export const INVITE_HOLD_MS = 10_000

export interface Invitation {
  title: string
  startMs: number
  durationMin: number
  roomId: string
  invitees: readonly string[]
  hostName?: string | null
  joinUrl?: string | null
  location?: string | null
}
export interface SendingResult {
  sent: number
  /** The addresses. */
  failed: string[]
  noAccount: boolean
}

export const roomLink = (roomId: string): string => `ombrix://meet?room=${encodeURIComponent(roomId)}`

function writeInvitation({ title, startMs, durationMin, roomId, hostName, joinUrl, location }: Invitation): string {
  const link = roomLink(roomId)
  const ways = joinUrl
    ? [`Join the meeting: ${joinUrl}`, `Or in OmbrixDesk: ${link}`]
    : [location ? `Can't be there? Join remotely in OmbrixDesk: ${link}` : `Join the meeting in OmbrixDesk: ${link}`]
  return [
    hostName ? `${hostName} has invited you to a meeting.` : 'You have been invited to a meeting.',
    '',
    `What: ${title}`,
    `When: ${formatDayTimeRange(startMs, durationMin, Date.now())} (${durationMin} min)`,
    ...(location ? [`Where: ${location}`] : []),
    '',
    ...ways,
    '',
    'Open the OmbrixDesk link on a device with OmbrixDesk installed to join at the scheduled time.',
  ].join('\n')
}

export async function sendMeetingInvitations(invitation: Invitation): Promise<SendingResult> {
  const addresses = [...new Set(invitation.invitees.map((one) => one.trim().toLowerCase()).filter((one) => one.includes('@')))]
  const result: SendingResult = { sent: 0, failed: [], noAccount: false }
  const text = writeInvitation(invitation)
  for (const address of addresses) {
    try {
      const answer: unknown = await api.mail.send({ to: [address], subject: `Meeting invitation: ${invitation.title}`, text })
      if (isObject(answer) && answer.ok === false) throw new Error(String(answer.error))
      result.sent++
    } catch (error) {
      result.failed.push(address)
      if (/no mail account/i.test(String(error))) result.noAccount = true
    }
  }
  return result
}

/** One sentence for the user; null when there was nothing to send. */
export function describeSending({ sent, failed, noAccount }: SendingResult): string | null {
  if (!sent && !failed.length) return null
  if (noAccount) return 'The meeting is saved. Connect a mailbox to send its invitations.'
  const people = (count: number) => `${count} ${count === 1 ? 'invitation' : 'invitations'}`
  if (!failed.length) return `${people(sent)} sent.`
  return `${sent ? `${people(sent)} sent, but not` : 'The invitations could not be sent'} to ${failed.join(', ')}.`
}

const held = new Map<number, () => void>()
let last = 0

/** Returns what holds them back. When the window closes they go at once. */
export function holdInvitations(send: () => unknown, ms = INVITE_HOLD_MS): () => void {
  const id = ++last
  const go = () => {
    clearTimeout(timer)
    if (held.delete(id)) send()
  }
  const timer = setTimeout(go, ms)
  held.set(id, go)
  return () => {
    clearTimeout(timer)
    held.delete(id)
  }
}

addEventListener('pagehide', () => {
  for (const go of [...held.values()]) go()
})
