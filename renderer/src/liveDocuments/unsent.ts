// What was written in a live document and never reached the service, because the line was down when the document or the window closed.
import * as Y from 'yjs'
import { isObject } from '../../../shared/records/common.ts'
import type { DocType } from '../../../shared/records/document.ts'
import { readStored, writeStored } from '../lib/storeKit/stored.ts'
import { decodeBytes, encodeBytes } from './liveConnection.ts'

const KEY = 'zv.liveDocuments.unsent'
const read = (): Record<string, unknown> => {
  const known = readStored(KEY)
  return isObject(known) ? known : {}
}

export const unsentDocuments = (): string[] => Object.keys(read())

export function unsentEdits(docId: string): Uint8Array | null {
  const text = read()[docId]
  if (typeof text !== 'string') return null
  try {
    const update = decodeBytes(text)
    Y.decodeUpdate(update)
    return update
  } catch (error) {
    console.error('[live documents] kept edits could not be read:', error)
    return null
  }
}

export function keepUnsent(docId: string, update: Uint8Array): void {
  const before = unsentEdits(docId)
  writeStored(KEY, { ...read(), [docId]: encodeBytes(before ? Y.mergeUpdates([before, update]) : update) })
}

const WHOLE = 'zv.liveDocuments.unsentBodies'
/** Beside others, longer ones would take the room of everything else that is remembered so. */
const LONGEST_BODY = 500_000
/** The whole document with the unsent words, for when nobody gives out the rest of it any more. */
export interface UnsentBody {
  docType: DocType
  title: string
  body: Readonly<Record<string, unknown>>
  /** Who wrote it: somebody else at this computer may never have seen it. */
  accountId: string
}
const readBodies = (): Record<string, unknown> => {
  const known = readStored(WHOLE)
  return isObject(known) ? known : {}
}
export function unsentBody(docId: string): UnsentBody | null {
  const found = readBodies()[docId]
  return isObject(found) && isObject(found.body) ? (found as unknown as UnsentBody) : null
}
export function keepUnsentBody(docId: string, whole: UnsentBody): void {
  if (JSON.stringify(whole).length <= LONGEST_BODY) writeStored(WHOLE, { ...readBodies(), [docId]: whole })
}

export function forgetUnsent(docId: string): void {
  const { [docId]: body, ...bodies } = readBodies()
  if (body !== undefined) writeStored(WHOLE, bodies)
  const { [docId]: gone, ...others } = read()
  if (gone !== undefined) writeStored(KEY, others)
}
