// A request as the model on this device can read it: plain text turns.
import type { AiRequest, RequestBlock } from '../../../shared/ai/messages.ts'
import type { TextTurn } from './runtime.ts'

type Unsupported = 'tools' | 'images' | 'documents'
const SENTENCES: Record<Unsupported, string> = {
  tools: 'This needs tool use, which the on-device model does not support. Use cloud AI for it.',
  images: 'The on-device model cannot read images. Use cloud AI to include an image.',
  documents: 'The on-device model cannot read attached files directly. Use cloud AI for this.',
}
export class LocalUnsupportedError extends Error {
  override readonly name = 'LocalUnsupportedError'
  readonly what: Unsupported
  constructor(what: Unsupported, message = SENTENCES[what]) {
    super(message)
    this.what = what
  }
}

const REFUSED: Partial<Record<RequestBlock['type'], Unsupported>> = {
  image: 'images',
  document: 'documents',
  tool_use: 'tools',
  tool_result: 'tools',
}
export function textOf(content: string | readonly RequestBlock[] | undefined): string {
  if (typeof content === 'string') return content
  if (!Array.isArray(content)) return ''
  return content
    .flatMap((block: RequestBlock) => {
      const refused = REFUSED[block.type]
      if (refused) throw new LocalUnsupportedError(refused)
      return block.type === 'text' ? [block.text] : []
    })
    .join('\n')
}

export interface FlatRequest {
  system: string
  turns: TextTurn[]
  maxTokens: number
}
/** Throws `LocalUnsupportedError` for tools, pictures and attached documents. */
export function flattenRequest(body: AiRequest): FlatRequest {
  if (body.tools?.length) throw new LocalUnsupportedError('tools')
  return {
    system: textOf(body.system),
    turns: body.messages
      .filter(({ role }) => role === 'user' || role === 'assistant')
      .map(({ role, content }) => ({ role, content: textOf(content) })),
    maxTokens: body.max_tokens > 0 ? body.max_tokens : 1024,
  }
}
