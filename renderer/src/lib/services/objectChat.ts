// The team's conversation about a room, for menus that lead there. Team chat provides it while somebody is signed in.
type OpenChat = (kind: 'room' | 'document', id: string, title: string) => unknown

let open: OpenChat | null = null
export function provideObjectChat(given: OpenChat | null): void {
  open = given
}
export const objectChat = (): OpenChat | null => open
