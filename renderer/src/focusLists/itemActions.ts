// What a press or a right-click on an item does, the same in every list.
import type { MouseEvent } from 'react'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { parseConversationLink } from '../../../shared/workItems/conversationLink.ts'
import { addDays, startOfDay } from '../../../shared/workItems/due.ts'
import { closeActionFor } from '../../../shared/workItems/intents.ts'
import { isSnoozed } from '../../../shared/workItems/items.ts'
import { parseMailLink } from '../../../shared/workItems/mailLink.ts'
import { isTerminalWorkItemState } from '../../../shared/workItems/states.ts'
import { openMenu } from '../lib/menu/openMenu.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { openFocusItem } from '../lib/services/focusItem.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { announceWorkItems, useWorkItemStore } from '../lib/stores/workItems.ts'
import { recordUndoWithToast } from '../lib/undo/undo.ts'
import { askForSubtasks, changeStates, closeTask } from '../workItems/index.ts'
import { askAssistantAboutItems, openDesk } from './itemPrompts.ts'
import { openItemSource } from './itemSource.ts'
import { buildFocusItemMenuItems } from './menus.ts'

/** False: it was not kept, and the user knows. */
async function isKept(change: Promise<unknown>): Promise<boolean> {
  try {
    await change
    return true
  } catch (error) {
    console.error('[focus] a change was not kept', error)
    showNotice({ text: 'That change could not be saved. Please try again.', icon: 'error' }, 8000)
    return false
  }
}

const withUndo = async (label: string, toastIcon: string, change: () => Promise<unknown>): Promise<void> =>
  void (await isKept(changeStates(label, toastIcon, change)))

export const closeItem = async (item: WorkItem): Promise<void> =>
  void (await isKept(closeTask(item, closeActionFor(item.intentClass).state)))
export const reopenItem = (item: WorkItem): Promise<void> =>
  withUndo(`Reopened “${item.title || 'Untitled task'}”`, 'undo', () => useWorkItemStore.getState().setState(item.id, 'open'))
export const archiveItem = (item: WorkItem): Promise<void> =>
  withUndo(`Archived “${item.title || 'Untitled task'}”`, 'archive', async () => {
    const subtasks = await askForSubtasks(item)
    if (subtasks) for (const { id } of [...subtasks, item]) await useWorkItemStore.getState().setState(id, 'archived')
  })

const MORNING_HOUR = 8

/** Until the morning of the next calendar day. */
export const snoozeUntilTomorrow = (item: WorkItem): Promise<void> =>
  snoozeItem(item, new Date(addDays(startOfDay(Date.now()), 1)).setHours(MORNING_HOUR), 'until tomorrow')

/** `words` say until when. Null brings it back. */
export async function snoozeItem(item: WorkItem, until: number | null, words = ''): Promise<void> {
  const { snooze, refresh } = useWorkItemStore.getState()
  const put = (time: number | null) => async () => {
    await snooze(item.id, time)
    await refresh()
    announceWorkItems()
  }
  if (!(await isKept(put(until)()))) return
  recordUndoWithToast({
    label: until === null ? `Brought back “${item.title || 'Untitled task'}”` : `Snoozed “${item.title || 'Untitled task'}” ${words}`,
    toastIcon: 'snooze',
    undo: put(item.snoozeUntil ?? null),
    redo: put(until),
  })
}

export const snoozeOrWake = (item: WorkItem) =>
  isSnoozed(item, Date.now()) ? { wake: () => snoozeItem(item, null) } : { snooze: () => snoozeUntilTomorrow(item) }

export function sourceLabel(address: string): string {
  if (address.startsWith('ombrix://meeting/')) return 'Open the meeting'
  if (parseMailLink(address)) return 'Open the email'
  return parseConversationLink(address) ? 'Open the message' : 'Open the page'
}

export function openItemMenu(event: MouseEvent, item: WorkItem): void {
  if (event.defaultPrevented) return
  event.preventDefault()
  const { sourceUrl, parentId } = item
  const isDesk = useNodeStore.getState().nodes.some((node) => node.id === parentId && node.kind === 'task')
  const isLive = !isTerminalWorkItemState(item.workItemState)
  const rows = buildFocusItemMenuItems({
    open: () => openFocusItem(item.id),
    ...(isDesk && parentId && { openDesk: () => openDesk(parentId) }),
    ...(sourceUrl && { openSource: { label: sourceLabel(sourceUrl), run: () => openItemSource(sourceUrl) } }),
    ...(isLive && {
      ...snoozeOrWake(item),
      askAssist: () => askAssistantAboutItems([item]),
      archive: () => archiveItem(item),
    }),
  })
  openMenu(event, rows, { testid: 'focus-menu' })
}
