// What a widget can be pointed at: the model may only name what is really there.
import { validateChartConfig } from '../../../shared/charts/validateChart.ts'
import { listFileEntries } from '../../db/fileManager.ts'
import { listNodes } from '../../db/nodes.ts'
import { listTables } from '../../db/tables.ts'
import { asOneLine } from '../prompt/index.ts'

type Target = 'desk' | 'table' | 'folder' | 'file'
const TARGET_OF: Readonly<Record<string, Target>> = {
  'task-link': 'desk',
  portal: 'desk',
  drive: 'folder',
  file: 'file',
  table: 'table',
}
export interface RefCandidate {
  id: string
  title: string
  objectKind: Target
}
const LISTED = 60
const MOST_TABLE_TEXT = 20_000

export function refCandidates(widgetKind: string): RefCandidate[] {
  const objectKind = TARGET_OF[widgetKind]
  const named = (id: string, title: string, other: string) => ({ id, title: title || other, objectKind: objectKind as Target })
  switch (objectKind) {
    case 'desk':
      return listNodes().flatMap(({ id, title, kind }) => (kind === 'task' ? [named(id, title, 'Untitled desk')] : []))
    case 'table':
      return listTables().map(({ id, title }) => named(id, title, 'Untitled table'))
    case 'folder':
    case 'file':
      return listFileEntries(null)
        .filter(({ kind }) => (kind === 'folder') === (objectKind === 'folder'))
        .map(({ id, name }) => named(id, name, `Untitled ${objectKind}`))
    default:
      return []
  }
}

export function refPayloadSpec(widgetKind: string): string {
  const wanted = TARGET_OF[widgetKind] ?? 'object'
  const candidates = refCandidates(widgetKind)
  if (!candidates.length) {
    return `There are NO ${wanted}s in this workspace, so this work widget cannot be pointed at one. Say so in "summary" and return no refId.`
  }
  const more = candidates.length - LISTED
  return [
    `"refId" is the id of the ${wanted} this work widget should point at. USE ONLY THESE IDS, copied exactly — inventing one produces a work widget that renders empty and reads as "nothing here" rather than "wrong target":`,
    ...candidates.slice(0, LISTED).map(({ id, title }) => `  ${wanted} "${asOneLine(title)}" id=${id}`),
    ...(more > 0 ? [`  (…and ${more} more, not listed)`] : []),
    '',
    'Pick the one this desk is actually about. If none of them fits, say so in "summary" and return no refId rather than choosing the closest — a confidently wrong reference is worse than an unset one.',
  ].join('\n')
}

/** Against what is there now: the workspace may have changed since the question. */
export function validateWidgetRef(
  widgetKind: string,
  id: unknown,
  candidates: readonly RefCandidate[],
): { ok: true; found: RefCandidate } | { ok: false; reason: string } {
  const wanted = TARGET_OF[widgetKind]
  if (!wanted) return { ok: false, reason: `A ${widgetKind} work widget does not hold a reference.` }
  if (typeof id !== 'string' || !id.trim()) return { ok: false, reason: `A ${widgetKind} work widget needs something to point at.` }
  const found = candidates.find((candidate) => candidate.id === id.trim())
  if (!found) return { ok: false, reason: `Nothing in this workspace has id ${id.trim()}.` }
  return found.objectKind === wanted
    ? { ok: true, found }
    : { ok: false, reason: `${found.title} is a ${found.objectKind}, and this work widget points at a ${wanted}.` }
}

/** The desk's own tables first. */
export function chartPayloadSpec(ownTables: ReadonlySet<string>): string {
  const tables = listTables().sort((a, b) => Number(ownTables.has(b.id)) - Number(ownTables.has(a.id)))
  if (!tables.length) {
    return 'There are NO tables in this workspace, so a chart cannot be configured. Say so in "summary" and return no chartConfig.'
  }
  const lines: string[] = []
  let size = 0
  for (const { id, title, schema } of tables) {
    const text = [
      `  table "${asOneLine(title || 'Untitled table')}" id=${id}`,
      ...schema.columns.map((column) => `    column "${asOneLine(column.label)}" id=${column.id} type=${column.type}`),
    ].join('\n')
    size += text.length
    if (lines.length && size > MOST_TABLE_TEXT) break
    lines.push(text)
  }
  if (lines.length < tables.length) lines.push(`  (…and ${tables.length - lines.length} more, not listed)`)
  return `"chartConfig" is { "tableId": "<id>", "type": "bar"|"line"|"area"|"pie"|"kpi", "xColumnId": "<id>"|null, "series": [{ "columnId": "<id>", "agg": "sum"|"avg"|"count"|"min"|"max" }], "title": "..." }.
USE ONLY THESE IDS, copied exactly — inventing one produces a chart that silently shows nothing:
${lines.join('\n')}

RULES, all of them checked before your answer is accepted: a series with any aggregation except "count" MUST name a number column, because arithmetic over text or a select aggregates to a flat zero and draws a chart that lies; "count" counts rows so it may name any column; a pie MUST have an xColumnId to slice by; a kpi takes exactly one series and ignores xColumnId; xColumnId may be null for bar/line/area, which groups every row into one bucket.`
}

export const checkChart = (config: unknown) =>
  validateChartConfig(
    config,
    listTables().map(({ id, schema }) => ({ id, columns: schema.columns })),
  )
