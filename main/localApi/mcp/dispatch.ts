// Answers the messages of the Model Context Protocol: JSON-RPC over one request, nothing remembered in between.
import { ReadyJson } from '../../../bridge/wire.ts'
import { isObject } from '../../../shared/records/common.ts'
import { inTransaction } from '../../db/statements.ts'
import type { WorkspaceDeps } from '../deps/index.ts'
import { str } from './arguments.ts'
import { capText, toolError, wellFormed } from './results.ts'
import { type Arguments, type Caller, callerMay, type McpServerSpec, type McpTool, type ToolResult } from './types.ts'

const KNOWN_VERSIONS = ['2025-11-25', '2025-06-18', '2025-03-26', '2024-11-05']
const USUAL_VERSION = '2025-06-18'
/** Thousands of short questions fit into one request, and their answers into no memory. */
const MOST_BATCHED = 200

type Id = string | number | null
interface Failure {
  code: number
  message: string
  data?: unknown
}
type Outcome = { result: unknown } | { error: Failure }
export type Reply = { jsonrpc: '2.0'; id: Id } & Outcome

const refuse = (code: number, message: string, data?: unknown): Outcome => ({ error: data ? { code, message, data } : { code, message } })
const NO_READING = 'This token has no read scope.'

export const callerCanUse = (tool: McpTool, caller: Caller): boolean => callerMay(tool.scope, caller)

/** Whoever may write sees all tools, whoever may read those that read. */
const toolLists = new WeakMap<McpServerSpec['tools'], Map<McpTool['scope'], ReadyJson>>()

/** Written once: it is long, and every agent begins with it. In plain ASCII both sides read it faster. */
function toolList(tools: McpServerSpec['tools'], caller: Caller): ReadyJson {
  const scope = callerMay('write', caller) ? 'write' : 'read'
  const lists = toolLists.get(tools) ?? new Map<McpTool['scope'], ReadyJson>()
  toolLists.set(tools, lists)
  const known = lists.get(scope)
  if (known) return known
  const shown = tools
    .filter((tool) => callerCanUse(tool, caller))
    .map(({ name, description, inputSchema, annotations }) => ({ name, description, inputSchema, annotations }))
  const text = JSON.stringify({ tools: shown }).replace(/[^\0-\x7f]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`)
  const list = new ReadyJson([Buffer.from(text)])
  lists.set(scope, list)
  return list
}

const newReply = (id: Id, outcome: Outcome): Reply => ({ jsonrpc: '2.0', id, ...outcome })

const asPieces = (reply: Reply): ReadyJson['pieces'] =>
  'result' in reply && reply.result instanceof ReadyJson
    ? [`{"jsonrpc":"2.0","id":${JSON.stringify(reply.id)},"result":`, ...reply.result.pieces, '}']
    : [JSON.stringify(reply)]

/** The text that goes out. */
export function replyJson(replies: Reply | Reply[]): ReadyJson {
  if (!Array.isArray(replies)) return new ReadyJson(asPieces(replies))
  return new ReadyJson(['[', ...replies.flatMap((reply, at) => (at ? [',', ...asPieces(reply)] : asPieces(reply))), ']'])
}

/** One reply, those of a batch, or nothing when only notices came. */
export async function dispatchMcpBody(
  body: unknown,
  spec: McpServerSpec,
  deps: WorkspaceDeps,
  caller: Caller,
): Promise<Reply | Reply[] | undefined> {
  if (!Array.isArray(body)) return dispatchMcpMessage(body, spec, deps, caller)
  if (body.length > MOST_BATCHED) return newReply(null, refuse(-32600, `A batch holds at most ${MOST_BATCHED} messages.`))
  const replies = await Promise.all(body.map((message) => dispatchMcpMessage(message, spec, deps, caller)))
  const given = replies.filter((reply) => reply !== undefined)
  return given.length ? given : undefined
}

export async function dispatchMcpMessage(
  given: unknown,
  spec: McpServerSpec,
  deps: WorkspaceDeps,
  caller: Caller,
): Promise<Reply | undefined> {
  const message = isObject(given) ? given : {}
  const { method } = message
  const id = typeof message.id === 'string' || typeof message.id === 'number' ? message.id : null
  const reply = (outcome: Outcome) => newReply(id, outcome)
  if (message.jsonrpc !== '2.0' || typeof method !== 'string') return reply(refuse(-32600, 'Invalid JSON-RPC 2.0 request.'))
  if (method.startsWith('notifications/')) return undefined
  const params = isObject(message.params) ? message.params : {}
  return reply(await answer(method, params, { spec, deps, caller }))
}

interface Session {
  spec: McpServerSpec
  deps: WorkspaceDeps
  caller: Caller
}

async function answer(method: string, params: Record<string, unknown>, session: Session): Promise<Outcome> {
  const { spec, caller } = session
  switch (method) {
    case 'initialize': {
      const { name, version } = spec
      const protocolVersion = KNOWN_VERSIONS.find((known) => known === params.protocolVersion) ?? USUAL_VERSION
      const capabilities = spec.resources ? { tools: {}, resources: {} } : { tools: {} }
      return { result: { protocolVersion, capabilities, serverInfo: { name, version } } }
    }
    case 'ping':
      return { result: {} }
    case 'tools/list':
      return { result: toolList(spec.tools, caller) }
    case 'tools/call':
      return callTool(params, session)
    case 'resources/list':
    case 'resources/read':
      return answerResources(method, params, session)
    default:
      return refuse(-32601, `Method not found: ${method}`)
  }
}

/** What a tool writes and its entry in the history reach the disk together: waiting for the disk takes longer than all the rest. */
function runTool(tool: McpTool, args: Arguments, { spec, deps, caller }: Session): ToolResult | Promise<ToolResult> {
  if (tool.scope === 'read') return tool.run(args, deps)
  const noted = (result: ToolResult): ToolResult => {
    if (!result.isError) spec.onWrite?.(tool, writtenId(result), result.content[0]?.text ?? '', caller)
    return result
  }
  const { done } = inTransaction(() => {
    const result = tool.run(args, deps)
    return { done: result instanceof Promise ? result : noted(result) }
  })
  // Those that wait for a mail server or a flow write bit by bit, and are noted at their end.
  return done instanceof Promise ? done.then(noted) : done
}

async function callTool(params: Record<string, unknown>, session: Session): Promise<Outcome> {
  const { spec, caller } = session
  const name = str(params.name)
  const tool = spec.tools.find((one) => one.name === name)
  if (!tool) return { result: readable(toolError(`Unknown tool: ${name}`)) }
  if (!callerCanUse(tool, caller)) return refuse(-32602, `Tool "${name}" needs the "${tool.scope}" scope; this token does not have it.`)
  try {
    return { result: readable(await runTool(tool, isObject(params.arguments) ? params.arguments : {}, session)) }
  } catch (error) {
    const reason = error instanceof Error && error.message ? error.message : 'unknown error'
    return { result: readable(toolError(`Tool failed: ${reason}`)) }
  }
}

function writtenId({ structuredContent: made }: ToolResult): string | null {
  const [first] = Array.isArray(made?.ids) ? made.ids : []
  const id = made?.id ?? first
  return typeof id === 'string' ? id : null
}

const readable = (result: ToolResult): ToolResult => ({
  ...result,
  content: result.content.map((part) => ({ ...part, text: wellFormed(capText(part.text)) })),
})

async function answerResources(method: string, params: Record<string, unknown>, { spec, deps, caller }: Session): Promise<Outcome> {
  if (!spec.resources) return refuse(-32601, 'This server exposes no resources.')
  if (!callerMay('read', caller)) return refuse(-32602, NO_READING)
  if (method === 'resources/list') return { result: spec.resources.list(typeof params.cursor === 'string' ? params.cursor : null, deps) }
  const uri = str(params.uri)
  if (!uri) return refuse(-32602, 'resources/read needs a uri.')
  const found = await spec.resources.read(uri, deps)
  if (!found) return refuse(-32002, 'Resource not found', { uri })
  return { result: { contents: [{ ...found, text: wellFormed(capText(found.text)) }] } }
}
