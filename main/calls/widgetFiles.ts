import type { widgetFiles } from '../../bridge/families/widgetFiles.ts'
import { isObject } from '../../shared/records/common.ts'
import { ALL_FILE_TYPES, DOCUMENT_FILE_TYPES } from '../../shared/widgetFileTypes.ts'
import { exportOmbrixFile, importOmbrixFileText } from '../db/envelope.ts'
import { fileOfTable } from '../db/tableFiles.ts'
import {
  createAndPlaceWidgetFile,
  createWidgetFile,
  getWidgetFile,
  listWidgetFiles,
  placeWidgetFile,
  promoteWidget,
  trashWidgetFile,
  updateWidgetFile,
  widgetFileInstances,
  widgetFilePlacements,
} from '../db/widgetFiles.ts'
import { messageOf, writeWhole } from '../export/saveFile.ts'
import { readTextFile } from '../files/readTextFile.ts'
import { platform } from '../platform/contract.ts'
import { askWhereToSave, dialogParent } from './dialogs.ts'
import type { Handlers } from './handlers.ts'
import { asTexts } from './readArguments.ts'

async function pickOmbrixFile(): Promise<string | undefined> {
  const extensions = [...ALL_FILE_TYPES.values(), ...DOCUMENT_FILE_TYPES.values()].map(({ ext }) => ext.slice(1))
  const filters = [{ name: 'Work widgets and documents', extensions }]
  const [path] = await platform().dialogs.pick('file', { title: 'Import a work widget', filters, over: dialogParent() })
  return path
}

async function importText(text: string, parentId: string | null) {
  const imported = await importOmbrixFileText(text, parentId)
  return imported.ok && imported.kind === 'widget' ? { ...imported, kind: imported.file.kind } : imported
}

const MOST_NAMED = 3
function notIncluded(names: readonly string[]): string {
  const more = names.length > MOST_NAMED ? ` and ${names.length - MOST_NAMED} more` : ''
  return `Too large to go along, or not on this computer: ${names.slice(0, MOST_NAMED).join(', ')}${more}.`
}

export const handlers: Handlers<typeof widgetFiles> = {
  create: (draft, options) => createWidgetFile(draft, { defaultContent: options?.defaultContent }),
  get: getWidgetFile,
  list: () => listWidgetFiles(),
  update: updateWidgetFile,
  instances: widgetFileInstances,
  placements: (ids) => widgetFilePlacements(asTexts(ids)),
  place: placeWidgetFile,
  createAndPlace: ({ kind }, place, options) => createAndPlaceWidgetFile(kind, place, { defaultContent: options?.defaultContent }),
  ofTable: fileOfTable,
  promote: promoteWidget,
  trash: trashWidgetFile,
  async export(id) {
    const file = await exportOmbrixFile(id)
    if (!file) return { ok: false, error: 'That work widget file no longer exists.' }
    const path = await askWhereToSave('Save work widget', file.name)
    if (!path) return { ok: false, canceled: true }
    try {
      await writeWhole(path, file.text)
    } catch (error) {
      return { ok: false, error: messageOf(error) }
    }
    return { ok: true, path, ...(file.leftOut.length && { note: notIncluded(file.leftOut) }) }
  },
  async import(source) {
    const { text, path, parentId } = isObject(source) ? source : {}
    const folder = typeof parentId === 'string' ? parentId : null
    if (typeof text === 'string') return importText(text, folder)
    const chosen = typeof path === 'string' && path ? path : await pickOmbrixFile()
    if (!chosen) return { ok: false, canceled: true }
    try {
      return await importText(await readTextFile(chosen), folder)
    } catch (error) {
      // The system's own words help nobody.
      const reason = error instanceof Error && !('code' in error) ? ` ${error.message}` : ''
      return { ok: false, error: `That file could not be read.${reason}` }
    }
  },
  async exportText({ id }) {
    const file = await exportOmbrixFile(id)
    return file ? { ok: true, name: file.name, text: file.text } : { ok: false, error: 'That file no longer exists.' }
  },
}
