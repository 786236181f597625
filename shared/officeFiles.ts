// Files of other office programs, and the type of document that each becomes.
import type { DocType } from './records/document.ts'

export type OfficeDocType = Extract<DocType, 'doc' | 'sheet' | 'slides'>

const TYPES: Readonly<Record<string, OfficeDocType>> = {
  docx: 'doc',
  xlsx: 'sheet',
  xlsm: 'sheet',
  xls: 'sheet',
  csv: 'sheet',
  pptx: 'slides',
}

export const OFFICE_EXTENSIONS = Object.keys(TYPES)

/** By the name of the file; null for what no editor here reads. */
export function officeDocType(name: string): OfficeDocType | null {
  const extension = /\.([a-z]+)$/i.exec(name.trim())?.[1]?.toLowerCase() ?? ''
  return Object.hasOwn(TYPES, extension) ? (TYPES[extension] ?? null) : null
}

/** An open diagram takes these in. */
const DIAGRAMS = /\.(?:drawio|dio|vsdx|ombridiagram\.json)$/i
export const explainUnread = (name: string): string =>
  DIAGRAMS.test(name.trim()) ? `An open diagram takes in “${name}”: File → Import.` : `No editor here reads files such as “${name}”.`

/** "Letter to Ann" for "Letter to Ann.docx". */
export const nameOfFile = (fileName: string): string => fileName.replace(/\.\w+$/, '').trim()
