// Whatever AI does with the words of a document: the instruction can be changed, the result is shown first, it goes where it belongs, and
// one Undo takes it back.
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

const OLD = ['Tea is served at noon.', 'Bring a cake.']
const paragraphs = () => application.page.getByTestId('doc-text').locator('> *').allInnerTexts()

let opened = 0
async function openText() {
  // The one before it looks the same, and may still be there for a moment: whoever marks words in that one has marked none here.
  const title = `Tea ${++opened}`
  const content = OLD.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] }))
  const draft = JSON.stringify({ docType: 'doc', title, body: { type: 'doc', content } })
  await application.page.evaluate(`api.documents.create(${draft}).then(({ id }) => __zvView.getState().goDocument(id))`)
  await expect.poll(() => application.page.getByTestId('document-title').inputValue()).toBe(title)
  await expect.poll(paragraphs).toEqual(OLD)
}
const button = (name: string) => application.page.getByRole('button', { name, exact: true })
const inPane = (name: string) => application.page.getByTestId('doc-assist').getByRole('button', { name, exact: true })
const command = async (name: string) => {
  await application.page.keyboard.press('Control+k')
  await application.page.keyboard.type(name)
  await application.page.getByRole('option', { name }).first().click()
}
const translate = async () => {
  await inPane('Translate').first().click()
  await application.page.getByRole('textbox', { name: 'Language' }).fill('German')
  await application.page.keyboard.press('Enter')
}

const rewritten = ['Tea: noon.', 'Bring a cake.']
const added = ['Tea is served at noon.', 'Tea: noon.', 'Bring a cake.']
test.each<[name: string, isMarked: boolean, ask: () => Promise<unknown>, result: string[]]>([
  ['the pane improves what is marked', true, () => inPane('Improve writing').click(), rewritten],
  ['the pane makes it shorter', true, () => inPane('Make shorter').click(), rewritten],
  ['the pane mends its grammar', true, () => inPane('Fix grammar').click(), rewritten],
  ['the pane takes any instruction', true, () => inPane('More').click(), rewritten],
  ['the tools below marked words', true, () => button('Rewrite with AI').click(), rewritten],
  ['the command to rewrite', true, () => command('Rewrite selection with AI'), rewritten],
  ['the pane translates', false, translate, added],
  ['the pane summarises', false, () => inPane('Summarize this document').click(), added],
  ['the pane drafts', false, () => inPane('More').click(), added],
  ['the command to draft', false, () => command('Draft with AI'), added],
])('%s', async (_, isMarked, ask, result) => {
  if (!keyring) return console.warn('No keyring is installed here, so no key can be kept to ask with.')
  const { page } = application
  await page.evaluate(`api.settings.saveAnthropicKey('made-up-key-7a3f')`)
  await openText()
  if (!(await page.getByTestId('doc-assist').isVisible())) await page.getByRole('tab', { name: 'OmbrixAssist' }).click()
  await page.getByTestId('doc-assist').waitFor()
  // Behind its words, or all of them.
  await page
    .getByTestId('doc-text')
    .locator('p')
    .first()
    .click({ clickCount: isMarked ? 3 : 1 })
  if (isMarked) await page.getByTestId('doc-selection-tools').waitFor()
  provider.answer('Tea: noon.')
  await ask()
  const dialog = page.getByTestId('ai-assist')
  await dialog.getByLabel('Instruction').fill('As short as can be')
  await dialog.getByRole('button', { name: /^(?:Run|Regenerate)$/ }).click()
  // Some ask at once, before the instruction was changed.
  await expect.poll(() => JSON.stringify(provider.requests.at(-1)?.body)).toContain('As short as can be')
  await expect.poll(() => page.getByTestId('ai-assist-result').innerText()).toBe('Tea: noon.')
  if (isMarked) expect(await dialog.getByText('Tea is served at noon.').count()).toBe(1)
  expect(await paragraphs()).toEqual(OLD)
  await dialog.getByRole('button', { name: 'Apply' }).click()
  await expect.poll(paragraphs).toEqual(result)
  // The keyboard comes back to the text as the dialog goes.
  await expect.poll(() => page.getByTestId('doc-text').evaluate((text) => text.contains(document.activeElement))).toBe(true)
  await dialog.waitFor({ state: 'detached' })
  await page.keyboard.press('Control+z')
  await expect.poll(paragraphs).toEqual(OLD)
})
