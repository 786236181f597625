// The frame of the window as people use it: readable on every screen, and every way back leads where it says.
import { createRequire } from 'node:module'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SETTINGS_SECTIONS } from '../renderer/src/lib/catalogue/settingsSections.ts'
import { type Application, startApplication } from './application.ts'
import { atRest } from './rest.ts'

let application: Application
const inPage = <T>(code: string) => application.page.evaluate(code) as Promise<T>
beforeAll(async () => {
  application = await startApplication()
})
afterAll(() => application.end())

const kinds =
  'home all-tasks rooms desks shared trash attention calendar vault messages inbox mail documents office ombridesk ombripeople zuderuvoze ' +
  'ombrix design draw collaborations insights files organization people-map suite knowledge meetings apps forms sign search projects ' +
  'reports flows api marketplace'

/** What is wrong with the window as it stands, for eyes and for screen readers: once all colours have arrived. */
const faultsOf = (where: string) =>
  inPage<string[]>(`Promise.all(document.getAnimations().filter(({ effect }) => Number.isFinite(effect.getComputedTiming().endTime))
    .map(({ finished }) => finished.catch(() => null))).then(() => axe.run(document, { resultTypes: ['violations'] })).then(({ violations }) =>
    violations.flatMap(({ id, nodes }) => nodes.slice(0, 3).map((node) => ${JSON.stringify(where)} + ': ' + id + ' ' + node.target.join(' ') + ' ' + node.failureSummary)))`)
/** One icon that `tools/icons.mjs` has not cut out yet loads the whole font, which holds the window for half a second. */
const wholeFontIcons = (where: string) =>
  inPage<string[]>(
    `[...document.querySelectorAll('.whole-icon-font')].map(({ textContent }) => ${JSON.stringify(where)} + ': icon ' + textContent)`,
  )
const schemes = ['light', 'dark']
const show = (scheme: string) => inPage(`void document.documentElement.classList.toggle('dark', ${scheme === 'dark'})`)

test('every screen is readable and has names for screen readers, in light and in dark', async () => {
  const { page } = application
  await page.evaluate((createRequire(import.meta.url)('axe-core') as { source: string }).source)
  const { desk, room, plan } = await inPage<Record<'desk' | 'room' | 'plan', string>>(`(async () => {
    const room = await api.nodes.create({ kind: 'folder', title: 'Mill Lane' })
    const plan = await api.nodes.create({ kind: 'folder', title: 'Open the studio', isPlan: true })
    const desk = await api.nodes.create({ kind: 'task', parentId: room.id, title: 'Studio opening' })
    const today = Date.now()
    await api.nodes.create({ kind: 'task', parentId: plan.id, title: 'Wire the kiln', dueDate: today })
    await api.widgets.create({ taskId: desk.id, kind: 'note', title: 'Opening day', content: 'Doors at **11**', x: 20, y: 80, width: 280, height: 200 })
    await api.workItems.create({ parentId: desk.id, title: 'Confirm the electrician', intentClass: 'to_do', dueAt: new Date(today).toISOString() })
    await api.workItems.create({ title: 'Choose a poster', intentClass: 'to_decide', dueAt: new Date(today - 2e8).toISOString() })
    await api.timeBlocks.create({ title: 'Write the invitation', startMs: today, durationMin: 60 })
    await __zvNodes.getState().refresh()
    return { desk: desk.id, room: room.id, plan: plan.id }
  })()`)
  const views = [
    ...kinds.split(' ').map((kind) => ({ kind })),
    { kind: 'desks', roomId: room },
    { kind: 'project-dashboard', projectId: plan },
    { kind: 'task', taskId: desk },
  ]
  const faults: string[] = []
  for (const scheme of schemes) {
    await show(scheme)
    for (const view of views) {
      await inPage(`(__zvView.getState().go(${JSON.stringify(view)}), new Promise((done) => setTimeout(done, 250)))`)
      faults.push(...(await faultsOf(`${scheme} ${view.kind}`)))
      faults.push(...(await wholeFontIcons(`${scheme} ${view.kind}`)))
    }
  }
  expect(faults).toEqual([])
  // What stands in several places is styled first: a screen's own styles have the last word.
  expect(await inPage(`[...document.querySelectorAll('link[rel=stylesheet]')].findIndex(({ href }) => href.includes('/window-'))`)).toBe(0)
})

test('so is everything that opens over them', async () => {
  const { page } = application
  const event = (name: string, detail = {}) =>
    inPage(`void dispatchEvent(new CustomEvent('${name}', { detail: ${JSON.stringify(detail)} }))`)
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()
  const overlays: Record<string, () => Promise<unknown>> = {
    palette: () => page.keyboard.press('Control+k'),
    shortcuts: () => page.keyboard.press('Control+/'),
    'new desk': () => event('zv:command-new-task'),
    capture: () => press('Capture a thought'),
    terms: () => press('Terms of Use'),
    help: () => press('Help & support'),
    news: () => press('What’s new'),
    ...Object.fromEntries(SETTINGS_SECTIONS.map(({ id }) => [`settings, ${id}`, () => event('zv:open-settings', { tab: id })] as const)),
  }
  await inPage(`void __zvView.getState().goAttention()`)
  const faults: string[] = []
  for (const scheme of schemes) {
    await show(scheme)
    for (const [name, open] of Object.entries(overlays)) {
      await open()
      // What comes by itself waits at the side.
      const dialog = page.locator('[role=dialog]:not([data-testid=reminder])')
      await dialog.waitFor()
      await atRest(page)
      faults.push(...(await faultsOf(`${scheme} ${name}`)))
      await page.keyboard.press('Escape')
      await dialog.waitFor({ state: 'detached' })
    }
  }
  expect(faults).toEqual([])
})

test('back, forward, a tab and a restart lead to the desk they name', async () => {
  const { page, folder } = application
  /** The desk in the view, the one that is drawn, and the one whose tab is marked. */
  const shown = () =>
    inPage<string[]>(`[
      __zvView.getState().view.taskId,
      __zvWidgets.getState().deskId,
      document.querySelector('[data-testid^="tray-active-task:"]')?.dataset.testid.slice('tray-active-task:'.length),
    ]`)
  const makeDesk = async () => {
    await inPage(`void dispatchEvent(new Event('zv:command-new-task'))`)
    const name = application.page.getByTestId('node-details').getByLabel('Name', { exact: true })
    await name.fill('A desk')
    await name.press('Enter')
    await name.waitFor({ state: 'detached' })
    await expect.poll(async () => new Set(await shown()).size).toBe(1)
    return (await shown())[0] ?? ''
  }
  const everywhere = (desk: string) => [desk, desk, desk]
  const first = await makeDesk()
  const second = await makeDesk()
  expect(first).not.toBe(second)
  await expect.poll(shown).toEqual(everywhere(second))
  await page.getByTestId('history-back').click()
  await expect.poll(shown).toEqual(everywhere(first))
  await page.getByTestId('history-forward').click()
  await expect.poll(shown).toEqual(everywhere(second))
  await page.getByTestId(`tray-item-task:${first}`).getByRole('button').first().click()
  await expect.poll(shown).toEqual(everywhere(first))
  await application.stop()
  application = await startApplication({ folder })
  await application.page.getByTestId('open-tray').waitFor()
  await expect.poll(shown).toEqual(everywhere(first))
})

test('Escape closes an open list of choices alone, and a field that a choice brings takes what is typed', async () => {
  const { page } = application
  await inPage(`void dispatchEvent(new Event('zv:command-new-task'))`)
  const dialog = page.getByTestId('node-details')
  const where = dialog.getByLabel('Where')
  const isOpen = () => where.evaluate((select) => select.matches(':open'))
  // What a try before this one has chosen is still there.
  await where.selectOption('')
  await where.focus()
  await page.keyboard.press('Enter')
  await expect.poll(isOpen).toBe(true)
  await page.keyboard.press('Escape')
  await expect.poll(isOpen).toBe(false)
  await where.click()
  await page.getByRole('option', { name: 'New room…' }).click()
  await page.keyboard.type('Kitchen')
  await expect.poll(() => dialog.getByLabel('Name of the new room').inputValue()).toBe('Kitchen')
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
})

test('foreign markup comes clean into the page', async () => {
  const bundle = await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, lib: { entry: 'renderer/src/lib/services/sanitizeHtml.ts', formats: ['iife'], name: 'cleaner' } },
  })
  const [output] = [bundle].flat()
  const code = output && 'output' in output ? output.output[0].code : ''
  const cases: [string, string][] = [
    ['<p onclick="x()">Hi <b>you</b></p>', '<p>Hi <b>you</b></p>'],
    ['<img src="https://a.example/1.png" onerror="x()">', '<img src="https://a.example/1.png">'],
    ['<a href="javascript:x()">go</a>', '<a>go</a>'],
    ['<a href="java&#10;script:x()">go</a>', '<a>go</a>'],
    ['<a href="mailto:ada@example.org">Ada</a>', '<a href="mailto:ada@example.org">Ada</a>'],
    ['<img src="data:image/png;base64,AA==">', '<img src="data:image/png;base64,AA==">'],
    ['<a href="data:text/html,x">x</a>', '<a>x</a>'],
    ['<script>x()</script><iframe src="https://a.example"></iframe><form><p>in</p></form>', '<p>in</p>'],
    ['<p style="color: red">red</p>', '<p style="color: red">red</p>'],
    ['<p style="position:fixed;inset:0">over</p>', '<p style="inset: 0px;">over</p>'],
    ['<p style="background: u\\72l(https://a.example)">loads</p>', '<p>loads</p>'],
  ]
  const cleaned = await inPage(`(() => { ${code}; return ${JSON.stringify(cases.map(([html]) => html))}.map(cleaner.sanitizeHtml) })()`)
  expect(cleaned).toEqual(cases.map(([, clean]) => clean))
})
