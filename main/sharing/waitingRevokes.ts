// Links that were taken back here while the service could not be told. They still work until it has heard of it.
import { parseTextList } from '../../shared/records/common.ts'
import { getMeta, setMeta } from '../db/session.ts'

const KEY = 'share_revokes_waiting'

export const listWaitingRevokes = (): string[] => parseTextList(getMeta(KEY))

export function setRevokeWaiting(token: string, isWaiting: unknown): void {
  const others = listWaitingRevokes().filter((one) => one !== token)
  setMeta(KEY, JSON.stringify(isWaiting ? [...others, token] : others))
}
