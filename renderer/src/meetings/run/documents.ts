// The texts that a meeting leaves in Files: its transcript and the user's own notes, in a folder of the meeting.
import { formatElapsed } from '../../../../shared/meetings/records.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { nameWithDay } from '../record/model.ts'

const MEETINGS = 'Meetings'

export interface MeetingFolder {
  folderId: string
  folderName: string
}

async function folderNamed(parentId: string | null, name: string): Promise<string> {
  const known = (await api.fileManager.list(parentId)).find((entry) => entry.kind === 'folder' && entry.name === name)
  return (known ?? (await api.fileManager.createFolder(parentId, name))).id
}

/** Meetings of a series share one. null when there is none to be had: documents then go to the top level. */
export async function findMeetingFolder(title: string, time: number, seriesId?: string | null): Promise<MeetingFolder | null> {
  const folderName = seriesId ? title || 'Meeting' : nameWithDay(title, time)
  try {
    return { folderId: await folderNamed(await folderNamed(null, MEETINGS), folderName), folderName }
  } catch (error) {
    console.warn('[meetings] the folder of a meeting could not be made:', error)
    return null
  }
}

/** A paragraph a line. */
const bodyOf = (text: string) => ({
  type: 'doc',
  content: text.split('\n').map((line) => ({ type: 'paragraph', ...(line.trim() && { content: [{ type: 'text', text: line.trim() }] }) })),
})

async function saveDocument(title: string, text: string, folderId: string | null): Promise<string | null> {
  try {
    const { id } = await api.documents.create({ docType: 'doc', title, body: bodyOf(text) })
    if (folderId) await api.fileManager.fileDocument(id, folderId).catch(() => api.fileManager.fileDocument(id, null).catch(() => null))
    await useDocumentsStore
      .getState()
      .refresh()
      .catch(() => {})
    return id
  } catch (error) {
    console.error('[meetings] a document of a meeting could not be saved:', error)
    return null
  }
}

export const saveMeetingTranscriptDoc = (title: string, transcript: string, folderId: string | null): Promise<string | null> =>
  saveDocument(`${title || 'Meeting'} — transcript`, transcript, folderId)

export interface MeetingNotes {
  title: string
  notes: string
  /** Milliseconds on the meeting's clock. */
  moments: readonly number[]
  time: number
  /** Without it the folder is looked for. */
  folderId?: string | null
}

export function notesText(notes: string, moments: readonly number[]): string {
  const marked = moments.length ? ['', '---', '', 'Marked moments', ...moments.map((ms) => `- ⚑ ${formatElapsed(ms)}`)] : []
  return [notes.trim(), ...marked].join('\n').trim()
}

export async function saveMeetingNotesDoc({ title, notes, moments, time, folderId }: MeetingNotes): Promise<string | null> {
  const text = notesText(notes, moments)
  if (!text) return null
  const folder = folderId === undefined ? ((await findMeetingFolder(title, time))?.folderId ?? null) : folderId
  return saveDocument(`${title || 'Meeting'} — your notes`, text, folder)
}

/** Notes of a meeting that leaves nothing else. */
export async function saveNotesAlone({
  title = 'Meeting',
  notes = '',
  moments = [],
  time = Date.now(),
}: Partial<MeetingNotes>): Promise<void> {
  if (!notesText(notes, moments)) return
  const id = await saveMeetingNotesDoc({ title, notes, moments, time })
  if (!id) return showNotice({ text: 'Your notes could not be saved.', icon: 'error' }, 9000)
  const action = { label: 'Open', run: () => useViewStore.getState().goDocument(id) }
  showNotice({ text: 'Your notes are in Files, under Meetings.', icon: 'edit_note', action }, 9000)
}
