// What the present meeting was started from. Whoever wraps it up takes it, so that it never passes for the next meeting's.
import type { ArtifactOrigin, MeetingOrigin } from '../../../shared/meetings/origin.ts'

let origin: MeetingOrigin | null = null

export const getMeetingOrigin = (): MeetingOrigin | null => origin
export const clearMeetingOrigin = (): void => setMeetingOrigin(null)
export function setMeetingOrigin(next: MeetingOrigin | null): void {
  origin = next
}
export function takeMeetingOrigin(): MeetingOrigin | null {
  const taken = origin
  origin = null
  return taken
}

type CalendarFields = Omit<Extract<MeetingOrigin, { kind: 'calendar' }>, 'kind'>
export const markCalendarOrigin = (fields: CalendarFields): void => setMeetingOrigin({ kind: 'calendar', ...fields })
export const markDeskOrigin = (nodeId: string, title: string): void => setMeetingOrigin({ kind: 'desk', nodeId, title })

const SHAREABLE: ReadonlySet<string> = new Set(['doc', 'sheet', 'slides', 'draw', 'design', 'desk'])
export const isShareableArtifactOrigin = (about: MeetingOrigin): about is ArtifactOrigin => SHAREABLE.has(about.kind)
