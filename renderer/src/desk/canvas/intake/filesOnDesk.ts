// Files from the computer become widgets that show them.
import type { Spot } from '../../../../../shared/placement/types.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { api } from '../../../lib/api/index.ts'
import { defaultSizeOfKind, spotInRow, stepClear } from '../../../lib/deskGeometry/newWidget.ts'
import { showNotice } from '../../../lib/notice/notices.ts'
import { addArrival, finishArrival, spotFor } from './arrivals.ts'

const LARGEST = 40 * 1024 * 1024

export interface ArrivingFile {
  name: string
  mimeType: string
  size: number
  /** Reads it only when its turn comes: together they may not fit into memory. */
  read: () => Promise<Uint8Array>
}

export const arrivingFile = (file: File): ArrivingFile => ({
  name: file.name,
  mimeType: file.type || 'application/octet-stream',
  size: file.size,
  read: async () => new Uint8Array(await file.arrayBuffer()),
})

/** One that fails does not keep the others from the desk, and is named. */
export async function putFilesOnDesk(files: readonly ArrivingFile[], taskId: string, at?: Spot) {
  const size = defaultSizeOfKind('file') ?? { width: 360, height: 280 }
  const start = spotFor(size, 'file', at)
  const widgets: Widget[] = []
  const failed: { name: string; reason: string }[] = []
  for (const { name, mimeType, size: bytes, read } of files) {
    if (bytes > LARGEST) {
      failed.push({ name, reason: 'it is larger than 40 MB' })
      continue
    }
    const buffer = await read().catch(() => null)
    if (!buffer) {
      failed.push({ name, reason: 'it could not be read; folders can be added in Files' })
      continue
    }
    try {
      const { id } = await api.files.ingestBuffer({ buffer, originalName: name, mimeType })
      const spot = spotInRow(start, widgets.length, size)
      const widget = await addArrival({ taskId, kind: 'file', title: name, content: id, ...spot, ...size })
      if (widgets.push(widget) > 1) stepClear(widget)
    } catch (error) {
      failed.push({ name, reason: (error as Error).message })
    }
  }
  const label = widgets.length === 1 ? `Add “${widgets[0]?.title}”` : `Add ${widgets.length} files`
  finishArrival(widgets, label, { stored: widgets.map(({ content }) => content) })
  const [first] = failed
  if (!first) return
  const text =
    failed.length === 1
      ? `“${first.name}” was not added: ${first.reason}.`
      : `${failed.length} files were not added: ${failed.map(({ name }) => `“${name}”`).join(', ')}. The first: ${first.reason}.`
  showNotice({ text, icon: 'warning' }, 10_000)
}
