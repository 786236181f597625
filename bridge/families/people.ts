// Who the user is and who they work with, told by the page.
import { call, nullable, type Page, string } from '../family.ts'

export const people = {
  setDirectory: call<(people: unknown) => void>(null),
  setSelf: call<(accountId: string | null) => void>([nullable(string)]),
}

declare module '../api.ts' {
  interface Api {
    readonly people: Page<typeof people>
  }
}
