// From a thought in the head to a task that is done: filed without leaving the screen, found again, planned and closed.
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

interface Item {
  title: string
  intentClass: string
  dueAt: string
  parentId: string | null
}
const inPage = <T>(code: string) => page.evaluate(code) as Promise<T>

test('a thought in mid-sentence becomes a task due on its day, the bell counts it, and the sentence goes on', async () => {
  const desk = await inPage<string>(`(async () => {
    const desk = await api.nodes.create({ kind: 'task', title: 'Studio opening' })
    __zvView.getState().goTask(desk.id)
    return desk.id
  })()`)
  await page.getByTestId('desk-canvas').waitFor()
  await page.keyboard.press('s')
  const note = page.locator('[data-widget-kind=sticky] textarea')
  await note.waitFor()
  await page.keyboard.type('Label every b')
  await page.keyboard.press('Control+k')
  await page.getByTestId('command-palette').getByRole('combobox').waitFor()
  await page.keyboard.type('thought')
  await page.keyboard.press('Enter')
  await page.getByLabel('WHAT NEEDS YOU?').waitFor()
  await page.keyboard.type('remind me to call dana by friday')
  await page.keyboard.press('Enter')
  await expect.poll(() => page.getByLabel('Title').inputValue()).toBe('Call Dana by Friday')
  await page.keyboard.press('Enter')
  await page.keyboard.type('ox')
  await page.getByLabel('Focus: 1 task needs you').waitFor()
  await expect.poll(() => note.inputValue()).toBe('Label every box')
  const [item] = await inPage<Item[]>('api.workItems.list()')
  const due = new Date(item?.dueAt ?? '')
  expect([item?.title, item?.intentClass, item?.parentId, due.getDay(), due.getHours()]).toEqual([
    'Call Dana by Friday',
    'to_do',
    desk,
    5,
    17,
  ])
})

test('the palette finds a desk, and its task list adds, plans, puts off and closes tasks', async () => {
  await inPage(`(async () => {
    __zvView.getState().goHome()
    const desk = await api.nodes.create({ kind: 'task', title: 'Spring catalogue' })
    await api.widgets.create({ taskId: desk.id, kind: 'task-list', content: '', x: 20, y: 60, width: 420, height: 560 })
    await __zvNodes.getState().refresh()
  })()`)
  await page.keyboard.press('Control+k')
  await page.getByTestId('command-palette').getByRole('combobox').waitFor()
  await page.keyboard.type('spring')
  await page.getByRole('option', { name: 'Spring catalogue' }).waitFor()
  await page.keyboard.press('Enter')
  const list = page.locator('[data-widget-kind="task-list"]')
  const field = list.getByPlaceholder('Add a task to this desk')
  for (const title of ['Take pictures', 'Write the texts', 'Print it']) {
    await field.fill(title)
    await field.press('Enter')
    await list.getByText(title).waitFor()
  }

  await list.getByText('Take pictures').click()
  await list.getByLabel('Due', { exact: true }).fill(await inPage<string>(`new Date().toLocaleDateString('sv')`))
  await list.getByText('Today', { exact: true }).waitFor()
  await list.getByPlaceholder('Add a subtask').fill('Borrow the lamp')
  await list.getByPlaceholder('Add a subtask').press('Enter')
  await list.getByText('0/1').first().waitFor()
  await list.getByLabel('Hide details').click()

  await list.getByText('Print it').click()
  await list.getByText('3d', { exact: true }).click()
  await list.getByText('Print it').waitFor({ state: 'detached' })

  await list.locator('[data-task-id]', { hasText: 'Write the texts' }).getByRole('checkbox').click()
  // It stays in its place until the pointer has left.
  await page.mouse.move(0, 0)
  await list.getByText('Write the texts').waitFor({ state: 'detached' })
  await page.getByText('Done: “Write the texts”').waitFor()
  expect(await list.locator('[data-task-id]').count()).toBe(1)
})
