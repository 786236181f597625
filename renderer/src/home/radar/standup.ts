// What the standup card needs beside its digest: its title and figures, and where it can be kept.
import type { StandupResult } from '../../../../bridge/families/ai.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { isLiveWorkItem } from '../../../../shared/workItems/items.ts'
import { api } from '../../lib/api/index.ts'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { openFocusItem } from '../../lib/services/focusItem.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

export const standupTitle = ({ scope, dateLabel }: { scope: 'personal' | 'team'; dateLabel: string }): string =>
  `${scope === 'team' ? 'Team standup' : 'Standup'} — ${dateLabel}`

export interface StandupCounts {
  completed: number
  created: number
  updated: number
  deleted: number
}
export function standupCountsLine({ completed, created, updated, deleted }: StandupCounts): string {
  const parts = Object.entries({ completed, created, updated, removed: deleted })
  return parts.flatMap(([word, count]) => (count ? `${count} ${word}` : [])).join(', ')
}

export interface DriveFolder {
  id: string
  name: string
  depth: number
}
/** The folders nearest to the top first. The last one read may bring a few more than asked for. */
export async function listDriveFolders(limit = 200): Promise<DriveFolder[]> {
  const folders: DriveFolder[] = []
  const queue: { id: string | null; depth: number }[] = [{ id: null, depth: 0 }]
  for (const { id, depth } of queue) {
    if (folders.length >= limit) break
    for (const entry of await api.fileManager.list(id)) {
      if (entry.kind !== 'folder') continue
      folders.push({ id: entry.id, name: entry.name, depth })
      queue.push({ id: entry.id, depth: depth + 1 })
    }
  }
  return folders
}

export async function listDeskChoices(): Promise<{ id: string; title: string }[]> {
  const nodes = await api.nodes.list()
  return listOpenDesks(nodes).map(({ id, title }) => ({ id, title: title || 'Untitled desk' }))
}

export function openStandupTarget(kind: string, id: string | null | undefined): void {
  if (!id) return
  if (kind === 'document') useViewStore.getState().goDocument(id)
  else if (useWorkItemStore.getState().items.some((item) => item.id === id && item.kind === 'work_item')) openFocusItem(id)
  else openDeskById(id)
}

type Next = StandupResult['nextUp'][number]
/** The digest is of this morning: what was finished or deleted since is not next any more, and all else is called by its name of now. */
export function stillNext(nextUp: readonly Next[], nodes: readonly Node[], items: readonly WorkItem[]): Next[] {
  return nextUp.flatMap((next) => {
    const isThis = ({ id }: { id: string }) => id === next.id
    const item = items.find(isThis)
    const desk = nodes.find(isThis)
    const isOpen = item ? isLiveWorkItem(item) : desk && !desk.archived && desk.status !== 'done'
    return isOpen ? { ...next, title: (item ?? desk)?.title || next.title } : []
  })
}

export function localDateKey(date = new Date()): string {
  const two = (part: number) => String(part).padStart(2, '0')
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
}
