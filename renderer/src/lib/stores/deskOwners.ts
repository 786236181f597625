// The names of those who share their desks with the user. The desks themselves know only a handle.
import { isObject } from '../../../../shared/records/common.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../storeKit/stored.ts'

const KEY = 'zv.deskOwners'
type Names = Readonly<Record<string, string>>

function readNames(value: unknown): Names {
  const entries = Object.entries(isObject(value) ? value : {})
  return Object.fromEntries(entries.filter((entry): entry is [string, string] => typeof entry[1] === 'string' && entry[1] !== ''))
}
export const useDeskOwnerStore = createWindowStore<{ names: Names }>(() => ({ names: readNames(readStored(KEY)) }))

/** By the ids of the shared desks, as the service lists them. */
export function noteDeskOwners(value: unknown): void {
  const names = readNames(value)
  if (JSON.stringify(names) === JSON.stringify(useDeskOwnerStore.getState().names)) return
  useDeskOwnerStore.setState({ names })
  writeStored(KEY, names)
}

export const ownerOfDesk = ({ id, sharedFromHandle }: Pick<Node, 'id' | 'sharedFromHandle'>, names = useDeskOwnerStore.getState().names) =>
  names[id] ?? (sharedFromHandle ? `@${sharedFromHandle}` : 'Somebody')
