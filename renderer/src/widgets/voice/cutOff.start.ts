// A recording that an end by force has cut off is there again: in its voice note, or in Files.
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { recordedHere } from '../../lib/sound/growingSound.ts'
import { readNote } from './note.ts'
import { keepNote } from './recording.ts'

export async function bringBackRecordings(): Promise<void> {
  for (const { fileId, widgetId } of await api.recordings.takeCutOff([...recordedHere])) {
    const widget = widgetId === null ? null : await api.widgets.get(widgetId).catch(() => null)
    const note = widget?.kind === 'voice-recorder' ? readNote(widget.content) : null
    const isFree = widget && note && !note.fileId && !note.transcript
    if (isFree) await keepNote(widget.id, { ...note, fileId })
    const place = isFree ? `in its voice note${widget.title ? `, “${widget.title}”` : ''}` : 'in Files'
    showNotice({ text: `Your last recording was cut off. What was said is ${place}.`, icon: 'mic' })
  }
}
