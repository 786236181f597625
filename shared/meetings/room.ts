/** Whoever knows a room's id may enter it, so it comes from a source that nobody can guess. */
export function newMeetingRoomId(): string {
  const part = () => crypto.randomUUID().replaceAll('-', '').slice(0, 12)
  return `meet-${part()}-${part()}`
}
/** Null for another address. */
export function roomOfLink(address: string): string | null {
  const [, room] = /^ombrix:\/\/meet\/?\?room=([\w-]+)$/.exec(address) ?? []
  return room ?? null
}
export const roomLinkFor = (roomId: string): string => `ombrix://meet?room=${encodeURIComponent(roomId)}`

const IN_CALENDARS = '@ombridesk'
/** The name under which calendars know the meeting of a room. */
export const meetingUid = (roomId: string): string => `${roomId}${IN_CALENDARS}`
/** Null for an appointment that has no room here. */
export function roomOfUid(uid: string): string | null {
  const room = uid.endsWith(IN_CALENDARS) ? uid.slice(0, -IN_CALENDARS.length) : ''
  return /^[\w-]+$/.test(room) ? room : null
}
