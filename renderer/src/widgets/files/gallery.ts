// How pictures come into a gallery.
import type { Widget } from '../../../../shared/records/widget.ts'
import { useStoredFileStore } from '../../files/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { pictureInFile } from '../../lib/pastePayload/drawMarkup.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recordContentStep } from '../kit/contentStep.ts'
import { mergeElements } from '../kit/mergeEdits.ts'
import { readGallery } from './galleryContent.ts'

/** "“a”, “b”, “c” and 2 more" */
export function namesOf(names: readonly string[]): string {
  const shown = names.slice(0, 3).map((name) => `“${name}”`)
  return shown.join(', ') + (names.length > 3 ? ` and ${names.length - 3} more` : '')
}

export const isPicture = ({ type }: File) => type.startsWith('image/')

/** Says what it leaves out. */
export async function addPictures(widget: Widget, files: readonly File[]): Promise<void> {
  const added: string[] = []
  const unreadable: string[] = []
  const failed: string[] = []
  for (const file of files.filter(isPicture)) {
    if (!(await pictureInFile(file))) {
      unreadable.push(file.name)
      continue
    }
    try {
      added.push((await useStoredFileStore.getState().ingestBlob(file, file.name)).id)
    } catch {
      failed.push(file.name)
    }
  }
  const others = files.filter((file) => !isPicture(file)).map(({ name }) => name)
  const left = [
    others.length && `Not added to the gallery, which holds pictures: ${namesOf(others)}.`,
    unreadable.length && `Could not be read as a picture: ${namesOf(unreadable)}.`,
    failed.length && `Could not be stored: ${namesOf(failed)}.`,
  ].filter(Boolean)
  const icon = unreadable.length || failed.length ? 'warning' : 'info'
  if (left.length) showNotice({ text: left.join(' '), icon }, 8000)
  if (!added.length) return
  // Another drop may have ended while these were stored.
  const there = readGallery((widgetById(widget.id) ?? widget).content)
  const [before, after] = [there, [...there, ...added]].map((fileIds) => JSON.stringify({ fileIds })) as [string, string]
  await useWidgetStore.getState().update(widget.id, { content: after }, { record: false })
  const label = `Add ${added.length} ${added.length === 1 ? 'picture' : 'pictures'}`
  recordContentStep({ widgetId: widget.id, label, before, after, merge: mergeElements })
}
