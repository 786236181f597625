// A meeting's summary as a chat message that other windows recognise.
const HEAD = '📋 Meeting brief — '
const PREFIX = 'ombrix://brief/'

export interface MeetingBrief {
  title: string
  summary: string
  seriesId: string
  meetingId: string | null
}

export const briefLinkFor = (seriesId: string, meetingId?: string | null): string =>
  `${PREFIX}${encodeURIComponent(seriesId)}${meetingId ? `?meeting=${encodeURIComponent(meetingId)}` : ''}`

export function parseBriefLink(link: string | null | undefined): Pick<MeetingBrief, 'seriesId' | 'meetingId'> | null {
  if (!link?.startsWith(PREFIX)) return null
  const [path = '', query = ''] = link.slice(PREFIX.length).split('?', 2)
  try {
    const seriesId = decodeURIComponent(path)
    const part = query.split('&').find((one) => one.startsWith('meeting='))
    return seriesId ? { seriesId, meetingId: part ? decodeURIComponent(part.slice(8)) || null : null } : null
  } catch {
    // A broken percent code.
    return null
  }
}

export const formatMeetingBriefMessage = ({ title, summary, seriesId, meetingId }: MeetingBrief): string =>
  [`${HEAD}${title}`, '', summary.trim(), '', briefLinkFor(seriesId, meetingId)].join('\n')

export function parseMeetingBriefMessage(text: string): MeetingBrief | null {
  const lines = text.trim().split('\n')
  const first = lines[0]?.trim() ?? ''
  const link = lines.length > 1 ? parseBriefLink(lines.at(-1)?.trim()) : null
  if (!link || !first.startsWith(HEAD.trimEnd())) return null
  return { ...link, title: first.slice(HEAD.trimEnd().length).trim(), summary: lines.slice(1, -1).join('\n').trim() }
}
