// Applies the cards of one list: one at a time, each click and each batch one step to undo.

import { useEffect, useRef, useState } from 'react'
import { mayRunAlone, needsDesk, newDeskFor, proposalDeskId } from '../../../../shared/assistant/kinds.ts'
import type { AppliedProposal, ChatProposal, ProposalOf } from '../../../../shared/assistant/types.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { showDesk } from '../../lib/services/showDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { type UndoEntry, useUndoStore } from '../../lib/undo/undo.ts'
import { useWorkspaceAgentStore } from '../agent/agentStore.ts'
import { applyProposal, applyProposalDependencies } from '../apply/applyProposal.ts'
import { kindOfWidget } from '../apply/onDesk.ts'
import { type Asked, counted, type ProposalApplyContext, type ProposalApplyResult, refused, resolveRef } from '../apply/types.ts'
import { hasArrived, takeArrival, useAutonomyLevel } from './autonomy.ts'
import { describeProposal } from './describe.ts'
import { resolveProposalTarget } from './target.ts'

export interface ProposalCardListProps {
  proposals: readonly ChatProposal[]
  /** The desk for proposals that name none. */
  activeTaskId: string | null
  destinationFolderId?: string | null
  workItemSource?: { sourceType: string; sourceRef: string | null }
  /** By proposal id. */
  appliedProposals?: Readonly<Record<string, AppliedProposal>>
  onApplied?: (id: string, applied: AppliedProposal) => void
  /** Dismissed; also called for an applied one when there is no `onApplied`. */
  onConsume: (id: string) => void
  onUndo?: (id: string, applied: AppliedProposal) => void
  /** What it did was taken back by the window's Undo: the card can be applied again. */
  onUnapplied?: (id: string) => void
}

export const MANUAL_ONLY = 'Ombrix only suggests here: nothing can be applied from its cards. You can change that under “Agents”.'
const FAILURE_SHOWS = 6000

export interface CardNotice {
  /** The proposal's, or "desk". */
  id: string
  message: string
}

const isOpenDesk = (id: string | null): id is string =>
  !!id && useNodeStore.getState().nodes.some((node) => node.id === id && node.kind === 'task' && !node.archived)

async function failSoftly(work: Promise<ProposalApplyResult>, otherwise: string): Promise<ProposalApplyResult> {
  try {
    return await work
  } catch (error) {
    console.error('[assistant] an action failed', error)
    return refused((error instanceof Error && error.message) || otherwise)
  }
}

/** `marks` are taken back and set again with the step that the work leaves. */
async function asOneStep(label: string, marks: Marks, work: () => Promise<void>) {
  const { beginBatch, endBatch } = useUndoStore.getState()
  let step: UndoEntry | null = null
  beginBatch()
  try {
    await work()
  } finally {
    step = endBatch(label)
  }
  if (!step) return
  const { undo, redo } = step
  step.undo = async () => {
    await undo()
    marks.clear()
  }
  step.redo = async () => {
    await redo()
    marks.set()
  }
}
interface Marks {
  clear(): void
  set(): void
}

async function confirmRemovals(batch: readonly ChatProposal[]): Promise<boolean> {
  const removals = batch.filter((proposal): proposal is ProposalOf<'delete-widget'> => proposal.kind === 'delete-widget')
  if (!removals.length) return true
  const everywhere = removals.filter(({ scope }) => scope === 'everywhere').length
  const here = removals.length - everywhere
  const parts = [
    here > 0 && `remove ${counted(here, 'work widget')} from this desk (they stay in Files)`,
    everywhere > 0 && `delete ${counted(everywhere, 'work widget')} everywhere (to Trash, with every copy on every desk)`,
  ].filter((part) => part !== false)
  return askToConfirm({
    title: everywhere
      ? `Delete ${counted(everywhere, 'work widget')} everywhere?`
      : `Remove ${counted(here, 'work widget')} from this desk?`,
    body: `This batch applies ${counted(batch.length, 'change')}: it will ${parts.join(' and ')}. You can undo it afterwards.`,
    confirmLabel: 'Apply changes',
    danger: true,
  })
}

/** What was just made may lie out of sight, beside all that is there: the desk follows the newest. */
function showMadeSince(time: number): void {
  const { widgets, setActive } = useWidgetStore.getState()
  const newest = widgets.findLast(({ createdAt, archived }) => createdAt >= time && !archived)
  if (newest) setActive(newest.id)
}

export function useProposalList(props: ProposalCardListProps) {
  const { proposals, appliedProposals = {} } = props
  const [busyId, setBusyId] = useState<string | null>(null)
  const [notice, setNotice] = useState<CardNotice | null>(null)
  const [offer, setOffer] = useState<readonly ChatProposal[] | null>(null)
  /** All that is to be applied once those of the offer have a place. */
  const waiting = useRef<readonly ChatProposal[]>([])
  const [autoCount, setAutoCount] = useState(0)
  const agentRuns = useWorkspaceAgentStore((state) => state.running)
  const level = useAutonomyLevel()
  const latest = useRef(props)
  latest.current = props
  // Not the state: two clicks within one frame must not both begin.
  const working = useRef(false)
  const [resolvedIds] = useState(() => new Map<string, string>())
  for (const [id, { createdId }] of Object.entries(appliedProposals)) if (createdId) resolvedIds.set(id, createdId)

  useEffect(() => {
    if (!notice) return
    const timer = setTimeout(() => setNotice((now) => (now === notice ? null : now)), FAILURE_SHOWS)
    return () => clearTimeout(timer)
  }, [notice])

  const contextFor = (activeTaskId: string | null): ProposalApplyContext => {
    const { destinationFolderId, workItemSource } = latest.current
    return { activeTaskId, resolvedIds, destinationFolderId, workItemSource }
  }
  const record = (proposal: ChatProposal, message: string) => {
    const { onApplied, onConsume } = latest.current
    if (!onApplied) return onConsume(proposal.id)
    const createdId = resolvedIds.get(proposal.id)
    const target = resolveProposalTarget(proposal, resolvedIds)
    const applied: AppliedProposal = { message, target, appliedAt: Date.now(), ...(createdId && { createdId }) }
    recorded.current.set(proposal.id, applied)
    onApplied(proposal.id, applied)
  }

  /** Those that were made first for another one are not made again. */
  const isApplied = (id: string) => !!latest.current.appliedProposals?.[id] || made.current.has(id)
  const made = useRef(new Set<string>())
  /** Of the work that is under way. */
  const recorded = useRef(new Map<string, AppliedProposal>())
  const marksOf = (own: ReadonlyMap<string, AppliedProposal>): Marks => ({
    clear() {
      for (const id of own.keys()) {
        made.current.delete(id)
        resolvedIds.delete(id)
        latest.current.onUnapplied?.(id)
      }
    },
    set() {
      for (const [id, applied] of own) {
        made.current.add(id)
        if (applied.createdId) resolvedIds.set(id, applied.createdId)
        latest.current.onApplied?.(id, applied)
      }
    },
  })

  async function run(proposal: ChatProposal, context: ProposalApplyContext, otherwise = 'Could not apply that action.'): Promise<boolean> {
    if (isApplied(proposal.id)) return true
    const desk = newDeskFor(proposal, latest.current.proposals)
    if (desk) {
      if (!(await run(desk, context))) return false
      context = { ...context, activeTaskId: resolvedIds.get(desk.id) ?? null }
    }
    setBusyId(proposal.id)
    const began = Date.now()
    let result: ProposalApplyResult
    const first = await applyProposalDependencies(proposal, latest.current.proposals, context).catch((error: unknown) =>
      refused((error instanceof Error && error.message) || otherwise),
    )
    if ('appliedParents' in first) {
      for (const parent of first.appliedParents) {
        made.current.add(parent.proposal.id)
        record(parent.proposal, parent.message)
      }
      result = await failSoftly(applyProposal(proposal, context), otherwise)
    } else result = refused('message' in first ? first.message : otherwise)
    if (result.ok) {
      made.current.add(proposal.id)
      record(proposal, result.message)
      showMadeSince(began)
    } else setNotice({ id: proposal.id, message: result.message })
    return result.ok
  }

  /** Everything that changes something passes here, one after the other. */
  async function work(label: string, task: () => Promise<void>) {
    if (working.current || useWorkspaceAgentStore.getState().running) return
    working.current = true
    recorded.current = new Map()
    try {
      await asOneStep(label, marksOf(recorded.current), task)
    } finally {
      working.current = false
      setBusyId(null)
    }
  }

  const deskFor = (proposal: ChatProposal): string | null => {
    const own = proposalDeskId(proposal)
    const made = own && resolveRef(own, { resolvedIds })
    if (made) return isOpenDesk(made) ? made : latest.current.activeTaskId
    // Meant for a new desk that could not be prepared: the open one would get what belongs elsewhere.
    return own && !newDeskFor(proposal, latest.current.proposals) ? null : latest.current.activeTaskId
  }
  const hasNoDesk = (proposal: ChatProposal) => needsDesk(proposal) && !deskFor(proposal) && !newDeskFor(proposal, latest.current.proposals)
  const labelOf = (proposal: ChatProposal) => {
    const { verb, subject } = describeProposal(proposal)
    return `${verb} ${subject}`.trim()
  }

  const runAt = (proposal: ChatProposal) => run(proposal, contextFor(deskFor(proposal)))
  /** `asked`: it runs by itself. True when it was done. */
  async function apply(proposal: ChatProposal, asked?: Asked): Promise<boolean> {
    let isDone = false
    const desk = deskFor(proposal)
    if (level === 'suggest') setNotice({ id: proposal.id, message: MANUAL_ONLY })
    else if (hasNoDesk(proposal)) askForPlace([proposal])
    else
      await work(labelOf(proposal), async () => {
        isDone = await run(proposal, { ...contextFor(desk), asked })
      })
    return isDone
  }

  async function applyAll(chosen: readonly ChatProposal[]) {
    if (working.current || level === 'suggest') return
    const batch = chosen.filter(({ id }) => !isApplied(id))
    if (!batch.length) return
    if (!(await confirmRemovals(batch))) return
    const homeless = batch.filter(hasNoDesk)
    if (homeless.length) return askForPlace(homeless, batch)
    await work(`Apply ${counted(batch.length, 'AI change')}`, async () => {
      for (const proposal of batch) await runAt(proposal)
    })
  }

  function askForPlace(homeless: readonly ChatProposal[], batch = homeless) {
    waiting.current = batch
    setOffer(homeless)
  }
  /** Without a desk: in Files. The others of the batch come in the same step: showing the desk may take the cards away. */
  async function place(deskId: string | null) {
    const placed = offer ?? []
    const batch = waiting.current.filter(({ id }) => latest.current.proposals.some((proposal) => proposal.id === id))
    setOffer(null)
    const label =
      batch.length > placed.length
        ? `Apply ${counted(batch.length, 'AI change')}`
        : `Add ${placed.length} to ${deskId ? 'a desk' : 'Files'}`
    await work(label, async () => {
      setBusyId(placed[0]?.id ?? null)
      if (deskId) await showDesk(deskId)
      for (const proposal of batch) {
        if (!placed.includes(proposal)) await runAt(proposal)
        else if (deskId) await run(proposal, contextFor(deskId))
        else await run(proposal, { ...contextFor(null), workItemSource: undefined, toFiles: true }, 'Could not save to Files.')
      }
    })
  }
  async function placeOnNewDesk(name: string) {
    const title = name.trim() || 'New desk'
    const desk = await useNodeStore
      .getState()
      .create({ kind: 'task', title })
      .catch(() => null)
    if (desk) return place(desk.id)
    setOffer(null)
    setNotice({ id: 'desk', message: 'Could not create the desk.' })
  }
  const pending = proposals.filter(({ id }) => !appliedProposals[id])
  const next =
    level === 'auto' && !busyId && !agentRuns && !offer
      ? pending.find(
          (proposal) => hasArrived(proposal) && mayRunAlone(proposal, { level, byAgent: false, kindOfWidget }) && !hasNoDesk(proposal),
        )
      : undefined
  const applyLatest = useRef(apply)
  applyLatest.current = apply
  useEffect(() => {
    const asked = next && !working.current ? takeArrival(next) : undefined
    if (!next || !asked) return
    void applyLatest.current(next, asked).then((isDone) => isDone && setAutoCount((count) => count + 1))
  }, [next])

  return {
    pending,
    busyId,
    notice,
    offer,
    autoCount,
    level,
    isBlocked: busyId !== null || agentRuns,
    apply,
    applyAll,
    setOffer,
    place,
    placeOnNewDesk,
  }
}
export type ProposalList = ReturnType<typeof useProposalList>
