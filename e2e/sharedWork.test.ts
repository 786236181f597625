// What two people share is one thing: the same words for both, wherever they open it, also after a restart and under each other's hands.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startServices, type TestPerson, type TestServices } from '../service/test/services.ts'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'
import { type Line, startLine } from './line.ts'
import { logIn } from './people.ts'

let services: TestServices
let keyring: Keyring | null
let ada: TestPerson
let ben: TestPerson
let studio: Application
let shop: Application
let env: Record<string, string>
let line: Line

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const inPage = <T>(page: Page, code: string) => page.evaluate(code) as Promise<T>
const text = (page: Page) => page.getByTestId('doc-text')
const collaboration = (page: Page, title: string) => page.getByTestId('collaboration').filter({ hasText: title })

const go = (page: Page, view: object) => inPage(page, `__zvView.getState().go(${JSON.stringify(view)})`)

async function shareWith(page: Page, { email }: TestPerson): Promise<void> {
  await page.getByTestId('people-query').fill(email)
  await page.getByTestId('people-share').click()
}
/** The one that is open. */
async function shareDesk(page: Page, person: TestPerson): Promise<void> {
  await page.getByTestId('desk-context-trigger').click()
  await page.getByTestId('desk-context-share').click()
  await shareWith(page, person)
  await page.getByText('Shared with 1 person.').waitFor()
  await page.keyboard.press('Escape')
}

/** Puts a new picture into Files and gives its id; one without order in it takes several pieces to send. */
const newPicture = (page: Page, name: string, [width, height]: [number, number], isLarge = false) =>
  inPage<string>(
    page,
    `(async () => {
      const canvas = new OffscreenCanvas(${width}, ${height})
      const pen = canvas.getContext('2d')
      pen.fillStyle = 'teal'
      pen.fillRect(0, 0, ${width}, ${height})
      if (${isLarge}) {
        const noise = pen.createImageData(${width}, ${height})
        for (let at = 0; at < noise.data.length; at++) noise.data[at] = at % 4 === 3 ? 255 : Math.random() * 256
        pen.putImageData(noise, 0, 0)
      }
      const blob = await canvas.convertToBlob()
      const buffer = new Uint8Array(await blob.arrayBuffer())
      return (await api.files.ingestBuffer({ buffer, originalName: '${name}', mimeType: 'image/png' })).id
    })()`,
  )
const widthOf = (page: Page, place: string) =>
  inPage<number>(
    page,
    `Math.max(0, ...[...document.querySelectorAll('${place}')].map((picture) => picture.complete ? picture.naturalWidth : 0))`,
  )

beforeAll(async () => {
  ;[services, keyring] = await Promise.all([startServices(), startKeyring()])
  if (!keyring) return
  ;[ada, ben] = await Promise.all([
    services.signUp({ firstName: 'Ada', lastName: 'Lind' }),
    services.signUp({ firstName: 'Ben', lastName: 'Holm' }),
  ])
  await services.introduce(ada, ben)
  env = { ...keyring.env, OMBRI_E2E_REQUIRE_ACCOUNT: '1' } as Record<string, string>
  line = await startLine(services.first.url)
  studio = await startApplication({ env: { ...env, ZV_SIGNAL_URL: line.url } })
  shop = await startApplication({ env: { ...env, ZV_SIGNAL_URL: services.second.url } })
  await Promise.all([logIn(studio.page, ada.email), logIn(shop.page, ben.email)])
}, 240_000)
afterAll(async () => {
  await Promise.all([studio?.end(), shop?.end()])
  keyring?.end()
  line?.end()
  await services?.stop()
})

test('a shared document stays one document: written by both, opened from where it always was', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const there = shop.page
  const { page: here } = studio
  const id = await inPage<string>(here, `api.documents.create({ docType: 'doc', title: 'Menu' }).then(({ id }) => id)`)
  await go(here, { kind: 'document', documentId: id })
  await text(here).click()
  await here.keyboard.type('Soup')
  await inPage(here, `api.documents.addComment({ docId: '${id}', author: 'Ada Lind', body: 'Enough for twelve?' })`)
  await button(here, 'Share this file').click()
  await shareWith(here, ben)
  await here.getByTestId('live-document').waitFor()
  await text(here).getByText('Soup').waitFor()

  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Menu').click()
  await text(there).getByText('Soup').click()
  // What was noted before stays private until it is shared.
  for (const page of [here, there])
    await page
      .getByRole('tab', { name: /Comments/ })
      .first()
      .click()
  await here.getByText('Only you see this').waitFor()
  expect(await there.getByText('Enough for twelve?').count()).toBe(0)
  await button(here, 'Share this comment').click()
  await there.getByText('Enough for twelve?').waitFor()
  await text(there).getByText('Soup').click()
  await there.keyboard.press('Control+End')
  await there.keyboard.type(' and bread')
  await text(here).getByText('Soup and bread').waitFor()
  // The stored document has the others' words too: searches, desks and exports read it.
  await expect
    .poll(() => inPage(here, `api.documents.get('${id}').then((document) => JSON.stringify(document.body))`))
    .toContain('and bread')

  // Elsewhere than in its editor, as on a desk.
  await go(here, { kind: 'home' })
  const picture = await newPicture(here, 'Table.png', [640, 360])
  await inPage(
    here,
    `api.documents.get('${id}').then(({ body, bodyRev }) => {
      const next = JSON.parse(JSON.stringify(body).replace('Soup and bread', 'Soup and bread, twice'))
      const text = next.doc ?? next
      text.content.push({ type: 'image', attrs: { src: 'zv-file://${picture}' } })
      return api.documents.updateBody('${id}', next, bodyRev)
    })`,
  )
  await text(there).getByText('Soup and bread, twice').waitFor()
  await expect.poll(() => widthOf(there, '[data-testid=doc-text] img'), { timeout: 60_000 }).toBe(640)

  const { folder } = studio
  await studio.stop()
  await text(there).click()
  await there.keyboard.press('Control+End')
  await there.keyboard.type('!')
  studio = await startApplication({ folder, env: { ...env, ZV_SIGNAL_URL: line.url } })
  const again = studio.page
  await logIn(again, ada.email)
  await go(again, { kind: 'documents' })
  await again.getByTestId('doc-recent-card').filter({ hasText: 'Menu' }).getByRole('button').first().click()
  await again.getByTestId('live-document').waitFor()
  await text(again).getByText('Soup and bread, twice!').waitFor()

  // Shared again, it is the same one.
  await go(again, { kind: 'documents' })
  await again.getByTestId('doc-collaborate').first().click()
  await again.getByTestId('live-document').waitFor()
  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Menu').waitFor()
  expect(await collaboration(there, 'Menu').count()).toBe(1)
})

test('a note that one deletes while the other writes in it stays with its words', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const { page: here } = studio
  const there = shop.page
  await go(here, { kind: 'desks' })
  await button(here, 'New desk').first().click()
  await here.getByLabel('Name').fill('Opening night')
  await button(here, 'Create desk').click()
  await here.getByTestId('desk-canvas').waitFor()
  const deskId = await inPage<string>(here, '__zvView.getState().view.taskId')
  await here.keyboard.press('s')
  await here.locator('[data-widget-kind=sticky] textarea').waitFor()
  await here.keyboard.type('Ask the florist')
  await here.keyboard.press('Escape')
  await shareDesk(here, ben)

  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Opening night').click()
  const note = there.locator('[data-widget-kind=sticky]')
  await note.click()
  await note.locator('textarea').waitFor()
  await there.keyboard.press('Control+End')
  await there.keyboard.type(' about')
  await here.locator('[data-widget-kind=sticky]').filter({ hasText: 'about' }).waitFor()
  await here.locator('[data-widget-kind=sticky]').click()
  await here.keyboard.press('Escape')
  await here.keyboard.press('Delete')
  await here
    .getByText(/^Delete work widget/)
    .first()
    .click()
  for (const word of ' the white roses for the long table by the window'.split(/(?= )/)) {
    await there.keyboard.type(word)
    await there.waitForTimeout(150)
  }
  await there.getByText(/It is still here, with your words/).waitFor()
  const whole = 'Ask the florist about the white roses for the long table by the window'
  for (const page of [here, there])
    await expect
      .poll(() => inPage(page, `api.widgets.listByTask('${deskId}').then((list) => list.map(({ content }) => content).join('|'))`))
      .toBe(whole)
})

/** A PDF of one page, with a line across it. */
function pdfFile(): string {
  const parts = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R/Resources<<>>>>',
    '<</Length 37>>stream\n8 w 20 20 m 280 180 l 1 0 0 RG S     \nendstream',
  ]
  const starts: number[] = []
  let text = '%PDF-1.4\n'
  parts.forEach((part, at) => {
    starts.push(text.length)
    text += `${at + 1} 0 obj${part}endobj\n`
  })
  const rows = starts.map((start) => `${String(start).padStart(10, '0')} 00000 n \n`).join('')
  return `${text}xref\n0 5\n0000000000 65535 f \n${rows}trailer<</Size 5/Root 1 0 R>>\nstartxref\n${text.length}\n%%EOF`
}
test('two who write in one idea and in one row of a table both keep their words, with a line and without', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const there = shop.page
  const idea = { kind: 'idea', attachedWidgetIds: [], assignedAgentSlugs: [], pendingChildren: [] }
  const children = ['Summer', 'Rent'].map((label) => ({ ...idea, id: label, label, children: [] }))
  const map = JSON.stringify({ root: { ...idea, id: 'root', label: 'Season', children } })
  const column = { id: 'who', type: 'text-short', label: 'Who', config: {} }
  const deskId = await inPage<string>(
    studio.page,
    `(async () => {
      const { id: taskId } = await api.nodes.create({ kind: 'task', title: 'Season' })
      const table = await api.tables.create({ taskId, title: 'Plots', schema: { columns: [${JSON.stringify(column)}] } })
      await api.tables.createRow({ tableId: table.id, cells: {} })
      await api.widgets.create({ taskId, kind: 'mindmap', title: 'Ideas', content: ${JSON.stringify(map)}, x: 0, y: 0, width: 600, height: 420 })
      await api.widgets.create({ taskId, kind: 'table', title: 'Plots', content: table.id, x: 640, y: 0, width: 520, height: 420 })
      await __zvNodes.getState().refresh()
      return taskId
    })()`,
  )
  await go(studio.page, { kind: 'task', taskId: deskId })
  await shareDesk(studio.page, ben)
  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Season').click()

  const write = async (page: Page, name: RegExp, key: string, words: string) => {
    const widget = page.locator('[data-widget-kind=mindmap]')
    await widget.getByRole('treeitem', { name }).first().click()
    await widget.getByRole('textbox', { name: 'Label' }).click()
    await page.keyboard.press(key)
    await page.keyboard.type(words, { delay: 90 })
  }
  const stored = (page: Page) =>
    inPage<string>(
      page,
      `api.widgets.listByTask('${deskId}').then(async (widgets) => {
        const content = (kind) => widgets.find((widget) => widget.kind === kind)?.content
        const rows = await api.tables.listRows(content('table'))
        const names = rows.flatMap(({ cells }) => cells.who || []).sort()
        return [...JSON.parse(content('mindmap')).root.children.map(({ label }) => label), ...names].join('|')
      })`,
    )
  await Promise.all([write(studio.page, /Summer/, 'Control+End', ', band at noon'), write(there, /Summer/, 'Control+Home', 'Our ')])
  for (const page of [studio.page, there]) await expect.poll(() => stored(page)).toBe('Our Summer, band at noon|Rent')

  line.cut()
  for (const [page, words, who] of [
    [studio.page, ' in May', 'Ann Pike'],
    [there, ' in June', 'Tom Reed'],
  ] as const) {
    await write(page, /^Rent/, 'Control+End', words)
    await page.locator('[data-widget-kind=table] [aria-rowindex="2"] [role=gridcell]').first().click()
    await page.keyboard.type(who)
    await page.keyboard.press('Enter')
  }
  await expect.poll(() => stored(studio.page)).toContain('Ann Pike')
  // What is typed at the same moment may still be on its way to both.
  await studio.page.waitForTimeout(3500)
  // Killed, it knows what it had to send.
  const { folder } = studio
  await studio.stop('SIGKILL')
  line.mend()
  studio = await startApplication({ folder, env: { ...env, ZV_SIGNAL_URL: line.url } })
  await logIn(studio.page, ada.email)
  for (const page of [studio.page, there])
    await expect.poll(() => stored(page)).toMatch(/^Our Summer, band at noon\|Rent in (May in June|June in May)\|Ann Pike\|Tom Reed$/)
}, 240_000)

test('pictures, files and documents with pictures on a shared desk are there for everybody, also when the line was cut', async ({
  skip,
}) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const { page: here } = studio
  const there = shop.page
  const deskId = await inPage<string>(here, `api.nodes.create({ kind: 'task', title: 'Exhibition' }).then(({ id }) => id)`)
  const put = (kind: string, title: string, content: string, at: number) =>
    inPage(
      here,
      `api.widgets.create(${JSON.stringify({ taskId: deskId, kind, title, content, x: at * 340, y: 0, width: 320, height: 300 })})`,
    )
  await put('file', 'Hall.png', await newPicture(here, 'Hall.png', [900, 600]), 0)
  const pdf = await inPage<string>(
    here,
    `api.files.ingestBuffer({ buffer: new TextEncoder().encode(${JSON.stringify(pdfFile())}), originalName: 'Plan.pdf', mimeType: 'application/pdf' }).then(({ id }) => id)`,
  )
  await put('file', 'Plan.pdf', pdf, 1)
  const shown = await newPicture(here, 'Poster.png', [500, 400])
  const body = {
    type: 'doc',
    content: [
      { type: 'paragraph', content: [{ type: 'text', text: 'The poster' }] },
      { type: 'image', attrs: { src: `zv-file://${shown}` } },
    ],
  }
  const document = await inPage<string>(
    here,
    `api.documents.create(${JSON.stringify({ docType: 'doc', title: 'Poster', body })}).then(({ id }) => id)`,
  )
  await put('doc', 'Poster', document, 2)
  await inPage(here, '__zvNodes.getState().refresh()')
  await go(here, { kind: 'task', taskId: deskId })
  await shareDesk(here, ben)

  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Exhibition').click()
  await expect.poll(() => widthOf(there, '[data-widget-kind=file] img'), { timeout: 60_000 }).toBe(900)
  await there.getByAltText('Page 1 of 1').waitFor()
  await expect.poll(() => widthOf(there, '[data-widget-kind=doc] img'), { timeout: 60_000 }).toBe(500)

  line.cut()
  await put('file', 'Night.png', await newPicture(here, 'Night.png', [1100, 700], true), 3)
  line.mend()
  await expect.poll(() => widthOf(there, '[data-widget-kind=file] img'), { timeout: 90_000 }).toBe(1100)
})

test('what one is typing into a tool of their own making stays when the other enters something', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const { page: here } = studio
  const there = shop.page
  const code = `<input id=field style="width: 90%; height: 30px"><script>
    field.onkeydown = ({ key }) => {
      if (key !== 'Enter') return
      ombri.setState({ items: [...(ombri.getState().items ?? []), field.value] })
      field.value = ''
    }
  </script>`
  const content = JSON.stringify({ spec: 'A list', code, state: { items: ['Tea'] } })
  // A second try has a desk of its own, and not that of the first.
  const title = `Shopping ${Date.now()}`
  const deskId = await inPage<string>(
    here,
    `(async () => {
      const { id: taskId } = await api.nodes.create({ kind: 'task', title: '${title}' })
      await api.widgets.create({ taskId, kind: 'custom', title: 'List', content: ${JSON.stringify(content)}, x: 0, y: 80, width: 400, height: 300 })
      await __zvNodes.getState().refresh()
      return taskId
    })()`,
  )
  await go(here, { kind: 'task', taskId: deskId })
  await shareDesk(here, ben)
  await go(there, { kind: 'collaborations' })
  await collaboration(there, title).click()
  for (const page of [here, there]) await page.frameLocator('[data-widget-kind=custom] iframe').locator('input').click()
  const items = (page: Page) =>
    inPage<string>(page, `api.widgets.listByTask('${deskId}').then(([{ content }]) => JSON.parse(content).state.items.join('|'))`)
  await there.keyboard.type('Soup')
  await Promise.all([here.keyboard.type('Milk for the house', { delay: 200 }), there.keyboard.press('Enter')])
  // Longer than a press counts.
  await here.waitForTimeout(6000)
  await here.keyboard.press('Enter')
  for (const page of [here, there])
    await expect.poll(() => items(page)).toMatch(/^Tea\|(Soup\|Milk for the house|Milk for the house\|Soup)$/)
})

test('in a shared sheet both write, and a comment stands at its cell', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const { page: here } = studio
  const there = shop.page
  const id = await inPage<string>(here, `api.documents.create({ docType: 'sheet', title: 'Costs' }).then(({ id }) => id)`)
  await go(here, { kind: 'document', documentId: id })
  await button(here, 'Share this file').click()
  await shareWith(here, ben)
  await here.getByTestId('live-document').waitFor()
  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Costs').click()
  await there.getByTestId('live-document').waitFor()
  await expect.poll(() => there.getByTestId('other-person').count()).toBe(1)

  await here.keyboard.type('Tea')
  await here.keyboard.press('Enter')
  await there.keyboard.press('ArrowRight')
  await there.keyboard.type('Milk')
  await there.keyboard.press('Enter')
  await there.keyboard.press('ArrowUp')
  const cells = (page: Page) => inPage(page, `api.documents.get('${id}').then(({ body }) => body.sheets[0].rows[0].slice(0, 2).join('|'))`)
  await expect.poll(() => cells(here)).toBe('Tea|Milk')

  await there
    .getByRole('tab', { name: /Comments/ })
    .or(there.getByRole('button', { name: /Comments/ }))
    .first()
    .click()
  await button(there, 'Add a comment').click()
  await there.getByRole('dialog').getByRole('textbox').fill('Two litres?')
  await there.getByRole('dialog').getByRole('button', { name: 'Comment', exact: true }).click()
  await there.getByText('B1', { exact: true }).waitFor()
  await here.getByTestId('other-person').filter({ hasText: '💬 Ben Holm' }).waitFor()
})

test('what was written into a deck without a line is there after a restart, beside what the other wrote', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const there = shop.page
  const words = { paragraphs: [{ runs: [{ text: 'Fair', fontSize: 40 }] }] }
  const title = { id: 'title', type: 'text', z: 1, x: 140, y: 60, w: 1000, h: 160, ...words }
  const body = { schemaVersion: 2, theme: 'plain', slides: [{ id: 's1', schemaVersion: 2, elements: [title] }] }
  const draft = JSON.stringify({ docType: 'slides', title: 'Fair deck', body })
  const id = await inPage<string>(studio.page, `api.documents.create(${draft}).then(({ id }) => id)`)
  await go(studio.page, { kind: 'document', documentId: id })
  await button(studio.page, 'Share this file').click()
  await shareWith(studio.page, ben)
  await studio.page.getByTestId('live-document').waitFor()
  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Fair deck').click()
  const element = (page: Page) => page.locator('[data-slide-canvas] [data-element-id="title"]').first()
  for (const page of [studio.page, there]) await element(page).getByText('Fair').waitFor()

  line.cut()
  await element(studio.page).dblclick()
  await studio.page.keyboard.press('Control+End')
  await studio.page.keyboard.type(' in May')
  await element(there).dblclick()
  await there.keyboard.press('Control+Home')
  await there.keyboard.type('Our ')
  const { folder } = studio
  await studio.stop()
  line.mend()
  studio = await startApplication({ folder, env: { ...env, ZV_SIGNAL_URL: line.url } })
  await logIn(studio.page, ada.email)
  await expect.poll(() => element(there).textContent(), { timeout: 60_000 }).toContain('Our Fair in May')
  await go(studio.page, { kind: 'document', documentId: id })
  await element(studio.page).getByText('Our Fair in May').waitFor()
})

test('a folder that is no longer shared stays with its owner, with what the others put there', async ({ skip }) => {
  if (!keyring) skip('A session is kept only where there is a keyring.')
  const there = shop.page
  const { page: here } = studio
  await inPage(
    here,
    `(async () => {
      const { id: parentId } = await api.fileManager.createFolder(null, 'Feast')
      const buffer = new TextEncoder().encode('Soup')
      await api.files.ingestBuffer({ buffer, originalName: 'menu.txt', mimeType: 'text/plain', parentId })
    })()`,
  )
  await go(here, { kind: 'files' })
  await here.getByText('Feast').first().click({ button: 'right' })
  await here.getByText('Collaborate live').click()
  await button(here, 'People with access').click()
  await shareWith(here, ben)
  await here.getByText('Shared with 1 person').waitFor()

  await go(there, { kind: 'collaborations' })
  await collaboration(there, 'Feast').click()
  await button(there, 'New folder').click()
  await there.keyboard.type('From Ben')
  await there.keyboard.press('Enter')
  await here.getByText('From Ben').waitFor()
  await button(here, 'End sharing…').click()
  await button(here, 'End sharing').click()
  await there.getByText('This folder is no longer shared with you').waitFor()
  await here.getByTestId('live-folder').waitFor({ state: 'detached' })
  for (const name of ['menu.txt', 'From Ben']) await here.getByText(name).first().waitFor()
})

test.each([
  ['Speech', false, false],
  ['Toast', true, false],
  ['Grace', true, true],
])(
  'what is written without a line in a document that is taken back meanwhile stays with whoever wrote it: %s, left before: %s, still read: %s',
  async (title, isLeft, isRead) => {
    if (!keyring) return
    const { page: here } = studio
    const there = shop.page
    const id = await inPage<string>(there, `api.documents.create({ docType: 'doc', title: '${title}' }).then(({ id }) => id)`)
    await go(there, { kind: 'document', documentId: id })
    await button(there, 'Share this file').click()
    await shareWith(there, ada)
    await there.getByTestId('live-document').waitFor()
    await go(here, { kind: 'collaborations' })
    await collaboration(here, title).click()
    await text(here).click()
    await here.keyboard.type('Dear guests')
    await text(there).getByText('Dear guests').waitFor()

    line.cut()
    await here.keyboard.type(', thank you for coming')
    if (isLeft) await go(here, { kind: 'home' })
    await there.getByTestId('live-people').click()
    const person = there.getByRole('listitem').filter({ hasText: 'Ada Lind' })
    await person.getByRole('button', { name: 'Remove access' }).click()
    await person.waitFor({ state: 'detached' })
    if (isRead) {
      await there.getByLabel('What the people you add can do').selectOption('view')
      await shareWith(there, ada)
      await person.waitFor()
    }
    await there.keyboard.press('Escape')
    line.mend()
    await here.getByText(`What you had not sent yet is in “${title} (my changes)”`).waitFor()
    await button(here, 'Open it').click()
    await text(here).getByText('Dear guests, thank you for coming').waitFor()
  },
)
