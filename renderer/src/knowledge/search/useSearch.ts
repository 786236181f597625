// What the workspace has for the words typed so far. The earlier results stay until the next ones are there.
import { useEffect, useState } from 'react'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { api } from '../../lib/api/index.ts'
import { canOpenHit } from '../../lib/services/searchHits.ts'

export const LEAST_LETTERS = 2
const PAUSE_MS = 160

interface Found {
  hits: readonly SearchHit[]
  searching: boolean
  failed: boolean
}
const NONE: Found = { hits: [], searching: false, failed: false }

/** `typed` without blanks around it. */
export function useSearch(typed: string, pause = PAUSE_MS): Found {
  const [found, setFound] = useState(NONE)
  useEffect(() => {
    if (typed.length < LEAST_LETTERS) return setFound(NONE)
    setFound(({ hits }) => ({ hits, searching: true, failed: false }))
    let isStale = false
    const timer = setTimeout(async () => {
      const hits = await api.search.query(typed).catch(() => null)
      if (!isStale) setFound({ hits: (hits ?? []).filter(canOpenHit), searching: false, failed: !hits })
    }, pause)
    return () => {
      isStale = true
      clearTimeout(timer)
    }
  }, [typed, pause])
  return found
}
