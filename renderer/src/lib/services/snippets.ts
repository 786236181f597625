// The library of snippets as the menu of marked words sees it. Its own area provides it.

export interface SnippetServices {
  /** Keeps marked words as a new snippet; those in an editor, at `place`, with their looks. */
  keepText?(text: string, place?: Element | null): unknown
}

let services: SnippetServices | null = null
export function provideSnippets(next: SnippetServices | null) {
  services = next
}
export const snippetLibrary = (): SnippetServices | null => services
