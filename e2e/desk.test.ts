// A desk made by hand, by keys and by pasting; every step can be undone, and all of it is there after a restart.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

interface Widget {
  kind: string
  title: string
  content: string
  x: number
  y: number
}
interface Exposed {
  api: { nodes: { create(draft: object): Promise<{ id: string }> }; widgets: { listByTask(id: string): Promise<Widget[]> } }
  __zvView: { getState(): { goTask(id: string): void } }
  __zvUndo: { getState(): { busy: boolean } }
  __zvDeskViews: { getState(): { set(id: string, mode: string): void } }
  __zvWidgets: { getState(): { widgets: Widget[]; layoutHydratedFor: string | null; dockInset: number } }
}

let application: Application
let page: Page
let desk: string
beforeAll(async () => {
  application = await startApplication()
  page = application.page
}, 120_000)
afterAll(() => application.end())

const shown = () => page.evaluate(() => (window as unknown as Exposed).__zvWidgets.getState().widgets)
const kinds = async () => (await shown()).map(({ kind }) => kind)
const stored = (id: string) => page.evaluate((deskId) => (window as unknown as Exposed).api.widgets.listByTask(deskId), id)
const press = (key: string) => page.keyboard.press(key)
/** While one step is undone, further keys are dropped. */
async function step(key: 'Control+z' | 'Control+Shift+z') {
  await expect.poll(() => page.evaluate(() => (window as unknown as Exposed).__zvUndo.getState().busy)).toBe(false)
  await press(key)
}

async function copy(forms: Record<string, string>) {
  await page.evaluate(async (given) => {
    const blobs = Object.entries(given).map(([type, text]) => [type, new Blob([text], { type })])
    await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))])
  }, forms)
}

async function openNewDesk() {
  desk = await page.evaluate(async () => {
    const { api, __zvView } = window as unknown as Exposed
    const { id } = await api.nodes.create({ kind: 'task', title: 'Studio' })
    __zvView.getState().goTask(id)
    return id
  })
  await expect.poll(() => page.evaluate(() => (window as unknown as Exposed).__zvWidgets.getState().layoutHydratedFor)).toBe(desk)
}

test('a desk is made by mouse, keys and pasting, and each step goes with one Undo', async () => {
  await openNewDesk()
  const canvas = await page.getByTestId('desk-canvas').boundingBox()
  const middle = { x: (canvas?.x ?? 0) + (canvas?.width ?? 0) * 0.6, y: (canvas?.y ?? 0) + 160 }

  // Right beside the sidebar, which would cover half of what is put there.
  const inset = await page.evaluate(() => (window as unknown as Exposed).__zvWidgets.getState().dockInset)
  await page.mouse.click((canvas?.x ?? 0) + inset + 30, middle.y, { button: 'right' })
  await page.getByTestId('canvas-ctx-add-object').hover()
  await page.getByRole('menuitem', { name: 'Notes' }).hover()
  await page.getByTestId('canvas-ctx-add-sticky').click()
  await page.locator('[data-widget-kind=sticky] textarea').waitFor()
  await expect.poll(async () => (await page.locator('[data-widget-kind=sticky]').boundingBox())?.x).toBeGreaterThan(inset)
  await page.keyboard.type('Ring Maya')
  await press('Escape')
  await page.mouse.click(middle.x, middle.y + 500)
  // Typed on before there is a field, the words are no further commands.
  await page.keyboard.type('nDoors at 11')
  await expect.poll(() => page.locator('[data-widget-kind=note] textarea').inputValue()).toBe('Doors at 11')
  expect(await kinds()).toEqual(['sticky', 'note'])
  await page.mouse.click(middle.x, middle.y + 500)

  await copy({ 'text/plain': 'Name\tCost\nClay\t640' })
  await press('Control+v')
  await expect.poll(kinds).toEqual(['sticky', 'note', 'table'])
  await copy({ 'text/plain': 'Just\nwords' })
  await press('Control+v')
  await expect.poll(async () => (await shown()).at(-1)?.content).toBe('Just\nwords')

  await press('Control+a')
  await press('Control+c')
  await press('Control+v')
  await expect.poll(async () => (await shown()).length).toBe(8)
  // What was written in the note is a step of its own, before the note goes.
  const words = async () => [(await shown()).length, (await shown())[1]?.content]
  for (const left of [4, 3, 2]) {
    await step('Control+z')
    await expect.poll(words).toEqual([left, 'Doors at 11'])
  }
  await step('Control+z')
  await expect.poll(words).toEqual([2, ''])
  await step('Control+z')
  await expect.poll(words).toEqual([1, undefined])
  await step('Control+Shift+z')
  await expect.poll(words).toEqual([2, ''])
  for (const back of [2, 3, 4]) {
    await step('Control+Shift+z')
    await expect.poll(words).toEqual([back, 'Doors at 11'])
  }
})

test('tidying up and what is removed come back, also after a restart', async () => {
  const places = async () => (await shown()).map(({ kind, x, y }) => `${kind} ${x} ${y}`).sort()
  const before = await places()
  await page.getByTestId('desk-tidy').click()
  await expect.poll(places).not.toEqual(before)
  const tidy = await places()
  await step('Control+z')
  await expect.poll(places).toEqual(before)
  await step('Control+Shift+z')
  await expect.poll(places).toEqual(tidy)

  await page.locator('[data-widget-kind=table] [data-widget-header]').click({ button: 'right' })
  await page.getByTestId('ctx-core-move-to-trash').click()
  await expect.poll(async () => (await shown()).length).toBe(3)
  await page.getByTestId('undo-toast-undo').click()
  await expect.poll(async () => (await shown()).length).toBe(4)

  const all = (await stored(desk)).map(({ kind, content }) => [kind, content])
  await application.stop()
  application = await startApplication({ folder: application.folder })
  page = application.page
  await expect.poll(kinds).toHaveLength(4)
  expect((await stored(desk)).map(({ kind, content }) => [kind, content])).toEqual(all)
})

test('who clicks a widget that is still waking and writes at once writes into it', async () => {
  const filled = JSON.stringify({ title: 'Card', body: 'Clay' })
  for (const [kind, content, clicks, written] of [
    ['sticky', '', 1, 'two tents'],
    ['note', '', 1, 'two tents'],
    ['card', filled, 1, 'Claytwo tents'],
    ['task-list', '', 1, 'two tents'],
    // Writing on a chosen cell takes the place of what it held; a double click adds to it.
    ['table', 'Clay', 1, 'two tents'],
    ['table', 'Clay', 2, 'Claytwo tents'],
  ] as const) {
    const canvas = await page.getByTestId('desk-canvas').boundingBox()
    await page.mouse.move(canvas?.x ?? 0, (canvas?.y ?? 0) + 5)
    // The press and the first keys come in the very moment in which only the picture of the widget is there.
    const id = (await page.evaluate(`(async () => {
      const { id: taskId } = await api.nodes.create({ kind: 'task', title: 'Waking' })
      await __zvNodes.getState().refresh()
      let content = ${JSON.stringify(content)}
      if (${kind === 'table'}) {
        const columns = ['a', 'b'].map((id) => ({ id, type: 'text-short', label: id, config: {} }))
        const table = await api.tables.create({ taskId, title: 'Clay', schema: { columns } })
        await api.tables.change(table.id, { create: ['1', '2', '3'].map((id) => ({ id: table.id + id, cells: { a: content, b: content } })) })
        content = table.id
      }
      const { id } = await api.widgets.create({ taskId, kind: '${kind}', content, title: '', x: 20, y: 100, width: 360, height: 260 })
      __zvView.getState().goTask(taskId)
      const find = () => document.querySelector('[data-widget-id="' + id + '"] [data-widget-body]')
      while (!find()) await new Promise(requestAnimationFrame)
      const { x, y } = find().getBoundingClientRect()
      const at = { clientX: x + 60, clientY: y + 14 + ${kind === 'table' ? 31 : 0}, bubbles: true, cancelable: true }
      const hit = document.elementFromPoint(at.clientX, at.clientY)
      for (let click = 0; click < ${clicks}; click++) for (const type of ['pointerdown', 'pointerup']) hit.dispatchEvent(new PointerEvent(type, at))
      for (const key of 'two') document.activeElement.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
      return id
    })()`)) as string
    await page.keyboard.type(' tents')
    const field = page.locator(`[data-widget-id="${id}"] :is(textarea, [data-cell-editor] input, label > input):focus`)
    await expect.poll(() => field.inputValue()).toBe(written)
    expect(await kinds()).toEqual([kind])
  }
})

test('a chosen cell takes words that come without keys, from an emoji panel or an input method', async () => {
  // From the cell that was written in last to the one below it.
  await press('Enter')
  await page.keyboard.insertText('🎉')
  await page.keyboard.type(' party')
  await expect.poll(() => page.locator('[data-cell-editor] input').inputValue()).toBe('🎉 party')
  await press('Enter')
  const input = await page.context().newCDPSession(page)
  await input.send('Input.imeSetComposition', { text: 'かな', selectionStart: 2, selectionEnd: 2 })
  await input.send('Input.insertText', { text: '仮名' })
  await expect.poll(() => page.locator('[data-cell-editor] input').inputValue()).toBe('仮名')
})

test('what is typed right after adding something stands in it, from wherever it was added', async () => {
  await openNewDesk()
  const written = () => page.evaluate(() => (document.activeElement as HTMLTextAreaElement).value)
  const addByPalette = async (words: string, kind = 'Sticky') => {
    await press('Control+k')
    await page.keyboard.type(`Add ${kind}`)
    await page.getByRole('option', { name: `Add ${kind}` }).waitFor()
    await press('Enter')
    await page.keyboard.type(words)
    if (kind === 'Sticky') await expect.poll(written).toBe(words)
  }
  await addByPalette('Signs and nails')
  await addByPalette('Not into the first')
  await page.getByRole('button', { name: 'Home', exact: true }).click()
  await addByPalette('Ask Maya')
  await page.evaluate((id) => (window as unknown as Exposed).__zvDeskViews.getState().set(id, 'list'), desk)
  await addByPalette('Ten chairs')
  const words = ['Signs and nails', 'Not into the first', 'Ask Maya', 'Ten chairs'].sort()
  await expect.poll(async () => (await stored(desk)).map(({ content }) => content).sort()).toEqual(words)

  // A section has no text of its own: its name is asked for.
  await page.evaluate((id) => (window as unknown as Exposed).__zvDeskViews.getState().set(id, 'canvas'), desk)
  await press('Control+k')
  await page.keyboard.type('Add Section')
  await page.getByRole('option', { name: 'Add Section' }).waitFor()
  await press('Enter')
  await page.keyboard.type('Notes')
  await press('Enter')
  await page.locator('[data-widget-kind="section"]', { hasText: 'Notes' }).waitFor()
  expect(await stored(desk)).toHaveLength(words.length + 1)

  // Nor has a chart, and its letters must not be commands. A document has one, though it is asked first which one it is to be.
  await addByPalette('Sorts of grain', 'Chart')
  await page.locator('[data-widget-kind="chart"] input[aria-label="Name"]').waitFor()
  await press('Enter')
  await addByPalette('Dear tenants', 'Document')
  // Its words have the menu that words have everywhere.
  await page.locator('[data-widget-kind="doc"]').getByText('Dear tenants').click({ button: 'right' })
  await page.getByRole('menuitem', { name: /^Select all/ }).waitFor()
  await press('Escape')
  await press('Escape')
  const [chart, ...others] = (await stored(desk)).slice(words.length + 1)
  expect([chart?.title, ...others.map(({ kind }) => kind)]).toEqual(['Sorts of grain', 'doc'])

  // A document that is begun there opens in place of the desk. The text written in before gets none of its words.
  await addByPalette('Back to the desk')
  await press('Control+k')
  await page.keyboard.type('New document')
  await page.getByRole('option', { name: 'New document' }).waitFor()
  await press('Enter')
  await page.keyboard.type('Dear neighbours')
  await page.getByTestId('doc-text').filter({ hasText: 'Dear neighbours' }).waitFor()
  expect((await stored(desk)).at(-1)?.content).toBe('Back to the desk')
})

test('a copied note comes back as another one, not as words in the first, and one made beside it takes every letter', async () => {
  await openNewDesk()
  // After a press a letter is no longer the next one of a word.
  await page.getByTestId('desk-canvas').click({ position: { x: 300, y: 500 } })
  await press('s')
  await page.keyboard.type('Krebs cycle')
  const contents = async () => (await stored(desk)).map(({ content }) => content)
  await expect.poll(contents).toEqual(['Krebs cycle'])
  await press('Escape')
  await press('Control+c')
  await page.getByText('Copied “Krebs cycle”').waitFor()
  await press('Control+v')
  await expect.poll(contents).toEqual(['Krebs cycle', 'Krebs cycle'])
  await page.locator('[data-widget-kind="sticky"]').first().click({ button: 'right' })
  for (const name of ['More actions', 'New beside this']) await page.getByRole('menuitem', { name }).click()
  await page.getByRole('menu').last().getByRole('menuitem', { name: 'Note', exact: true }).click()
  await page.keyboard.type('Watt')
  await expect.poll(contents).toEqual(['Krebs cycle', 'Krebs cycle', 'Watt'])
  // Pressed twice below its words, none of them is marked and written over.
  await press('Escape')
  await page.locator('[data-widget-kind="note"]').dblclick({ position: { x: 150, y: 200 } })
  await page.keyboard.type(' and volt')
  await expect.poll(contents).toEqual(['Krebs cycle', 'Krebs cycle', 'Watt and volt'])
})
