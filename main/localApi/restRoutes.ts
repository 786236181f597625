// The plain part of the local API: desks, tables and knowledge for the user's own scripts. Cells go out as they are stored.
import { isObject } from '../../shared/records/common.ts'
import type { Cells, Table } from '../../shared/records/table.ts'
import { type Answer, type Asked, refusal } from './answer.ts'
import { workspaceDeps as deps } from './deps/index.ts'
import { columnLabels, resolveCells } from './mcp/tableSchema.ts'
import { readBody } from './requestBody.ts'

type Fields = Record<string, unknown>
const answer = (status: number, body: unknown): Answer => ({ status, body })
const textOf = (value: unknown): string => (value === undefined || value === null ? '' : String(value))

/** A body that is no object counts as an empty one. */
async function withBody({ request }: Asked, run: (body: Fields) => Answer): Promise<Answer> {
  const read = await readBody(request)
  if (read.ok) return run(isObject(read.value) ? read.value : {})
  return read.reason === 'too_large' ? { ...refusal(413, 'Request body too large.'), isLast: true } : refusal(400, 'Malformed JSON body.')
}

function noted(asked: Asked, objectId: string, summary: string): void {
  deps.recordAgentWrite({ tool: `${asked.method} ${asked.path}`, objectId, summary, client: asked.caller.client, actor: 'agent:api' })
}

export async function answerRest(asked: Asked): Promise<Answer> {
  const { method, path } = asked
  const [, tableId] = /^\/api\/tables\/([^/]+)\/rows$/.exec(path) ?? []
  if (tableId !== undefined) return answerRows(asked, tableId)
  switch (`${method} ${path}`) {
    case 'GET /api/tasks': {
      const desks = deps.listNodes().filter(({ kind }) => kind === 'task')
      return answer(200, { tasks: desks.map(({ id, title, status }) => ({ id, title, status })) })
    }
    case 'POST /api/tasks':
      return withBody(asked, (body) => {
        const { id, title } = deps.createDesk(textOf(body.title) || 'Untitled task')
        noted(asked, id, `Created desk ${id}: ${title}`)
        return answer(201, { task: { id, title } })
      })
    case 'GET /api/tables': {
      const columnsOf = ({ schema }: Table) => schema.columns.map(({ id, label, type }) => ({ id, label, type }))
      return answer(200, { tables: deps.listTables().map((table) => ({ id: table.id, title: table.title, columns: columnsOf(table) })) })
    }
    case 'GET /api/knowledge':
      return answer(200, { knowledge: deps.listKnowledge().map(({ id, title, body }) => ({ id, title, body })) })
    case 'POST /api/knowledge':
      return withBody(asked, (body) => {
        const { id, title } = deps.createKnowledge({ title: textOf(body.title) || 'Untitled entry', body: textOf(body.body) })
        noted(asked, id, `Created knowledge entry ${id}: ${title}`)
        return answer(201, { knowledge: { id, title } })
      })
    default:
      return refusal(404, 'Unknown endpoint.')
  }
}

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return ''
  }
}

const COUNT = /^\d{1,9}$/

/** All rows, or with a `limit` one page, which says where the next begins. */
function readRows(tableId: string, query: URLSearchParams): Answer {
  const limit = query.get('limit')
  const offset = query.get('offset') ?? '0'
  if (!COUNT.test(offset) || (limit !== null && !(COUNT.test(limit) && Number(limit) > 0)))
    return refusal(400, 'limit and offset must be whole numbers, and limit at least 1.')
  const from = Number(offset)
  const most = limit === null ? null : Number(limit)
  // One row more than asked for tells whether there is another page.
  const found = deps.listRows(tableId, most === null ? -1 : most + 1, from).map(({ id, cells }) => ({ id, cells }))
  if (most === null) return answer(200, { rows: found })
  return answer(200, { rows: found.slice(0, most), next: found.length > most ? from + most : null })
}

/** Cells under a column's id are taken as they are stored, those under its name as people write them. */
function readCells(table: Table, given: Cells): { cells: Cells } | { error: string } {
  const { columns } = table.schema
  // A table without columns shows nothing of its rows: whoever fills one keeps its columns elsewhere.
  if (!columns.length) return { cells: given }
  const byId = new Set(columns.map(({ id }) => id))
  const entries = Object.entries(given)
  const named = resolveCells(table, Object.fromEntries(entries.filter(([key]) => !byId.has(key))))
  if (named.unknown.length) return { error: `No column "${named.unknown[0]}". Columns: ${columnLabels(table)}.` }
  if (named.unread.length) return { error: `The values do not fit their columns: ${named.unread.join(', ')}.` }
  return { cells: { ...named.cells, ...Object.fromEntries(entries.filter(([key]) => byId.has(key))) } }
}

async function answerRows(asked: Asked, segment: string): Promise<Answer> {
  const table = deps.getTable(decoded(segment))
  if (!table) return refusal(404, 'Unknown table.')
  if (asked.method === 'GET') return readRows(table.id, asked.query)
  if (asked.method !== 'POST') return refusal(404, 'Unknown endpoint.')
  return withBody(asked, (body) => {
    // The row would be empty, and the caller would hear that all went well.
    if (!('cells' in body) && Object.keys(body).length) return refusal(400, 'Put the values under "cells".')
    const read = readCells(table, isObject(body.cells) ? body.cells : {})
    if ('error' in read) return refusal(400, read.error)
    const { id, cells } = deps.createRow({ tableId: table.id, cells: read.cells })
    noted(asked, id, `Added row ${id} to ${table.title}`)
    return answer(201, { row: { id, cells } })
  })
}
