// For tests and benchmarks: a server on this computer that speaks as both providers do, with all that can go wrong.
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface ProviderReply {
  text?: string
  tool?: { id?: string; name: string; input: object }
  /** A refusal with this status. */
  status?: number
  error?: string
  /** Before anything is sent. */
  delayMs?: number
  /** Between the pieces of a stream. */
  pieceMs?: number
  /** After so many pieces: "socket" tears the connection, "early" ends it politely, "event" reports a fault. */
  broken?: { after: number; how: 'socket' | 'early' | 'event' }
  stop?: 'end' | 'length'
}
export interface ProviderRequest {
  provider: 'anthropic' | 'openai'
  path: string
  key: string
  body: Record<string, unknown>
  /** The client left before the answer was complete. */
  left: boolean
}
export interface ProviderServer {
  readonly address: string
  readonly requests: ProviderRequest[]
  /** Answers for the coming requests; the last one stays. */
  answer(...replies: (string | ProviderReply)[]): void
  /** Puts the addresses of the environment back. */
  end(): Promise<void>
}

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))
const piecesOf = (text: string) => text.match(/\s*\S+/g) ?? []
const event = (data: object, name?: string) => `${name ? `event: ${name}\n` : ''}data: ${JSON.stringify(data)}\n\n`

/** Each provider as: whole answer, refusal, and the parts of a stream. */
const speech = {
  anthropic: {
    whole: (model: unknown, { text = '', tool, stop }: ProviderReply) => ({
      id: 'msg_1',
      type: 'message',
      role: 'assistant',
      model,
      content: [...(text ? [{ type: 'text', text }] : []), ...(tool ? [{ type: 'tool_use', id: 'tool_1', ...tool }] : [])],
      stop_reason: stop === 'length' ? 'max_tokens' : tool ? 'tool_use' : 'end_turn',
      stop_sequence: null,
      usage: { input_tokens: 7, output_tokens: 5 },
    }),
    refusal: (message: string) => ({ type: 'error', error: { type: 'error', message } }),
    open(model: unknown) {
      const message = { ...this.whole(model, {}), stop_reason: null }
      const block = { type: 'content_block_start', index: 0, content_block: { type: 'text', text: '' } }
      return event({ type: 'message_start', message }, 'message_start') + event(block, 'content_block_start')
    },
    piece: (text: string) => event({ type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text } }, 'content_block_delta'),
    fault: (message: string) => event({ type: 'error', error: { type: 'overloaded_error', message } }, 'error'),
    close: ({ stop }: ProviderReply) =>
      event({ type: 'content_block_stop', index: 0 }, 'content_block_stop') +
      event(
        {
          type: 'message_delta',
          delta: { stop_reason: stop === 'length' ? 'max_tokens' : 'end_turn', stop_sequence: null },
          usage: { output_tokens: 5 },
        },
        'message_delta',
      ) +
      event({ type: 'message_stop' }, 'message_stop'),
  },
  openai: {
    whole: (model: unknown, { text = null, tool, stop }: Omit<ProviderReply, 'text'> & { text?: string | null }) => ({
      id: 'chatcmpl_1',
      model,
      choices: [
        {
          message: {
            role: 'assistant',
            content: text,
            ...(tool
              ? { tool_calls: [{ id: 'tool_1', type: 'function', function: { name: tool.name, arguments: JSON.stringify(tool.input) } }] }
              : {}),
          },
          finish_reason: stop === 'length' ? 'length' : tool ? 'tool_calls' : 'stop',
        },
      ],
      usage: { prompt_tokens: 7, completion_tokens: 5 },
    }),
    refusal: (message: string) => ({ error: { message } }),
    open: (model: unknown) => event({ model, choices: [{ index: 0, delta: { role: 'assistant', content: '' } }] }),
    piece: (text: string) => event({ choices: [{ index: 0, delta: { content: text } }] }),
    fault: (message: string) => event({ error: { message } }),
    close: ({ stop }: ProviderReply) =>
      event({ choices: [{ index: 0, delta: {}, finish_reason: stop === 'length' ? 'length' : 'stop' }] }) +
      event({ choices: [], usage: { prompt_tokens: 7, completion_tokens: 5 } }) +
      'data: [DONE]',
  },
}

async function readBody(request: IncomingMessage): Promise<Record<string, unknown>> {
  const chunks: Buffer[] = []
  for await (const chunk of request) chunks.push(chunk as Buffer)
  return chunks.length ? JSON.parse(Buffer.concat(chunks).toString()) : {}
}

async function speak(asked: ProviderRequest, reply: ProviderReply, response: ServerResponse): Promise<void> {
  const { open, piece, fault, close } = speech[asked.provider]
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  response.write(open.call(speech.anthropic, asked.body.model))
  for (const [at, text] of piecesOf(reply.text ?? '').entries()) {
    if (reply.broken?.after === at) {
      if (reply.broken.how === 'socket') return void response.socket?.end()
      return void response.end(reply.broken.how === 'event' ? fault(reply.error ?? 'Overloaded') : undefined)
    }
    if (reply.pieceMs) await pause(reply.pieceMs)
    if (asked.left) return
    response.write(piece(text))
  }
  response.end(close(reply))
}

/** Points both providers' addresses at itself until `end()`. */
export async function startProviderServer(): Promise<ProviderServer> {
  const requests: ProviderRequest[] = []
  let replies: ProviderReply[] = [{ text: 'Hello there.' }]
  const server = createServer(async (request, response) => {
    const path = request.url ?? '/'
    const provider = path.includes('/messages') ? 'anthropic' : 'openai'
    const key = request.headers.authorization?.replace(/^Bearer /, '') ?? ''
    const asked: ProviderRequest = { provider, path, key, body: await readBody(request), left: false }
    requests.push(asked)
    response.on('close', () => {
      asked.left = !response.writableFinished
    })
    const reply = (replies.length > 1 ? replies.shift() : replies[0]) ?? {}
    if (reply.delayMs) await pause(reply.delayMs)
    if (asked.left) return
    const { whole, refusal } = speech[provider]
    const answer = (status: number, body: object) => {
      // Anthropic's library would try again for seconds.
      response.writeHead(status, { 'content-type': 'application/json', 'x-should-retry': 'false' })
      response.end(JSON.stringify(body))
    }
    if (reply.status) answer(reply.status, refusal(reply.error ?? 'Refused.'))
    else if (path.endsWith('/embeddings')) {
      const texts = Array.isArray(asked.body.input) ? asked.body.input : []
      // In no order, as nobody promised one.
      answer(200, { data: texts.map((text, index) => ({ index, embedding: [String(text).length, 1] })).reverse() })
    } else if (path.endsWith('/models')) answer(200, { data: (reply.text ?? '').split(' ').map((id) => ({ id })) })
    else if (asked.body.stream) await speak(asked, reply, response)
    else answer(200, whole(asked.body.model, reply))
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const before = { ANTHROPIC_BASE_URL: process.env.ANTHROPIC_BASE_URL, OPENAI_BASE_URL: process.env.OPENAI_BASE_URL }
  Object.assign(process.env, { ANTHROPIC_BASE_URL: address, OPENAI_BASE_URL: `${address}/v1` })
  return {
    address,
    requests,
    answer(...given) {
      replies = given.map((reply) => (typeof reply === 'string' ? { text: reply } : reply))
    },
    async end() {
      for (const [name, value] of Object.entries(before)) {
        if (value === undefined) delete process.env[name]
        else process.env[name] = value
      }
      server.closeAllConnections()
      await new Promise((done) => server.close(done))
    },
  }
}
