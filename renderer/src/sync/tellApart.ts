// Two people wrote at once and their words did not go together: each of them is told, and led to both versions.
import type { AppliedItems } from '../../../bridge/families/workspaceSync.ts'
import { api } from '../lib/api/index.ts'
import { useDocHistoryStore } from '../lib/documents/history.ts'
import { liveTwinOf } from '../lib/documents/liveTwins.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { deskActions } from '../lib/services/deskActions.ts'
import { showOnDesk } from '../lib/services/showOnDesk.ts'
import { tellKept } from '../lib/stores/keepWritten.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

export type WrittenApart = NonNullable<AppliedItems['apart']>[number]

function look({ type, id, deskId, hasBoth }: WrittenApart): void {
  if (type === 'document') useDocHistoryStore.getState().open(id)
  if (deskId) showOnDesk(deskId, id)
  if (deskId && !hasBoth) deskActions().history?.run(deskId)
}

export function tellWrittenApart(apart: readonly WrittenApart[]): void {
  // What people write in together merges letter by letter: its stored copies say nothing new.
  const told = apart.filter(({ type, id, isKept, isOwnCopy }) => !isKept && !isOwnCopy && (type === 'widget' || !liveTwinOf(id)))
  const kept = apart.find(({ isKept }) => isKept)
  if (kept) void api.widgets.get(kept.id).then((widget) => widget && tellKept(widget))
  tellOwnCopies(apart.filter(({ isOwnCopy }) => isOwnCopy))
  const [first] = told
  if (!first) return
  const where = first.hasBoth ? 'Both versions stand in it.' : 'The later version stands, the other is in its history.'
  showNotice({
    text: `“${first.title.trim() || 'Untitled'}”${moreThanOne(told)} was written in at two places at once. ${where}`,
    icon: 'call_merge',
    action: { label: first.hasBoth && first.type === 'widget' ? 'Show' : 'History', run: () => look(first) },
  })
}

const moreThanOne = ({ length }: readonly WrittenApart[]) => (length > 1 ? ` and ${length - 1} more` : '')

function tellOwnCopies(copies: readonly WrittenApart[]): void {
  const [first] = copies
  if (!first) return
  const whose = copies.length > 1 ? 'documents of your own' : 'a document of your own'
  showNotice({
    text: `The others’ version is back. What you had written meanwhile is in “${first.title}”${moreThanOne(copies)}, ${whose}.`,
    icon: 'description',
    action: { label: 'Open it', run: () => useViewStore.getState().goDocument(first.id) },
  })
}

const tellFile = (id: string, text: string): void =>
  showNotice({ text, icon: 'call_merge', action: { label: 'Show', run: () => useViewStore.getState().goFiles({ entryId: id }) } })
/** Another program has saved into one file on two computers. */
export const tellOtherVersion = ({ id, name }: { id: string; name: string }): void =>
  tellFile(id, `A file was saved on two computers at once. What this one had is kept beside it as “${name}”.`)
/** Another program has saved into a file that somebody else has put on a shared desk. */
export const tellKeptChanges = ({ id, name }: { id: string; name: string }): void =>
  tellFile(id, `The file on the desk is somebody else’s and stays as it is. What you saved is in your Files as “${name}”.`)
