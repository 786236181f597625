// Whatever text is typed into is there after the restart, though the application was quit on the last key.
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'
import { dragTo } from './rest.ts'

let application: Application
beforeAll(async () => {
  application = await startApplication()
})
afterAll(() => application.end())

const WORDS = 'typed just before the end'
const bodies: readonly { kind: string; content?: string; field: (frame: Locator) => Locator }[] = [
  { kind: 'sticky', field: (frame) => frame.locator('textarea') },
  { kind: 'note', field: (frame) => frame.locator('textarea') },
  { kind: 'markdown', field: (frame) => frame.locator('[contenteditable=true]') },
  { kind: 'page', field: (frame) => frame.locator('[contenteditable=true]') },
  { kind: 'card', field: (frame) => frame.locator('textarea') },
  {
    kind: 'field',
    content: JSON.stringify({ def: { id: 'f1', type: 'text-long', label: 'Remarks', config: {} }, value: '' }),
    field: (frame) => frame.locator('textarea'),
  },
]

async function openDeskOf(page: Page, all: readonly { kind: string; content?: string }[]): Promise<string> {
  return page.evaluate(async (made) => {
    const { api, __zvView } = window as unknown as { api: Api; __zvView: { getState(): { goTask(id: string): void } } }
    const desk = await api.nodes.create({ kind: 'task', title: 'Words' })
    for (const [index, { kind, content = '' }] of made.entries()) {
      await api.widgets.create({
        taskId: desk.id,
        kind,
        content,
        x: 20 + (index % 3) * 320,
        y: 60 + Math.floor(index / 3) * 240,
        width: 300,
        height: 220,
      })
    }
    __zvView.getState().goTask(desk.id)
    return desk.id
  }, all)
}
interface Api {
  nodes: { create(draft: object): Promise<{ id: string }> }
  widgets: { create(draft: object): Promise<{ id: string }>; listByTask(id: string): Promise<{ kind: string; content: string }[]> }
}
const contents = (page: Page, deskId: string) =>
  page.evaluate(async (id) => {
    const widgets = await (window as unknown as { api: Api }).api.widgets.listByTask(id)
    return Object.fromEntries(widgets.map(({ kind, content }) => [kind, content]))
  }, deskId)

test('the last words typed into every kind of text are there after quitting at once', async () => {
  const deskId = await openDeskOf(
    application.page,
    bodies.map(({ kind, content }) => ({ kind, content })),
  )
  for (const { kind, field } of bodies) {
    const box = field(application.page.locator(`[data-widget-kind="${kind}"]`))
    await box.click()
    await application.page.keyboard.type(WORDS)
  }
  expect(await application.stop()).toBe(0)
  application = await startApplication({ folder: application.folder })
  const kept = await contents(application.page, deskId)
  for (const { kind } of bodies) expect(kept[kind], kind).toContain(WORDS)
})

test('a marked word is dragged within its note, or onto the desk, and Undo brings it back', async () => {
  const { page } = application
  const deskId = await openDeskOf(page, [{ kind: 'note', content: 'beta alpha' }])
  const note = page.locator('[data-widget-kind="note"]')
  await note.getByText('beta alpha').last().click()
  const { x, y, width } = (await note.locator('textarea').boundingBox()) ?? { x: 0, y: 0, width: 0 }
  const word = [x + 25, y + 14] as const
  const kept = () => contents(page, deskId)
  await page.mouse.dblclick(...word)
  await dragTo(page, word, [x + width - 30, word[1]])
  await expect.poll(async () => (await kept()).note).toMatch(/alphabeta$/)
  await page.keyboard.press('Control+z')
  await expect.poll(kept).toEqual({ note: 'beta alpha' })
  await page.mouse.dblclick(...word)
  await dragTo(page, word, [x + width + 200, y + 100])
  await expect.poll(kept).toEqual({ note: 'beta alpha', sticky: 'beta' })
  await page.keyboard.press('Control+z')
  await expect.poll(kept).toEqual({ note: 'beta alpha' })
})

test('a word dragged into another field is copied, and Undo takes it out of that one only', async () => {
  const { page } = application
  await page.evaluate(`__zvView.getState().go({ kind: 'desks' })`)
  await page.getByRole('button', { name: 'New desk' }).first().click()
  const field = (label: string) => page.getByTestId('node-details').getByLabel(label)
  const [name, lines] = [field('Name'), field('Put on it')]
  await name.fill('Kiln shed')
  await lines.fill('Nails')
  const [from, to] = [await name.boundingBox(), await lines.boundingBox()]
  const word = [(from?.x ?? 0) + 20, (from?.y ?? 0) + (from?.height ?? 0) / 2] as const
  await page.mouse.dblclick(...word)
  await dragTo(page, word, [(to?.x ?? 0) + 200, (to?.y ?? 0) + 16])
  const words = async () => [await name.inputValue(), await lines.inputValue()]
  await expect.poll(words).toEqual(['Kiln shed', 'NailsKiln'])
  await page.keyboard.press('Control+z')
  await expect.poll(words).toEqual(['Kiln shed', 'Nails'])
  await page.keyboard.press('Escape')
})

test('text is saved when another desk opens, and reads formatted when one comes back', async () => {
  const { page } = application
  const deskId = await openDeskOf(page, [{ kind: 'sticky' }])
  const sticky = page.locator('[data-widget-kind="sticky"]')
  await sticky.locator('textarea').click()
  await page.keyboard.type('**Ring** Maya')
  await openDeskOf(page, [])
  await expect.poll(async () => (await contents(page, deskId)).sticky).toBe('**Ring** Maya')
  await page.evaluate(
    (id) => (window as unknown as { __zvView: { getState(): { goTask(id: string): void } } }).__zvView.getState().goTask(id),
    deskId,
  )
  expect(await sticky.locator('strong').textContent()).toBe('Ring')
})

test('all words of a note, deleted by mistake, come back with Undo', async () => {
  const { page } = application
  await openDeskOf(page, [{ kind: 'note' }])
  const field = page.locator('[data-widget-kind="note"] textarea')
  await field.click()
  await page.keyboard.type('Ring Maya')
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.press('Backspace')
  await page.keyboard.press('ControlOrMeta+z')
  expect(await field.inputValue()).toBe('Ring Maya')
})

test('figures are read as they are typed: a comma parts decimals or thousands', async () => {
  const { page } = application
  await page.evaluate(() => document.body.insertAdjacentHTML('beforeend', '<input id="figure" type="number" step="0.125">'))
  const read = async (...keys: string[]) => {
    await page.evaluate(() => {
      const field = document.querySelector<HTMLInputElement>('#figure')
      field?.blur()
      if (field) field.value = ''
      field?.focus()
    })
    for (const key of keys) await (key.length > 1 && /^[A-Z]/.test(key) ? page.keyboard.press(key) : page.keyboard.type(key))
    return page.locator('#figure').inputValue()
  }
  for (const [typed, figure] of [
    ['4,5', '4.5'],
    ['0,125', '0.125'],
    ['1,234', '1234'],
    ['1,234,567.5', '1234567.5'],
    ['1234,5', '1234.5'],
  ] as const)
    expect(await read(typed), typed).toBe(figure)
  expect(await read('1,5', 'ArrowUp')).toBe('1.625')
  expect(await read('1,5', 'Backspace', 'Backspace', '.250')).toBe('1.250')
  await page.evaluate(() => document.querySelector('#figure')?.remove())
})

test('killed in the middle of a word, while nobody pauses, it keeps all but the last moment', async () => {
  const deskId = await openDeskOf(application.page, [{ kind: 'note' }])
  await application.page.locator('[data-widget-kind="note"] textarea').click()
  const letters = 'abcdefghijklmnopqrstuvwxyz'
  await application.page.keyboard.type(letters, { delay: 100 })
  process.kill(application.pid, 'SIGKILL')
  await application.stop('SIGKILL')
  application = await startApplication({ folder: application.folder })
  const { note = '' } = await contents(application.page, deskId)
  expect(letters.startsWith(note)).toBe(true)
  expect(note.length).toBeGreaterThan(letters.length / 2)
})
