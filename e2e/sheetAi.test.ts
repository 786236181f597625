// AI in a sheet, with scripted answers: each entry asks in words that can be changed, shows first what it would write, and one Undo
// takes that back.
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
}, 120_000)
afterAll(async () => {
  await application.end()
  keyring?.end()
  await provider.end()
})

const COLUMNS = ['Item', 'Price', 'C']
const ROWS = [['Clay', '12', ''], ['Glaze', '30', ''], ...Array.from({ length: 20 }, () => ['', '', ''])]

test('a formula, columns, rows, insights and an answer', async () => {
  if (!keyring) return console.warn('No keyring is installed here, so no key can be kept to ask with.')
  const { page } = application
  const inPage = <T>(code: string) => page.evaluate(code) as Promise<T>
  expect(await inPage(`api.settings.saveAnthropicKey('made-up-key-7a3f')`)).toMatchObject({ ok: true })
  await inPage(`(async () => {
    const sheet = { id: 'one', name: 'Costs', columns: ${JSON.stringify(COLUMNS)}, rows: ${JSON.stringify(ROWS)} }
    const made = await api.documents.create({ docType: 'sheet', title: 'Studio', body: { version: 2, sheets: [sheet], activeSheet: 0 } })
    __zvView.getState().goDocument(made.id)
  })()`)
  const cell = (r: number, c: number) => page.locator(`[data-cell="${r} ${c}"]`)
  const shown = async (r: number, c: number) => ((await cell(r, c).count()) ? cell(r, c).innerText() : '')
  const dialog = page.getByRole('dialog')
  const press = (name: string | RegExp) => dialog.getByRole('button', { name }).click()
  await cell(0, 0).click()
  await page.getByRole('button', { name: 'Show OmbrixAssist' }).click()
  const panel = page.getByTestId('sheet-assistant')

  for (let step = 0; step < 2; step++) await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowRight')
  provider.answer(JSON.stringify({ formula: '=SUM(B1:B2)', explanation: 'All prices together.' }))
  await panel.getByRole('button', { name: 'Write a formula with AI' }).click()
  await dialog.getByLabel('Calculation').fill('the dearest')
  await press('Suggest formula')
  await dialog.getByText('All prices together.').waitFor()
  provider.answer(JSON.stringify({ formula: '=MAX(B1:B2)', explanation: 'The highest price.' }))
  await dialog.getByLabel('Calculation').fill('the highest price')
  await press('Re-suggest')
  await dialog.getByText('The highest price.').waitFor()
  expect(JSON.stringify(provider.requests.at(-1)?.body)).toContain('the highest price')
  expect(await shown(2, 1)).toBe('')
  await press('Apply')
  await expect.poll(() => shown(2, 1)).toBe('30')
  await page.keyboard.press('Control+z')
  await expect.poll(() => shown(2, 1)).toBe('')

  provider.answer(JSON.stringify({ columns: ['Item', 'Price', 'Shop'] }))
  await panel.getByRole('button', { name: 'AI fill' }).click()
  await dialog.getByLabel('Description').fill('What a studio needs')
  await press('Suggest columns')
  await dialog.getByLabel('Column 3', { exact: true }).fill('Seller')
  await press('Create 3 columns')
  provider.answer(
    JSON.stringify({
      rows: [
        ['Wheel', '900', 'Kilnhouse'],
        ['Both', '=B1*2', ''],
      ],
    }),
  )
  await press('Generate rows')
  await dialog.getByTestId('sheet-ai-rows').getByText('Kilnhouse').waitFor()
  expect(await shown(2, 0)).toBe('')
  await press('Insert 2 rows')
  await expect.poll(async () => [await shown(2, 0), await shown(2, 2), await shown(3, 1)]).toEqual(['Wheel', 'Kilnhouse', '1800'])
  await page.keyboard.press('Control+z')
  await expect.poll(async () => [await shown(2, 0), await shown(3, 0)]).toEqual(['', ''])

  provider.answer('<ul><li>Glaze costs most.</li></ul>')
  await panel.getByRole('button', { name: 'Generate' }).click()
  await panel.getByText('Glaze costs most.').waitFor()
  provider.answer('<p>42 in all.</p>')
  await panel.getByLabel('Question about your data').fill('What does it cost?')
  await panel.getByRole('button', { name: 'Send question' }).click()
  await panel.getByText('42 in all.').waitFor()
  expect(JSON.stringify(provider.requests.at(-1)?.body)).toContain('| Glaze | 30 |')
})
