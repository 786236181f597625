// What a tool for outside agents is, who calls it, and what it answers.
import type { WorkspaceDeps } from '../deps/index.ts'

/** The kind of an argument, in the words of JSON Schema. */
export interface ArgumentSchema {
  type: 'string' | 'number' | 'boolean' | 'array' | 'object'
  description?: string
  items?: ArgumentSchema
  properties?: Record<string, ArgumentSchema>
  required?: readonly string[]
  additionalProperties?: boolean
}

export interface ToolHints {
  readOnlyHint: boolean
  destructiveHint: boolean
  idempotentHint: boolean
  openWorldHint: boolean
}

export interface ToolResult {
  content: { type: 'text'; text: string }[]
  /** `id` or `ids`: what a write has made or changed. */
  structuredContent?: Record<string, unknown>
  /** A refusal, which the agent reads as a sentence. */
  isError?: boolean
}

/** What an agent sent: it is read only by the functions of `arguments.ts`. */
export type Arguments = Readonly<Record<string, unknown>>

export interface McpTool {
  name: string
  description: string
  inputSchema: ArgumentSchema
  annotations: { title: string } & ToolHints
  scope: 'read' | 'write'
  run(args: Arguments, deps: WorkspaceDeps): ToolResult | Promise<ToolResult>
}

export interface Caller {
  scopes: readonly string[]
  /** The name of its token. */
  client?: string
}
/** Whoever may write may read. */
export const callerMay = (scope: McpTool['scope'], { scopes }: Caller): boolean =>
  scopes.includes('write') || (scope === 'read' && scopes.includes('read'))

export interface McpResource {
  uri: string
  name: string
  title: string
  description: string
  mimeType: string
}
export interface McpServerSpec {
  name: string
  version: string
  /** In the order in which they are listed. */
  tools: readonly McpTool[]
  onWrite?(tool: McpTool, objectId: string | null, summary: string, caller: Caller): void
  resources?: {
    list(cursor: string | null, deps: WorkspaceDeps): { resources: McpResource[]; nextCursor?: string }
    read(uri: string, deps: WorkspaceDeps): Promise<{ uri: string; mimeType: string; text: string } | null>
  }
}
