// A page of this computer or its network may do something as soon as it is opened. On a desk that others can change, any of them may have set
// its address, so it waits until the user opens it.
import { useEffect, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { agree, hasAgreed } from '../../lib/services/othersOnDesk.ts'

const originOf = (address: string) => (URL.canParse(address) ? new URL(address).origin : '')

export interface HeldPage {
  /** `unknown`: until the core has looked, the page waits as well. */
  state: 'free' | 'held' | 'unknown'
  /** The user has gone there. */
  allow: (address?: string) => void
}

export function useHeldPage(deskId: string, address: string): HeldPage {
  const origin = originOf(address)
  const isFree = !origin || hasAgreed(deskId, origin)
  const [answer, setAnswer] = useState<{ origin: string; isInside: boolean } | null>(null)
  useEffect(() => {
    if (isFree) return
    let isWanted = true
    api.webview.isInside(origin).then(
      (isInside) => isWanted && setAnswer({ origin, isInside }),
      () => isWanted && setAnswer({ origin, isInside: true }),
    )
    return () => {
      isWanted = false
    }
  }, [isFree, origin])
  const allow = (gone = address) => {
    if (hasAgreed(deskId, originOf(gone))) return
    agree(deskId, originOf(gone))
    setAnswer({ origin: originOf(gone), isInside: false })
  }
  if (isFree) return { state: 'free', allow }
  if (answer?.origin !== origin) return { state: 'unknown', allow }
  return { state: answer.isInside ? 'held' : 'free', allow }
}
