// Words typed into a note are found from anywhere moments later and after a restart, until its desk is in the trash.
import { strToU8, zipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

interface Exposed {
  api: {
    nodes: { create(draft: object): Promise<{ id: string }>; delete(id: string): Promise<unknown> }
    widgets: { create(draft: object): Promise<{ id: string }> }
    timeBlocks: { create(draft: object): Promise<unknown> }
    files: { ingestBuffer(file: { buffer: Uint8Array; originalName: string }): Promise<unknown> }
  }
  __zvView: { getState(): { goTask(id: string): void; goHome(): void; view: { kind: string; taskId?: string } } }
}
let application: Application
beforeAll(async () => {
  application = await startApplication()
}, 120_000)
afterAll(() => application.end())

/** Whether the palette shows the text for the words, typed anew. */
async function finds(page: Page, words: string, text: string): Promise<boolean> {
  const palette = page.getByTestId('command-palette')
  if (!(await palette.isVisible())) await page.keyboard.press('Control+k')
  await palette.getByRole('combobox').fill('')
  await palette.getByRole('combobox').fill(words)
  const results = palette.getByRole('listbox').filter({ hasText: text })
  return results.waitFor({ timeout: 5000 }).then(
    () => true,
    () => false,
  )
}

test('a note is found by its words', async () => {
  let { page } = application
  const desk = await page.evaluate(async () => {
    const { api, __zvView } = window as unknown as Exposed
    const { id } = await api.nodes.create({ kind: 'task', title: 'Studio' })
    await api.widgets.create({ taskId: id, kind: 'note', content: '', x: 20, y: 60, width: 300, height: 220 })
    __zvView.getState().goTask(id)
    return id
  })
  await page.locator('[data-widget-kind=note] textarea').click()
  await page.keyboard.type('Ask Björn about the Glasurofen')
  await page.keyboard.press('Escape')
  await page.evaluate(() => (window as unknown as Exposed).__zvView.getState().goHome())
  const note = 'Ask Björn about the Glasurofen'
  for (const words of ['bjorn', 'glasuro', 'ofen']) await expect.poll(() => finds(page, words, note)).toBe(true)

  await application.stop()
  application = await startApplication({ folder: application.folder })
  page = application.page
  await expect.poll(() => finds(page, 'glasur', note)).toBe(true)
  await page.keyboard.press('Enter')
  await expect.poll(() => page.evaluate(() => (window as unknown as Exposed).__zvView.getState().view)).toMatchObject({ taskId: desk })

  await page.evaluate((id) => (window as unknown as Exposed).api.nodes.delete(id), desk)
  await expect.poll(() => finds(page, 'glasur', 'Björn')).toBe(false)
})

test('a Word document is found by what it says', async () => {
  const { page } = application
  const file = zipSync({ 'word/document.xml': strToU8('<w:p><w:r><w:t>Terracotta needs a slow cooling</w:t></w:r></w:p>') })
  await page.evaluate(
    (bytes) => (window as unknown as Exposed).api.files.ingestBuffer({ buffer: new Uint8Array(bytes), originalName: 'Advice.docx' }),
    [...file],
  )
  await expect.poll(() => finds(page, 'terracotta', 'Terracotta needs a slow cooling')).toBe(true)
})

test('an evening is found and seen, also when it is looked for again', async () => {
  const { page } = application
  await page.evaluate(async () => {
    const startMs = new Date().setHours(24 * 50 + 21, 0, 0, 0)
    await (window as unknown as Exposed).api.timeBlocks.create({ title: 'Quiz with Tanja', startMs, durationMin: 90 })
  })
  const quiz = page.getByText('Quiz with Tanja').first()
  const isSeen = () =>
    quiz.evaluate((element) => {
      const { left, top } = element.getBoundingClientRect()
      return element.contains(document.elementFromPoint(left + 3, top + 3))
    })
  const look = async () => {
    await expect.poll(() => finds(page, 'tanja quiz', 'Quiz with Tanja')).toBe(true)
    await page.keyboard.press('Enter')
    await page.getByTestId('command-palette').waitFor({ state: 'hidden' })
  }
  await look()
  await expect.poll(isSeen).toBe(true)
  await page.getByRole('button', { name: 'Today', exact: true }).click()
  await quiz.waitFor({ state: 'detached' })
  await look()
  await expect.poll(isSeen).toBe(true)

  // A site that covers the screen makes room for what is found.
  await page.keyboard.press('Control+k')
  await page.getByTestId('command-palette').getByRole('combobox').fill('http://127.0.0.1:9/')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Back to the side panel (Esc)' }).waitFor()
  await look()
  await page.getByRole('button', { name: 'Full screen', exact: true }).waitFor()
})
