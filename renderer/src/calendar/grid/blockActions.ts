// What can be done with a block in the grid.
import { meetingUid, roomLinkFor } from '../../../../shared/meetings/room.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { closeActionFor } from '../../../../shared/workItems/intents.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import { api } from '../../lib/api/index.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToChoose } from '../../lib/prompt/prompts.ts'
import { setBlockStatus } from '../../lib/services/blockStatus.ts'
import { meetingRooms } from '../../lib/services/meetingRoom.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { openTaskItem } from '../../lib/services/searchHits.ts'
import { playPowerUp } from '../../lib/sound/sounds.ts'
import { useFocusSessionStore } from '../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { closeTask, deskOfItem } from '../../workItems/index.ts'
import { removeBlock } from '../booking/booking.ts'

/** `isOnList`: a task on the list of a desk, not something that was captured. */
export type LinkedNode = Node | (WorkItem & { isOnList?: boolean })

/** What blocks stand for, by id. A task on the list of a desk is no desk of its own: Focus has it. */
export const linkedNodes = (nodes: readonly Node[], items: readonly WorkItem[]): ReadonlyMap<string, LinkedNode> =>
  new Map<string, LinkedNode>([
    ...nodes.map((node) => [node.id, node] as const),
    ...items.map((item) => [item.id, { ...item, kind: 'work_item', isOnList: item.kind === 'task' }] as const),
  ])

/** A user action says what did not work. */
export async function orSay(work: Promise<unknown>, sentence: string): Promise<void> {
  try {
    await work
  } catch (error) {
    console.error('[calendar]', error)
    showNotice({ text: sentence, icon: 'error' }, 9000)
  }
}

export function openNode(node: LinkedNode): void {
  const view = useViewStore.getState()
  if (node.kind === 'work_item') view.goAttention()
  else if (node.kind === 'task') {
    useNodeStore.getState().setActive(node.id)
    view.goTask(node.id)
  } else view.goProject(node.id)
}

export async function openBlock(block: TimeBlock, linked: LinkedNode | undefined, edit: (block: TimeBlock) => void): Promise<void> {
  if (block.meeting || !linked) return edit(block)
  if (linked.kind !== 'work_item') return openNode(linked)
  return openTaskItem(linked.id)
}

/** Closes the item the way its kind is closed; the time counts as done when the item is. */
export async function completeItemOfBlock(block: TimeBlock, item: WorkItem): Promise<void> {
  const title = block.title || item.title
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    await closeTask(item, closeActionFor(item.intentClass).state)
    const now = useWorkItemStore.getState().items.find(({ id }) => id === item.id)
    if (isTerminalWorkItemState(now?.workItemState)) await setBlockStatus(block, title, 'done')
  } finally {
    endBatch(`Finished “${title}”`)
  }
}

export async function deleteBlock(block: TimeBlock): Promise<void> {
  const scope = !block.seriesId
    ? 'one'
    : await askToChoose({
        title: 'Delete future occurrences too?',
        label: `“${block.title || 'This block'}” repeats.`,
        choices: [
          { value: 'one', label: 'Only this one' },
          { value: 'series', label: 'This and future', danger: true },
        ],
      })
  if (scope) await orSay(removeBlock(block, scope), 'This block could not be deleted.')
}

const isOnList = (linked: LinkedNode): linked is WorkItem => 'isOnList' in linked && linked.isOnList === true
export const canFocusOn = (linked: LinkedNode | undefined): boolean => !linked || linked.kind === 'task' || isOnList(linked)

/** On its desk, which is for a task the one whose list it stands on. */
export async function startFocusOnBlock(block: TimeBlock, linked: LinkedNode | undefined): Promise<void> {
  playPowerUp()
  const byId = <T extends { id: string }>(list: readonly T[]) => new Map(list.map((one) => [one.id, one]))
  const deskOf = (item: WorkItem) => deskOfItem(item, byId(useWorkItemStore.getState().items), byId(useNodeStore.getState().nodes))
  const desk = linked?.kind === 'task' ? linked : linked && isOnList(linked) ? deskOf(linked) : null
  const started = useFocusSessionStore.getState().start(desk?.id ?? null, block.durationMin * 60, 'planned')
  await orSay(started, 'The focus session could not be started.')
  if (desk) openNode(desk)
}

const stamp = (ms: number) => new Date(ms).toISOString().replace(/[-:]|\.\d+/g, '')

function googleEventAddress({ title, startMs, durationMin, meeting }: TimeBlock): string {
  const roomId = meeting?.roomId ?? ''
  const link = meeting?.joinUrl || (meetingRooms() && roomId && roomLinkFor(roomId))
  const words = new URLSearchParams({
    action: 'TEMPLATE',
    text: title || 'Meeting',
    dates: `${stamp(startMs)}/${stamp(startMs + durationMin * 60_000)}`,
    ...(link && { details: `Join the meeting: ${link}` }),
    uid: meetingUid(roomId),
  })
  return `https://calendar.google.com/calendar/render?${words}`
}

export function openAddToCalendarMenu(block: TimeBlock, at: { x: number; y: number }): void {
  const { meeting, title, startMs, durationMin } = block
  if (!meeting) return
  const addFile = async () => {
    const answer = await api.calendar.addMeetingIcs({ roomId: meeting.roomId, title: title || 'Meeting', startMs, durationMin })
    if (!answer.ok) throw new Error(answer.error)
  }
  const items = [
    {
      label: 'Apple Calendar / Outlook',
      icon: 'event',
      onClick: () => orSay(addFile(), 'No program took the meeting. Is there one for calendars?'),
    },
    { label: 'Google Calendar', icon: 'open_in_new', onClick: () => openAddress(googleEventAddress(block)) },
  ]
  openMenu(at, items, { label: 'Add to calendar' })
}
