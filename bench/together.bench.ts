// Several people in one document: a letter from one window into the other, and one cell of a large sheet.
import * as Y from 'yjs'
import { type Application, startApplication } from '../e2e/application.ts'
import { startKeyring } from '../e2e/keyring.ts'
import { ask, startServices } from '../service/test/services.ts'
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

async function letterAcross(): Promise<Row[]> {
  const keyring = await startKeyring()
  if (!keyring) return []
  const services = await startServices()
  const applications: Application[] = []
  try {
    const people = [await services.signUp({ firstName: 'Ada' }), await services.signUp({ firstName: 'Ben' })]
    const [owner, friend] = people
    if (!owner || !friend) return []
    const body = JSON.stringify({ type: 'doc', content: [{ type: 'paragraph' }] })
    const { json } = await ask(services.first.url, 'POST /livedocs', owner.token, { docType: 'doc', title: 'Paper', body })
    await ask(services.first.url, `POST /livedocs/${json.id}/invite`, owner.token, { handle: friend.handle })
    for (const [at, { url }] of [services.first, services.second].entries()) {
      const application = await startApplication({ env: { ...keyring.env, ZV_SIGNAL_URL: url, OMBRI_E2E_REQUIRE_ACCOUNT: '1' } })
      applications.push(application)
      const { page } = application
      await page.getByRole('button', { name: 'Log in', exact: true }).click()
      await page.getByLabel('Email').fill(people[at]?.email ?? '')
      await page.getByLabel('Password').fill('correct horse')
      await page.getByLabel('Password').press('Enter')
      await page.getByTestId('footer-account').waitFor()
      await page.evaluate(`__zvView.getState().goLiveDoc('${json.id}')`)
      await page.getByTestId('doc-text').waitFor()
    }
    const [here, there] = applications.map(({ page }) => page)
    if (!here || !there) return []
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
    return [{ name: 'a letter typed here is drawn there', value: middleOf(taken), unit: 'ms', target: 100 }]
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
    ...(await letterAcross()),
  ]
}
