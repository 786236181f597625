// The library of snippets as menus see it. Its own area provides it; until then menus offer nothing of it.

export interface SnippetServices {
  /** Lets the user choose one for the desk, at a point of it when there is one. */
  insertOnDesk(at?: { x: number; y: number }): unknown
  /** Keeps marked words as a new snippet. */
  keepText?(text: string): unknown
}

let services: SnippetServices | null = null
export function provideSnippets(next: SnippetServices | null) {
  services = next
}
export const snippetLibrary = (): SnippetServices | null => services
