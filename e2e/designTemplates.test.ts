// Somebody who is no designer makes a flyer, a menu and a newsletter: from a template, in another look, checked, and sent to print.
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DesignBody } from '../shared/design/types.ts'
import { pdfPages, pdfText } from '../worker/documents/pdf.ts'
import { type Application, startApplication } from './application.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-templates-'))
const home = join(folder, 'home')
let application: Application
let page: Page
beforeAll(async () => {
  mkdirSync(join(home, 'Downloads'), { recursive: true })
  application = await startApplication({ folder, env: { HOME: home } })
  page = application.page
}, 120_000)
afterAll(async () => {
  await application.end()
  rmSync(folder, { recursive: true, force: true })
})

const stored = (title: string) =>
  page.evaluate(
    `api.documents.list().then(async (all) => (await api.documents.get(all.find((one) => one.title === '${title}').id)).body)`,
  ) as Promise<DesignBody>
const begin = async (template: string) => {
  // Beside an open document the names of the applications are folded away, and the start screen has a tab.
  const tab = page.getByRole('button', { name: 'OmbrixDesign' }).first()
  await ((await tab.count()) ? tab : page.getByText('Design', { exact: true }).first()).click()
  await page.getByTestId(`hub-template-${template}`).click()
  await page.getByTestId('design-stage').waitFor()
}
const exportPdf = async (name: string) => {
  await page.locator('[data-menu="file"]').click()
  await page.getByRole('menuitem', { name: 'Download' }).click()
  await page.getByRole('menuitem', { name: 'PDF document' }).click()
  const picker = page.getByTestId('file-picker')
  await picker.getByRole('textbox').last().fill(name)
  await picker.getByRole('button', { name: 'Save', exact: true }).click()
  await page.getByText(new RegExp(`^Saved .*${name}$`)).waitFor()
  return readFileSync(join(home, 'Downloads', name))
}
/** Frames lie over the words and take the press. */
const onCanvas = (words: string) => page.locator('[data-slide-canvas]').getByText(words).first()
const openWizard = () => page.getByTestId('design-rail').getByRole('button', { name: 'Lay out a text in five looks' }).click()
const lookCard = (look: string) => page.getByTestId(`design-look-${look}`)

test('a flyer keeps its layout when its words change, and passes the checks before printing', async () => {
  await begin('marketing-flyer')
  await onCanvas('Event Title').dblclick({ force: true })
  await page.getByRole('textbox', { name: 'Text', exact: true }).fill('Clay in the open')
  await page.keyboard.press('Escape')
  await page.getByTestId('design-rail-panel-preflight').click()
  await page.getByTestId('design-preflight').getByText('Ready to print').waitFor()
  const pdf = await exportPdf('flyer.pdf')
  expect(await pdfText(pdf)).toContain('Clay in the open')
})

test('a newsletter is laid out in each of five looks, and back again', async () => {
  await begin('publication-newsletter')
  const before = await stored('Newsletter')
  for (const look of ['editorial', 'report', 'magazine', 'booklet', 'newsletter']) {
    await openWizard()
    await lookCard(look)
      .getByText(/\d pages? ·/)
      .waitFor()
    await lookCard(look).click()
    await page.getByRole('button', { name: 'Lay it out' }).click()
    await expect.poll(async () => (await stored('Newsletter')).layoutStyleId).toBe(look)
  }
  const made = await stored('Newsletter')
  const pdf = await exportPdf('newsletter.pdf')
  expect(await pdfPages(pdf)).toHaveLength(made.pages.length)
  expect((await pdfText(pdf)).replace(/\s+/g, ' ')).toContain('The garden has a second gate')
  await page.getByTestId('design-stage').focus()
  for (let step = 0; step < 5; step++) await page.keyboard.press('Control+z')
  await expect.poll(async () => (await stored('Newsletter')).pages.length).toBe(before.pages.length)
})

test('a menu is written on where it stands', async () => {
  await begin('publication-menu')
  await onCanvas('Tomato soup').dblclick({ force: true })
  await page.getByTestId('design-caret').waitFor()
  await page.keyboard.press('End')
  await page.keyboard.type('.50')
  await page.keyboard.press('Escape')
  await expect.poll(async () => JSON.stringify((await stored('Menu')).stories)).toContain('Tomato soup  ·  6.50')
  expect(await pdfPages(await exportPdf('menu.pdf'))).toHaveLength(1)
})

test('a business card is as large on paper as cards are', async () => {
  await begin('marketing-card')
  expect(await pdfPages(await exportPdf('card.pdf'))).toEqual([{ width: 252, height: 144 }])
})
