// Reminders of desks and plans that are due, and what the user has asked to be quiet about.
import type { Node } from '../../../../shared/records/node.ts'
import { formatDueLabel, resolveDueInfo } from '../../../../shared/workItems/due.ts'
import { askToChoose } from '../../lib/prompt/prompts.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { recordUndo } from '../../lib/undo/undo.ts'

export type NudgeKind = 'desk-due' | 'plan-due' | 'stale-desk'
export interface DueNudge {
  /** Also the key under which it is muted. */
  key: string
  kind: NudgeKind
  id: string
  title: string
  line: string
  /** When it is due. */
  order: number
  target: 'desk' | 'plan'
}

const MOST_DAYS = 7
const MOST_STEPS = 32

function planAbove(node: Node, byId: ReadonlyMap<string, Node>): Node | null {
  let at = byId.get(node.parentId ?? '')
  for (let step = 0; at && step < MOST_STEPS; step++) {
    if (at.kind === 'folder' && at.isPlan) return at
    at = byId.get(at.parentId ?? '')
  }
  return null
}

export function collectDueNudges(nodes: readonly Node[], now: number): DueNudge[] {
  const byId = new Map(nodes.map((node) => [node.id, node]))
  return nodes
    .flatMap((node): DueNudge[] => {
      const { id, kind, parentId, status, archived, dueDate } = node
      const isFocusTask = kind === 'task' && byId.get(parentId ?? '')?.kind === 'task'
      if (archived || status === 'done' || status === 'parked' || !dueDate || isFocusTask) return []
      const due = resolveDueInfo(dueDate, now)
      if (!due || (!due.overdue && due.days > MOST_DAYS)) return []
      const line = formatDueLabel(due)
      if (kind === 'folder') {
        if (!node.isPlan) return []
        return [
          {
            key: `plan-due:${id}`,
            kind: 'plan-due',
            id,
            title: node.title || 'Untitled plan',
            line: `Plan · ${line}`,
            order: dueDate,
            target: 'plan',
          },
        ]
      }
      if (kind !== 'task') return []
      const plan = planAbove(node, byId)
      const own = { id, title: node.title || 'Untitled desk', order: dueDate, target: 'desk' as const }
      return plan
        ? [{ ...own, key: `plan-due:${id}`, kind: 'plan-due', line: `${line} · ${plan.title || 'Untitled plan'}` }]
        : [{ ...own, key: `desk-due:${id}`, kind: 'desk-due', line }]
    })
    .sort((a, b) => a.order - b.order)
}

const KEY = 'zv.attention.mutes'
const ASK_AT = 3
const readMutes = (): string[] => {
  const stored = readStored(KEY)
  return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : []
}

export const useMuteStore = createWindowStore<{ mutes: readonly string[] }>(() => ({ mutes: readMutes() }))

export function setMutes(mutes: readonly string[]) {
  const { mutes: before } = useMuteStore.getState()
  const put = (wanted: readonly string[]) => async () => {
    useMuteStore.setState({ mutes: wanted })
    writeStored(KEY, wanted)
  }
  void put(mutes)()
  if (mutes.length === before.length) return
  recordUndo({ label: mutes.length ? 'Mute a nudge' : 'Clear mutes', undo: put(before), redo: put(mutes) })
}
export const isMuted = ({ key, kind }: Pick<DueNudge, 'key' | 'kind'>, mutes: readonly string[]) =>
  mutes.includes(key) || mutes.includes(`kind:${kind}`)

const NAMES: Record<NudgeKind, string> = { 'desk-due': 'due-desk', 'plan-due': 'plan-due', 'stale-desk': 'stale-desk' }

export async function muteNudge({ key, kind }: Pick<DueNudge, 'key' | 'kind'>): Promise<void> {
  const mutes = [...new Set([...useMuteStore.getState().mutes, key])]
  if (mutes.filter((one) => one.startsWith(`${kind}:`)).length < ASK_AT) return setMutes(mutes)
  const answer = await askToChoose({
    title: 'Quiet this whole source?',
    body: `You've muted several ${NAMES[kind]} nudges.`,
    choices: [
      { value: 'all', label: 'Mute all of these', hint: 'This source stays quiet until you clear mutes' },
      { value: 'one', label: 'Just this one' },
    ],
  })
  setMutes(answer === 'all' ? [...mutes, `kind:${kind}`] : mutes)
}
