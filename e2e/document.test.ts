// A document is begun from the sidebar, written, closed and found again exactly, also after the application was quit on the last key.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let application: Application
let page: Page
beforeAll(async () => {
  application = await startApplication()
  page = application.page
})
afterAll(() => application.end())

const text = () => page.getByTestId('doc-text')
const state = () => page.getByTestId('document-state').textContent()
const written = () =>
  page.evaluate(async () => {
    const { api } = window as unknown as { api: Api }
    const [meta] = await api.documents.list()
    return meta ? (await api.documents.get(meta.id))?.body : null
  })
interface Api {
  documents: { list(): Promise<{ id: string }[]>; get(id: string): Promise<{ body: Node } | null> }
}
interface Node {
  type: string
  text?: string
  attrs?: Record<string, unknown>
  marks?: { type: string }[]
  content?: Node[]
}
/** "heading2(Day)" */
const outline = (node: Node): string => {
  const name = `${node.type}${node.attrs?.level ?? ''}${(node.marks ?? []).map(({ type }) => `+${type}`).join('')}`
  return node.text === undefined ? `${name}(${(node.content ?? []).map(outline).join(' ')})` : `${name}:${node.text}`
}

test('a new user writes with headings, lists, a table and a picture, and finds it all again', async () => {
  await page.getByRole('button', { name: 'OmbrixWrite' }).first().click()
  await page.getByTestId('documents-new-doc').click()
  await text().waitFor()
  const { keyboard } = page
  // A new document takes the first key at once.
  await expect.poll(() => text().evaluate((element) => element === document.activeElement)).toBe(true)
  await keyboard.type('## The day')
  await keyboard.press('Enter')
  await keyboard.type('Bring ')
  await keyboard.press('Control+b')
  await keyboard.type('clay')
  await keyboard.press('Control+b')
  await keyboard.press('Enter')
  await keyboard.type('- one')
  await keyboard.press('Enter')
  await keyboard.type('two')
  await keyboard.press('Enter')
  await keyboard.press('Enter')
  await keyboard.type('/table')
  await page.getByRole('option', { name: 'Table' }).waitFor()
  await keyboard.press('Enter')
  await keyboard.type('Name')

  const choosing = page.waitForEvent('filechooser')
  await text().locator('p').first().click()
  await page.getByTestId('doc-rail-image').click()
  const png = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
  await (await choosing).setFiles({ name: 'Cup.png', mimeType: 'image/png', buffer: Buffer.from(png, 'base64') })
  await text().locator('img').waitFor()
  await expect.poll(state).toBe('Saved')

  await page.getByTestId('document-back').click()
  await page.getByTestId('doc-recent-card').getByRole('button').first().click()
  await text().locator('table').waitFor()
  expect(await text().locator('h2').textContent()).toBe('The day')
  expect(
    await text()
      .locator('img')
      .evaluate((picture: HTMLImageElement) => picture.decode().then(() => picture.naturalWidth)),
  ).toBe(1)
  const body = outline((await written()) as Node)
  expect(body).toContain('heading2(text:The day) paragraph(text:Bring  text+bold:clay)')
  expect(body).toContain(
    'bulletList(listItem(paragraph(text:one)) listItem(paragraph(text:two))) table(tableRow(tableHeader(paragraph(text:Name))',
  )
})

test('text typed just before the application was quit is there after the restart', async () => {
  await text().locator('h2').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' and the evening')
  const { folder } = application
  await application.stop()
  application = await startApplication({ folder })
  page = application.page
  await text().locator('h2').waitFor()
  expect(await text().locator('h2').textContent()).toBe('The day and the evening')
})

test('a long text is pasted while the window goes on, ends with the caret, and is one step', async () => {
  await page.evaluate(`api.documents.create({ docType: 'doc', title: 'Pasted' }).then(({ id }) => __zvView.getState().goDocument(id))`)
  await text().locator('p.is-editor-empty').waitFor()
  await text().click()
  await page.keyboard.type('Before')
  await page.keyboard.press('Enter')
  const paste = () =>
    text().evaluate((field) => {
      const part = '## Firing\n\nSome **bold** words.\n\n- one\n- two\n\n| Name | Cost |\n|---|---|\n| Ann | 12 |\n\n'
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', `${part.repeat(1500)}The very end`)
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
      return new Promise<number>((done) => requestAnimationFrame(() => done(field.querySelectorAll('h2').length)))
    })
  const seen = await paste()
  // Its first part is there with the next picture, all of it a little later.
  expect(seen).toBeGreaterThan(0)
  expect(seen).toBeLessThan(1500)
  await expect
    .poll(() => text().evaluate((field) => [field.querySelectorAll('h2').length, field.querySelectorAll('table').length]))
    .toEqual([1500, 1500])
  await page.keyboard.press('!')
  const end = text().getByText('The very end!')
  await end.waitFor()
  expect(await end.evaluate((line) => line.getBoundingClientRect().top < innerHeight)).toBe(true)
  await page.keyboard.press('Control+z')
  await text().getByText('The very end', { exact: true }).waitFor()
  await page.keyboard.press('Control+z')
  const all = () => text().evaluate((field) => field.textContent ?? '')
  await expect.poll(all).toBe('Before')

  // Whoever types on at once writes behind all of it, and whoever takes it back at once gets all of it again.
  await paste()
  await page.keyboard.press('!')
  await end.waitFor()
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await expect.poll(all).toBe('Before')
  await paste()
  await page.keyboard.press('Control+z')
  await expect.poll(all).toBe('Before')
  await page.keyboard.press('Control+y')
  await expect.poll(async () => (await all()).endsWith('The very end')).toBe(true)
  await page.keyboard.press('Control+z')
})

test('whatever a text is made of, no line of it stands in a margin or between two pages', async () => {
  await page.evaluate(`(async () => {
    const p = (words) => ({ type: 'paragraph', content: [{ type: 'text', text: words }] })
    const many = (make) => Array.from({ length: 60 }, (_, index) => make(index))
    const cell = (type, words) => ({ type, content: [p(words)] })
    const content = [
      p('A paragraph of many words. '.repeat(400)),
      { type: 'bulletList', content: [{ type: 'listItem', content: many((index) => p('In one item ' + index)) }] },
      { type: 'taskList', content: many((index) => ({ type: 'taskItem', attrs: { checked: false }, content: [p('Task ' + index)] })) },
      { type: 'codeBlock', content: [{ type: 'text', text: many((index) => 'line ' + index).join('\\n') }] },
      { type: 'table', attrs: { headerRepeat: true }, content: many((index) => ({
        type: 'tableRow', content: [cell(index ? 'tableCell' : 'tableHeader', 'Row ' + index)] })) },
      p('The end'),
    ]
    const { id } = await api.documents.create({ docType: 'doc', title: 'Pages', body: { type: 'doc', content } })
    __zvView.getState().goDocument(id)
  })()`)
  await page.getByText('The end', { exact: true }).waitFor()
  const outside = () =>
    text().evaluate((root) => {
      const sheets = [...document.querySelectorAll('[data-testid=doc-canvas] [aria-hidden=true] > div')]
        .map((sheet) => sheet.getBoundingClientRect())
        .filter(({ height }) => height > 900)
      const range = document.createRange()
      const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
      let count = sheets.length > 8 ? 0 : Number.POSITIVE_INFINITY
      while (walker.nextNode()) {
        range.selectNodeContents(walker.currentNode)
        for (const { top, bottom } of range.getClientRects())
          if (!sheets.some((sheet) => top >= sheet.top + 90 && bottom <= sheet.bottom - 90)) count++
      }
      return count
    })
  await expect.poll(outside).toBe(0)
})

test('a picture that does not fit on the rest of a page stands on the next, as soon as it is inserted', async () => {
  await page.evaluate(`(async () => {
    const content = Array.from({ length: 18 }, (_, index) => ({ type: 'paragraph', content: [{ type: 'text', text: 'Stop ' + index }] }))
    const { id } = await api.documents.create({ docType: 'doc', title: 'Pictures', body: { type: 'doc', content } })
    __zvView.getState().goDocument(id)
  })()`)
  const last = page.getByText('Stop 17', { exact: true })
  const png = (await page.evaluate(`(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 800 })
    canvas.getContext('2d').fillRect(0, 0, 1200, 800)
    return canvas.toDataURL().split(',')[1]
  })()`)) as string
  const outside = () =>
    text().evaluate((root) => {
      const sheets = [...document.querySelectorAll('[data-testid=doc-canvas] [aria-hidden=true] > div')]
        .map((sheet) => sheet.getBoundingClientRect())
        .filter(({ height }) => height > 900)
      const pictures = [...root.querySelectorAll('figure img')].map((picture) => picture.getBoundingClientRect())
      return pictures.filter(({ top, bottom }) => !sheets.some((sheet) => top >= sheet.top + 90 && bottom <= sheet.bottom - 90)).length
    })
  for (let count = 1; count <= 4; count++) {
    await last.click()
    await page.keyboard.press('End')
    const choosing = page.waitForEvent('filechooser')
    await page.getByTestId('doc-rail-image').click()
    await (await choosing).setFiles({ name: `Castle ${count}.png`, mimeType: 'image/png', buffer: Buffer.from(png, 'base64') })
    await expect.poll(() => text().locator('figure img').count()).toBe(count)
    await expect.poll(outside).toBe(0)
  }
})

test('a text of hundreds of paragraphs stands on its pages wherever one looks, and after a change at its start', async () => {
  await page.evaluate(`(async () => {
    const p = (words) => ({ type: 'paragraph', content: [{ type: 'text', text: words }] })
    const many = (make) => Array.from({ length: 7 }, (_, index) => make(index))
    // What has padding, or a page's end between its parts, keeps its height too while it is out of sight.
    const others = [
      { type: 'codeBlock', content: [{ type: 'text', text: many((line) => 'line ' + line).join('\\n') }] },
      { type: 'bulletList', content: many((item) => ({ type: 'listItem', content: [p('Item ' + item)] })) },
      { type: 'table', content: many((row) => ({ type: 'tableRow', content: [{ type: 'tableCell', content: [p('Row ' + row)] }] })) },
      { type: 'heading', attrs: { level: 1 }, content: [{ type: 'text', text: 'A part' }] },
    ]
    const content = Array.from({ length: 700 }, (_, index) =>
      (index % 5 === 2 && others[(index - 2) / 5 % 4]) || p(index + ' A paragraph of several lines. '.repeat(1 + index % 13)))
    const { id } = await api.documents.create({ docType: 'doc', title: 'Long', body: { type: 'doc', content } })
    __zvView.getState().goDocument(id)
  })()`)
  await page.getByText('699 A paragraph').first().waitFor({ state: 'attached' })
  // While its pages are being found, about as many are guessed as there will be: the scroll bar would shrink, and the window with it.
  const guessed = await page.evaluate(`new Promise((done) => {
    const canvas = document.querySelector('[data-testid=doc-canvas]')
    const most = { height: 0 }
    const look = () => {
      const sheets = [...canvas.querySelectorAll('[aria-hidden=true] > div')].filter(({ offsetHeight }) => offsetHeight > 900).length
      most.height = Math.max(most.height, canvas.scrollHeight)
      const isWhole = sheets > 20 && sheets === canvas.querySelectorAll('.zv-page-spacer').length + 1
      if (isWhole) done(most.height / canvas.scrollHeight)
      else requestAnimationFrame(look)
    }
    look()
  })`)
  expect(guessed).toBeLessThan(1.5)
  /** Of the lines in sight, those in a margin or between two pages; -1 while there are no pages. */
  const outside = (place: number) =>
    page.evaluate(`(async () => {
      const scroller = document.querySelector('[data-testid=doc-canvas]')
      scroller.scrollTop = ${place} * scroller.scrollHeight
      await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))
      const sheets = [...scroller.querySelectorAll('[aria-hidden=true] > div')]
        .map((sheet) => sheet.getBoundingClientRect()).filter(({ height }) => height > 900)
      const view = scroller.getBoundingClientRect()
      const range = document.createRange()
      let seen = 0, wrong = 0
      for (const paragraph of scroller.querySelectorAll('.ProseMirror > p')) {
        const { top, bottom } = paragraph.getBoundingClientRect()
        if (bottom < view.top || top > view.bottom) continue
        range.selectNodeContents(paragraph)
        for (const line of range.getClientRects()) {
          if (line.height > 40) continue
          seen++
          if (!sheets.some((sheet) => line.top >= sheet.top + 90 && line.bottom <= sheet.bottom - 90)) wrong++
        }
      }
      return seen && sheets.length > 20 ? wrong : -1
    })()`)
  for (const place of [0, 0.98, 0.5]) await expect.poll(() => outside(place)).toBe(0)
  // Who only reads has no caret, and finds the page again all the same.
  const place = () => page.evaluate<number>(`document.querySelector('[data-testid=doc-canvas]')?.scrollTop ?? 0`)
  const read = await place()
  const opened = await page.evaluate('__zvView.getState().view.documentId')
  await page.evaluate('__zvView.getState().goHome()')
  await text().waitFor({ state: 'detached' })
  await page.evaluate(`__zvView.getState().goDocument('${opened}')`)
  await expect.poll(place).toBe(read)
  await expect.poll(() => outside(0)).toBe(0)
  await text().locator('p').first().click()
  await page.keyboard.press('Home')
  for (let line = 0; line < 5; line++) await page.keyboard.press('Enter')
  await page.keyboard.press('ArrowUp')
  // As fast as somebody who types on at once.
  for (let line = 0; line < 12; line++) await Promise.all([page.keyboard.press('Enter'), page.keyboard.type('One word')])
  await expect.poll(() => text().getByText('One word', { exact: true }).count()).toBe(12)
  for (const place of [0, 0.5, 0.98]) await expect.poll(() => outside(place)).toBe(0)
  await expect.poll(() => outside(0)).toBe(0)
  await page.keyboard.press('Control+End')
  await page.keyboard.type('The end')
  await expect.poll(() => text().evaluate((field) => field.lastElementChild?.textContent?.endsWith('lines. The end'))).toBe(true)
  await page.keyboard.press('Control+f')
  await page.getByTestId('doc-find').getByLabel('Find', { exact: true }).fill('699 A')
  await page.keyboard.press('Enter')
  const last = text().getByText('699 A')
  await expect.poll(() => last.first().evaluate((found) => found.getBoundingClientRect().top < innerHeight)).toBe(true)
  // Whoever asks for the second field goes on typing there.
  const find = page.getByTestId('doc-find')
  await find.getByRole('button', { name: 'Replace' }).click()
  await page.keyboard.type('Last')
  expect(await find.getByLabel('Replace with').inputValue()).toBe('Last')
})

test('a footnote within a table is written in a box that can be seen whole, until one goes on elsewhere', async () => {
  await page.evaluate(`(async () => {
    const cell = (text) => ({ type: 'tableCell', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] })
    const table = { type: 'table', content: [{ type: 'tableRow', content: [cell('Roof'), cell('9,324.00')] }] }
    const { id } = await api.documents.create({ docType: 'doc', title: 'Offer', body: { type: 'doc', content: [table] } })
    __zvView.getState().goDocument(id)
  })()`)
  await text().getByText('9,324.00').click()
  await page.keyboard.press('End')
  await page.getByRole('menuitem', { name: 'Insert', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Footnote' }).click()
  const field = page.getByPlaceholder('Footnote text')
  await field.waitFor()
  await page.keyboard.type('Net')
  const cut = await text()
    .locator('table')
    .evaluate((table) => table.parentElement && table.parentElement.scrollHeight - table.parentElement.clientHeight)
  expect(cut).toBeLessThanOrEqual(1)
  await text().getByText('Roof').click()
  await expect.poll(() => field.count()).toBe(0)
  const resize = (zoom: number) => page.evaluate(`document.documentElement.style.setProperty('--zv-zoom', '${zoom}')`)
  await resize(1.5)
  await page.getByRole('button', { name: '[1]' }).click()
  expect(await field.inputValue()).toBe('Net')
  const isSeen = await field.evaluate((one) => {
    const { right, bottom } = one.getBoundingClientRect()
    return right <= innerWidth && bottom <= innerHeight
  })
  expect(isSeen, 'with larger letters').toBe(true)
  await page.keyboard.press('Escape')
  await resize(1)

  await page.keyboard.press('Control+Shift+h')
  const find = page.getByTestId('doc-find')
  await find.getByLabel('Find', { exact: true }).fill('net')
  await page.keyboard.press('Enter')
  await find.getByText('In a footnote: “Net”').waitFor()
  expect(await text().locator('[data-current-match]').textContent()).toBe('[1]')
  await find.getByLabel('Replace with').fill('Without tax')
  await find.getByRole('button', { name: 'Replace all' }).click()
  await find.getByText('1 replaced').waitFor()
  // On the page, below the text.
  await page.getByText('[1] Without tax').waitFor()
  await page.keyboard.press('Escape')
})

test('while changes are suggested, a new footnote is written to its end, and an older one stays as it is', async () => {
  await page.evaluate(`(async () => {
    const content = [{ type: 'text', text: 'Roof' }, { type: 'footnote', attrs: { text: 'Old' } }, { type: 'text', text: ' and wall' }]
    const { id } = await api.documents.create({ docType: 'doc', title: 'Offer', body: { type: 'doc', content: [{ type: 'paragraph', content }] } })
    __zvView.getState().goDocument(id)
  })()`)
  await text().getByText('and wall').click()
  await page.keyboard.press('End')
  await page.getByTestId('doc-ribbon-tab-review').click()
  await page.getByTestId('doc-suggest').click()
  await page.getByRole('menuitem', { name: 'Insert', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Footnote' }).click()
  const field = page.getByPlaceholder('Footnote text')
  await field.waitFor()
  await page.keyboard.type('Brand new')
  expect(await field.inputValue()).toBe('Brand new')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: '[1]' }).click()
  await page.keyboard.type('er')
  expect(await field.inputValue()).toBe('Old')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Reject all' }).click()
  await expect.poll(() => text().textContent()).toBe('Roof[1] and wall')
})

test('a long text that was pasted just before the application was quit is there to its end', async () => {
  const { folder } = application
  const id = (await page.evaluate(`api.documents.create({ docType: 'doc', title: 'Long' }).then(({ id }) => id)`)) as string
  await page.evaluate(`__zvView.getState().goDocument('${id}')`)
  await expect.poll(() => text().textContent()).toBe('')
  await text().click()
  const lines = Array.from({ length: 9000 }, (_, line) => `Line ${line} of what somebody has copied together from **many** places.`)
  await text().evaluate(
    (field, words) => {
      const data = new DataTransfer()
      data.setData('text/plain', words)
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }))
    },
    `${lines.join('\n\n')}\n\nThe very end`,
  )
  await application.stop()
  application = await startApplication({ folder })
  page = application.page
  const body = (await page.evaluate(`api.documents.get('${id}').then(({ body }) => JSON.stringify(body))`)) as string
  expect([body.includes('Line 0 of'), body.includes('The very end')]).toEqual([true, true])
})
