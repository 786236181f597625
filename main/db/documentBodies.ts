// How the body of each document type is read and what a blank one is. A type without an entry keeps its body as it is.

import { isUtf8 } from 'node:buffer'
import { createHash } from 'node:crypto'
import { brandHeadingStyles } from '../../shared/brandKit.ts'
import { blankDesign, normalizeDesignBody } from '../../shared/design/body.ts'
import { type DesignSizePreset, findDesignSize } from '../../shared/design/sizes.ts'
import { normalizeMapBody, starterMapBody } from '../../shared/diagrams/body.ts'
import { provideSha256 } from '../../shared/draw/doc/assets.ts'
import { drawDocCompatibility, refusesDrawDocOverwrite } from '../../shared/draw/doc/compatibility.ts'
import { isOlderBody, normalizeDrawDoc } from '../../shared/draw/doc/normalise.ts'
import { blankDrawBody, type DrawSizePreset, findDrawSize, normalizeDrawBody } from '../../shared/draw/doc/olderBody.ts'
import { parseJson } from '../../shared/records/common.ts'
import { DOC_TYPES, type DocType } from '../../shared/records/document.ts'
import { createSheet, normalizeSheetBody, type SheetBody } from '../../shared/sheets/body.ts'
import { emptySlidesBody, migrateSlidesBody } from '../../shared/slides/deck.ts'
import { readWidgetFileBody } from '../../shared/widgetFiles.ts'
import { getBrandKit, hasBrandKit } from './brand.ts'
import { getDb } from './database.ts'
import { isLongJson } from './longJson.ts'
import { sqlValue } from './statements.ts'

export interface BodyKind {
  /** Takes any JSON value and gives a body that every editor can open. Without it the body is used as it is stored. */
  read?(raw: unknown): unknown
  blank(): unknown
  /** Its editor and all that show it read a stored body themselves, so that a long one goes to the page as it is. */
  isReadByPage?: true
  /** True when the stored body comes from a newer release and the new one would lose what this release does not know. */
  refusesOverwrite?(stored: unknown, next: unknown): boolean
}

const emptyText = () => ({ type: 'doc', content: [{ type: 'paragraph' }] })

const KINDS: Partial<Record<DocType, BodyKind>> = {
  doc: { blank: () => (hasBrandKit() ? { doc: emptyText(), headingStyles: brandHeadingStyles(getBrandKit()) } : emptyText()) },
  sheet: {
    read: normalizeSheetBody,
    blank: () => ({ version: 2, sheets: [createSheet('Sheet 1', 48, 100)], activeSheet: 0 }) satisfies SheetBody,
  },
  slides: { read: migrateSlidesBody, blank: emptySlidesBody },
  map: { read: normalizeMapBody, blank: starterMapBody },
  design: { read: normalizeDesignBody, blank: () => normalizeDesignBody(blankDesign(findDesignSize('ig-post') as DesignSizePreset)) },
  draw: {
    // An older drawing stays one until its editor writes it in the newer form.
    read(raw) {
      if (drawDocCompatibility(raw).readOnly) return raw
      return isOlderBody(raw) ? normalizeDrawBody(raw) : normalizeDrawDoc(raw)
    },
    blank: () => blankDrawBody(findDrawSize('landscape-1920') as DrawSizePreset),
    isReadByPage: true,
    refusesOverwrite: refusesDrawDocOverwrite,
  },
  widget: {
    read: (raw) => readWidgetFileBody(raw) ?? blankWidget(),
    blank: blankWidget,
  },
}

provideSha256((text) => createHash('sha256').update(text).digest('hex'))

function blankWidget() {
  return { v: 1, kind: 'sticky', content: '', color: '#fef08a', titleSource: 'placeholder' }
}

/** Types whose bodies go to the page as they are stored. */
export const USED_AS_STORED: readonly DocType[] = DOC_TYPES.filter((docType) => !KINDS[docType]?.read || KINDS[docType]?.isReadByPage)

/** The longest body text that is stored: beyond it every read would hold up the whole application. */
export const MAX_BODY_LENGTH = 64 * 1024 * 1024

export const emptyDocumentBody = (docType: DocType): unknown => KINDS[docType]?.blank() ?? {}

/** `raw`: undefined or null when there is nothing that can be read. */
export const readDocumentBody = (docType: DocType, raw: unknown): unknown =>
  raw === undefined || raw === null ? emptyDocumentBody(docType) : (KINDS[docType]?.read?.(raw) ?? raw)
export const parseDocumentBody = (docType: DocType, text: string): unknown => readDocumentBody(docType, parseJson(text))

const BROKEN = 'The document could not be saved: its text is broken.'
const LONG_BYTES = 512 * 1024
export const isLongBody = (body: unknown): body is Uint8Array => body instanceof Uint8Array && body.byteLength >= LONG_BYTES
const looked = new WeakSet<Uint8Array>()
/** Writes at once, or, when the body is long, after it was looked through while others had their turn: then it only has to be stored. */
export function writeWhenSound<Answer>(body: unknown, write: () => Answer): Answer | Promise<Answer> {
  if (!isLongBody(body)) return write()
  return isLongJson(body).then((isSound) => {
    if (!isSound) throw new Error(BROKEN)
    looked.add(body)
    return writeAlone(write)
  })
}

/** Pages that wait in the log before the database takes them into its file by itself. */
const WAITING_PAGES = 1000
/** What was written is safe in the log. To take megabytes of it into the database's file is work for a turn of its own. */
export function writeAlone<Answer>(write: () => Answer): Answer {
  const db = getDb()
  db.pragma('wal_autocheckpoint = 0')
  try {
    return write()
  } finally {
    db.pragma(`wal_autocheckpoint = ${WAITING_PAGES}`)
    setImmediate(() => {
      if (db.open) db.pragma('wal_checkpoint(PASSIVE)')
    })
  }
}

const textOf = (bytes: Uint8Array): string => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString()

/**
 * What is stored, for a statement that takes it as `STORED_BODY`. An editor of large documents writes the text itself and hands over
 * its bytes, which stay bytes: the database takes them as they are.
 */
export function writeDocumentBody(body: unknown): string | Uint8Array {
  const text = body instanceof Uint8Array ? body : JSON.stringify(body)
  if (text === undefined) throw new Error('The document could not be saved: it has no content.')
  if (text.length > MAX_BODY_LENGTH && (typeof text === 'string' || textOf(text).length > MAX_BODY_LENGTH))
    throw new Error('The document could not be saved: it is larger than 64 MB. Split it, or use smaller pictures.')
  if (typeof text === 'string' || looked.has(text)) return text
  if (!isUtf8(text) || !sqlValue<[Uint8Array], number>(`SELECT json_valid(${STORED_BODY})`).get(text)) throw new Error(BROKEN)
  return text
}
export const STORED_BODY = 'CAST(? AS TEXT)'

/** Of documents saved a moment ago: to read a long body again with every save would hold up everything else. */
const known = new Map<string, string>()
const MOST_KNOWN = 100

/** `version` names the stored body. */
export function refusesOverwrite(docType: DocType, stored: { id: string; version: string; read: () => string }, next: unknown): boolean {
  const refuses = KINDS[docType]?.refusesOverwrite
  if (!refuses || known.get(stored.id) === stored.version) return false
  return refuses(parseJson(stored.read()), next instanceof Uint8Array ? parseJson(textOf(next)) : next)
}
/** An editor that hands over bytes has read all of what it writes. */
export function noteOwnBody(id: string, version: string): void {
  known.delete(id)
  known.set(id, version)
  for (const oldest of known.keys()) {
    if (known.size <= MOST_KNOWN) break
    known.delete(oldest)
  }
}
