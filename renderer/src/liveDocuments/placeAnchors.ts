// Where in a sheet, deck, diagram or design a comment stands: at a cell, which keeps its comment when rows move, or at what was selected.

import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { LiveComment } from '../../../shared/service/liveDocuments.ts'
import { columnLetters } from '../../../shared/sheets/address.ts'
import type { LivePerson, LivePlace } from '../lib/documents/liveEditing.ts'
import { colourOfPerson } from '../lib/kit/Avatar.tsx'
import type { LiveDocument } from './liveDocument.ts'

const KIND = 'place'
const MOST_ITEMS = 50

/** Null while nothing is open. */
export function anchorHere({ docType, body, people }: LiveDocument): string | null {
  const { here } = people
  if (!here) return null
  const cells = docType === 'sheet' ? body.cellPlaces(here.page) : null
  const [r, c] = here.items.map(Number)
  const items = cells ? [cells.rows.names[r ?? -1], cells.columns.names[c ?? -1]] : here.items.slice(0, MOST_ITEMS)
  // An empty cell beyond the written ones has no name yet.
  if (items.some((item) => item === undefined)) return JSON.stringify({ kind: KIND, page: here.page, items: [] })
  return JSON.stringify({ kind: KIND, page: here.page, items })
}

/** Null when it is about the whole document, or what it stood at is gone. */
export function placeOfAnchor({ docType, body }: LiveDocument, json: string | null): LivePlace | null {
  const anchor = parseJson(json ?? '')
  if (!isObject(anchor) || anchor.kind !== KIND || typeof anchor.page !== 'string' || !Array.isArray(anchor.items)) return null
  const { page } = anchor
  const items = anchor.items.filter((item): item is string => typeof item === 'string').slice(0, MOST_ITEMS)
  const cells = docType === 'sheet' ? body.cellPlaces(page) : null
  if (!cells || items.length < 2) return { page, items: docType === 'sheet' ? [] : items }
  const [r, c] = [cells.rows.of(items[0] ?? ''), cells.columns.of(items[1] ?? '')]
  return r === undefined || c === undefined ? null : { page, items: [String(r), String(c)] }
}

/** As people call it: "B4", "Slide 3". */
export function nameOfPlace({ docType, body }: LiveDocument, { page, items }: LivePlace): string {
  const lists = Object.values(body.body).filter((value) => Array.isArray(value)) as unknown[][]
  const pages = lists.map((list) => list.filter(isObject)).find((list) => list.some(({ id }) => id === page)) ?? []
  const at = pages.findIndex(({ id }) => id === page)
  const isOneOfSeveral = pages.length > 1
  if (at < 0) return ''
  if (docType === 'slides') return `Slide ${at + 1}`
  if (docType !== 'sheet') return isOneOfSeveral ? `Page ${at + 1}` : ''
  const name = pages[at]?.name
  const cell = items.length === 2 ? `${columnLetters(Number(items[1]))}${Number(items[0]) + 1}` : ''
  return [isOneOfSeveral && typeof name === 'string' ? name : '', cell].filter(Boolean).join(' · ')
}

/** Open comments as marks on the canvas, with the name of whoever wrote them. */
export const marksOf = (live: LiveDocument, comments: readonly LiveComment[], nameOf: (account: string) => string): LivePerson[] =>
  comments.flatMap(({ id, parentId, resolved, anchor, authorAccountId }, at) => {
    const place = parentId || resolved ? null : placeOfAnchor(live, anchor)
    const name = nameOf(authorAccountId)
    return place?.items.length ? [{ id: -1 - at, name: `💬 ${name}`, colour: colourOfPerson(id), place }] : []
  })
