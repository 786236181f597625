// What the user has written to others and the account service does not have yet.
import { call, type Page, string } from '../family.ts'

export const teamChat = {
  /** The text that `keepUnsent` was given last for this account. */
  readUnsent: call<(accountId: string) => string | null>([string]),
  keepUnsent: call<(accountId: string, text: string) => void>([string, string], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly teamChat: Page<typeof teamChat>
  }
}
