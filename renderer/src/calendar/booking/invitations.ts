// Invitations to a meeting by mail. They wait a little before they go, so that an undo can still hold them back.
import { isObject } from '../../../../shared/records/common.ts'
import { startOfDay } from '../../../../shared/workItems/due.ts'
import { api } from '../../lib/api/index.ts'

export const INVITE_HOLD_MS = 10_000

export interface Invitation {
  title: string
  startMs: number
  durationMin: number
  roomId: string
  invitees: readonly string[]
  hostName?: string | null
  hostAddress?: string | null
  joinUrl?: string | null
  location?: string | null
  agenda?: string | null
  recurrence?: string | null
}
export interface SendingResult {
  sent: number
  /** The addresses. */
  failed: string[]
  noAccount: boolean
}

export const roomLink = (roomId: string): string => `ombrix://meet?room=${encodeURIComponent(roomId)}`

// Read on another day, in another zone: only whole dates with their zone say when. The letters are in English, and so are these.
const day = new Intl.DateTimeFormat('en-GB', { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' })
const clock = new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit' })
const offset = new Intl.DateTimeFormat('en-GB', { timeZoneName: 'shortOffset' })

export function whenInFull(startMs: number, durationMin: number): string {
  const end = startMs + durationMin * 60_000
  const until = startOfDay(end) === startOfDay(startMs) ? clock.format(end) : `${day.format(end)}, ${clock.format(end)}`
  const hours = offset.formatToParts(startMs).find(({ type }) => type === 'timeZoneName')?.value
  const zone = [hours, new Intl.DateTimeFormat().resolvedOptions().timeZone].filter(Boolean).join(', ')
  return `${day.format(startMs)}, ${clock.format(startMs)} – ${until} (${zone})`
}

const REPEATS: Partial<Record<string, string>> = { daily: 'every day', weekly: 'every week', monthly: 'every month' }

/** What the meeting is, below a first sentence. */
export function describeMeeting(meeting: Omit<Invitation, 'invitees' | 'hostName' | 'hostAddress'>): string {
  const { title, startMs, durationMin, roomId, joinUrl, location, agenda, recurrence } = meeting
  const link = roomLink(roomId)
  const ways = joinUrl
    ? [`Join the meeting: ${joinUrl}`, `Or in OmbrixDesk: ${link}`]
    : [location ? `Can't be there? Join remotely in OmbrixDesk: ${link}` : `Join the meeting in OmbrixDesk: ${link}`]
  const repeats = REPEATS[recurrence ?? '']
  return [
    `What: ${title}`,
    `When: ${whenInFull(startMs, durationMin)}`,
    ...(repeats ? [`Repeats: ${repeats}`] : []),
    ...(location ? [`Where: ${location}`] : []),
    ...(agenda ? ['', 'Agenda:', agenda] : []),
    '',
    ...ways,
    '',
    'Open the OmbrixDesk link on a device with OmbrixDesk installed to join at the scheduled time.',
  ].join('\n')
}

export async function sendMeetingInvitations(invitation: Invitation): Promise<SendingResult> {
  const addresses = [...new Set(invitation.invitees.map((one) => one.trim().toLowerCase()).filter((one) => one.includes('@')))]
  const result: SendingResult = { sent: 0, failed: [], noAccount: false }
  const { title, startMs, durationMin, roomId, joinUrl, location, agenda } = invitation
  const host = [...new Set([invitation.hostName, invitation.hostAddress])].filter(Boolean).join(', ')
  const text = `${host ? `${host} invites you to a meeting.` : 'You are invited to a meeting.'}\n\n${describeMeeting(invitation)}`
  const meeting = {
    ...{ uid: `${roomId}@ombridesk`, title, startMs, durationMin, location: location || joinUrl || undefined },
    description: [agenda, `Join: ${joinUrl || roomLink(roomId)}`].filter(Boolean).join('\n\n'),
  }
  for (const address of addresses) {
    try {
      const answer: unknown = await api.mail.send({ to: [address], subject: `Meeting invitation: ${title}`, text, meeting })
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
