// Writing a document as a file that the user names.
import { rename, rm, writeFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { exportDoc, type SaveAnswer } from '../../bridge/families/exportDoc.ts'
import { newId } from '../../shared/newId.ts'
import { askWhereToSave } from '../calls/dialogs.ts'
import { tellFrontWindow } from '../calls/events.ts'
import { placeSentence } from '../db/faults.ts'

export const messageOf = (fault: unknown): string => (fault instanceof Error ? fault.message : String(fault))

/** A title as the name of a file; what no system takes becomes a hyphen. */
export const fileStem = (title: unknown, otherwise: string): string =>
  ((typeof title === 'string' && title) || otherwise).replace(/[/\\?%*:|"<>]/g, '-')

/** The whole new file or the one before it, never a half. */
export async function writeWhole(path: string, content: Uint8Array | string): Promise<void> {
  const beside = `${path}.${newId().slice(-8)}.part`
  try {
    await writeFile(beside, content, { flush: true })
    await rename(beside, path)
  } catch (fault) {
    // A name that is too long cannot be removed either, and the first fault is the one to tell.
    await rm(beside, { force: true }).catch(() => {})
    const sentence = placeSentence(fault)
    if (sentence && fault instanceof Error) fault.message = sentence
    throw fault
  }
}

/** Most files are there at once. */
const SLOW_MS = 700

export interface Saving {
  title: string
  stem: string
  extension: string
  /** The kind of file, as the dialog calls it. */
  kind: string
  /** What could not be done, before the reason. */
  failure: string
}

/** Asks first, so that nothing is made for a dialog that is cancelled. */
export async function saveMade(saving: Saving, make: () => Promise<Uint8Array | string>): Promise<SaveAnswer> {
  const { title, stem, extension, kind, failure } = saving
  const path = await askWhereToSave(title, `${stem}.${extension}`, [{ name: kind, extensions: [extension] }])
  if (!path) return { ok: false }
  let isTold = false
  const slow = setTimeout(() => {
    isTold = true
    tellFrontWindow(exportDoc.onMaking, basename(path))
  }, SLOW_MS)
  try {
    await writeWhole(path, await make())
    return { ok: true, path }
  } catch (fault) {
    return { ok: false, error: `${failure}: ${messageOf(fault)}` }
  } finally {
    clearTimeout(slow)
    if (isTold) tellFrontWindow(exportDoc.onMaking, null)
  }
}
