// Every screen and editor is opened with something in it, and each tab, menu and panel is pressed once: nothing may break.
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { View } from '../renderer/src/lib/view/views.ts'
import { WIDGET_KINDS } from '../shared/widgetSizes.ts'
import { type Application, startApplication } from './application.ts'

let app: Application
let page: Page
const errors: string[] = []
beforeAll(async () => {
  app = await startApplication()
  page = app.page
  page.on('pageerror', (error) => errors.push(String(error.stack)))
  // A piece of the screen that fails disappears, and only this tells. Refusals that the screen knows of begin with their tag.
  page.on('console', (line) => {
    if (line.type() === 'error' && !/^\[[\w ]+\]|Failed to load resource|net::ERR/.test(line.text())) errors.push(line.text())
  })
  page.on('filechooser', (chooser) => chooser.setFiles([]).catch(() => {}))
  await fill()
}, 180_000)
afterAll(() => app.end())

/** One thing of each sort, so that no screen is empty. */
async function fill(): Promise<void> {
  const draft = { plan: { kind: 'folder', isPlan: true, title: 'Autumn fair', parentId: null } }
  await inPage(`
    const plan = await api.nodes.create(${JSON.stringify(draft.plan)})
    const desk = await api.nodes.create({ kind: 'task', title: 'The stall', parentId: plan.id })
    await api.workItems.create({ title: 'Order clay', taskId: desk.id })
    const table = await api.tables.create({ name: 'Orders', columns: [{ id: 'name', name: 'Name', type: 'text' }] })
    await api.forms.create({ title: 'Orders', tableId: table.id })
    await api.flows.create({ title: 'Thank them' })
    await api.reports.create({ title: 'The week' })
    await api.apps.create({ title: 'Prices' })
  `)
}

const inPage = <T>(script: string) => page.evaluate(`(async () => { ${script} })()`) as Promise<T>

/** In the page: what has not been pressed yet, tabs and menus first, and where its middle is. */
function next(pressed: string[]): { key: string; x: number; y: number } | null {
  const shell = 'nav[aria-label=Workspace], nav[aria-label="Open items"], .zv-top-bar, .zv-top-bar ~ footer, [aria-label^="Open Ombrix"]'
  const leftOut =
    /^(delete|remove|move to trash|archive|empty|sign (in|out|up)|quit|restart|reload|print|record|full ?screen|erase|back|close|open in)/i
  const all = ['[role=tab], [aria-haspopup], [aria-expanded], summary', 'button'].flatMap((each) => [
    ...document.querySelectorAll<HTMLButtonElement>(each),
  ])
  for (const one of all) {
    if (one.disabled || one.ariaDisabled === 'true' || one.closest(shell) || !one.checkVisibility({ visibilityProperty: true })) continue
    // Without the letters of the icon font; numbers change.
    const words = (one.ariaLabel || one.textContent || one.title).replace(/[\s\p{Co}]+/gu, ' ').trim()
    const around = one.closest('[data-widget-id]')
    const key = `${around?.getAttribute('aria-label') ?? ''} › ${words.replace(/\d+/g, '0').slice(0, 60)}`
    if (pressed.includes(key) || leftOut.test(words)) continue
    one.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    const { x, y, width, height } = one.getBoundingClientRect()
    const top = document.elementFromPoint(x + width / 2, y + height / 2)
    if (width > 3 && (one.contains(top) || top?.contains(one))) return { key, x: x + width / 2, y: y + height / 2 }
  }
  return null
}
const broken = () => /Something broke in the UI|This .{1,40} hit a problem/.exec(document.body.textContent ?? '')?.[0] ?? null

/** Until the screen stands: its code is loaded when it first opens. */
async function settle(): Promise<void> {
  const count = () => page.evaluate(() => document.querySelectorAll('button').length)
  await page.waitForTimeout(200)
  for (let same = 0, last = await count(); same < 3; ) {
    await page.waitForTimeout(80)
    const now = await count()
    same = now === last ? same + 1 : 0
    last = now
  }
}

// Asked from outside: the page's security policy lets it look at no condition by itself.
const started = () => expect.poll(() => page.evaluate(`'__zvView' in globalThis`)).toBe(true)

/** What broke, each with the way to it. */
async function pressAll(view: View, most: number): Promise<string[]> {
  const faults: string[] = []
  const look = async (way: string) => {
    const fault = await page.evaluate(broken)
    if (fault || errors.length) faults.push(`${way}: ${fault ?? ''} ${errors.splice(0).join('\n').slice(0, 600)}`)
    if (!fault) return
    await page.reload()
    await started()
  }
  const isThere = () => inPage<boolean>(`return JSON.stringify(__zvView.getState().view) === '${JSON.stringify(view)}'`)
  const open = async () => {
    // What was pressed before may still be on its way to another screen.
    do {
      await inPage(`__zvView.getState().go(${JSON.stringify(view)})`)
      await settle()
    } while (!(await isThere()))
  }
  await open()
  await look(view.kind)
  const pressed: string[] = []
  while (pressed.length < most) {
    const place = await page.evaluate(next, pressed)
    if (!place) break
    pressed.push(place.key)
    await page.mouse.click(place.x, place.y)
    await page.waitForTimeout(40)
    await look(`${view.kind} → ${place.key}`)
    await page.keyboard.press('Escape')
    if (!(await isThere())) await open()
  }
  return faults
}

test.each<string[]>([
  ['home', 'attention', 'calendar', 'rooms', 'desks', 'all-tasks', 'projects', 'shared', 'trash', 'files', 'insights', 'search', 'recent'],
  ['documents', 'design', 'draw', 'office', 'mail', 'messages', 'inbox', 'meetings', 'vault', 'suite', 'ombrix', 'brain-home'],
  ['forms', 'flows', 'reports', 'sign', 'apps', 'marketplace', 'api', 'agents', 'connect', 'ops', 'brain-map'],
  ['knowledge', 'decisions', 'assemble', 'people-home', 'organization', 'people-map', 'collaborations', 'browser'],
])('screens from “%s” on', async (...kinds) => {
  const faults: string[] = []
  for (const kind of kinds) faults.push(...(await pressAll({ kind } as View, 12)))
  expect(faults).toEqual([])
})

const paragraph = { type: 'paragraph', content: [{ type: 'text', text: 'Clay, cups and bowls' }] }
const text = { id: 't', type: 'text', x: 80, y: 80, w: 600, h: 90, z: 1, paragraphs: [{ runs: [{ text: 'Clay' }] }] }
const shape = { id: 's', type: 'shape', shape: 'rect', x: 80, y: 300, w: 200, h: 90, z: 2 }
const slide = {
  id: 'a',
  notes: '',
  layout: 'blank',
  schemaVersion: 2,
  background: { type: 'solid', color: '#fff' },
  elements: [text, shape],
}
const node = { id: 'n', x: 100, y: 100, w: 160, h: 80, text: 'Throw', shape: 'process' }
test.each([
  ['doc', { type: 'doc', content: [paragraph] }],
  [
    'sheet',
    {
      sheets: [
        {
          id: 'a',
          name: 'A',
          columns: ['A', 'B'],
          rows: [
            ['Cups', '3'],
            ['Bowls', '=B1*2'],
          ],
        },
      ],
    },
  ],
  ['slides', { schemaVersion: 2, theme: 'ombri-default', slides: [slide] }],
  ['map', { version: 1, nodes: [node], edges: [] }],
  ['design', { width: 794, height: 1123, elements: [text, shape] }],
  ['draw', undefined],
])('the editor of a “%s”', async (docType, body) => {
  const id = await inPage<string>(`return (await api.documents.create(${JSON.stringify({ docType, title: docType, body })})).id`)
  expect(await pressAll({ kind: 'document', documentId: id }, 60)).toEqual([])
})

test('a desk with every kind of work widget', async () => {
  const kinds = JSON.stringify(WIDGET_KINDS)
  const id = await inPage<string>(`
    const { id } = await api.nodes.create({ kind: 'task', title: 'All of them', parentId: null })
    for (const [at, kind] of ${kinds}.entries())
      await api.widgets.create({ taskId: id, kind, title: kind, x: (at % 8) * 420, y: Math.floor(at / 8) * 380 })
    return id`)
  expect(await pressAll({ kind: 'task', taskId: id }, 100)).toEqual([])
})

test('a long word in a name moves nothing out of the window', async () => {
  const name = 'Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft'
  await page.setViewportSize({ width: 1100, height: 680 })
  await inPage(`
    await api.documents.create({ docType: 'doc', title: '${name} ${name}' })
    await api.sign.create({ title: '${name}', signerNames: ['${name}'] })
    await api.workItems.create({ title: '${name}', dueAt: new Date().toISOString() })`)
  await page.reload()
  await started()
  const reminder = page.getByRole('dialog', { name })
  await reminder.getByRole('button', { name: 'Dismiss' }).click()

  const open = (kind: string) => inPage(`__zvView.getState().go({ kind: '${kind}' })`)
  const right = async (one: Locator) => {
    const { x = 0, width = 0 } = (await one.boundingBox()) ?? {}
    return x + width
  }
  await open('recent')
  expect(await right(page.getByRole('columnheader', { name: 'Last opened' }))).toBeLessThan(1100)
  await open('sign')
  await page
    .getByRole('button', { name: new RegExp(`^${name}.*Draft`) })
    .first()
    .click()
  expect(await right(page.getByTestId('agreement').getByRole('button', { name: 'Send' }))).toBeLessThan(1100)
})

test('a card that comes by itself lies neither on the field one writes in nor on what one has opened', async () => {
  await page.setViewportSize({ width: 1100, height: 680 })
  await inPage(`await api.workItems.create({ title: 'Ring Bo', dueAt: new Date().toISOString() })`)
  await page.reload()
  await started()
  const card = page.getByRole('dialog', { name: 'Ring Bo' })
  await card.waitFor()
  await inPage(`__zvView.getState().go({ kind: 'ombrix' })`)
  const send = page.getByRole('button', { name: 'Send', exact: true })
  await send.waitFor()
  const edge = async (one: Locator, side: 'top' | 'bottom') => one.evaluate((own, name) => own.getBoundingClientRect()[name], side)
  await expect.poll(async () => (await edge(card, 'bottom')) < (await edge(send, 'top'))).toBe(true)
  // It opens above the field, where the card is now.
  await page.getByRole('button', { name: /Choose where AI runs/ }).click()
  const panel = page.getByRole('dialog', { name: 'Where AI runs' })
  const onCard = await panel.evaluate(
    (own, { left = 0, top = 0 }) => {
      const { top: start, right, bottom } = own.getBoundingClientRect()
      return left < right && top < bottom && own.contains(document.elementFromPoint((left + right) / 2, Math.max(top, start) + 20))
    },
    await card.evaluate((own) => own.getBoundingClientRect().toJSON() as DOMRect),
  )
  expect(onCard).toBe(true)
})
