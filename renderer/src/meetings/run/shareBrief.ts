// Sends a meeting's summary to those who were there. Team chat provides the way.
import { formatMeetingBriefMessage, type MeetingBrief } from '../../../../shared/messages/brief.ts'

export interface Attendee {
  accountId: string
  handle: string
}
/** Whether a direct message was sent. */
type Send = (handle: string, text: string) => Promise<boolean>

let send: Send | null = null
export const provideDirectMessages = (given: Send): void => {
  send = given
}

interface SharedBrief extends MeetingBrief {
  attendees: readonly Attendee[]
  selfAccountId: string | null
}

/** How many got it. */
export async function shareMeetingBrief({ attendees, selfAccountId, ...brief }: SharedBrief): Promise<number> {
  if (!send || !selfAccountId) return 0
  const text = formatMeetingBriefMessage(brief)
  let sent = 0
  for (const { accountId, handle } of attendees) {
    if (!handle || accountId === selfAccountId) continue
    if (await send(handle, text).catch(() => false)) sent++
  }
  return sent
}
