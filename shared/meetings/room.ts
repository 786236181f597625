/** Whoever knows a room's id may enter it, so it comes from a source that nobody can guess. */
export function newMeetingRoomId(): string {
  const part = () => crypto.randomUUID().replaceAll('-', '').slice(0, 12)
  return `meet-${part()}-${part()}`
}
export const roomLinkFor = (roomId: string): string => `ombrix://meet?room=${encodeURIComponent(roomId)}`
