// A table as people use it: typed, pasted, filled, given another type, undone, and there again after a restart.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let application: Application
beforeAll(async () => {
  application = await startApplication()
})
afterAll(() => application.end())

const inPage = <T>(code: string) => application.page.evaluate(code) as Promise<T>
const stored = () =>
  inPage<unknown[][]>(`(async () => {
    const { content } = (await api.widgets.listByKind('table'))[0]
    const { schema } = await api.tables.get(content)
    return (await api.tables.listRows(content)).map((row) => schema.columns.map(({ id }) => row.cells[id] ?? ''))
  })()`)
const expectStored = (rows: unknown[][]) => expect.poll(stored).toEqual(rows)

test('nothing typed, pasted or filled is lost, and every step can be undone', async () => {
  const { page, folder } = application
  const { keyboard, mouse } = page
  const cell = (row: number, column: number) => page.getByTestId(`table-cell-${row}-${column}`)
  await inPage(`(async () => {
    const desk = await api.nodes.create({ kind: 'task', title: 'Suppliers' })
    __zvView.getState().goTask(desk.id)
    while (__zvWidgets.getState().layoutHydratedFor !== desk.id) await new Promise((done) => setTimeout(done, 20))
    await __zvWidgets.getState().create({ taskId: desk.id, kind: 'table', x: 20, y: 100, width: 620, height: 400 })
  })()`)

  await cell(0, 0).click()
  await keyboard.type('Kiln 1')
  await keyboard.press('Tab')
  await keyboard.type('10')
  await keyboard.press('Enter')
  await expectStored([
    ['Kiln 1', '10'],
    ['', ''],
    ['', ''],
  ])

  await cell(0, 0).click()
  await keyboard.press('Shift+ArrowRight')
  await keyboard.press('ControlOrMeta+c')
  await cell(2, 0).click()
  await keyboard.press('ControlOrMeta+v')
  await expectStored([
    ['Kiln 1', '10'],
    ['', ''],
    ['Kiln 1', '10'],
  ])
  await keyboard.press('ControlOrMeta+z')

  await cell(0, 0).click()
  const handle = await page.getByTitle('Drag to fill down or across').boundingBox()
  const last = await cell(2, 0).boundingBox()
  // The first time it is called off.
  for (const key of ['Escape', 'Shift']) {
    await mouse.move((handle?.x ?? 0) + 4, (handle?.y ?? 0) + 4)
    await mouse.down()
    await mouse.move((last?.x ?? 0) + 40, (last?.y ?? 0) + 10, { steps: 5 })
    await keyboard.press(key)
    await mouse.up()
    if (key === 'Escape') expect(await cell(2, 0).textContent()).toBe('')
  }
  const filled = [
    ['Kiln 1', '10'],
    ['Kiln 2', ''],
    ['Kiln 3', ''],
  ]
  await expectStored(filled)

  await page.getByRole('button', { name: 'Notes', exact: true }).click()
  await page.getByLabel('Type').selectOption('number')
  await expectStored([['Kiln 1', 10], ...filled.slice(1)])
  await keyboard.press('Escape')
  await keyboard.press('ControlOrMeta+z')
  await expectStored(filled)

  // A list goes on past the last row, and a date field that opens under the keys misses none of them.
  await cell(2, 0).click()
  for (const name of ['Kiln 3', 'Kiln 4', 'Kiln 5']) {
    await keyboard.type(name)
    await keyboard.press('Enter')
  }
  await expectStored([...filled, ['Kiln 4', ''], ['Kiln 5', ''], ['', '']])
  for (let step = 0; step < 3; step++) await keyboard.press('Escape')
  await page.getByRole('button', { name: 'Notes', exact: true }).click()
  await page.getByLabel('Type').selectOption('date')
  await keyboard.press('Escape')
  await cell(1, 1).click()
  await keyboard.type('11112026')
  await expect.poll(async () => (await stored())[1]?.[1]).toBe(Date.UTC(2026, 10, 11))
  await cell(2, 0).click()
  // Its date, its type, and the three rows with their names.
  while ((await stored()).length > 3 || (await stored())[0]?.[1] !== '10') await keyboard.press('ControlOrMeta+z')
  await expectStored(filled)

  // A filter hides no row from under the hands of who writes in it, nor one that was just added.
  const filterBy = (rules: object[]) =>
    inPage(`(async () => {
      const { id, content } = (await api.widgets.listByKind('table'))[0]
      const columnId = (await api.tables.get(content)).schema.columns[0].id
      const rules = ${JSON.stringify(rules)}.map((rule) => ({ ...rule, columnId }))
      await __zvWidgets.getState().update(id, { layout: JSON.stringify({ filter: { conjunction: 'and', rules } }) })
    })()`)
  await filterBy([{ id: 'f', operator: 'contains', value: 'Kiln' }])
  await cell(0, 0).click()
  await keyboard.type('Oven')
  await keyboard.press('Tab')
  await keyboard.type('hot')
  await keyboard.press('Enter')
  await page.getByRole('button', { name: 'New row' }).click()
  for (const name of ['Wheel', 'Glaze']) {
    await keyboard.type(name)
    await keyboard.press('Enter')
  }
  await expectStored([['Oven', 'hot'], ...filled.slice(1), ['Wheel', ''], ['Glaze', ''], ['', '']])
  await page.getByRole('button', { name: 'Search or run a command' }).focus()
  await expect.poll(() => page.locator('[data-row-index]').count()).toBe(2)
  await filterBy([])
  await cell(0, 0).click()
  while ((await stored()).length > 3 || (await stored())[0]?.[0] !== 'Kiln 1') await keyboard.press('ControlOrMeta+z')
  await expectStored(filled)

  // What is being typed when the window goes is kept too.
  await cell(1, 1).dblclick()
  await keyboard.type('ask Maya')
  await application.stop()
  application = await startApplication({ folder })
  await expectStored([filled[0] ?? [], ['Kiln 2', 'ask Maya'], filled[2] ?? []])
})

test('a file in a cell is there with a press on its name', async () => {
  const { page } = application
  await inPage(`(async () => {
    const columns = [{ id: 'f', type: 'attachment', label: 'Bill', config: {} }]
    const { id: fileId } = await api.files.ingestBuffer({ buffer: new Uint8Array([1]), originalName: 'bill.txt', mimeType: 'text/plain' })
    const { id: content } = await api.tables.create({ schema: { columns } })
    await api.tables.createRow({ tableId: content, cells: { f: [fileId] } })
    const taskId = __zvNodes.getState().activeTaskId
    const { id } = await __zvWidgets.getState().create({ taskId, kind: 'table', content, x: 660, y: 100, width: 300, height: 300 })
    __zvWidgets.getState().setActive(id)
  })()`)
  const download = page.waitForEvent('download')
  await page.getByRole('link', { name: 'bill.txt' }).click()
  expect((await download).suggestedFilename()).toBe('bill.txt')
})

test('a figure is shown whole, also beside its trend and in a narrow card', async () => {
  const { page } = application
  const rent = { label: 'Rent', display: '$48,414.58', points: [2, 1] }
  const figures = [
    { kind: 'metrics', x: 20, y: 520, width: 420, height: 200, content: JSON.stringify({ cells: [rent] }) },
    { kind: 'stat-card', x: 460, y: 520, width: 200, height: 160, content: JSON.stringify({ series: [rent] }) },
  ]
  await inPage(`(async () => {
    const taskId = __zvNodes.getState().activeTaskId
    for (const figure of ${JSON.stringify(figures)}) await __zvWidgets.getState().create({ taskId, ...figure })
  })()`)
  const shown = page.locator('strong', { hasText: rent.display })
  await expect.poll(() => shown.count()).toBeGreaterThan(1)
  expect(await shown.evaluateAll((all) => all.filter((figure) => figure.scrollWidth > figure.clientWidth).length)).toBe(0)
})
