// The formats of a shared sheet. They belong to cells by name, or they would stay behind when others insert a row above them.
import type * as Y from 'yjs'
import { isObject } from '../records/common.ts'
import type { CellFormat } from '../sheets/body.ts'
import { firstName, type Places } from './lineNames.ts'
import type { Lines } from './sharedFormulas.ts'

export type Formats = Readonly<Record<string, CellFormat>>
type Looks = Y.Map<unknown>
const NO_LOOK = ''

const partsOf = (key: string, sign: string) => {
  const at = key.indexOf(sign)
  return [key.slice(0, at), key.slice(at + 1)] as const
}

/** `start`: the formats as they were when the sheet was shared, by place. */
export function readLooks(start: unknown, looks: Looks, rows: Places, columns: Places): Formats | undefined {
  const formats: Record<string, CellFormat> = {}
  let count = 0
  const put = (row: string, column: string, look: unknown) => {
    const [r, c] = [rows.of(row), columns.of(column)]
    if (r === undefined || c === undefined) return
    if (isObject(look)) formats[`${r},${c}`] = look
    else delete formats[`${r},${c}`]
    count++
  }
  for (const [key, look] of Object.entries(isObject(start) ? start : {})) {
    const [r, c] = partsOf(key, ',')
    put(firstName('r', Number(r)), firstName('c', Number(c)), look)
  }
  // What a free row looked like holds until whoever began it has changed that.
  for (const isOwn of [false, true]) {
    for (const [key, look] of looks.entries()) {
      const [row, column] = partsOf(key, ':')
      if (rows.has(row) === isOwn) put(row, column, look)
    }
  }
  return count ? formats : undefined
}

const isSame = (one: CellFormat | undefined, other: CellFormat | undefined) =>
  one === other || JSON.stringify(one) === JSON.stringify(other)

/** `shown`: what the others see at the moment. */
export function writeLooks(looks: Looks, shown: Formats = {}, next: Formats = {}, { rows, columns }: Lines): void {
  if (shown === next) return
  const nameOf = (key: string) => {
    const [r, c] = partsOf(key, ',')
    const [row, column] = [rows[Number(r)], columns[Number(c)]]
    return row === undefined || column === undefined ? null : `${row}:${column}`
  }
  for (const [key, look] of Object.entries(next)) {
    const name = isSame(shown[key], look) ? null : nameOf(key)
    if (name) looks.set(name, look)
  }
  for (const key of Object.keys(shown)) {
    const name = Object.hasOwn(next, key) ? null : nameOf(key)
    // A format that was there from the start, or belongs to the free row that this was, has to be taken away.
    if (name) looks.set(name, NO_LOOK)
  }
}

/** Looks of lines that are gone only take room. */
export function forgetLooks(looks: Looks, isGone: (row: string, column: string) => boolean): void {
  for (const key of looks.keys()) if (isGone(...partsOf(key, ':'))) looks.delete(key)
}
