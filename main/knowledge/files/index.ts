// The words of stored files and attachments, and the pages of PDFs as pictures. Plain text is read here, everything else in a
// process of its own.
import { open } from 'node:fs/promises'
import { decodeText } from '../../../shared/decodeText.ts'
import type { PdfRun } from '../../../shared/records/pdf.ts'
import { getFile } from '../../db/files.ts'
import { readerProcess } from '../../readerProcess.ts'

const MOST_TEXT = 12_000
/** Enough for every character to take four bytes. */
const bytesFor = (letters: number) => 4 * letters

const PLAIN: ReadonlySet<string> = new Set('txt md markdown json csv tsv log htm html xml yaml yml rtf'.split(' '))
const OFFICE: ReadonlySet<string> = new Set(['pdf', 'docx', 'xlsx', 'xls'])

/** Kinds of files whose words can be read. */
export const isReadableFile = (ext: string): boolean => kindOf(ext, '') !== null

function kindOf(ext: string, mimeType: string): string | null {
  const name = ext.replace(/^\./, '').toLowerCase()
  if (OFFICE.has(name) || PLAIN.has(name)) return name
  if (mimeType.includes('pdf')) return 'pdf'
  if (mimeType.includes('wordprocessingml')) return 'docx'
  if (/spreadsheet|excel/.test(mimeType)) return 'xlsx'
  return mimeType.startsWith('text/') || mimeType.includes('json') ? 'txt' : null
}

const failed = (kind: string, reason: unknown): string =>
  `(couldn't read this ${kind || 'file'}: ${reason instanceof Error ? reason.message : String(reason)})`
export const isFailureText = (text: string): boolean => text.startsWith("(couldn't read")

/** A cut may fall inside a sign, and then nothing of the text would be taken for UTF-8. */
function plainText(bytes: Uint8Array, most = MOST_TEXT): string {
  let end = Math.min(bytes.length, bytesFor(most))
  if (end < bytes.length && (bytes[0] ?? 0) < 0xfe) while (end > bytesFor(most) - 4 && ((bytes[end] ?? 0) & 0xc0) === 0x80) end--
  return decodeText(bytes.subarray(0, end))
    .replace(/^\ufeff/, '')
    .trim()
    .slice(0, most)
}

/** Null for kinds that have no words here; a failure comes as a text that `isFailureText` knows. */
export async function extractTextFromBuffer(bytes: Uint8Array, ext: string, mimeType = ''): Promise<string | null> {
  const kind = kindOf(ext, mimeType.toLowerCase())
  if (!kind) return null
  return OFFICE.has(kind) ? askReader(kind, bytes) : plainText(bytes)
}

export async function extractFileText(fileId: string, most = MOST_TEXT): Promise<string | null> {
  const file = getFile(fileId)
  const kind = file && kindOf(file.ext, (file.mimeType ?? '').toLowerCase())
  if (!file?.storedPath || !kind) return null
  if (OFFICE.has(kind)) return askReader(kind, file.storedPath, most)
  try {
    const stored = await open(file.storedPath)
    try {
      const { buffer, bytesRead } = await stored.read({ buffer: Buffer.alloc(bytesFor(most) + 4) })
      return plainText(buffer.subarray(0, bytesRead), most)
    } finally {
      await stored.close()
    }
  } catch (error) {
    return failed(kind, error)
  }
}

/** For files of any size: one is read at a time. */
export const FILE_MS = 120_000
const ask = readerProcess('documents', 'Document reader', FILE_MS)

async function askReader(kind: string, file: string | Uint8Array, most = MOST_TEXT): Promise<string> {
  const { text, error } = await ask({ kind, file, most })
  return typeof text === 'string' ? text : failed(kind, error)
}

// ── pages as pictures ────────────────────────────────────────────────────────
export interface PdfPage {
  width: number
  height: number
}
export interface PdfDrawing {
  /** They count from 1. */
  pages: readonly number[]
  scale?: number
  /** Makes the longer side that many pixels long, whatever the scale. */
  edge?: number
}
export interface PdfRenderer {
  pages(file: string | Uint8Array): Promise<PdfPage[]>
  /** The words of each page, and where they stand. */
  words(file: string | Uint8Array): Promise<PdfRun[][]>
  /** A PNG for each page that exists. */
  draw(file: string | Uint8Array, drawing: PdfDrawing): Promise<Uint8Array[]>
}

async function listOf<T>(task: object, name: 'pages' | 'pictures'): Promise<T[]> {
  const { [name]: found, error } = await ask(task)
  if (!Array.isArray(found)) throw new Error(`This PDF could not be drawn: ${String(error)}.`)
  return found as T[]
}

const renderer: PdfRenderer = {
  pages: (file) => listOf<PdfPage>({ kind: 'pdf-pages', file }, 'pages'),
  words: (file) => listOf<PdfRun[]>({ kind: 'pdf-words', file }, 'pages'),
  draw: (file, drawing) => listOf<Uint8Array>({ kind: 'pdf-draw', file, drawing }, 'pictures'),
}
/** Fails with a sentence when the file cannot be drawn. */
export const withPdfRenderer = <T>(job: (renderer: PdfRenderer) => Promise<T>): Promise<T> => job(renderer)
