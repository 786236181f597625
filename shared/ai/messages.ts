// The one shape of a request to a model and of its answer, whoever answers: the user's key or this device.

export interface TextBlock {
  type: 'text'
  text: string
  citations?: null
  cache_control?: { type: 'ephemeral' }
}
export interface ImageBlock {
  type: 'image'
  source:
    | { type: 'base64'; media_type: 'image/jpeg' | 'image/png' | 'image/gif' | 'image/webp'; data: string }
    | { type: 'url'; url: string }
}
export interface DocumentBlock {
  type: 'document'
  source: { type: 'base64'; media_type: 'application/pdf'; data: string }
  title?: string
}
export interface ToolUseBlock {
  type: 'tool_use'
  id: string
  name: string
  input: unknown
}
export interface ToolResultBlock {
  type: 'tool_result'
  tool_use_id: string
  content?: string | (TextBlock | ImageBlock)[]
  is_error?: boolean
}
/** Kept as they came when a turn is sent back. */
export type ThinkingBlock = { type: 'thinking'; thinking: string; signature: string } | { type: 'redacted_thinking'; data: string }

export type RequestBlock = TextBlock | ImageBlock | DocumentBlock | ToolUseBlock | ToolResultBlock | ThinkingBlock
export type ReplyBlock = TextBlock | ToolUseBlock | ThinkingBlock

export interface AiTurn {
  role: 'user' | 'assistant'
  content: string | RequestBlock[]
}
export interface AiTool {
  name: string
  description?: string
  input_schema: { type: 'object'; properties?: Record<string, unknown>; required?: string[]; [more: string]: unknown }
}
export interface AiRequest {
  /** What `resolveModel(purpose)` gave: it says where the request runs. */
  model: string
  system?: string | TextBlock[]
  messages: AiTurn[]
  max_tokens: number
  temperature?: number
  stop_sequences?: string[]
  tools?: AiTool[]
  tool_choice?: { type: 'auto' | 'any' | 'none' } | { type: 'tool'; name: string }
  thinking?: { type: 'disabled' } | { type: 'enabled'; budget_tokens: number }
}

export type StopReason =
  'end_turn' | 'max_tokens' | 'stop_sequence' | 'tool_use' | 'pause_turn' | 'refusal' | 'model_context_window_exceeded'
export interface AiUsage {
  input_tokens: number
  output_tokens: number
  cache_creation_input_tokens: number | null
  cache_read_input_tokens: number | null
}
export interface AiMessage {
  id: string
  type: 'message'
  role: 'assistant'
  /** "local:" and a label when this device answered. */
  model: string
  content: ReplyBlock[]
  stop_reason: StopReason | null
  stop_sequence: string | null
  usage: AiUsage
}

/** The text of an answer, its text blocks joined. */
export const replyText = (message: AiMessage, between = ''): string =>
  message.content.flatMap((block) => (block.type === 'text' ? [block.text] : [])).join(between)
