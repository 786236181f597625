// Keeps the index of passages in step with the workspace: what changes at once, what it missed shortly after the start.
import { databaseIsOpen } from '../../db/database.ts'
import { onNotice } from '../../db/notices.ts'
import { deleteDocMetadata } from '../metadata.ts'
import { writeDocumentChunks } from './documents.ts'
import { indexFileChunks, sweepFileChunks } from './files.ts'
import { soon } from './queue.ts'
import { sweepChatChunks, sweepDocumentChunks, sweepWidgetChunks } from './sweep.ts'
import { writeWidgetChunks } from './widgets.ts'
import { loadWords } from './words.ts'

/** The answer ends it. */
export function followChanges(): () => void {
  const ends = [
    onNotice('documentChanged', (id) =>
      soon(`document ${id}`, () => {
        deleteDocMetadata(id)
        return writeDocumentChunks(id)
      }),
    ),
    onNotice('fileChanged', (id, force) => readFileSoon(id, force)),
    onNotice('widgetChanged', (id) => soon(`widget ${id}`, () => writeWidgetChunks(id))),
  ]
  return () => {
    for (const end of ends) end()
  }
}

let files: Promise<unknown> = Promise.resolve()
/** One file after another: a thousand may be brought in at once. */
function readFileSoon(id: string, force: boolean): void {
  files = files
    .then(async () => {
      if (databaseIsOpen()) await indexFileChunks(id, { force })
    })
    .catch((error) => console.error(`[chunk-index] file ${id} could not be read:`, error))
}

export async function sweepChunkIndex(): Promise<void> {
  try {
    const swept = { docs: await sweepDocumentChunks(), widgets: await sweepWidgetChunks(), chats: await sweepChatChunks() }
    const counts = Object.entries(swept).map(([name, { indexed, removed }]) => `${name} ${indexed}/${removed}`)
    if (Object.values(swept).some(({ indexed, removed }) => indexed + removed))
      console.log(`[chunk-index] sweep: ${counts.join(', ')} (indexed/removed)`)
    deleteDocMetadata()
    await loadWords()
  } catch (error) {
    console.error('[chunk-index] sweep failed:', error)
  }
  try {
    const { indexed, removed, deferred } = await sweepFileChunks()
    const rest = deferred ? `, ${deferred} deferred to the next boot` : ''
    if (indexed + removed + deferred) console.log(`[chunk-index] files: ${indexed} indexed, ${removed} removed${rest}`)
  } catch (error) {
    console.error('[chunk-index] file sweep failed:', error)
  }
}
