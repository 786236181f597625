// For tests: a workspace whose local API is switched on, and the official client that asks it.
import { createServer, type Server } from 'node:http'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { type Platform, setPlatform } from '../platform/contract.ts'
import { apiStatus, setApiEnabled, setApiPort } from './access.ts'
import { stopApiServer } from './server.ts'

export async function occupyPort(): Promise<{ server: Server; port: number }> {
  const server = createServer()
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const address = server.address()
  return { server, port: typeof address === 'object' && address ? address.port : 0 }
}

export interface ToolAnswer {
  text: string
  isError: boolean
  /** Of what was made or changed. */
  id: string
}
export interface OpenApi<Core extends Platform = Platform> {
  workspace: TestDatabase
  core: Core
  connect(secret: string): Promise<Client>
  end(): Promise<void>
}

export async function openApi<Core extends Platform>(makePlatform: (options: { folder: string }) => Core): Promise<OpenApi<Core>> {
  const workspace = openTestDatabase()
  const core = makePlatform({ folder: workspace.folder })
  setPlatform(core)
  const { server, port } = await occupyPort()
  await new Promise((done) => server.close(done))
  await setApiPort(port)
  await setApiEnabled(true)
  const clients: Client[] = []
  return {
    workspace,
    core,
    async connect(secret) {
      const client = new Client({ name: 'test', version: '1' })
      clients.push(client)
      const requestInit = { headers: { Authorization: `Bearer ${secret}` } }
      await client.connect(new StreamableHTTPClientTransport(new URL(`http://127.0.0.1:${apiStatus().port}/mcp`), { requestInit }))
      return client
    },
    async end() {
      for (const client of clients) await client.close()
      await stopApiServer()
      setPlatform(null)
      workspace.end()
    },
  }
}

export async function callTool(client: Client, name: string, args: Record<string, unknown> = {}): Promise<ToolAnswer> {
  const { content, isError, structuredContent } = await client.callTool({ name, arguments: args })
  const [first] = content as { text: string }[]
  const made = structuredContent as { id?: string; ids?: string[] } | undefined
  return { text: first?.text ?? '', isError: isError === true, id: made?.id ?? made?.ids?.[0] ?? '' }
}
