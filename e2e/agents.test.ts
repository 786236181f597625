// Work that flows on a desk by itself: what is typed goes along a wire, also from a table, and an agent reads three widgets and writes a
// fourth.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ProviderServer, startProviderServer } from '../main/ai/runtime/testing/index.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'

let application: Application
let provider: ProviderServer
let keyring: Keyring | null
beforeAll(async () => {
  provider = await startProviderServer()
  keyring = await startKeyring()
  application = await startApplication({ env: keyring?.env })
})
afterAll(async () => {
  await application.end()
  keyring?.end()
  await provider.end()
})

const inPage = <T>(code: string) => application.page.evaluate(code) as Promise<T>
const contentOf = (title: string) =>
  inPage<string>(`__zvWidgets.getState().widgets.find((widget) => widget.title === ${JSON.stringify(title)})?.content ?? ''`)

test('a note flows into another, and an agent reads, writes, stops and says why it failed', async () => {
  await inPage(`(async () => {
    const desk = await __zvNodes.getState().create({ kind: 'task', title: 'Studio' })
    __zvNodes.getState().setActive(desk.id)
    __zvView.getState().goTask(desk.id)
  })()`)
  await expect.poll(() => inPage('!!__zvWidgets.getState().layoutHydratedFor')).toBe(true)
  await inPage(`(async () => {
    const taskId = __zvWidgets.getState().deskId
    const make = (kind, title, content, x, y) =>
      __zvWidgets.getState().create({ taskId, kind, title, content, x, y, width: 240, height: 140 })
    const note = await make('note', 'Opening', 'Doors', 20, 20)
    const copy = await make('note', 'Copy', '', 20, 180)
    const costs = await make('markdown', 'Costs', 'Tea 25', 20, 340)
    const plan = await make('page', 'Plan', '', 640, 20)
    const content = JSON.stringify({ instruction: 'Write the plan.', destinationWidgetId: plan.id })
    const agent = await __zvWidgets.getState().create({ taskId, kind: 'agent', title: 'Helper', content, x: 300, y: 20 })
    const { create } = __zvLinks.getState()
    await create(note.id, copy.id, taskId, 'mirror')
    const table = await api.tables.create({ title: 'Guests', schema: { columns: [{ id: 'a', label: 'Name', type: 'text-short', config: {} }] } })
    await api.tables.createRow({ tableId: table.id, cells: { a: 'Anna' } })
    await create((await make('table', 'Guests', table.id, 640, 180)).id, (await make('note', 'List', '', 640, 340)).id, taskId, 'mirror')
    for (const source of [note, copy, costs]) await create(source.id, agent.id, taskId)
  })()`)
  const { page } = application
  // The note comes alive as the pointer reaches it; who types waits for the caret.
  await page.getByText('Doors', { exact: true }).click()
  await expect.poll(() => inPage(`!!document.activeElement?.matches('[contenteditable="true"], textarea')`)).toBe(true)
  await page.keyboard.press('End')
  await page.keyboard.type(' at 11')
  await expect.poll(() => contentOf('Copy')).toBe('Doors at 11')
  await page.getByRole('gridcell', { name: 'Anna' }).dblclick()
  await page.keyboard.press('End')
  await page.keyboard.type(' Berg')
  await page.keyboard.press('Tab')
  await expect.poll(() => contentOf('List')).toContain('Anna Berg')

  const run = page.getByTestId('agent-run')
  await run.click()
  if (!keyring) return console.warn('No keyring is installed here, so no key can be kept to ask with.')
  await expect.poll(() => page.getByRole('alert').innerText()).toContain('API key')
  await inPage(`api.settings.saveAnthropicKey('made-up-key-7a3f')`)
  provider.answer({ text: 'Never', delayMs: 60_000 })
  await run.click()
  await expect.poll(() => provider.requests.length).toBe(1)
  await page.getByTestId('agent-stop').click()
  await run.waitFor()
  provider.answer(JSON.stringify({ reply: '# Plan\n\nTea at noon', actions: [] }))
  await run.click()
  await page.getByTestId('proposal-card').getByRole('button', { name: 'Apply' }).click()
  await expect.poll(() => contentOf('Plan')).toContain('Tea at noon')
  const asked = JSON.stringify(provider.requests.at(-1)?.body.messages)
  for (const text of ['Doors at 11', 'Tea 25', 'Input 3', 'a page \\"Plan']) expect(asked).toContain(text)
})
