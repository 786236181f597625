// Reports, agreements and templates against a real workspace.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getActiveOrgId, setActiveOrgId } from '../db/session.ts'
import { createRow, createTable, deleteTable, getTable, listRows, updateTable } from '../db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { listWidgetFiles, trashWidgetFile } from '../db/widgetFiles.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { getFlow } from './flows/store.ts'
import { createForm, deleteForm, updateForm } from './forms/store.ts'
import { generateReport, runDueReports } from './reports/generate.ts'
import { claimDueReport, createReport, getReport, listDueReports, updateReport } from './reports/store.ts'
import { buildDataSummary } from './reports/summary.ts'
import {
  computeCertificate,
  createSignRequest,
  declineSignRequest,
  getSignRequest,
  isCertificateSound,
  sendSignRequest,
  signSignRequest,
  updateSignRequest,
  voidSignRequest,
} from './sign/store.ts'
import { applyTemplate } from './templates/applyTemplate.ts'

/**
 * Runs the stores of reports, forms, agreements and templates against a database that is opened
 * anew for each test. The platform is set after the database because it works in the folder of
 * that workspace. Tests about schedules set the clock themselves and move it by hand, then ask for
 * due reports as a timer would. The others write through the stores and read back what was kept.
 */
let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
  setPlatform(createStandInPlatform({ folder: workspace.folder }))
})
// The real clock comes back here, so a test that fails halfway does not leave its date to the next
// one.
afterEach(() => {
  vi.useRealTimers()
  workspace.end()
  setPlatform(null)
})

test('a summary counts what was chosen by its label, and says what is missing', () => {
  const options = [
    { id: 'o-1', label: 'Open' },
    { id: 'o-2', label: 'Done' },
  ]
  const columns = [{ id: 'state', type: 'single-select' as const, label: 'State', config: { options } }]
  const { id } = createTable({ title: 'Kilns', schema: { columns } })
  const { id: gone } = createTable({})
  // The fourth row has null as its only cell, and the summary expected below counts 3 rows, not 4.
  for (const state of ['o-2', 'o-1', 'o-2', null]) createRow({ tableId: id, cells: { state } })
  deleteTable(gone)
  // The same table chosen twice counts once: three ids make 2 selected tables, of which 1 is gone.
  expect(buildDataSummary([id, id, gone])).toBe(
    '1 of the 2 selected tables no longer exist and were skipped.\n\n## Kilns\n3 rows, 1 column.\nColumns: State.\nBy State: Done: 2, Open: 1.\n',
  )
  expect(buildDataSummary([gone])).toMatch(/has since been deleted/)
})

test('a weekly report comes due a week after it was written, is written once and keeps to its time', async () => {
  // Months count from zero, so this is 2 March. Only Date is faked: real timers and promises go on
  // as usual, and awaiting a report does not hang.
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 9, 14), toFake: ['Date'] })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { id } = createReport({ title: 'Week', schedule: 'monthly' })
  // A schedule alone makes nothing due; the report has to be written a first time.
  expect(await runDueReports()).toEqual({ generated: 0, failed: 0 })
  expect(await generateReport(id)).toMatchObject({ ok: true, isAi: false, needsApiKey: true })
  expect(getReport(id)?.nextRunAt).toBe(new Date(2026, 3, 2, 9, 14).getTime())
  // The new schedule counts from the last writing, so the plan moves from 2 April to 9 March.
  expect(updateReport(id, { schedule: 'weekly' })?.nextRunAt).toBe(new Date(2026, 2, 9, 9, 14).getTime())
  vi.setSystemTime(new Date(2026, 2, 9, 9, 20))
  // The first call claims the report before it awaits anything, so the second finds nothing left
  // to take.
  const both = await Promise.all([runDueReports(), runDueReports()])
  expect(both.map(({ generated }) => generated)).toEqual([1, 0])
  // Written at 9:20, yet planned for 9:14 again: the next time follows from the planned one, not
  // from the late start.
  expect(getReport(id)?.nextRunAt).toBe(new Date(2026, 2, 16, 9, 14).getTime())

  vi.setSystemTime(new Date(2026, 2, 16, 9, 20))
  // The program ends while it is being written: the next start finds it begun.
  const [report] = listDueReports()
  // Claiming without writing leaves the state of a program that ended in between: begun, but
  // unknown to the set of reports under way in this process.
  expect(report && claimDueReport(report, Date.now())).toBe(true)
  vi.setSystemTime(new Date(2026, 2, 16, 10))
  // The first call takes it up as interrupted, the second finds it ended. The claim had already
  // moved the plan, so it goes to 23 March and skips no week.
  expect([await runDueReports(), await runDueReports()].map(({ generated }) => generated)).toEqual([1, 0])
  expect(getReport(id)).toMatchObject({ lastRunAt: Date.now(), nextRunAt: new Date(2026, 2, 23, 9, 14).getTime() })
})

test('a report that was written by hand comes by itself from the day on which it gets a schedule', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 9, 14), toFake: ['Date'] })
  const { id } = createReport({ title: 'Week' })
  // It was never written, so there is no time to count from and the plan stays empty.
  expect(updateReport(id, { schedule: 'weekly' })?.nextRunAt).toBeNull()
  updateReport(id, { schedule: 'manual' })
  await generateReport(id)
  expect(updateReport(id, { schedule: 'weekly' })?.nextRunAt).toBe(new Date(2026, 2, 9, 9, 14).getTime())
})

test('a due report about all tables is written while its own organisation is open', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 9), toFake: ['Date'] })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  createTable({ title: 'Clients' })
  const ids = ['First', 'Second'].map((title) => createReport({ title, schedule: 'daily' }).id)
  for (const id of ids) await generateReport(id)
  vi.setSystemTime(new Date(2026, 2, 3, 9))
  const home = getActiveOrgId()
  const run = runDueReports()
  // The run has claimed both reports and is still at the first one. Before the second it sees that
  // another organisation is open and passes over it, leaving it marked as begun.
  setActiveOrgId('work')
  expect([await run, await runDueReports()]).toMatchObject([{ generated: 1 }, { generated: 0 }])
  setActiveOrgId(home)
  // Back home, the second report is found among the begun ones and is written once. It could not
  // be found as due, for its claim has already moved the plan.
  expect([await runDueReports(), await runDueReports()]).toMatchObject([{ generated: 1 }, { generated: 0 }])
  for (const id of ids) expect(getReport(id)).toMatchObject({ lastRunAt: Date.now(), lastOutput: expect.stringContaining('Clients') })
})

test('a monthly report written on the 31st comes back to that day after February', async () => {
  vi.useFakeTimers({ now: new Date(2027, 0, 31, 9), toFake: ['Date'] })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { id } = createReport({ title: 'Month', schedule: 'monthly' })
  await generateReport(id)
  const february = new Date(2027, 1, 28, 9)
  expect(getReport(id)?.nextRunAt).toBe(february.getTime())
  vi.setSystemTime(february)
  expect(await runDueReports()).toMatchObject({ generated: 1 })
  // The chosen day, 31, is kept beside the planned time. Counting from 28 February alone would
  // give 28 March.
  expect(getReport(id)?.nextRunAt).toBe(new Date(2027, 2, 31, 9).getTime())
})

test('the answers of a form stand in Files under its name, and outlive it', () => {
  const table = createTable({ title: 'New form responses' })
  const form = createForm({ title: 'New form', tableId: table.id })
  // An empty row waits in the table. A box left unticked is an answer.
  for (const cells of [{}, { urgent: false }]) createRow({ tableId: table.id, cells })
  // The table is renamed along with the form because its title is still the one derived from 'New
  // form'.
  expect(updateForm(form.id, { title: 'Repair order' })).toMatchObject({ tableId: table.id, responses: 1 })
  expect(getTable(table.id)?.title).toBe('Repair order responses')
  updateTable(table.id, { title: 'Orders' })
  updateForm(form.id, { title: 'Order' })
  // 'Orders' is no longer the title derived from the form, so renaming the form leaves it alone.
  expect(getTable(table.id)?.title).toBe('Orders')
  // As after the user has thrown the file away.
  for (const { id } of listWidgetFiles()) trashWidgetFile(id)
  // Deleting the form first sees to it that the table has a file, which is why one is listed again
  // below.
  expect(deleteForm(form.id)).toBe(true)
  expect(listWidgetFiles()).toMatchObject([{ kind: 'table', content: table.id, title: 'Orders' }])
})

test('people sign in turn, and what they signed stays as it was', () => {
  // Names are trimmed and empty ones dropped before the order is given out, so Bo is 1 and not 2.
  const { id, signers } = createSignRequest({ title: ' ', body: 'abc', signerNames: [' Ann ', '', 'Bo'] })
  const [ann, bo] = signers
  if (!ann || !bo) throw new Error('Two signers were expected.')
  expect(signers.map(({ name, order }) => [name, order])).toEqual([
    ['Ann', 0],
    ['Bo', 1],
  ])
  updateSignRequest(id, { body: 'We share the kiln.' })
  sendSignRequest(id)
  // Bo comes after Ann, so his signature is ignored without an error. The blank one on the next
  // line is ignored as well.
  expect(signSignRequest(id, { signerId: bo.id, kind: 'typed', data: 'Bo' })?.signers).toEqual(signers)
  expect(signSignRequest(id, { signerId: ann.id, kind: 'typed', data: '  ' })?.signers).toEqual(signers)
  signSignRequest(id, { signerId: ann.id, kind: 'typed', data: ' Ann ' })
  // After the first signature the body and the signers are fixed, while the title may still
  // change.
  expect(updateSignRequest(id, { title: 'Kiln', body: 'Bo pays.', signers: [] })).toMatchObject({
    title: 'Kiln',
    body: 'We share the kiln.',
  })
  const done = signSignRequest(id, { signerId: bo.id, kind: 'drawn', data: 'data:image/png;base64,AA==' })
  if (!done) throw new Error('The agreement is gone.')
  expect(done).toMatchObject({ status: 'completed', certificate: computeCertificate(done) })
  // The two ignored attempts left no entry, and the last signature adds 'completed' by itself.
  expect(done.audit.map(({ event }) => event)).toEqual(['created', 'sent', 'signed', 'signed', 'completed'])
  expect(done.audit.at(-1)?.detail).toBe(done.certificate?.slice(0, 16))
  // Once completed, not even the title changes, and neither voiding nor declining has an effect.
  updateSignRequest(id, { title: 'Bo pays' })
  voidSignRequest(id)
  declineSignRequest(id, ann.id, 'late')
  expect(getSignRequest(id)).toEqual(done)
  expect(isCertificateSound(id)).toBe(true)
  // Written past the store, which would refuse it, so that the body no longer fits the
  // certificate.
  workspace.db.exec("UPDATE zv_sign_requests SET body = 'Bo pays.'")
  expect(isCertificateSound(id)).toBe(false)
})

test('a certificate is the same on every computer', () => {
  const signer = { id: 's1', name: 'Ann', signatureKind: 'typed', signatureData: 'Ann', signedAt: 1000 }
  const signers = [{ ...signer, order: 0, status: 'signed' as const, declineReason: null }]
  // The value is written out because a comparison with computeCertificate itself, as in the test
  // above, would still pass if the way of computing changed.
  expect(computeCertificate({ body: 'abc', signers })).toBe('89727308bdf71e07ed592f524b6732bc735aa1652ecf0dd00e9a422e6fe77076')
})

// Unlike test.each, test.for hands over each case as one argument, hence the brackets around key
// and types.
test.for([
  ['sprint-board', ['table']],
  ['content-calendar', ['table']],
  ['client-tracker', ['table']],
  ['weekly-report', ['table', 'report']],
  ['daily-standup', ['flow']],
  ['team-wiki', ['knowledge', 'knowledge']],
] as const)('template %s', ([key, types]) => {
  const { ok, created } = applyTemplate(key)
  expect([ok, created.map(({ type }) => type)]).toEqual([true, types])
  const [first, second] = created
  if (first?.type === 'table')
    expect(listWidgetFiles().map(({ kind, content, title }) => [kind, content, title])).toEqual([['table', first.id, first.title]])
  if (key === 'sprint-board') expect(listRows(first?.id ?? '').map(({ cells }) => cells.status)).toEqual(['done', 'doing', 'todo'])
  // Any number will do, as the clock is real here; what counts is that a time is planned at all.
  if (key === 'weekly-report')
    expect(getReport(second?.id ?? '')).toMatchObject({ sourceTableIds: [first?.id], schedule: 'weekly', nextRunAt: expect.any(Number) })
  // The two empty objects match any actions, so this checks that there are exactly two.
  if (key === 'daily-standup') expect(getFlow(first?.id ?? '')).toMatchObject({ trigger: { every: 'daily' }, actions: [{}, {}] })
})
