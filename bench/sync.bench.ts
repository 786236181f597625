// Ten thousand rows from one workspace into another, and a word from one window into the other.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import PouchDB from 'pouchdb'
import { type Application, startApplication } from '../e2e/application.ts'
import { startKeyring } from '../e2e/keyring.ts'
import { logIn } from '../e2e/people.ts'
import { asSyncApply } from '../main/db/origin.ts'
import { changeTable, createTable } from '../main/db/tables.ts'
import { openTestDatabase } from '../main/db/testing.ts'
import { applyItems } from '../main/sync/apply.ts'
import { markPushed, pendingPersonal } from '../main/sync/pending.ts'
import { startServices } from '../service/test/services.ts'
import type { Row } from './row.ts'

export const title = 'Syncing'

const ROWS = 10_000
/** As many as the window hands over at once. */
const ITEMS_A_CALL = 120
const MARKED_AT_ONCE = 60
const words = (k: number) => `Note ${k}: ring the florist about the flowers for the opening, and ask what they cost.`

function ownRows(): { taken: number; longest: number } {
  const from = openTestDatabase()
  createTable({ id: 'table', title: 'Guests' })
  changeTable('table', { create: Array.from({ length: ROWS }, (_, k) => ({ id: `r${k}`, cells: { words: words(k) } })) })
  const started = performance.now()
  const items: unknown[] = []
  for (let rev = 1; ; ) {
    const { upserts } = pendingPersonal()
    if (!upserts.length) break
    for (let at = 0; at < upserts.length; at += MARKED_AT_ONCE)
      asSyncApply(() => {
        for (const { id, itemType, body } of upserts.slice(at, at + MARKED_AT_ONCE)) {
          items.push({ id, itemType, body, rev, deleted: false })
          markPushed(itemType, id, rev++)
        }
      })
  }
  const collected = performance.now() - started
  from.end()
  const to = openTestDatabase()
  let longest = 0
  const before = performance.now()
  for (let at = 0; at < items.length; at += ITEMS_A_CALL) {
    const call = performance.now()
    applyItems(items.slice(at, at + ITEMS_A_CALL), { kind: 'personal' })
    longest = Math.max(longest, performance.now() - call)
  }
  const taken = collected + performance.now() - before
  to.end()
  return { taken, longest }
}

async function peerRows(): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-peer-'))
  const [from, to] = ['from', 'to'].map((name) => new PouchDB(join(folder, name)))
  try {
    if (!from || !to) return Number.NaN
    await from.bulkDocs(Array.from({ length: ROWS }, (_, k) => ({ _id: `r${k}`, tableId: 'table', cells: { words: words(k) } })))
    const started = performance.now()
    await from.replicate.to(to, { batch_size: 500 })
    return performance.now() - started
  } finally {
    await Promise.all([from?.close(), to?.close()])
    rmSync(folder, { recursive: true, force: true })
  }
}

/** From the answer of the core to the next picture of the other window, in the middle of twenty words. */
async function wordAcross(): Promise<Row[]> {
  const keyring = await startKeyring()
  if (!keyring) return []
  const services = await startServices()
  const applications: Application[] = []
  try {
    const { email } = await services.signUp()
    for (const { url } of [services.first, services.second])
      applications.push(await startApplication({ env: { ...keyring.env, ZV_SIGNAL_URL: url, OMBRI_E2E_REQUIRE_ACCOUNT: '1' } }))
    for (const application of applications) await logIn(application.page, email)
    const [here, there] = applications.map(({ page }) => page)
    if (!here || !there) return []
    const desk = (await here.evaluate(`__zvNodes.getState().create({ kind: 'task', title: 'Desk' }).then(({ id }) => id)`)) as string
    await here.evaluate(`__zvView.getState().goTask('${desk}')`)
    await here.getByTestId('desk-canvas').waitFor()
    await here.keyboard.press('s')
    await here.locator('[data-widget-kind=sticky] textarea').waitFor()
    await here.keyboard.type('first')
    await here.keyboard.press('Escape')
    await there.evaluate(`__zvView.getState().goTask('${desk}')`)
    await there.locator('[data-widget-kind=sticky]').filter({ hasText: 'first' }).waitFor({ timeout: 60_000 })
    const taken: number[] = []
    for (let k = 10; k < 30; k++) {
      const seen = there.evaluate(`new Promise((done) => {
        const look = () => document.querySelector('[data-widget-kind=sticky]')?.textContent.includes('word ${k}')
          ? requestAnimationFrame(() => done(performance.timeOrigin + performance.now())) : requestAnimationFrame(look)
        look()
      })`) as Promise<number>
      const saved = (await here.evaluate(`(async () => {
        const { widgets, update } = __zvWidgets.getState()
        await update(widgets[0].id, { content: 'word ${k}' })
        return performance.timeOrigin + performance.now()
      })()`)) as number
      taken.push((await seen) - saved)
    }
    taken.sort((a, b) => a - b)
    return [{ name: 'a saved word is painted in the other window', value: taken[10] ?? Number.NaN, unit: 'ms', target: 150 }]
  } finally {
    await Promise.all(applications.map((application) => application.end()))
    keyring.end()
    await services.stop()
  }
}

export async function run(): Promise<Row[]> {
  const { taken, longest } = ownRows()
  const peer = await peerRows()
  return [
    {
      name: '10,000 rows from one workspace into another',
      value: taken,
      unit: 'ms',
      target: 2000,
      peer: { name: 'pouchdb', value: peer },
    },
    { name: 'the longest call of it', value: longest, unit: 'ms', target: 50 },
    ...(await wordAcross()),
  ]
}
