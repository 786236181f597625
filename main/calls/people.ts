import type { people } from '../../bridge/families/people.ts'
import { setPeopleDirectory, setSelfAccountId } from '../db/session.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof people> = {
  setDirectory: setPeopleDirectory,
  setSelf: setSelfAccountId,
}
