// What others have shared or asked while nobody was looking: documents, invitations into organisations, requests to be in touch. Each is
// told once, and a document waits until it was opened.
import type { InboxItem } from '../../../../shared/service/accounts.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { isStored, readStored, writeStored } from '../../lib/storeKit/stored.ts'

const KEY = 'zv.inbox.arrivals'
const KINDS: readonly string[] = ['document', 'org-invitation', 'contact-request']
const keyOf = ({ kind, id }: Pick<InboxItem, 'kind' | 'id'>) => `${kind} ${id}`

interface Arrivals {
  /** Those that were told. */
  known: readonly string[]
  unopened: readonly string[]
}
const textsIn = (value: unknown) => (Array.isArray(value) ? value.filter((one): one is string => typeof one === 'string') : [])
function readKnown(): Arrivals {
  const stored = readStored(KEY) as Partial<Arrivals> | null
  return { known: textsIn(stored?.known), unopened: textsIn(stored?.unopened) }
}
export const useArrivals = createWindowStore<Arrivals>(readKnown)

function keep(arrivals: Arrivals): void {
  writeStored(KEY, arrivals)
  useArrivals.setState(arrivals)
}

/** Those that have come since the last look. Before the first one on this computer all are old. */
export function noteArrivals(items: readonly InboxItem[]): InboxItem[] {
  const { known, unopened } = useArrivals.getState()
  const now = items.filter(({ kind }) => KINDS.includes(kind))
  const keys = now.map(keyOf)
  const fresh = isStored(KEY) ? now.filter((item) => !known.includes(keyOf(item))) : []
  const isSame = fresh.length === 0 && known.length === keys.length && isStored(KEY)
  if (isSame) return []
  const documents = fresh.filter(({ kind }) => kind === 'document').map(keyOf)
  keep({ known: keys, unopened: [...unopened.filter((key) => keys.includes(key)), ...documents] })
  return fresh
}

export const isUnopened = ({ unopened }: Arrivals, item: Pick<InboxItem, 'kind' | 'id'>): boolean => unopened.includes(keyOf(item))
export function noteOpenedDocument(id: string): void {
  const { known, unopened } = useArrivals.getState()
  const key = keyOf({ kind: 'document', id })
  if (unopened.includes(key)) keep({ known, unopened: unopened.filter((one) => one !== key) })
}
