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
