// The link from a work item back to its meeting, or to the moment where it was agreed.
const PREFIX = 'ombrix://meeting/'

export interface MeetingPlace {
  meetingId: string
  segmentId: string | null
}

export const meetingLinkFor = (meetingId: string, segmentId?: string | null): string =>
  `${PREFIX}${encodeURIComponent(meetingId)}${segmentId ? `?seg=${encodeURIComponent(segmentId)}` : ''}`

export function parseMeetingLink(link: string | null | undefined): MeetingPlace | null {
  if (!link?.startsWith(PREFIX)) return null
  const [path = '', query = ''] = link.slice(PREFIX.length).split('?', 2)
  try {
    const meetingId = decodeURIComponent(path)
    const part = query.split('&').find((one) => one.startsWith('seg='))
    return meetingId ? { meetingId, segmentId: part ? decodeURIComponent(part.slice(4)) || null : null } : null
  } catch {
    // A broken percent code.
    return null
  }
}
