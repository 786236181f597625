// What applying a proposal is given, and what it says afterwards.
import type { ChatActionKind, ChatProposal, ProposalOf } from '../../../../shared/assistant/types.ts'
import type { TableRow } from '../../../../shared/records/table.ts'

export interface ProposalApplyContext {
  /** The desk that the change goes to. */
  activeTaskId: string | null
  /** Proposal id to the id of what that proposal made. One map is shared by a whole batch. */
  resolvedIds: Map<string, string>
  /** New documents are also filed there. */
  destinationFolderId?: string | null
  /** Where a new work item comes from. */
  workItemSource?: { sourceType: string; sourceRef: string | null }
  /** Documents are made in Files alone, without a widget on a desk. */
  toFiles?: boolean
  /** Nobody has pressed it: words that are newer than this are not known to the assistant, and stay. */
  asked?: Asked
}
/** What was there to be read when the assistant was asked. */
export interface Asked {
  at: number
  /** Of the widgets on the open desk, and the notes of desks and tasks, by their ids. */
  contents: Map<string, string>
  /** Of the tables that were read, by their ids. */
  rows: Readonly<Record<string, readonly TableRow[]>>
  /** When the assistant itself has written in a document since. */
  written: Map<string, number>
}
export interface ProposalApplyResult {
  ok: boolean
  /** A whole line for the user. */
  message: string
  /** Nothing is wrong with it, but the user has to agree. */
  waits?: true
}
export type DependencyResult = { ok: true; appliedParents: { proposal: ChatProposal; message: string }[] } | { ok: false; message: string }

export type Handler<Kind extends ChatActionKind> = (
  proposal: ProposalOf<Kind>,
  context: ProposalApplyContext,
) => Promise<ProposalApplyResult>
export type Handlers<Kind extends ChatActionKind> = { [K in Kind]: Handler<K> }

export const done = (message: string): ProposalApplyResult => ({ ok: true, message })
export const refused = (message: string): ProposalApplyResult => ({ ok: false, message })
export const writtenSince = (label: string): ProposalApplyResult => ({
  ...refused(`${label} has changed since you asked, so this waits for your press.`),
  waits: true,
})
export const reasonOf = (error: unknown): string => (error instanceof Error && error.message) || 'something went wrong'
export const counted = (count: number, noun: string): string => `${count} ${noun}${count === 1 ? '' : 's'}`

/** The id itself, or for "$…" what that proposal has made; null when it has made nothing. */
export function resolveRef(id: string, { resolvedIds }: Pick<ProposalApplyContext, 'resolvedIds'>): string | null {
  return id.startsWith('$') ? (resolvedIds.get(id.slice(1)) ?? null) : id
}
