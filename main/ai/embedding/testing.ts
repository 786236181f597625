// For tests and benchmarks: a model server on this computer that speaks as the real one does.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { forgetModelServer } from './modelServer.ts'

export interface TestModelServer {
  /** The names of its models. */
  models: string[]
  /** The vector of a text; null: it refuses the whole request. */
  read: (text: string) => number[] | null
  /** Texts it was asked to read, one list for each request. */
  readonly asked: string[][]
  end(): Promise<void>
}

/** Points the application at itself until `end()`. */
export async function startModelServer(models: string[], read: TestModelServer['read'] = () => [1]): Promise<TestModelServer> {
  const own: Omit<TestModelServer, 'end'> = { models, read, asked: [] }
  const server = createServer(async (request, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const body = chunks.length ? JSON.parse(Buffer.concat(chunks).toString()) : {}
    const answer = (value: object | null) => {
      response.writeHead(value ? 200 : 500, { 'content-type': 'application/json' })
      response.end(JSON.stringify(value ?? { error: 'refused' }))
    }
    if (request.url === '/api/tags') answer({ models: own.models.map((name) => ({ name })) })
    else if (request.url === '/api/chat') answer({ message: { content: `${body.model}: ${body.messages.at(-1).content}` } })
    else {
      own.asked.push(body.input)
      const embeddings = body.input.map(own.read)
      answer(embeddings.includes(null) ? null : { embeddings })
    }
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const before = process.env.ZV_OLLAMA_URL
  process.env.ZV_OLLAMA_URL = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  forgetModelServer()
  return Object.assign(own, {
    async end() {
      if (before === undefined) delete process.env.ZV_OLLAMA_URL
      else process.env.ZV_OLLAMA_URL = before
      forgetModelServer()
      server.closeAllConnections()
      await new Promise((done) => server.close(done))
    },
  })
}
