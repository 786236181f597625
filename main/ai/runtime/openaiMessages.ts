// Translates our requests and answers into those of OpenAI's chat completions and back.
import type { AiMessage, AiRequest, ImageBlock, ReplyBlock, RequestBlock, StopReason, TextBlock } from '../../../shared/ai/messages.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { OpenAIModels } from '../../../shared/records/settings.ts'
import { jsonIntent } from '../device/index.ts'

export function openaiModelFor(model: string, models: Required<OpenAIModels>): string {
  if (/haiku/i.test(model)) return models.fast
  return /opus|fable|mythos/i.test(model) ? models.best : models.standard
}

const textsOf = (blocks: readonly RequestBlock[]) => blocks.flatMap((block) => (block.type === 'text' ? [block.text] : []))
export const textOfSystem = (system: AiRequest['system']): string =>
  typeof system === 'string' ? system : Array.isArray(system) ? textsOf(system).join('\n') : ''

type Part = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } }
type OpenAIMessage =
  | { role: 'system' | 'user'; content: string | Part[] }
  | { role: 'assistant'; content: string | null; tool_calls?: object[] }
  | { role: 'tool'; tool_call_id: string; content: string }

function assistantTurn(blocks: readonly RequestBlock[]): OpenAIMessage {
  const calls = blocks.flatMap((block) =>
    block.type === 'tool_use'
      ? [{ id: block.id, type: 'function', function: { name: block.name, arguments: JSON.stringify(block.input ?? {}) } }]
      : [],
  )
  return { role: 'assistant', content: textsOf(blocks).join('\n') || null, ...(calls.length ? { tool_calls: calls } : {}) }
}

const partOf = (block: TextBlock | ImageBlock): Part => {
  if (block.type === 'text') return { type: 'text', text: block.text }
  const { source } = block
  return {
    type: 'image_url',
    image_url: { url: source.type === 'base64' ? `data:${source.media_type};base64,${source.data}` : source.url },
  }
}
function userTurn(blocks: readonly RequestBlock[]): OpenAIMessage[] {
  const results = blocks.flatMap((block): OpenAIMessage[] => {
    if (block.type !== 'tool_result') return []
    const { content = '' } = block
    const text = typeof content === 'string' ? content : textsOf(content).join('\n') || JSON.stringify(content)
    return [{ role: 'tool', tool_call_id: block.tool_use_id, content: text }]
  })
  const shown = blocks.filter((block) => block.type === 'text' || block.type === 'image')
  if (!shown.length) return results
  const plain = shown.every((block) => block.type === 'text')
  return [...results, { role: 'user', content: plain ? textsOf(shown).join('\n') : shown.map(partOf) }]
}

export function toOpenAIRequest(body: AiRequest, model: string, stream: boolean): Record<string, unknown> {
  const system = textOfSystem(body.system)
  const messages: OpenAIMessage[] = system ? [{ role: 'system', content: system }] : []
  for (const { role, content } of body.messages) {
    if (typeof content === 'string') messages.push({ role, content })
    else messages.push(...(role === 'assistant' ? [assistantTurn(content)] : userTurn(content)))
  }
  const request = {
    model,
    messages,
    max_completion_tokens: typeof body.max_tokens === 'number' ? body.max_tokens : 4096,
    ...(stream ? { stream: true, stream_options: { include_usage: true } } : {}),
  }
  if (body.tools?.length) {
    const tools = body.tools.map(({ name, description = '', input_schema }) => ({
      type: 'function',
      function: { name, description, parameters: input_schema ?? { type: 'object' } },
    }))
    return { ...request, tools }
  }
  const last = messages.findLast(({ role }) => role === 'user')?.content
  const wantsObject = jsonIntent(system, typeof last === 'string' ? last : '') === 'object'
  return wantsObject ? { ...request, response_format: { type: 'json_object' } } : request
}

const STOP: Readonly<Record<string, StopReason>> = {
  stop: 'end_turn',
  length: 'max_tokens',
  tool_calls: 'tool_use',
  content_filter: 'refusal',
}
const textIn = (value: unknown): string => (typeof value === 'string' ? value : '')
const countIn = (value: unknown): number => (typeof value === 'number' ? value : 0)
const objectIn = (value: unknown): Record<string, unknown> => (isObject(value) ? value : {})
const listIn = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

export function fromOpenAIResponse(json: unknown): AiMessage {
  const reply = objectIn(json)
  const choice = objectIn(listIn(reply.choices)[0])
  const message = objectIn(choice.message)
  const usage = objectIn(reply.usage)
  const refusal = textIn(message.refusal)
  const text = textIn(message.content) || refusal
  const calls = listIn(message.tool_calls).map((call): ReplyBlock => {
    const { id, function: asked } = objectIn(call)
    const { name, arguments: given } = objectIn(asked)
    return { type: 'tool_use', id: textIn(id), name: textIn(name), input: objectIn(parseJson(given)) }
  })
  return {
    id: textIn(reply.id) || 'openai',
    type: 'message',
    role: 'assistant',
    model: textIn(reply.model) || 'openai',
    content: [...(text ? [{ type: 'text', text, citations: null } as const] : []), ...calls],
    stop_reason: refusal ? 'refusal' : (STOP[textIn(choice.finish_reason) || 'stop'] ?? 'end_turn'),
    stop_sequence: null,
    usage: {
      input_tokens: countIn(usage.prompt_tokens),
      output_tokens: countIn(usage.completion_tokens),
      cache_creation_input_tokens: 0,
      cache_read_input_tokens: 0,
    },
  }
}
