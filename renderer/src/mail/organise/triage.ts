// Carries out what the user accepts of a proposed tidy-up.
import type { TriageSuggestion, Unsubscribe } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'

type Done = { ok: true } | { ok: false; error: string }

export async function applyTriageSuggestion({ uid, action, category, newCategory }: TriageSuggestion, target?: Unsubscribe): Promise<Done> {
  try {
    if (action === 'file' && category) {
      const made = newCategory ? await api.mail.createCategory(category) : { ok: true as const }
      return made.ok ? await api.mail.move(uid, category) : made
    }
    if (action === 'trash') return await api.mail.trash(uid)
    if (action === 'spam') return await api.mail.spam(uid)
    if (action !== 'unsubscribe') return { ok: true }
    if (!target) return { ok: false, error: 'No opt-out address for this sender.' }
    if (target.kind === 'mailto') return { ok: false, error: 'This sender only accepts an emailed opt-out — write to the address shown.' }
    return await api.files.openExternal(target.target)
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}

const MOVES: ReadonlySet<TriageSuggestion['action']> = new Set(['file', 'trash', 'spam'])

/** One press may have moved a whole page of messages: so does one undo. `onMoved` is told where each of them is now. */
export function recordTidying(
  applied: readonly TriageSuggestion[],
  onChanged: () => unknown,
  onMoved: (before: number, now: number, isAway: boolean) => unknown,
): void {
  const moved = applied.filter(({ action }) => MOVES.has(action))
  if (!moved.length) return
  let now = moved
  recordUndoWithToast({
    label: moved.length === 1 ? 'Moved 1 message out of the inbox' : `Moved ${moved.length} messages out of the inbox`,
    toastIcon: 'cleaning_services',
    async undo() {
      const back: TriageSuggestion[] = []
      let error: string | null = null
      for (const one of now) {
        const answer = await api.mail.bringBack(one.uid)
        if (answer.ok) {
          back.push({ ...one, uid: answer.uid, newCategory: false })
          onMoved(one.uid, answer.uid, false)
        } else error = answer.error
      }
      now = back
      onChanged()
      if (error) throw new Error(error)
    },
    async redo() {
      for (const one of now) if ((await applyTriageSuggestion(one)).ok) onMoved(one.uid, one.uid, true)
      onChanged()
    },
  })
}
