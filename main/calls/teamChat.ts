import type { teamChat } from '../../bridge/families/teamChat.ts'
import { getMeta, setMeta } from '../db/session.ts'
import type { Handlers } from './handlers.ts'

const keyOf = (accountId: string) => `chat.unsent:${accountId}`

export const handlers: Handlers<typeof teamChat> = {
  readUnsent: (accountId) => getMeta(keyOf(accountId)),
  keepUnsent: (accountId, text) => setMeta(keyOf(accountId), text),
}
