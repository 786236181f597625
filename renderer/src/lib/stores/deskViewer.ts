// Under whose name this computer keeps how desks are seen. The last desk opens before anybody has signed in: then it is seen by whoever was
// here last, or the first change would be saved over what they had arranged.
import { readStored, writeStored } from '../storeKit/stored.ts'
import { useAccountStore } from './account.ts'

const KEY = 'zv.desk.viewer'

export function deskViewer(): string {
  const { account } = useAccountStore.getState()
  const last = readStored(KEY)
  if (!account) return typeof last === 'string' && last ? last : 'local'
  if (last !== account.id) writeStored(KEY, account.id)
  return account.id
}
export const useDeskViewer = (): string => useAccountStore(deskViewer)
