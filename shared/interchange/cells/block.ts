// A block of cells with all that belongs to it, as it travels from one place to another.
import { isObject, parseJson } from '../../records/common.ts'
import type { SnippetBody } from '../../records/snippet.ts'

export const CELLS_TYPE = 'application/x-ombrix-cells'
const KIND = 'ombrix-cells'
const VERSION = 1

export type CellsBody = Extract<SnippetBody, { kind: 'sheet' }>
export interface CellsPayload {
  body: CellsBody
  /** What each cell showed. */
  values?: string[][]
}

export const writeCellsPayload = ({ body, values }: CellsPayload): string =>
  JSON.stringify({ kind: KIND, version: VERSION, body, ...(values && { values }) })

const isGrid = (value: unknown): value is string[][] =>
  Array.isArray(value) && value.every((row) => Array.isArray(row) && row.every((text) => typeof text === 'string'))
const isIndex = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0

function readWidths(value: unknown): Record<string, number> | null {
  const widths = Object.entries(isObject(value) ? value : {}).filter(
    (entry): entry is [string, number] => /^\d+$/.test(entry[0]) && Number.isFinite(entry[1]) && Number(entry[1]) > 0,
  )
  return widths.length ? Object.fromEntries(widths) : null
}

/** Null for text of another kind; `refused` for cells that this version cannot read. */
export function parseCellsPayload(text: string): CellsPayload | { refused: string } | null {
  const value = parseJson(text)
  if (!isObject(value) || value.kind !== KIND) return null
  if (value.version !== VERSION)
    return {
      refused: 'These cells were copied from another version of OmbrixCells, which this one cannot read. Update both to paste them.',
    }
  const { body, values } = value
  if (!isObject(body) || body.kind !== 'sheet' || !isGrid(body.rows) || !body.rows.some((row) => row.length)) return null
  const { rows, origin, formats, merges, validations } = body
  const colWidths = readWidths(body.colWidths)
  const fits = isGrid(values) && values.length === rows.length && values.every((row, at) => row.length === rows[at]?.length)
  return {
    body: {
      kind: 'sheet',
      rows,
      ...(isObject(origin) && isIndex(origin.r) && isIndex(origin.c) && { origin: { r: origin.r, c: origin.c } }),
      ...(isObject(formats) && { formats }),
      ...(Array.isArray(merges) && { merges: merges as NonNullable<CellsBody['merges']> }),
      ...(Array.isArray(validations) && { validations: validations as NonNullable<CellsBody['validations']> }),
      ...(colWidths && { colWidths }),
    },
    ...(fits && { values }),
  }
}
