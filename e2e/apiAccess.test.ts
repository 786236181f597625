// An outside agent at work: let in by hand, its writes seen in the open window at once, and shut out again.
import { createServer } from 'node:net'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let application: Application
let page: Page
let client: Client | undefined
beforeAll(async () => {
  application = await startApplication()
  page = application.page
}, 180_000)
afterAll(async () => {
  await client?.close()
  await application.end()
})

const go = (call: string) => page.evaluate(`__zvView.getState().${call}`)

async function freePort(): Promise<number> {
  const server = createServer()
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const address = server.address()
  await new Promise((done) => server.close(done))
  return typeof address === 'object' && address ? address.port : 0
}

test('what an agent writes appears in the open window, until its token is taken back', async () => {
  const port = await freePort()
  await go('goApi()')
  await page.getByLabel('Port', { exact: true }).fill(String(port))
  await page.getByLabel('Port', { exact: true }).press('Enter')
  await page.getByRole('switch', { name: 'Enabled' }).click()
  await page.getByText(`http://127.0.0.1:${port}`, { exact: true }).waitFor()
  await page.getByPlaceholder('Token name').fill('Kiln agent')
  await page.getByLabel('Allow write').check()
  await page.getByRole('button', { name: 'Create' }).click()
  const secret = (await page.getByText(/^omb_[0-9a-f]{64}$/).textContent()) ?? ''

  const agent = new Client({ name: 'agent', version: '1' })
  client = agent
  const requestInit = { headers: { Authorization: `Bearer ${secret}` } }
  await agent.connect(new StreamableHTTPClientTransport(new URL(`http://127.0.0.1:${port}/mcp`), { requestInit }))
  const call = async (name: string, args: Record<string, unknown>) => {
    const answer = await agent.callTool({ name, arguments: args })
    expect(answer.isError, JSON.stringify(answer.content)).toBeFalsy()
    return (answer.structuredContent as { id: string }).id
  }
  const desk = await call('ombrix_create_desk', { title: 'Glaze tests' })
  // The list of desks knows it at once, or it could not be opened.
  await go(`goTask('${desk}')`)
  await page.getByTestId('desk-canvas').waitFor()
  await call('ombrix_create_widget', { deskId: desk, kind: 'sticky', content: 'Celadon, two coats' })
  await page.getByTestId('desk-canvas').getByText('Celadon, two coats').last().waitFor()
  const table = await call('ombrix_create_table', { title: 'Firings', columns: [{ label: 'What' }], deskId: desk })
  await page.getByTestId('desk-canvas').getByText('Firings').last().waitFor()
  await call('ombrix_add_table_row', { tableId: table, cells: { What: 'Bisque at 999' } })
  await page.getByTestId('desk-canvas').getByText('Bisque at 999').last().waitFor()
  const items = () => page.evaluate('__zvWorkItems.getState().items.map(({ title }) => title)')
  await call('ombrix_create_work_item', { title: 'Order clay' })
  await expect.poll(items).toContain('Order clay')

  await go('goApi()')
  await page.getByRole('button', { name: 'Revoke token' }).click()
  await page.getByRole('button', { name: 'Revoke', exact: true }).click()
  await page.getByText('No tokens yet. Create one to call the API.').waitFor()
  await expect(agent.callTool({ name: 'ombrix_list_desks' })).rejects.toThrow(/401|Unauthorized|token/i)
}, 120_000)
