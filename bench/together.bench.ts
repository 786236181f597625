// Several people in one document: a letter from one window into the other, and one cell of a large sheet. And their long conversations.
import pg from 'pg'
import type { Page } from 'playwright-core'
import * as Y from 'yjs'
import { type Application, startApplication } from '../e2e/application.ts'
import { startKeyring } from '../e2e/keyring.ts'
import { logIn } from '../e2e/people.ts'
import { ask, chat, startServices, type TestPerson, type TestServices } from '../service/test/services.ts'
import { type Fields, SharedBody } from '../shared/liveDocuments/sharedBody.ts'
import type { Row } from './row.ts'

export const title = 'Documents written together'

const TIMES = 50
const [ROWS, COLUMNS] = [2000, 50]
const middleOf = (times: number[]): number => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN

interface Sheets extends Fields {
  sheets: readonly { id: string; columns: readonly string[]; rows: readonly (readonly string[])[] }[]
}

function changedCell(): { here: number; there: number } {
  const rows = Array.from({ length: ROWS }, (_, r) => Array.from({ length: COLUMNS }, (_, c) => `${r}.${c}`))
  const [own, other] = [new Y.Doc(), new Y.Doc()]
  const [body, seen] = [new SharedBody(own), new SharedBody(other)]
  body.change((): Sheets => ({ sheets: [{ id: 's', columns: [], rows }] }), null)
  Y.applyUpdate(other, Y.encodeStateAsUpdate(own))
  if (!seen.value.sheets) throw new Error('The sheet did not arrive.')
  const sent: Uint8Array[] = []
  own.on('update', (update: Uint8Array) => void sent.push(update))
  const times = { here: [] as number[], there: [] as number[] }
  for (let k = 0; k < TIMES; k++) {
    const started = performance.now()
    body.change((now) => {
      const { sheets } = now as Sheets
      return { ...now, sheets: sheets.map((sheet) => ({ ...sheet, rows: sheet.rows.with(k, (sheet.rows[k] ?? []).with(7, `new ${k}`)) })) }
    }, null)
    times.here.push(performance.now() - started)
    const arrived = performance.now()
    for (const update of sent.splice(0)) Y.applyUpdate(other, update)
    if ((seen.value as Sheets).sheets[0]?.rows[k]?.[7] !== `new ${k}`) throw new Error('The cell did not arrive.')
    times.there.push(performance.now() - arrived)
  }
  return { here: middleOf(times.here), there: middleOf(times.there) }
}

/** From the key to the picture in the other window. */
async function letterAcross(here: Page, there: Page): Promise<Row> {
  await here.getByTestId('doc-text').click()
  await here.evaluate(`addEventListener('keydown', () => { window.pressedAt = performance.timeOrigin + performance.now() }, true)`)
  const taken: number[] = []
  for (let k = 1; k <= 20; k++) {
    const seen = there.evaluate(`new Promise((done) => {
      const look = () => document.querySelector('[data-testid=doc-text]').textContent.split('x').length > ${k}
        ? done(performance.timeOrigin + performance.now()) : requestAnimationFrame(look)
      look()
    })`) as Promise<number>
    await here.keyboard.press('x')
    taken.push((await seen) - Number(await here.evaluate('window.pressedAt')))
  }
  return { name: 'a letter typed here is drawn there', value: middleOf(taken), unit: 'ms', target: 100 }
}

const MESSAGES = 10_000
/** Two conversations with all their messages at hand: one after the other, and then through the whole of one. */
async function longConversations(page: Page, { first, address }: TestServices, { id: me, token }: TestPerson): Promise<Row[]> {
  const org = (await ask(first.url, 'POST /orgs', token, { name: 'Studio' })).json.id
  const names = ['Kitchen', 'Garden']
  const ids = await Promise.all(names.map((name) => chat(first.url, 'createChannel', token, { orgId: org, name })))
  const database = new pg.Client(address)
  await database.connect()
  for (const [at, id] of ids.entries())
    await database.query(
      `insert into messages (id, conversation, author, body, created_at)
       select gen_random_uuid(), $1, $2, $3 || ' ' || n || repeat(' and a few more words', n % 7), $4::bigint + n * 1000 from generate_series(1, ${MESSAGES}) n`,
      [id, me, names[at], Date.now() - MESSAGES * 1000],
    )
  await database.end()
  await page.evaluate('__zvView.getState().goMessages()')
  for (const id of ids) {
    await page.evaluate(`(async () => {
      const { openConversation, loadEarlier } = __zvMessaging.getState()
      await openConversation('${id}')
      while (await loadEarlier('${id}')) {}
    })()`)
  }
  const show = (at: number) =>
    page.evaluate(`new Promise((done) => {
      const start = performance.now()
      void __zvMessaging.getState().openConversation('${ids[at]}')
      const look = () => document.querySelector('main').textContent.includes('${names[at]} ${MESSAGES}')
        ? requestAnimationFrame(() => done(performance.now() - start)) : requestAnimationFrame(look)
      look()
    })`) as Promise<number>
  const shown: number[] = []
  for (let k = 0; k < 11; k++) {
    shown.push(await show(k % 2))
    await page.waitForTimeout(300)
  }
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const work = async () =>
    (await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN
  const box = await page.getByTestId('message').last().boundingBox()
  await page.mouse.move(box?.x ?? 700, box?.y ?? 400)
  const before = await work()
  const frames = page.evaluate(`new Promise((done) => {
    let count = 0
    const until = performance.now() + 3000
    const tick = () => (count++, performance.now() < until ? requestAnimationFrame(tick) : done(count))
    tick()
  })`) as Promise<number>
  for (let step = 0; step < 150; step++) {
    void devtools
      .send('Input.dispatchMouseEvent', { type: 'mouseWheel', x: box?.x ?? 700, y: box?.y ?? 400, deltaX: 0, deltaY: -400 })
      .catch(() => {})
    await page.waitForTimeout(16)
  }
  const drawn = await frames
  return [
    { name: `a conversation of ${MESSAGES.toLocaleString('en-GB')} messages`, value: middleOf(shown), unit: 'ms', target: 100 },
    { name: 'work for one picture while it is scrolled', value: (((await work()) - before) * 1000) / drawn, unit: 'ms', target: 17 },
  ]
}

async function inWindows(): Promise<Row[]> {
  const keyring = await startKeyring()
  if (!keyring) return []
  const services = await startServices()
  const applications: Application[] = []
  try {
    const [owner, friend] = [await services.signUp({ firstName: 'Ada' }), await services.signUp({ firstName: 'Ben' })]
    const body = JSON.stringify({ type: 'doc', content: [{ type: 'paragraph' }] })
    const { json } = await ask(services.first.url, 'POST /livedocs', owner.token, { docType: 'doc', title: 'Paper', body })
    await ask(services.first.url, `POST /livedocs/${json.id}/invite`, owner.token, { handle: friend.handle })
    for (const [{ email }, { url }] of [[owner, services.first] as const, [friend, services.second] as const]) {
      const application = await startApplication({ env: { ...keyring.env, ZV_SIGNAL_URL: url, OMBRI_E2E_REQUIRE_ACCOUNT: '1' } })
      applications.push(application)
      const { page } = application
      await logIn(page, email)
      await page.evaluate(`__zvView.getState().goLiveDoc('${json.id}')`)
      await page.getByTestId('doc-text').waitFor()
    }
    const [here, there] = applications.map(({ page }) => page)
    if (!here || !there) return []
    return [await letterAcross(here, there), ...(await longConversations(here, services, owner))]
  } finally {
    await Promise.all(applications.map((application) => application.end()))
    keyring.end()
    await services.stop()
  }
}

export async function run(): Promise<Row[]> {
  const { here, there } = changedCell()
  return [
    { name: 'one changed cell in a shared sheet of 100,000', value: here, unit: 'ms', target: 1 },
    { name: 'the same cell in the other window', value: there, unit: 'ms', target: 1 },
    ...(await inWindows()),
  ]
}
