// The record of a list that is open. A new one opens at once; if it can't be made, the trouble says why.
import { useState } from 'react'
import type { IntentKey } from '../../lib/stores/pendingIntents.ts'
import { messageOf } from './recordStore.ts'
import { useIntent } from './useIntent.ts'

export function useChosen<Record extends { id: string }>(
  records: readonly Record[],
  key: IntentKey,
  what: string,
  make: () => Promise<Record>,
) {
  const [id, choose] = useState<string | null>(null)
  const [trouble, setTrouble] = useState<string | null>(null)
  const create = async () => {
    setTrouble(null)
    try {
      choose((await make()).id)
    } catch (fault) {
      setTrouble(`Could not create ${what}: ${messageOf(fault)}`)
    }
  }
  useIntent(key, create)
  return { chosen: records.find((record) => record.id === id), choose, create, trouble, setTrouble }
}
