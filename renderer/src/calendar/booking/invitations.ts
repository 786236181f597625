// Invitations to a meeting by mail. They wait a little before they go, so that an undo can still hold them back.

import { inThisZone } from '../../../../shared/dates.ts'
import { meetingUid, roomLinkFor } from '../../../../shared/meetings/room.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { MeetingInMail, OutgoingMail } from '../../../../shared/records/mail.ts'
import { startOfDay } from '../../../../shared/workItems/due.ts'
import { api } from '../../lib/api/index.ts'
import { meetingRooms } from '../../lib/services/meetingRoom.ts'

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
type Invited = Omit<Invitation, 'invitees' | 'hostName' | 'hostAddress'>
export interface SendingResult {
  sent: number
  /** The addresses. */
  failed: string[]
  /** There was no line: the core sends these once there is one. */
  waiting: string[]
  /** Named without an address. */
  unreached: string[]
  noAccount: boolean
}

// Read on another day, in another zone: only whole dates with their zone say when. The letters are in English, and so are these.
const formats = inThisZone(() => ({
  day: new Intl.DateTimeFormat('en-GB', { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' }),
  clock: new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit' }),
  offset: new Intl.DateTimeFormat('en-GB', { timeZoneName: 'shortOffset' }),
}))

export function whenInFull(startMs: number, durationMin: number): string {
  const { day, clock, offset } = formats()
  const end = startMs + durationMin * 60_000
  const until = startOfDay(end) === startOfDay(startMs) ? clock.format(end) : `${day.format(end)}, ${clock.format(end)}`
  const hours = offset.formatToParts(startMs).find(({ type }) => type === 'timeZoneName')?.value
  const zone = [hours, new Intl.DateTimeFormat().resolvedOptions().timeZone].filter(Boolean).join(', ')
  return `${day.format(startMs)}, ${clock.format(startMs)} – ${until} (${zone})`
}

const REPEATS: Partial<Record<string, string>> = { daily: 'every day', weekly: 'every week', monthly: 'every month' }

/** What the meeting is, below a first sentence. */
export function describeMeeting(meeting: Invited): string {
  const { title, startMs, durationMin, roomId, joinUrl, location, agenda, recurrence } = meeting
  // Without rooms the link would lead nowhere.
  const link = meetingRooms() ? roomLinkFor(roomId) : null
  const room = location ? "Can't be there? Join remotely in OmbrixDesk:" : 'Join the meeting in OmbrixDesk:'
  const ways = [joinUrl && `Join the meeting: ${joinUrl}`, link && `${joinUrl ? 'Or in OmbrixDesk:' : room} ${link}`].filter(Boolean)
  const repeats = REPEATS[recurrence ?? '']
  return [
    `What: ${title}`,
    `When: ${whenInFull(startMs, durationMin)}`,
    ...(repeats ? [`Repeats: ${repeats}`] : []),
    ...(location ? [`Where: ${location}`] : []),
    ...(agenda ? ['', 'Agenda:', agenda] : []),
    ...(ways.length ? ['', ...ways] : []),
    ...(link ? ['', 'Open the OmbrixDesk link on a device with OmbrixDesk installed to join at the scheduled time.'] : []),
  ].join('\n')
}

/** As guests' own calendars take it. */
export function calendarEntry({ title, startMs, durationMin, roomId, joinUrl, location, agenda }: Invited): MeetingInMail {
  const link = (joinUrl || meetingRooms()) && `Join: ${joinUrl || roomLinkFor(roomId)}`
  return {
    ...{ uid: meetingUid(roomId), title, startMs, durationMin, location: location || joinUrl || undefined },
    description: [agenda, link].filter(Boolean).join('\n\n'),
  }
}

/** One for each guest. `holdId`: what they are held under, so that none goes twice. */
export function invitationLetters(invitation: Invitation, holdId?: string): (Partial<OutgoingMail> & { to: string[] })[] {
  const addresses = [...new Set(invitation.invitees.map((one) => one.trim().toLowerCase()).filter((one) => one.includes('@')))]
  const { title, recurrence } = invitation
  const host = [...new Set([invitation.hostName, invitation.hostAddress])].filter(Boolean).join(', ')
  const text = `${host ? `${host} has invited you to a meeting.` : 'You have been invited to a meeting.'}\n\n${describeMeeting(invitation)}`
  const meeting = { ...calendarEntry(invitation), ...(recurrence && { recurrence }) }
  return addresses.map((address) => ({
    id: holdId && `${holdId} ${address}`,
    to: [address],
    subject: `Meeting invitation: ${title}`,
    text,
    meeting,
  }))
}

export async function sendMeetingInvitations(invitation: Invitation, holdId?: string): Promise<SendingResult> {
  const unreached = invitation.invitees.filter((one) => one.trim() && !one.includes('@'))
  const result: SendingResult = { sent: 0, failed: [], waiting: [], unreached, noAccount: false }
  for (const letter of invitationLetters(invitation, holdId)) {
    try {
      const answer: unknown = await api.mail.send(letter)
      if (isObject(answer) && answer.waits === true) {
        result.waiting.push(...letter.to)
        continue
      }
      if (isObject(answer) && answer.ok === false) throw new Error(String(answer.error))
      result.sent++
    } catch (error) {
      result.failed.push(...letter.to)
      if (/no mail account/i.test(String(error))) result.noAccount = true
    }
  }
  return result
}

/** One sentence for the user; null when there was nothing to send. */
export function describeSending({ sent, failed, waiting, unreached, noAccount }: SendingResult): string | null {
  const later = waiting.length ? `The mail server can't be reached: ${waiting.join(', ')} will be invited once it can.` : ''
  const missing = unreached.length ? `No invitation went to ${unreached.join(', ')}: an email address is missing.` : ''
  const names = [later, missing].filter(Boolean).join(' ')
  if (!sent && !failed.length) return names || null
  if (noAccount) return 'The meeting is saved. Connect a mailbox to send its invitations.'
  const people = (count: number) => `${count} ${count === 1 ? 'invitation' : 'invitations'}`
  if (!failed.length) return [`${people(sent)} sent.`, names].filter(Boolean).join(' ')
  return `${sent ? `${people(sent)} sent, but not` : 'The invitations could not be sent'} to ${failed.join(', ')}.`
}

/** Returns what holds them back. The core has them as well, for the case that this window is gone by then. */
export function holdInvitations(id: string, send: () => unknown, ms = INVITE_HOLD_MS): () => void {
  const timer = setTimeout(async () => {
    // False: they went from there.
    if (await api.mail.releaseLetters(id, true).catch(() => true)) await send()
  }, ms)
  return () => {
    clearTimeout(timer)
    void api.mail.releaseLetters(id).catch(() => {})
  }
}
