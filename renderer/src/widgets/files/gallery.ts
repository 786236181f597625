// How pictures come into a gallery.
import type { Widget } from '../../../../shared/records/widget.ts'
import { useStoredFileStore } from '../../files/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recordContentStep } from '../kit/contentStep.ts'
import { mergeElements } from '../kit/mergeEdits.ts'
import { readGallery } from './galleryContent.ts'

/** "“a”, “b”, “c” and 2 more" */
export function namesOf(names: readonly string[]): string {
  const shown = names.slice(0, 3).map((name) => `“${name}”`)
  return shown.join(', ') + (names.length > 3 ? ` and ${names.length - 3} more` : '')
}

export async function addPictures(widget: Widget, files: readonly File[]): Promise<void> {
  const added: string[] = []
  const failed: string[] = []
  for (const file of files.filter(({ type }) => type.startsWith('image/'))) {
    try {
      added.push((await useStoredFileStore.getState().ingestBlob(file, file.name)).id)
    } catch {
      failed.push(file.name)
    }
  }
  if (failed.length) showNotice({ text: `Could not be stored: ${namesOf(failed)}.`, icon: 'warning' }, 8000)
  if (!added.length) return
  // Another drop may have ended while these were stored.
  const there = readGallery((widgetById(widget.id) ?? widget).content)
  const [before, after] = [there, [...there, ...added]].map((fileIds) => JSON.stringify({ fileIds })) as [string, string]
  await useWidgetStore.getState().update(widget.id, { content: after }, { record: false })
  const label = `Add ${added.length} ${added.length === 1 ? 'picture' : 'pictures'}`
  recordContentStep({ widgetId: widget.id, label, before, after, merge: mergeElements })
}
