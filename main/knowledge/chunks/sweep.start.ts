// Keeps the index of passages in step with the workspace from shortly after the start.
import { onNotice } from '../../db/notices.ts'
import { writeDocumentChunks } from './documents.ts'
import { soon } from './queue.ts'
import { sweepTexts } from './sweep.ts'
import { writeWidgetChunks } from './widgets.ts'

export async function sweepChunkIndex(): Promise<void> {
  onNotice('documentChanged', (id) => soon(`document ${id}`, () => writeDocumentChunks(id)))
  onNotice('widgetChanged', (id) => soon(`widget ${id}`, () => writeWidgetChunks(id)))
  try {
    const swept = await sweepTexts()
    const counts = Object.entries(swept).map(([name, { indexed, removed }]) => `${name} ${indexed}/${removed}`)
    if (Object.values(swept).some(({ indexed, removed }) => indexed + removed))
      console.log(`[chunk-index] sweep: ${counts.join(', ')} (indexed/removed)`)
  } catch (error) {
    console.error('[chunk-index] sweep failed:', error)
  }
}
