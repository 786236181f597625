// A desk that shows by example what wires and agents do: ten small lanes, each of which works. Nothing runs before the first edit.
import type { WireType } from '../../../shared/records/widget.ts'
import { parseWireConfig, serializeAgentContent } from '../lib/agentContent.ts'
import { api } from '../lib/api/index.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../lib/stores/wires.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

const COLUMN = 680
const ROW = 420
const ORIGIN = { x: 60, y: 110 }
const BELOW_CAPTION = 84
const TARGET = 300
/** No text widget is lower; it ends above the lane's first widget. */
const CAPTION_HEIGHT = 120
const GAP = 12
const SIZE = { width: 260, height: 210 }

interface Piece {
  kind: string
  title: string
  content?: string | ((deskId: string) => Promise<string>)
  color?: string
  width?: number
  height?: number
  /** Further down. */
  dy?: number
}
interface Lane {
  header: string
  description: string
  needsKey: boolean
  sources: Piece[]
  target: Piece
  wire: { type: WireType; verb?: string }
}

const agent = (instruction: string) => serializeAgentContent({ ...parseWireConfig(''), instruction, trigger: 'onChange' })
const emptyTable = (title: string, labels: readonly string[]) => async (taskId: string) => {
  const columns = labels.map((label, at) => ({ id: `c${at}`, type: 'text-short' as const, label, config: {} }))
  return (await api.tables.create({ taskId, title, schema: { columns } })).id
}
const newDocument = (title: string) => async () =>
  (await api.documents.create({ docType: 'doc', title, body: { type: 'doc', content: [{ type: 'paragraph' }] } })).id
const text = (...lines: string[]) => lines.join('\n')

const LANES: readonly Lane[] = [
  {
    header: '1 · Extract action items',
    description: 'Meeting Note → transform → Page. Edit the note; the page fills with a checklist.',
    needsKey: true,
    sources: [
      {
        kind: 'note',
        title: 'Meeting notes',
        content: text(
          'Stand-up, Tuesday. The kiln is back.',
          'Ada orders the new shelves. Tom calls the electrician before Thursday.',
          'Iris sends the invitations, and Maya writes the price list.',
        ),
      },
    ],
    target: { kind: 'page', title: 'Action items' },
    wire: { type: 'transform', verb: 'Extract the action items as a checklist. Only concrete, actionable tasks.' },
  },
  {
    header: '2 · Turn notes into a task table',
    description: 'Note → transform → Table. Freeform lines become typed rows.',
    needsKey: true,
    sources: [
      {
        kind: 'note',
        title: 'Project todos',
        content: text('Order clay - Ada - Monday', 'Print name cards - Iris - Wednesday', 'Test the second kiln - Tom - Friday'),
      },
    ],
    target: { kind: 'table', title: 'Tasks', content: emptyTable('Tasks', ['Task', 'Owner', 'Due']) },
    wire: { type: 'transform', verb: 'Turn this into a table with columns Task, Owner, and Due.' },
  },
  {
    header: '3 · Summarise a web page',
    description: 'Browser → transform → Note. The live page text is summarised.',
    needsKey: true,
    sources: [{ kind: 'webview', title: 'Research', content: 'https://en.wikipedia.org/wiki/Knowledge_management' }],
    target: { kind: 'note', title: 'Summary' },
    wire: { type: 'transform', verb: 'Summarise the key points of this page in 5 short bullets.' },
  },
  {
    header: '4 · Keep in sync (live mirror)',
    description: 'Note → mirror → Sticky. Edit the note; the sticky copies instantly.',
    needsKey: false,
    sources: [{ kind: 'note', title: 'Source of truth', content: 'Edit me — this copies live to the sticky beside it.' }],
    target: { kind: 'sticky', title: '', color: '#fef08a' },
    wire: { type: 'mirror' },
  },
  {
    header: '5 · Write into a Document',
    description: 'Note → transform → Word Document. The summary lands in the doc body.',
    needsKey: true,
    sources: [
      {
        kind: 'note',
        title: 'Long update',
        content:
          'This quarter we sold 412 pieces, 18% more than in spring, and the workshops were full on nine of ten evenings. Costs rose by £1,900, most of it for the second kiln, which pays for itself by March.',
      },
    ],
    target: { kind: 'doc', title: 'Executive summary', content: newDocument('Executive summary') },
    wire: { type: 'transform', verb: 'Write a 3-sentence executive summary.' },
  },
  {
    header: '6 · Desk agent: daily digest',
    description: 'Two Notes wired INTO a Desk Agent. It combines them on change.',
    needsKey: true,
    sources: [
      { kind: 'note', title: 'Sales', content: 'Eleven mugs and two vases sold today.', width: 170, height: 130 },
      { kind: 'note', title: 'Support', content: 'One bowl arrived broken; a new one is on its way.', width: 170, height: 120, dy: 138 },
    ],
    target: {
      kind: 'agent',
      title: 'Daily digest',
      content: agent('Combine the wired-in notes into a short daily digest with a heading per source.'),
    },
    wire: { type: 'context' },
  },
  {
    header: '7 · Desk agent: watch a table',
    description: 'A Table wired INTO an Agent. It flags rows on change and proposes.',
    needsKey: true,
    sources: [{ kind: 'table', title: 'Expenses', content: emptyTable('Expenses', ['What', 'Amount']) }],
    target: {
      kind: 'agent',
      title: 'Budget watcher',
      content: agent('Flag any expense over $1000 in the wired-in table and list them.'),
    },
    wire: { type: 'context' },
  },
  {
    header: '8 · Receive from a URL',
    description: 'Inbound webhook → mirror → Note. POST to its URL; the body lands here.',
    needsKey: false,
    sources: [{ kind: 'inbound-hook', title: 'Incoming hook' }],
    target: { kind: 'note', title: 'Last received' },
    wire: { type: 'mirror' },
  },
  {
    header: '9 · Send to a URL',
    description: 'Note → mirror → outbound webhook. Set its URL; edits POST out.',
    needsKey: false,
    sources: [{ kind: 'note', title: 'Payload', content: 'This text POSTs out whenever it changes.' }],
    target: { kind: 'webhook', title: 'Send to a URL', content: '{"url":""}' },
    wire: { type: 'mirror' },
  },
  {
    header: '10 · Rewrite it clearer',
    description: 'Rough Note → transform → Card. A polished version is written out.',
    needsKey: true,
    sources: [
      {
        kind: 'note',
        title: 'Rough draft',
        content: 'so basically the thing is we cant do the fri slot bc kiln isnt cold yet maybe sat works idk',
      },
    ],
    target: { kind: 'card', title: 'Polished' },
    wire: { type: 'transform', verb: 'Rewrite this clearly and professionally in one or two sentences.' },
  },
]

async function buildLane(deskId: string, lane: Lane, at: number): Promise<void> {
  const x = ORIGIN.x + (at % 2) * COLUMN
  const y = ORIGIN.y + Math.floor(at / 2) * ROW
  const put = async ({ kind, title, content = '', color, dy = 0, ...size }: Piece, left: number, top: number) => {
    const own = typeof content === 'string' ? content : await content(deskId)
    const place = { x: left, y: top + dy, ...SIZE, ...size }
    return useWidgetStore.getState().create({ taskId: deskId, kind, title, content: own, ...place, ...(color && { color }) })
  }
  const content = lane.description + (lane.needsKey ? ' *Needs an AI key.*' : '')
  const size = { width: TARGET + SIZE.width, height: CAPTION_HEIGHT }
  await put({ kind: 'markdown', title: lane.header, content, ...size }, x, y + BELOW_CAPTION - CAPTION_HEIGHT - GAP)
  const sources = []
  for (const source of lane.sources) sources.push(await put(source, x, y + BELOW_CAPTION))
  // Some kinds cannot be as narrow as the others.
  const right = x + Math.max(TARGET, ...sources.map(({ width }) => width + 3 * GAP))
  const target = await put(lane.target, right, y + BELOW_CAPTION).catch((error: unknown) => {
    // Without its document this lane stays as it is, and the others are built.
    if (lane.target.kind !== 'doc') throw error
    console.warn('[showcase] the document of a lane was not made:', error)
    return null
  })
  if (!target) return
  for (const source of sources) {
    const wire = await useWidgetLinkStore.getState().create(source.id, target.id, deskId, lane.wire.type)
    if (wire && lane.wire.verb) await useWidgetLinkStore.getState().update(wire.id, { verb: lane.wire.verb })
  }
}

/** The id of the new desk. */
export async function buildShowcaseDesk(): Promise<string> {
  const { id } = await useNodeStore.getState().create({ kind: 'task', parentId: null, title: 'Wire & Agent Showcase' })
  try {
    for (const [at, lane] of LANES.entries()) await buildLane(id, lane, at)
  } catch (error) {
    console.error('[showcase] build hit an error (partial desk kept):', error instanceof Error ? error.message : error)
  }
  useNodeStore.getState().setActive(id)
  useViewStore.getState().goTask(id)
  return id
}
