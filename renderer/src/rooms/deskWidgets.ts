// The widgets of desks that are shown small, and how many there are. Only what is on the screen is loaded.
import { useEffect, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { Widget } from '../../../shared/records/widget.ts'
import { api } from '../lib/api/index.ts'
import { watchChanges } from '../lib/storeKit/changeNotice.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'

const useDeskWidgetStore = createWindowStore<{ lists: Readonly<Record<string, readonly Widget[]>> }>(() => ({ lists: {} }))
const running = new Set<string>()

const isSame = (list: readonly Widget[], known: readonly Widget[] | undefined) =>
  known?.length === list.length && list.every(({ id, updatedAt }, at) => id === known[at]?.id && updatedAt === known[at]?.updatedAt)

async function load(deskId: string) {
  if (running.has(deskId)) return
  running.add(deskId)
  try {
    const list = await api.widgets.listByTask(deskId)
    if (isSame(list, useDeskWidgetStore.getState().lists[deskId])) return
    useDeskWidgetStore.setState(({ lists }) => ({ lists: { ...lists, [deskId]: list } }))
  } catch (error) {
    console.warn('[rooms] the picture of a desk could not be loaded', error)
  } finally {
    running.delete(deskId)
  }
}

/** Now, and whenever another device or an outside program has changed something. */
function readAndFollow(read: () => void): () => void {
  read()
  const ends = [watchChanges(read), api.widgets.onExternalChange(read)]
  return () => {
    for (const end of ends) end()
  }
}

/** What was known of them shows until the fresh list has come. */
export function useDeskWidgets(deskIds: readonly string[]): readonly (readonly Widget[] | undefined)[] {
  const key = deskIds.join(' ')
  // Its own lists only: with each that comes, every picture of the page would be drawn again.
  const own = useDeskWidgetStore(useShallow(({ lists }) => deskIds.map((id) => lists[id])))
  useEffect(
    () =>
      readAndFollow(() => {
        for (const id of key.split(' ')) if (id) void load(id)
      }),
    [key],
  )
  return own
}

/** Empty until it has come. */
export function useWidgetCounts(deskIds: readonly string[]): Readonly<Record<string, number>> {
  const [counts, setCounts] = useState<Readonly<Record<string, number>>>({})
  const key = deskIds.join(' ')
  useEffect(() => {
    let current = true
    const ids = key.split(' ').filter(Boolean)
    if (!ids.length) return
    const forget = readAndFollow(() => {
      api.widgets
        .countsByTask(ids)
        .then((next) => current && setCounts({ ...Object.fromEntries(ids.map((id) => [id, 0])), ...next }))
        .catch((error: unknown) => console.warn('[rooms] the work widgets could not be counted', error))
    })
    return () => {
      current = false
      forget()
    }
  }, [key])
  return counts
}
