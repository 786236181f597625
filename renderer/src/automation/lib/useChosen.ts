// The record of a list that is open. A new one opens at once; if it can't be made, the trouble says why.
import { useState } from 'react'
import { typeIntoNext } from '../../lib/earlyKeys.ts'
import type { IntentKey } from '../../lib/stores/pendingIntents.ts'
import { isWritingOn } from '../../lib/writingOn.ts'
import { messageOf } from './recordStore.ts'
import { useRemembered } from './remembered.ts'
import { useIntent } from './useIntent.ts'

/** Under this name a list remembers which record is open. */
export const openNameOf = (key: IntentKey): string => `open ${key}`

export function useChosen<Record extends { id: string }>(
  records: readonly Record[],
  key: IntentKey,
  what: string,
  make: () => Promise<Record>,
) {
  const [id, choose] = useRemembered<string | null>(openNameOf(key), null)
  const [trouble, setTrouble] = useState<string | null>(null)
  const create = async () => {
    setTrouble(null)
    try {
      await typeIntoNext(async () => {
        const { id: made } = await make()
        // Whoever went on writing in the open one stays there: the new one is in the list.
        if (!isWritingOn()) choose(made)
      })
    } catch (fault) {
      setTrouble(`Could not create ${what}: ${messageOf(fault)}`)
    }
  }
  useIntent(key, create)
  return { chosen: records.find((record) => record.id === id), choose, create, trouble, setTrouble }
}
