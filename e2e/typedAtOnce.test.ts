// Whoever makes something types its name or its first words right after the press. Every letter arrives, and none chooses a command.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let application: Application
beforeAll(async () => {
  application = await startApplication()
})
afterAll(() => application.end())

const WORDS = 'Meadow to the lake'
const go = (page: Page, to: string) => page.evaluate(`void __zvView.getState().${to}`)
/** As long as a person's press: what the first half of it sets off must not take the second one away. */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click({ delay: 100 })
const inNewDocument = async (page: Page, docType: string) => {
  await go(page, 'goDocuments()')
  await page.getByTestId(`documents-new-${docType}`).click()
}
const bodyOf = (docType: string) =>
  `api.documents.list().then(async (all) => JSON.stringify((await api.documents.get(all.find((one) => one.docType === '${docType}').id)).body))`

const onDesk = (page: Page, kind: string, more: object = {}) =>
  page.evaluate(`__zvNodes.getState().create({ kind: 'task', title: '${kind}' }).then(async ({ id }) => {
    __zvNodes.getState().setActive(id)
    __zvView.getState().goTask(id)
    await __zvWidgets.getState().create({ taskId: id, kind: '${kind}', content: '', x: 40, y: 40, ...${JSON.stringify(more)} })
  })`)

const made: readonly { what: string; make: (page: Page) => Promise<unknown>; stored: string }[] = [
  { what: 'a document', make: (page) => inNewDocument(page, 'doc'), stored: bodyOf('doc') },
  { what: 'a spreadsheet', make: (page) => inNewDocument(page, 'sheet'), stored: bodyOf('sheet') },
  { what: 'a deck', make: (page) => inNewDocument(page, 'slides'), stored: bodyOf('slides') },
  { what: 'a diagram', make: (page) => inNewDocument(page, 'map'), stored: 'api.documents.list().then((all) => JSON.stringify(all))' },
  {
    what: 'a plan',
    make: async (page) => {
      await go(page, 'goProjects()')
      await press(page, 'New plan')
    },
    stored: 'api.nodes.list().then((all) => JSON.stringify(all.map(({ title }) => title)))',
  },
  {
    what: 'an entry of the knowledge',
    make: async (page) => {
      await go(page, 'goKnowledge()')
      await press(page, 'New')
    },
    stored: 'api.knowledge.list().then((all) => JSON.stringify(all.map(({ title }) => title)))',
  },
  {
    what: 'a form',
    make: async (page) => {
      await go(page, 'goForms()')
      await press(page, 'New form')
    },
    stored: 'api.forms.list().then((all) => JSON.stringify(all.map(({ title }) => title)))',
  },
  {
    what: 'a field of it',
    make: (page) => press(page, 'Long text'),
    stored: 'api.tables.list().then((all) => JSON.stringify(all.map(({ schema }) => schema)))',
  },
  {
    what: 'a flow',
    make: async (page) => {
      await go(page, 'goFlows()')
      await press(page, 'New flow')
    },
    stored: 'api.flows.list().then((all) => JSON.stringify(all.map(({ title }) => title)))',
  },
  { what: 'a step of it', make: (page) => press(page, 'Email'), stored: 'api.flows.list().then((all) => JSON.stringify(all[0].actions))' },
  {
    what: 'a report that the palette begins',
    make: async (page) => {
      await page.keyboard.press('Control+k')
      await page.keyboard.type('New report')
      await page.getByRole('option', { name: /^New report/, selected: true }).waitFor()
      await page.keyboard.press('Enter')
    },
    stored: 'api.reports.list().then((all) => JSON.stringify(all.map(({ title }) => title)))',
  },
  {
    what: 'a folder',
    make: async (page) => {
      await go(page, 'goFiles()')
      await press(page, 'New folder')
    },
    stored: 'api.fileManager.list(null).then((all) => JSON.stringify(all.map(({ name }) => name)))',
  },
  {
    what: 'the task of a plan that is still being named',
    make: async (page) => {
      await go(page, 'goProjects()')
      await press(page, 'New plan')
      await page.keyboard.type('Fair')
      await press(page, 'Add task')
    },
    stored: 'document.activeElement.value',
  },
  {
    what: 'the question to the knowledge',
    make: async (page) => {
      await go(page, 'goKnowledge()')
      await press(page, 'New')
      await press(page, 'Ask OmbrixBrain')
    },
    stored: 'document.activeElement.value',
  },
  {
    what: 'a document made from the menu of another one',
    make: async (page) => {
      await inNewDocument(page, 'doc')
      await page.keyboard.type('Older')
      await page.getByRole('menuitem', { name: 'File', exact: true }).click()
      await page.getByRole('menuitem', { name: /^New document/ }).click()
    },
    stored: 'document.activeElement.textContent',
  },
  {
    what: 'the header of its pages',
    make: async (page) => {
      await page.getByRole('tab', { name: 'Layout', exact: true }).click()
      await page.getByRole('button', { name: 'Header and footer', exact: true }).last().click()
    },
    stored: 'document.activeElement.value',
  },
  {
    what: 'the search for a work widget, whose dialog is still loading',
    make: async (page) => {
      await page.keyboard.press('Escape')
      await page.getByRole('menuitem', { name: 'Insert', exact: true }).click()
      await page.getByRole('menuitem', { name: /^Work widget from a desk/ }).click()
    },
    stored: 'document.activeElement.value',
  },
  {
    what: 'a spreadsheet that is opened again',
    make: async (page) => {
      await page.evaluate(`api.documents.create({ docType: 'sheet', title: 'Figures' })`)
      await go(page, 'goDocuments()')
      await page.getByRole('main').getByText('Figures', { exact: true }).first().click()
    },
    stored: 'document.activeElement.value',
  },
  {
    what: 'a person of a desk',
    make: async (page) => {
      await onDesk(page, 'contacts')
      await press(page, 'Add a person')
    },
    stored: 'document.activeElement.value',
  },
  {
    what: 'a field of a desk',
    make: async (page) => {
      await onDesk(page, 'field')
      await press(page, 'Number')
    },
    stored: '__zvWidgets.getState().widgets[0].content',
  },
  {
    what: 'a row on a day of a table',
    make: async (page) => {
      const columns = ['text-short', 'date'].map((type) => ({ id: type, type, label: type, config: {} }))
      const content = await page.evaluate(`api.tables.create({ schema: { columns: ${JSON.stringify(columns)} } }).then(({ id }) => id)`)
      await onDesk(page, 'table', { content, layout: '{"view":"calendar"}' })
      await page
        .getByRole('button', { name: /^Add row on/ })
        .first()
        .click({ delay: 100 })
    },
    stored: 'api.tables.listRows(__zvWidgets.getState().widgets[0].content).then((rows) => JSON.stringify(rows))',
  },
  {
    what: 'a page that the focus view begins',
    make: async (page) => {
      await onDesk(page, 'sticky')
      await press(page, 'Canvas')
      await page.getByTestId('desk-view-focus').click()
      await press(page, 'Add')
      await page.getByTestId('focus-add-page').click()
    },
    stored: 'JSON.stringify(__zvWidgets.getState().widgets.map(({ content }) => content))',
  },
  {
    what: 'the sentence of a note, after a look into the settings,',
    make: async (page) => {
      await onDesk(page, 'sticky')
      await page.locator('[data-widget-kind=sticky] [data-widget-body]').click()
      await page.keyboard.type('By the ')
      await page.getByTestId('open-settings').click()
      await page.getByTestId('settings').waitFor()
      await page.keyboard.press('Escape')
    },
    stored: '__zvWidgets.getState().widgets[0].content',
  },
]

test.each(made)('$what takes what is typed right after the press', async ({ make, stored }) => {
  const { page } = application
  await make(page)
  await page.keyboard.type(WORDS)
  await expect.poll(() => page.evaluate(stored)).toContain(WORDS)
})

test.each(made.slice(0, 3))('$what takes what is pasted right after the press', async ({ make, stored }) => {
  const { page } = application
  await page.evaluate(`navigator.clipboard.writeText('Pasted at once')`)
  await make(page)
  await page.keyboard.press('Control+v')
  await expect.poll(() => page.evaluate(stored)).toContain('Pasted at once')
})

const NAME = 'Meadow'
const named: readonly { what: string; make: (page: Page) => Promise<unknown>; back: (page: Page) => Promise<unknown>; stored: string }[] = [
  {
    what: 'an entry of the knowledge',
    make: async (page) => {
      await go(page, 'goKnowledge()')
      await press(page, 'New')
      await page.keyboard.type('Larch')
      await press(page, 'New')
    },
    back: async (page) => {
      for (const name of [/^Larch/, /^Meadow/]) await page.getByRole('main').getByRole('button', { name }).first().click()
    },
    stored: 'api.knowledge.list().then((all) => all.map(({ title }) => title))',
  },
  {
    what: 'a field of a form',
    make: async (page) => {
      await go(page, 'goForms()')
      await press(page, 'New form')
      await press(page, 'Short text')
    },
    back: async (page) => {
      for (const name of ['Fill', 'Build']) await page.getByRole('tab', { name }).click()
    },
    stored: 'api.tables.list().then((all) => all.flatMap(({ schema }) => schema.columns.map(({ label }) => label)))',
  },
  {
    what: 'a section of a desk',
    make: (page) => onDesk(page, 'section').then(() => page.locator('.section-handle span').first().dblclick()),
    back: async (page) => {
      const desk = await page.evaluate('__zvNodes.getState().activeTaskId')
      await go(page, 'goHome()')
      // Until then the desk is still there, with the field.
      await page.locator('.section-handle').waitFor({ state: 'detached' })
      await go(page, `goTask('${desk}')`)
      await page.getByText(NAME, { exact: true }).first().waitFor()
    },
    stored: '__zvWidgets.getState().widgets.map(({ title }) => title)',
  },
]

test.each(named)('$what that has been named keeps its name when one comes back to it', async ({ make, back, stored }) => {
  const { page } = application
  await make(page)
  await page.keyboard.type(NAME)
  await expect.poll(() => page.evaluate(stored)).toContain(NAME)
  await back(page)
  await page.keyboard.type('x')
  await page.waitForTimeout(700)
  expect(await page.evaluate(stored)).toContain(NAME)
})

test('a text that one comes back to takes what is typed right after the press', async () => {
  const { page } = application
  const text = () => page.evaluate(`document.querySelector('[data-testid=doc-text]')?.textContent`)
  for (const title of ['First', 'Second']) {
    await page.evaluate(`api.documents.create({ docType: 'doc', title: '${title}' }).then(({ id }) => __zvView.getState().goDocument(id))`)
    await expect.poll(text).toBe('')
    await page.keyboard.type(title)
  }
  const ways = { Back: 'First', Forward: 'Second', First: 'Firstagain', Second: 'Secondagain' }
  for (const [way, before] of Object.entries(ways)) {
    await press(page, way)
    await page.keyboard.type('again')
    await expect.poll(text).toBe(`${before}again`)
  }
})

test('a desk hears its keys when one went on and back before the next screen was drawn', async () => {
  const { page } = application
  await page.evaluate(`__zvNodes.getState().create({ kind: 'task', title: 'Empty' }).then(async ({ id }) => {
    __zvView.getState().goTask(id)
    while (__zvWidgets.getState().layoutHydratedFor !== id) await new Promise((done) => setTimeout(done, 20))
    __zvView.getState().goKnowledge()
    await new Promise((done) => setTimeout(done, 5))
    __zvView.getState().back()
  })`)
  await page.keyboard.press('s')
  await expect.poll(() => page.evaluate('__zvWidgets.getState().widgets.map(({ kind }) => kind)')).toEqual(['sticky'])
})
