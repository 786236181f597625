// What was captured for an organisation's desk and given to a colleague: in Focus it is theirs alone, on the desk everybody sees it.
import { useEffect, useState } from 'react'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { api } from '../../lib/api/index.ts'

const NONE: readonly WorkItem[] = []

export function useGivenItems(deskId: string | null): readonly WorkItem[] {
  const [found, setFound] = useState({ deskId, items: NONE })
  useEffect(() => {
    if (!deskId) return
    let isCurrent = true
    const read = () => {
      api.workItems.givenOnDesk(deskId).then(
        (items) => isCurrent && setFound({ deskId, items }),
        (error: unknown) => console.error('[tasks] what was given to colleagues could not be read:', error),
      )
    }
    read()
    addEventListener('zv:workitems-changed', read)
    return () => {
      isCurrent = false
      removeEventListener('zv:workitems-changed', read)
    }
  }, [deskId])
  return found.deskId === deskId ? found.items : NONE
}
