// Files a capture and what belongs to it as work items, as one step that can be undone.

import { newId } from '../../../shared/newId.ts'
import { isObject } from '../../../shared/records/common.ts'
import { INTENT_LABELS } from '../../../shared/workItems/intents.ts'
import type { WorkItemDraft } from '../../../shared/workItems/items.ts'
import type { ItemMention } from '../../../shared/workItems/mentions.ts'
import { formatMentions } from '../../../shared/workItems/mentions.ts'
import { isTerminalWorkItemState } from '../../../shared/workItems/states.ts'
import { formatTags } from '../../../shared/workItems/tags.ts'
import { api } from '../lib/api/index.ts'
import type { CaptureSource } from '../lib/services/captureConsole.ts'
import { forgetStored, readStored, writeStored } from '../lib/storeKit/stored.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { recordMade } from '../workItems/index.ts'
import type { TriageProposal } from './proposal.ts'
import { cutTitle } from './proposal.ts'

export interface Filing {
  proposal: TriageProposal
  /** What was typed. */
  text: string
  notes: string
  /** The user has written in the notes themselves. */
  editedNotes: string | null
  /** The tidier words are taken over. */
  isCleaned: boolean
  asTyped: boolean
  dueAt: string | null
  urgency: string
  tags: readonly string[]
  mentions: readonly ItemMention[]
  parentId: string | null
  source: CaptureSource | null
}

const paragraphs = (...parts: string[]): string | null =>
  parts
    .map((part) => part.trim())
    .filter(Boolean)
    .join('\n\n') || null

function wordsOf({ proposal, text, notes, editedNotes, isCleaned, asTyped }: Filing): Pick<WorkItemDraft, 'title' | 'notes'> {
  const typed = text.trim()
  const whole = (!asTyped && proposal.title.trim()) || typed
  const title = cutTitle(whole)
  const isSaid = asTyped || isCleaned || typed.toLowerCase() === title.toLowerCase()
  const parts = [editedNotes ?? (asTyped ? notes : proposal.notes), isSaid ? '' : typed]
  // What a title has no room for is nowhere else.
  return { title, notes: paragraphs(title === whole || parts.includes(whole) ? '' : whole, ...parts) }
}

const BEGUN = 'zv.capture.begun'
/** Whoever writes "milk" next week means new milk. */
const SAME_WORDS_MS = 24 * 3_600_000
/** What was finished or deleted since would take the new words away with it. */
async function isFree(id: string): Promise<boolean> {
  const item = await api.workItems.get(id)
  return item ? !isTerminalWorkItemState(item.workItemState) : (await api.workItems.kindOf(id)) === null
}
/** Words that the end of the program kept from being filed as a whole come again: an item that was made of them then has its id already. */
async function idOf(words: string, item: string): Promise<string> {
  const kept = readStored(BEGUN)
  const isSame = isObject(kept) && kept.words === words && Date.now() - Number(kept.at) < SAME_WORDS_MS
  const ids = isSame && isObject(kept.ids) ? kept.ids : {}
  const known = ids[item]
  if (typeof known === 'string' && (await isFree(known))) return known
  const id = newId()
  writeStored(BEGUN, { words, at: Date.now(), ids: { ...ids, [item]: id } })
  return id
}

/**
 * `made` holds what an earlier try has filed, by its place among all items, so that trying again after a failure files nothing twice.
 */
export async function fileCapture(filing: Filing, made: Map<number, string>): Promise<{ label: string; count: number; primaryId: string }> {
  const { proposal, source, parentId } = filing
  const { create, updateFields } = useWorkItemStore.getState()
  const make = async (at: number, draft: WorkItemDraft): Promise<string> => {
    const before = made.get(at)
    if (before) return before
    const ownId = await idOf(filing.text, `${at} ${draft.title}`)
    const { id } = await create({ id: ownId, parentId, approvalState: 'auto', wiOrigin: 'human', ...draft })
    made.set(at, id)
    return id
  }
  const { title, notes } = wordsOf(filing)
  const primaryId = await make(-1, {
    title,
    notes,
    intentClass: proposal.picked,
    dueAt: filing.dueAt,
    wiUrgency: filing.urgency === 'normal' ? null : filing.urgency,
    tags: formatTags(filing.tags),
    mentions: formatMentions(filing.mentions),
    confidence: proposal.confidence,
    sourceType: source?.sourceType ?? 'note',
    sourceRef: source?.sourceRef ?? null,
    sourceUrl: source?.sourceUrl ?? null,
  })
  const secondaries = [...proposal.secondaries.entries()].filter(([, one]) => one.checked)
  for (const [at, one] of secondaries) {
    const isNew = !made.has(at)
    const id = await make(at, {
      title: one.title,
      notes: one.text === one.title ? null : one.text,
      intentClass: one.listDerived ? proposal.picked : one.intentClass,
      dueAt: one.dueAt,
      confidence: one.listDerived ? 1 : 0.95,
      sourceType: (one.listDerived && source?.sourceType) || 'note',
      sourceRef: (one.listDerived && source?.sourceRef) || null,
    })
    // Below a line that was left out it stands alone.
    const groupId = one.parentIdx === undefined ? undefined : made.get(one.parentIdx)
    if (isNew && groupId) await updateFields(id, { groupId })
  }
  forgetStored(BEGUN)
  const more = secondaries.length ? ` · +${secondaries.length} more` : ''
  const label = `Filed to ${INTENT_LABELS[proposal.picked]} — “${title}”${more}`
  recordMade([...made.values()], { label, toastIcon: 'check_circle' })
  return { label, count: 1 + secondaries.length, primaryId }
}
