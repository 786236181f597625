// Books time and changes what is booked, each as one step to undo.
import { newId } from '../../../../shared/newId.ts'
import type { MeetingInMail } from '../../../../shared/records/mail.ts'
import {
  blockEnd,
  type DeleteScope,
  type TimeBlock,
  type TimeBlockDraft,
  type TimeBlockPatch,
} from '../../../../shared/records/timeBlock.ts'
import { addDays } from '../../../../shared/workItems/due.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice, useNoticeStore, type WindowNotice } from '../../lib/notice/notices.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { whenState } from '../../lib/storeKit/whenState.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { recordUndoWithToast, useUndoStore } from '../../lib/undo/undo.ts'
import { type ComposeDraft, whenWritten, writeMail } from '../../mail/index.ts'
import { formatDayTimeRange } from '../../workItems/index.ts'
import {
  calendarEntry,
  describeMeeting,
  describeSending,
  holdInvitations,
  INVITE_HOLD_MS,
  invitationLetters,
  sendMeetingInvitations,
  whenInFull,
} from './invitations.ts'

export const whenOf = ({ startMs, durationMin }: Pick<TimeBlock, 'startMs' | 'durationMin'>) =>
  formatDayTimeRange(startMs, durationMin, Date.now())
/** Planned time is often named after what it is for. */
function nameOf({ title, taskId }: Pick<TimeBlock, 'title' | 'taskId'>): string {
  const isIt = ({ id }: { id: string }) => id === taskId
  return title || useWorkItemStore.getState().items.find(isIt)?.title || useNodeStore.getState().nodes.find(isIt)?.title || 'Focus'
}
const NOTICE_MS = 9000

/** Meetings whose guests know nothing yet, as they stand: moved or deleted meanwhile, they are announced so, or not at all. */
interface Unannounced {
  block: TimeBlock
  /** Where it was booked: the list of another organisation does not have it. */
  orgId: string
  deleted: boolean
  /** Has the core hold the letters as they would read now. */
  keep(): void
}
const unannounced = new Map<string, Unannounced>()
/** Their invitations have yet to go, and tell them how it stands then. */
export const areInvitedSoon = ({ id }: TimeBlock): boolean => unannounced.has(id)
useTimeBlockStore.subscribe(({ blocks, rangeFrom, rangeTo }) => {
  const { activeOrgId } = useOrgStore.getState()
  for (const known of unannounced.values()) {
    if (known.orgId !== activeOrgId) continue
    const { id, startMs } = known.block
    const now = blocks.find((one) => one.id === id)
    const isInRange = rangeFrom !== null && rangeTo !== null && startMs >= rangeFrom && startMs < rangeTo
    const before = [known.block, known.deleted]
    if (now || isInRange) known.deleted = !now
    if (now) known.block = now
    if (before[0] !== known.block || before[1] !== known.deleted) known.keep()
  }
})

function inviteLater(block: TimeBlock): () => void {
  if (!block.meeting?.invitees.length) return () => {}
  const { account } = useAccountStore.getState()
  let hostName = account?.name ?? account?.email
  // Not when they go: a window that closes has no time to ask.
  let hostAddress: string | undefined
  const holdId = `invitations ${newId()}`
  const letterOf = (now: TimeBlock) => ({ ...invitationOf(now), invitees: now.meeting?.invitees ?? [], hostName, hostAddress })
  const keep = () => {
    const held = unannounced.get(block.id)
    if (!held) return
    const letters = held.deleted ? [] : invitationLetters(letterOf(held.block), holdId)
    api.mail
      .holdLetters(holdId, letters, INVITE_HOLD_MS)
      .catch((error) => console.error('[calendar] invitations are held here alone:', error))
  }
  unannounced.set(block.id, { block, orgId: useOrgStore.getState().activeOrgId, deleted: false, keep })
  api.mail
    .getAccount()
    .then(({ email, user, name }) => {
      hostAddress = email || user
      hostName ||= name
    })
    .catch(() => {})
    .then(keep)
  const cancel = holdInvitations(holdId, async () => {
    const known = unannounced.get(block.id)
    unannounced.delete(block.id)
    const now = known?.block
    if (!now?.meeting || known?.deleted) return
    try {
      const result = await sendMeetingInvitations(letterOf(now), holdId)
      const text = describeSending(result)
      const isWhole = ![result.failed, result.waiting, result.unreached].some(({ length }) => length)
      // Whom nothing has reached is read whenever the user looks.
      if (text) showNotice({ text, icon: isWhole ? 'mail' : 'warning' }, isWhole ? NOTICE_MS : undefined)
    } catch {
      showNotice({ text: 'The meeting is saved, but the invitation email could not be sent.', icon: 'error' })
    }
  })
  return () => {
    cancel()
    unannounced.delete(block.id)
  }
}

const invitationOf = ({ title, startMs, durationMin, recurrence, meeting }: TimeBlock) => ({
  ...{ title: title || 'Meeting', startMs, durationMin, recurrence, roomId: meeting?.roomId ?? '' },
  ...{ joinUrl: meeting?.joinUrl, location: meeting?.location, agenda: meeting?.agenda },
})

/** So that the guests' calendars change with the user's. `before`: as they have it. */
function changedEntry(now: TimeBlock, before: TimeBlock): MeetingInMail {
  const { id, seriesId, createdAt, updatedAt } = now
  // The id names the time that the series gives this one, wherever it was moved to since.
  const slot = id === seriesId ? before.startMs : Number(id.split('@').at(-1))
  const sequence = Math.max(1, Math.round((updatedAt - createdAt) / 1000)) || 1
  return { ...calendarEntry(invitationOf(now)), sequence, ...(seriesId && Number.isFinite(slot) && { occurrence: slot }) }
}

/** Some guests are only a name. */
const reachable = ({ meeting }: TimeBlock): string[] => meeting?.invitees.filter((one) => one.includes('@')) ?? []

const guestsOf = (block: TimeBlock, later: readonly TimeBlock[]) => [...new Set([block, ...later].flatMap(reachable))]

export interface Offer {
  notice: WindowNotice
  /** The letter was begun: the guests may know. */
  isTaken: boolean
  isWithdrawn: boolean
}
/** Guests hear of a change from the user alone: says so until answered, with a letter begun. `next`: others, who need another letter. */
function offerToTell(to: readonly string[], sentence: string, letter: Omit<ComposeDraft, 'to'>, next?: () => Offer | null): Offer {
  const run = async () => {
    const isBegun = await writeMail({ to: [...to], ...letter })
    offer.isTaken ||= isBegun
    const after = isBegun ? next : again
    if (after) void offerNext(offer, after)
  }
  const again = () => {
    showNotice(notice)
    return offer
  }
  const notice = { text: sentence, icon: 'group', action: { label: 'Write to them', run } }
  const offer: Offer = { notice, isTaken: false, isWithdrawn: false }
  showNotice(offer.notice)
  return offer
}
async function offerNext(offer: Offer, next: () => Offer | null): Promise<void> {
  await whenWritten()
  // Whom a server has refused is to be read first.
  await whenState(useNoticeStore, ({ notice }) => !notice)
  if (!offer.isWithdrawn) offer.notice = next()?.notice ?? offer.notice
}
/** What it was about is undone. Returns whether the guests may have been told. */
export function withdraw(offer: Offer | null): boolean {
  if (!offer) return false
  offer.isWithdrawn = true
  useNoticeStore.getState().clear(offer.notice)
  return offer.isTaken
}

function takenOff(before: TimeBlock, now: TimeBlock): string[] {
  const still = reachable(now)
  return reachable(before).filter((one) => !still.includes(one))
}

/** Their calendars still have a meeting that goes on without them, or with nobody. */
function tellWithdrawn(before: TimeBlock, now: TimeBlock): Offer | null {
  const withdrawn = takenOff(before, now)
  if (!withdrawn.length) return null
  const name = before.title || 'Meeting'
  const text = `You are no longer expected at “${name}” on ${whenInFull(before.startMs, before.durationMin)}.\n`
  const meeting = { ...changedEntry({ ...before, updatedAt: now.updatedAt }, before), cancelled: true }
  return offerToTell(withdrawn, 'The guests you took off have not been told.', { subject: `Cancelled: ${name}`, text, meeting })
}

export function tellOfChange(before: TimeBlock, now: TimeBlock): Offer | null {
  const guests = reachable(now)
  const waiting = unannounced.get(now.id)
  if (waiting) {
    waiting.block = now
    waiting.keep()
    return null
  }
  if (blockEnd(now) < Date.now()) return null
  if (!guests.length) return tellWithdrawn(before, now)
  const title = now.title || 'Meeting'
  const told = guests.filter((one) => before.meeting?.invitees.includes(one))
  const added = guests.filter((one) => !told.includes(one))
  // This one alone has changed.
  const about = describeMeeting({ ...invitationOf(now), recurrence: null })
  const meeting = changedEntry(now, before)
  const isAnyOff = takenOff(before, now).length > 0
  const theOthers = isAnyOff ? ', nor have those you took off' : ''
  const next = isAnyOff ? () => tellWithdrawn(before, now) : undefined
  if (told.length && (before.startMs !== now.startMs || before.durationMin !== now.durationMin)) {
    const old = whenInFull(before.startMs, before.durationMin)
    const letter = { subject: `New time: ${title}`, text: `Our meeting on ${old} has a new time.\n\n${about}`, meeting }
    return offerToTell(guests, `The guests have not been told of the new time${theOthers}.`, letter, next)
  }
  const placeOf = ({ meeting }: TimeBlock) => `${meeting?.location ?? ''} ${meeting?.joinUrl ?? ''}`
  if (told.length && placeOf(before) !== placeOf(now)) {
    const letter = { subject: `New place: ${title}`, text: `Our meeting has a new place.\n\n${about}`, meeting }
    return offerToTell(guests, `The guests have not been told of the new place${theOthers}.`, letter, next)
  }
  if (!added.length) return tellWithdrawn(before, now)
  const letter = { subject: `Meeting invitation: ${title}`, text: `Please join us.\n\n${about}`, meeting }
  return offerToTell(added, `The new guests have not been invited yet${theOthers && `${theOthers} been told`}.`, letter, next)
}

/** After a meeting was deleted, alone or with all that follow it, which may have other guests. */
function tellOfCancelling(block: TimeBlock, scope: DeleteScope, later: readonly TimeBlock[] = []): Offer | null {
  const { id, title, startMs, durationMin } = block
  const guests = guestsOf(block, later)
  if (unannounced.has(id) || !guests.length || blockEnd(block) < Date.now()) return null
  const name = title || 'Meeting'
  const isSeries = scope === 'series' && block.seriesId !== null
  const rest = isSeries ? ', and those after it,' : ''
  const text = `Our meeting “${name}” on ${whenInFull(startMs, durationMin)}${rest} will not take place.\n`
  const { occurrence, ...entry } = changedEntry({ ...block, updatedAt: Date.now() }, block)
  // With its first one a series is off as a whole.
  const isWhole = isSeries && id === block.seriesId
  const off = { ...entry, cancelled: true, ...(!isWhole && { occurrence, andLater: isSeries }) }
  return offerToTell(guests, 'The guests have not been told that it is off.', { subject: `Cancelled: ${name}`, text, meeting: off })
}

const LATER_DAYS = 92
export async function removeBlock(block: TimeBlock, scope: DeleteScope): Promise<void> {
  const { id, startMs, seriesId, meeting } = block
  const isSeries = scope === 'series' && meeting !== null
  const near = isSeries ? await api.timeBlocks.list(startMs, addDays(startMs, LATER_DAYS)) : []
  const later = near.filter((one) => one.seriesId === seriesId && one.startMs >= startMs)
  let offer: Offer | null = null
  await useTimeBlockStore.getState().remove(id, scope, block, () => {
    if (!withdraw(offer)) return
    const text = `Our meeting is on after all.\n\n${describeMeeting(invitationOf(block))}`
    const entry = scope === 'one' && { meeting: changedEntry({ ...block, updatedAt: Date.now() }, block) }
    const letter = { subject: `Still on: ${block.title || 'Meeting'}`, text, ...entry }
    offerToTell(guestsOf(block, later), 'The guests may still think that it is off.', letter)
  })
  offer = tellOfCancelling(block, scope, later)
}

/** What the calendar brings into view. */
export const useLastBooked = createWindowStore(() => ({ startMs: 0 }))

export async function createBlockWithInvites(draft: TimeBlockDraft): Promise<TimeBlock> {
  const { beginBatch, endBatch } = useUndoStore.getState()
  const invites = Boolean(draft.meeting?.invitees.length)
  const hold = invites ? ` · invites hold ${INVITE_HOLD_MS / 1000}s` : ''
  const label = `${draft.meeting ? 'Scheduled' : 'Booked'} “${draft.title || 'Focus'}” · ${whenOf(draft)}`
  beginBatch()
  try {
    const block = await useTimeBlockStore.getState().create(draft)
    useLastBooked.setState({ startMs: block.startMs })
    let cancel = inviteLater(block)
    let offer: Offer | null = null
    recordUndoWithToast({
      label,
      toastIcon: 'event_available',
      async undo() {
        const isAnnounced = !unannounced.has(block.id)
        cancel()
        const now = useTimeBlockStore.getState().blocks.find(({ id }) => id === block.id) ?? block
        if (isAnnounced) offer = tellOfCancelling(now, now.seriesId ? 'series' : 'one')
      },
      async redo() {
        withdraw(offer)
        cancel = inviteLater(block)
      },
    })
    return block
  } finally {
    endBatch(label, `${label}${hold}`)
  }
}

function pick(block: TimeBlock, patch: TimeBlockPatch): TimeBlockPatch {
  return Object.fromEntries(Object.keys(patch).map((key) => [key, block[key as keyof TimeBlock & keyof TimeBlockPatch]]))
}

/** "quiet": a drag shows its own result and needs no notice. */
export async function updateBlockWithUndo(block: TimeBlock, patch: TimeBlockPatch, quiet = false): Promise<void> {
  const { update } = useTimeBlockStore.getState()
  const before = pick(block, patch)
  const saved = await update(block.id, patch)
  if (!saved) {
    showNotice({ text: 'This block is no longer there, so nothing was saved.', icon: 'warning' }, NOTICE_MS)
    return
  }
  let offer = tellOfChange(block, saved)
  const entry = {
    label: `${quiet ? 'Moved' : 'Saved'} “${nameOf(saved)}” · ${whenOf(saved)}`,
    async undo() {
      const mayKnow = withdraw(offer)
      const back = await update(block.id, before)
      offer = mayKnow && back ? tellOfChange(saved, back) : null
    },
    async redo() {
      withdraw(offer)
      const again = await update(block.id, patch)
      offer = again && tellOfChange(block, again)
    },
  }
  if (quiet) useUndoStore.getState().record(entry)
  else recordUndoWithToast({ ...entry, toastIcon: 'event_available' })
}
