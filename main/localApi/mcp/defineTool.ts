// The three sorts of tools, and the kinds of their arguments.
import type { ArgumentSchema, McpTool, ToolHints } from './types.ts'

export const READ_ONLY: ToolHints = { readOnlyHint: true, destructiveHint: false, idempotentHint: true, openWorldHint: false }
export const CREATES: ToolHints = { readOnlyHint: false, destructiveHint: false, idempotentHint: false, openWorldHint: false }
export const EDITS: ToolHints = { readOnlyHint: false, destructiveHint: false, idempotentHint: true, openWorldHint: false }

interface ToolParts extends Pick<McpTool, 'name' | 'description' | 'run'> {
  title: string
  input?: Record<string, ArgumentSchema>
  required?: readonly string[]
}

function makeTool({ name, description, title, input = {}, required, run }: ToolParts, scope: McpTool['scope'], hints: ToolHints): McpTool {
  const inputSchema: ArgumentSchema = { type: 'object', properties: input, ...(required && { required }) }
  return { name, description, inputSchema, annotations: { title, ...hints }, scope, run }
}

export const readTool = (parts: ToolParts): McpTool => makeTool(parts, 'read', READ_ONLY)

const writeTool = (parts: ToolParts, hints: ToolHints) =>
  makeTool({ ...parts, description: `${parts.description} Requires a write token.` }, 'write', hints)
export const creatingTool = (parts: ToolParts): McpTool => writeTool(parts, CREATES)
export const editingTool = (parts: ToolParts): McpTool => writeTool(parts, EDITS)

const argument = (type: ArgumentSchema['type']) => (description?: string) => (description ? { type, description } : { type })
export const string = argument('string')
export const number = argument('number')
export const boolean = argument('boolean')

/** Some models refuse a whole list of tools when one list in it does not say what it holds. */
export const listArgument = (items: ArgumentSchema, description?: string): ArgumentSchema => ({ ...argument('array')(description), items })
export const record = (properties: Record<string, ArgumentSchema>, required?: readonly string[]): ArgumentSchema => ({
  type: 'object',
  properties,
  ...(required && { required }),
})
/** An object whose keys the agent chooses. */
export const anyRecord = (description?: string): ArgumentSchema => ({ ...argument('object')(description), additionalProperties: true })

export const offset = number('Skip this many first — pass the offset the previous page reported.')
