// Outside agents at work: the official client asks the local API of a workspace that is in use.
import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { createNode, updateNode } from '../main/db/nodes.ts'
import { createWidget } from '../main/db/widgets.ts'
import { callTool, openApi } from '../main/localApi/testClient.ts'
import { createToken } from '../main/localApi/tokens.ts'
import { createStandInPlatform } from '../main/platform/standIn.ts'
import { median, type Row } from './row.ts'

export const title = 'Local API'

const DESKS = 100
const WIDGETS = 50
const TEXT = 'Doors at 11. Keep it small and warm: tea, the first **kiln load**, twelve people at the wheel.\n'.repeat(8)

function makeDesk(): string {
  for (let at = 0; at < DESKS; at++) createNode({ kind: 'task', title: `Desk ${at}` })
  const { id: taskId } = createNode({ kind: 'task', title: 'Open day' })
  const page = JSON.stringify({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: TEXT }] }] })
  const contents = {
    note: TEXT,
    sticky: TEXT,
    page,
    markdown: `## Glaze\n\n- ${TEXT}`,
    card: JSON.stringify({ title: 'Card', body: TEXT }),
  }
  const kinds = Object.keys(contents) as (keyof typeof contents)[]
  for (let at = 0; at < WIDGETS; at++) {
    const kind = kinds[at % kinds.length] ?? 'note'
    createWidget({ taskId, kind, title: `${kind} ${at}`, content: contents[kind] })
  }
  return taskId
}

async function measure(client: Client, deskId: string): Promise<Row[]> {
  const call = async (name: string, args: Record<string, unknown> = {}) => {
    const { isError, text } = await callTool(client, name, args)
    if (isError) throw new Error(text)
  }
  const rows: Row[] = []
  const add = async (name: string, target: number, work: () => Promise<unknown>) => {
    await median(50, work)
    const row: Row = { name, value: await median(201, work), unit: 'ms', target }
    rows.push(row)
    return row
  }
  await add('a tool call that reads', 2, () => call('ombrix_list_work_items'))
  await add('the list of tools', 3, () => client.listTools())
  await add(`a desk of ${WIDGETS} widgets read`, 30, () => call('ombrix_read_desk', { deskId }))
  let text = 0
  const written = await add('a tool call that writes', 2, () => call('ombrix_update_desk', { deskId, description: `${text++}` }))
  // Most of it is the disk's: what was written is there before the agent hears so.
  written.peer = { name: 'the disk alone', value: await median(201, () => updateNode(deskId, { description: `${text++}` })) }
  return rows
}

export async function run(): Promise<Row[]> {
  const api = await openApi(createStandInPlatform)
  try {
    const client = await api.connect(createToken('Agent', ['read', 'write']).secret)
    return await measure(client, makeDesk())
  } finally {
    await api.end()
  }
}
