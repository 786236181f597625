// Desks and rooms that others share with the user arrive by themselves. The inbox lists them, and says so once for each.

import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { isStored, readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

export interface ArrivedDesk {
  at: number
  isOpened: boolean
}
type Arrived = Readonly<Record<string, ArrivedDesk>>

const KEY = 'zv.inbox.sharedDesks'

function readKnown(): Arrived {
  const stored = readStored(KEY)
  const entries = isObject(stored) ? Object.entries(stored) : []
  return Object.fromEntries(
    entries.flatMap(([id, one]) => (isObject(one) ? [[id, { at: Number(one.at) || 0, isOpened: one.isOpened === true }]] : [])),
  )
}
export const useArrivedDesks = createWindowStore<{ arrived: Arrived }>(() => ({ arrived: readKnown() }))
/** Before the first look everything shared is old. */
export const hasLookedBefore = (): boolean => isStored(KEY)

function keep(arrived: Arrived): void {
  writeStored(KEY, arrived)
  useArrivedDesks.setState({ arrived })
}

export const isSharedByOthers = ({ id, sharedRootId, sharedFromHandle }: Node): boolean => sharedRootId === id && sharedFromHandle !== null

/** Takes note of what is shared now; gives those that have just come. */
export function noteSharedDesks(nodes: readonly Node[], isFirstLook: boolean): Node[] {
  // They come to one's own workspace. While that of an organisation is open, none of them has gone.
  if (nodes.some(({ orgId }) => !isPersonalOrg(orgId))) return []
  const { arrived } = useArrivedDesks.getState()
  const shared = nodes.filter(isSharedByOthers)
  const newOnes = shared.filter(({ id }) => !arrived[id])
  const ids = new Set(shared.map(({ id }) => id))
  const left = Object.keys(arrived).filter((id) => !ids.has(id))
  if (!newOnes.length && !left.length && !isFirstLook) return []
  const others = Object.fromEntries(Object.entries(arrived).filter(([id]) => ids.has(id)))
  // Several at once come with the first sync of a computer: nobody has shared them just now.
  const isOld = isFirstLook || newOnes.length > 1
  const added = newOnes.map((node) => [node.id, { at: isOld ? node.updatedAt : Date.now(), isOpened: isOld }] as const)
  keep({ ...others, ...Object.fromEntries(added) })
  return isOld ? [] : newOnes
}

export function noteOpenedDesk(id: string): void {
  const { arrived } = useArrivedDesks.getState()
  const one = arrived[id]
  if (one && !one.isOpened) keep({ ...arrived, [id]: { ...one, isOpened: true } })
}

export function openSharedNode({ id, kind }: Pick<Node, 'id' | 'kind'>): void {
  noteOpenedDesk(id)
  const { goTask, goRoom } = useViewStore.getState()
  if (kind === 'folder') goRoom(id)
  else goTask(id)
}
