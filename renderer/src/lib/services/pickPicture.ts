// A picture of this computer, chosen in the system's dialog.
import { api } from '../api/index.ts'
import { showNotice } from '../notice/notices.ts'
import { canBeShown } from '../pastePayload/drawMarkup.ts'

/** Null when none was chosen, and when it cannot be used, which the user is told. */
export async function pickPicture(): Promise<{ dataUrl: string; name: string } | null> {
  const picked = await api.office.pickImage().catch(() => ({ ok: false as const, error: 'It could not be read.' }))
  if (picked.ok && (await canBeShown(picked.dataUrl))) return picked
  const reason = picked.ok ? 'It may be damaged, or of another kind than its name says.' : picked.error
  if (reason) showNotice({ text: `That picture cannot be used. ${reason}`, icon: 'warning' }, 8000)
  return null
}
