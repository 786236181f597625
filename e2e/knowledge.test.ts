// One box finds everything and answers from it, and what the user writes down is part of that at once.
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

test('an entry is kept, found beside everything else, and answered from', async () => {
  const { page } = application
  const letter = await inPage<string>(`(async () => {
    const desk = await api.nodes.create({ kind: 'task', title: 'Kiln purchase' })
    await api.widgets.create({ taskId: desk.id, kind: 'note', title: 'Offers', content: 'Harbour sells a kiln', x: 20, y: 60 })
    await api.timeBlocks.create({ title: 'Kiln wiring', startMs: Date.now() + 3600000, durationMin: 45 })
    const content = [{ type: 'paragraph', content: [{ type: 'text', text: 'The kiln is fired in June.' }] }]
    const letter = await api.documents.create({ docType: 'doc', title: 'Invitation', body: { type: 'doc', content } })
    __zvView.getState().goKnowledge()
    return letter.id
  })()`)
  await page.getByTestId('knowledge-screen').getByRole('button', { name: 'New' }).click()
  await page.getByLabel('Entry title').click()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('Who fixes the kiln')
  await page.getByLabel('Entry text').click()
  await page.keyboard.type('Jonas, on Tuesdays')
  await inPage('__zvView.getState().goSearch()')

  const box = page.getByLabel('Search your workspace')
  const results = async () => {
    await box.fill('')
    await box.fill('kiln')
    await page.getByText(/^\d+ results?$/).waitFor()
    return page.getByRole('option').locator('b').allInnerTexts()
  }
  const all = ['Invitation', 'Kiln purchase', 'Kiln wiring', 'Offers', 'Who fixes the kiln']
  await expect.poll(async () => (await results()).sort()).toEqual(all)

  await box.fill('When is the kiln fired?')
  await page.keyboard.press('Control+Enter')
  await expect.poll(() => page.getByRole('option').locator('b').allInnerTexts()).toEqual(['Invitation'])
  const answer = page.getByTestId('workspace-answer')
  await expect.poll(() => answer.innerText()).toContain('The results below work without one.')
  if (!keyring) return console.warn('No keyring is installed here, so no key can be kept to ask with.')
  expect(await inPage(`api.settings.saveAnthropicKey('made-up-key-7a3f')`)).toMatchObject({ ok: true })
  provider.answer(JSON.stringify({ answer: 'In June [1].', sources: [1] }))
  await page.getByRole('button', { name: 'Ask', exact: true }).click()
  await expect.poll(() => answer.innerText()).toContain('In June')
  await answer.getByRole('button', { name: 'Invitation' }).click()
  await expect.poll(() => inPage('__zvView.getState().view')).toEqual({ kind: 'document', documentId: letter })
})
