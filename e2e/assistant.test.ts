// A question to the assistant: nothing is lost while nobody can answer it, what it proposes is applied and undone, and the
// conversation is there again after a restart.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ProviderServer, startProviderServer } from '../main/ai/runtime/testing/index.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'

let application: Application
let provider: ProviderServer
let keyring: Keyring | null
const start = async (folder?: string) => {
  application = await startApplication({ folder, env: keyring?.env })
}
beforeAll(async () => {
  provider = await startProviderServer()
  keyring = await startKeyring()
  await start()
})
afterAll(async () => {
  await application.end()
  keyring?.end()
  await provider.end()
})

const inPage = <T>(code: string) => application.page.evaluate(code) as Promise<T>
const ask = async (text: string) => {
  await application.page.getByTestId('assistant-input').click()
  await application.page.keyboard.type(text)
  await application.page.keyboard.press('Enter')
}
const QUESTION = 'What is still open before Saturday?'
const answer = JSON.stringify({
  reply: 'Two things, and only **one** is for today.',
  actions: [
    {
      kind: 'create-table',
      id: 'open',
      title: 'Still open',
      columns: [{ label: 'What', type: 'text-short' }],
      rows: [{ What: 'Electrician' }, { What: 'Name cards' }],
      reason: 'Keeps them where they can be ticked off',
    },
  ],
})

test('without anybody to answer, the words stay and the way to the settings is offered', async () => {
  const { page } = application
  await page.getByTestId('assistant-launcher').click()
  await ask(QUESTION)
  await expect.poll(() => page.getByTestId('assistant-no-key').getAttribute('role')).toBe('alert')
  expect(await page.getByTestId('assistant-input').innerText()).toBe(QUESTION)
  await page.getByTestId('assistant-no-key').getByRole('button').click()
  await page.getByTestId('settings-section-ai').waitFor()
  await page.keyboard.press('Escape')
})

test('a proposal is applied, undone in one step, and found in its conversation after a restart', async () => {
  if (!keyring) return console.warn('No keyring is installed here, so no key can be kept to ask with.')
  expect(await inPage(`api.settings.saveAnthropicKey('made-up-key-7a3f')`)).toMatchObject({ ok: true })
  await inPage(`__zvNodes.getState().create({ kind: 'task', title: 'Studio' }).then((desk) => {
    __zvNodes.getState().setActive(desk.id)
    __zvView.getState().goTask(desk.id)
  })`)
  await expect.poll(() => application.page.getByTestId('assistant-no-key').count()).toBe(0)
  provider.answer({ text: answer, pieceMs: 60 })
  await application.page.getByTestId('assistant-input').click()
  await application.page.keyboard.press('Enter')

  const reply = () => application.page.getByTestId('assistant-answer')
  await expect.poll(() => reply().getAttribute('data-live')).toBe('true')
  await expect.poll(() => reply().innerText()).toContain('Two things, and only one is for today.')
  const kinds = () => inPage<string[]>('__zvWidgets.getState().widgets.map((widget) => widget.kind)')
  await reply().getByRole('button', { name: 'Add', exact: true }).click()
  await application.page.getByTestId('proposal-done').waitFor()
  expect(await kinds()).toEqual(['table'])
  await inPage('__zvUndo.getState().undo()')
  await expect.poll(kinds).toEqual([])

  await application.stop()
  await start(application.folder)
  const { page } = application
  await page.getByRole('button', { name: 'Your conversations' }).click()
  await page.getByRole('navigation', { name: 'Your conversations' }).getByRole('button', { name: QUESTION, exact: true }).click()
  await expect.poll(() => page.getByTestId('assistant-said').innerText()).toBe(QUESTION)
  await expect.poll(() => reply().innerText()).toContain('only one is for today')
  // What was undone can be added again.
  await reply().getByRole('button', { name: 'Add', exact: true }).waitFor()
})

test('who works on while a text is being written gets that text taken back by Undo, and nothing of their own', async () => {
  if (!keyring) return
  const { page } = application
  await inPage(`__zvNodes.getState().create({ kind: 'task', title: 'Fair' }).then((desk) => {
    __zvNodes.getState().setActive(desk.id)
    __zvView.getState().goTask(desk.id)
  })`)
  const wish = { kind: 'generate-document', id: 'letter', docType: 'doc', title: 'Invitation', prompt: 'For Saturday', reason: 'You asked' }
  provider.answer(JSON.stringify({ reply: 'I can write it.', actions: [wish] }))
  await ask('Write an invitation for Saturday')
  const write = page.getByRole('button', { name: 'Write it' })
  await write.waitFor()
  provider.answer({ text: '# Invitation\n\nCome on Saturday.', delayMs: 2000 })
  await write.click()
  await page.getByText('Writing…').waitFor()
  await inPage(
    `__zvWidgets.getState().create({ taskId: __zvNodes.getState().activeTaskId, kind: 'sticky', content: 'Mine', x: 20, y: 20 })`,
  )
  await page.getByTestId('proposal-done').waitFor()
  const kinds = () => inPage<string[]>('__zvWidgets.getState().widgets.map((widget) => widget.kind).sort()')
  expect(await kinds()).toEqual(['doc', 'sticky'])
  await inPage('__zvUndo.getState().undo()')
  await expect.poll(kinds).toEqual(['sticky'])
})
