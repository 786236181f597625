// Mail as its user has it: an account is connected, its messages are read, found, filed and answered, with a real mail server.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'
import { type MailServer, startMailServer } from './mailServer.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-mail-'))
let application: Application | null = null
let keyring: Keyring | null
let server: MailServer | null = null

const start = async (mail: MailServer) =>
  startApplication({ folder, env: { ...keyring?.env, NODE_EXTRA_CA_CERTS: mail.caFile, ZV_TEST_SMTP: `localhost:${mail.smtps}` } })
const inPage = <T>(code: string): Promise<T> => {
  if (!application) throw new Error('The application is not running.')
  return application.page.evaluate(code) as Promise<T>
}

beforeAll(async () => {
  keyring = await startKeyring()
  server = keyring && (await startMailServer())
  if (server) application = await start(server)
  else console.warn('No keyring, or no mail server, is installed here, so mail is not tested.')
})
afterAll(async () => {
  await application?.end()
  await server?.stop()
  keyring?.end()
  rmSync(folder, { recursive: true, force: true })
})

const letter = (from: string, subject: string, body: string, more = '') =>
  [
    `From: ${from}`,
    'To: Ann <ann@example.org>',
    `Subject: ${subject}`,
    `Date: ${new Date().toUTCString()}`,
    `Message-ID: <${subject.length}@x>`,
    more,
    '',
    body,
  ]
    .filter((line, at) => line || at > 5)
    .join('\r\n')

test('an account is connected, and its mail found by a word inside an attachment', async ({ skip }) => {
  if (!server) return skip()
  const attachment = ['MIME-Version: 1.0', 'Content-Type: multipart/mixed; boundary=part'].join('\r\n')
  const parts = [
    '--part\r\nContent-Type: text/plain\r\n\r\nThe offer is attached.',
    '--part\r\nContent-Type: text/csv\r\nContent-Disposition: attachment; filename=offer.csv\r\n\r\nglaze,celadon\r\n--part--\r\n',
  ].join('\r\n')
  server.deliver('ann', letter('Kiln Works <kiln@example.org>', 'Offer', parts, attachment))
  server.deliver('ann', letter('Bo <bo@example.org>', 'Lunch on Friday?', 'Shall we say one?'), { seen: true })

  const account = { host: 'localhost', port: server.imaps, secure: true, user: 'ann', email: 'ann@example.org' }
  const save = (password: string) =>
    inPage<{ ok: boolean; error?: string }>(`api.mail.saveAccount(${JSON.stringify({ ...account, password })})`)
  expect(await inPage('api.mail.list()')).toEqual({ ok: false, error: 'No mail account connected.' })
  expect((await save('wrong')).error).toMatch(/^Login was rejected/)
  expect(await save('secret')).toMatchObject({ ok: true, account: { configured: true, ...account } })

  const subjects = `api.mail.list().then(({ items }) => items.map((one) => [one.subject, one.fromName, one.seen, one.hasAttachments]).sort())`
  expect(await inPage(subjects)).toEqual([
    ['Lunch on Friday?', 'Bo', true, false],
    ['Offer', 'Kiln Works', false, true],
  ])
  const found = `api.mail.searchStored('celadon').then(({ items }) => items.map(({ subject }) => subject))`
  await expect.poll(() => inPage(found)).toEqual(['Offer'])
})

test('a letter keeps its look, loses what could act, and is left by keys', async ({ skip }) => {
  if (!server || !application) return skip()
  const html = '<style>p { color: red }</style><p onclick="x()"><a href="https://x.org/">Hi</a></p><form><input></form><script>x()</script>'
  server.deliver('ann', letter('Shop <shop@example.org>', 'Spring', html, 'Content-Type: text/html'))
  const { page } = application
  await inPage('void __zvView.getState().goMail()')
  await page.getByRole('button', { name: /Spring/ }).click()
  const frame = page.locator('iframe[title="Spring"]')
  await frame.waitFor()
  const shown = await frame.evaluate((element) => [element.getAttribute('sandbox'), (element as HTMLIFrameElement).srcdoc])
  expect(shown[0]).toBe('')
  expect(shown[1]).toContain('<style>p { color: red }</style>')
  expect(shown[1]).not.toMatch(/onclick|href|<form|<input|x\(\)/)
  await page.keyboard.press('j')
  await page.getByRole('heading', { name: 'Offer' }).waitFor()
})

test('an invitation goes onto the calendar, and its letter knows', async ({ skip }) => {
  if (!server || !application) return skip()
  const day = new Date(Date.now() + 86_400_000).toISOString().slice(0, 10).replaceAll('-', '')
  const event = ['BEGIN:VEVENT', 'UID:lunch', `DTSTART:${day}T120000Z`, `DTEND:${day}T130000Z`, 'SUMMARY:Lunch with Bo', 'END:VEVENT']
  const file = ['BEGIN:VCALENDAR', 'METHOD:REQUEST', ...event, 'END:VCALENDAR'].join('\r\n')
  const head = 'Content-Type: text/calendar; method=REQUEST\r\nContent-Disposition: attachment; filename=invite.ics'
  const parts = `--part\r\nContent-Type: text/plain\r\n\r\nCome along.\r\n--part\r\n${head}\r\n\r\n${file}\r\n--part--\r\n`
  server.deliver(
    'ann',
    letter('Bo <bo@example.org>', 'Tomorrow', parts, 'MIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary=part'),
  )
  const { page } = application
  await inPage('void __zvView.getState().goMail()')
  await page.getByRole('button', { name: 'Refresh' }).click()
  await page.getByRole('button', { name: /Tomorrow/ }).click()
  await page.getByRole('button', { name: 'Add to my calendar' }).click()
  await page.getByText('On your calendar').waitFor()
  const titles = `api.timeBlocks.list(Date.now(), Date.now() + 3 * 864e5).then((blocks) => blocks.map(({ title }) => title))`
  expect(await inPage(titles)).toEqual(['Lunch with Bo'])
})

test('a message is answered, filed and gone from the inbox, and the account is still there the next day', async ({ skip }) => {
  if (!server) return skip()
  const uidOf = (subject: string) => `api.mail.list().then(({ items }) => items.find((one) => one.subject === '${subject}')?.uid)`
  const uid = await inPage<number>(uidOf('Lunch on Friday?'))
  const answer = { to: ['bo@example.org', 'refused@example.org'], subject: 'Re: Lunch on Friday?', text: 'One it is, <Bo>.' }
  expect(await inPage(`api.mail.send(${JSON.stringify(answer)})`)).toEqual({ ok: true, rejected: ['refused@example.org'] })
  expect(server.sent[0]?.raw.replaceAll('=\r\n', '')).toContain('One it is, &lt;Bo&gt;.')
  expect(await inPage(`api.mail.createCategory('Friends')`)).toEqual({ ok: true, created: true, path: 'Friends' })
  expect(await inPage(`api.mail.move(${uid}, 'Friends')`)).toEqual({ ok: true })
  expect(await inPage(uidOf('Lunch on Friday?'))).toBeUndefined()
  expect(await inPage(`api.mail.get(${uid}).then(({ message }) => [message.folder, message.text.trim()])`)).toEqual([
    'Friends',
    'Shall we say one?',
  ])
  const back = await inPage<{ uid: number }>(`api.mail.bringBack(${uid})`)
  expect(back.uid).toBe(await inPage(uidOf('Lunch on Friday?')))

  await application?.stop()
  application = await start(server)
  expect(await inPage(`api.mail.get(${await inPage(uidOf('Offer'))}).then(({ message }) => message.text.trim())`)).toBe(
    'The offer is attached.',
  )
})

test('a flow files a note and writes a mail, and a report goes to who should read it', async ({ skip }) => {
  if (!server || !application) return skip()
  const mail = server
  const { page } = application
  await inPage(`(async () => {
    const { id } = await api.flows.create({ title: 'Thank a new booking' })
    await api.flows.update(id, { actions: [
      { id: 'a-1', type: 'create-knowledge', title: 'Wheel on Thursday', body: 'Nora comes.' },
      { id: 'a-2', type: 'send-email', to: 'nora@example.org, bo@example.org', subject: 'Your place at the wheel', body: 'See you on Thursday.' },
    ] })
    __zvView.getState().goFlows()
  })()`)
  await page.getByRole('button', { name: /^Thank a new booking 2 steps/ }).click()
  await page.getByRole('button', { name: 'Run now' }).click()
  await page.getByText('Emailed 2 recipients.').waitFor()
  expect(mail.sent.at(-1)).toMatchObject({ to: ['nora@example.org', 'bo@example.org'] })

  await inPage('__zvView.getState().goReports()')
  await page.getByRole('button', { name: 'New report' }).first().click()
  await page.getByLabel('Schedule').selectOption('weekly')
  await page.getByLabel('Recipients').fill('ada@example.org')
  await page.getByRole('button', { name: 'Generate now' }).click()
  await page.getByText('Data summary', { exact: true }).waitFor()
  await page.getByRole('button', { name: 'Email to recipients' }).click()
  await page.getByText('Sent to 1 recipient.').waitFor()
  expect(mail.sent.at(-1)?.to).toEqual(['ada@example.org'])
})

test('a form’s answer makes a row elsewhere, a desk and a mail', async ({ skip }) => {
  if (!server || !application) return skip()
  const mail = server
  const { page } = application
  const [log, flow] = await inPage<string[]>(`(async () => {
    const schema = { columns: [{ id: 'c-name', type: 'text-short', label: 'Name', config: {} }] }
    const answers = await api.tables.create({ taskId: null, title: 'Bookings', schema })
    const log = await api.tables.create({ taskId: null, title: 'Log', schema })
    await api.forms.create({ title: 'Book a wheel', tableId: answers.id })
    const { id } = await api.flows.create({ title: 'New booking' })
    await api.flows.update(id, { trigger: { kind: 'event', event: 'row-added', tableId: answers.id }, actions: [
      { id: 'a-1', type: 'add-table-row', tableId: log.id },
      { id: 'a-2', type: 'create-task', title: 'Clean a wheel' },
      { id: 'a-3', type: 'send-email', to: 'kiln@example.org', subject: 'A booking', body: 'Somebody comes.' },
    ] })
    __zvView.getState().goForms()
    return [log.id, id]
  })()`)
  await page
    .getByRole('button', { name: /^Book a wheel/ })
    .first()
    .click()
  const form = page.getByTestId('form-editor')
  await form.getByRole('tab', { name: 'Fill' }).click()
  await form.getByRole('textbox', { name: 'Name' }).fill('Nora Bell')
  await form.getByRole('button', { name: 'Submit' }).click()
  const done = `api.flows.get('${flow}').then(({ lastStatus, lastLog }) => [lastStatus, ...lastLog.map(({ message }) => message)])`
  await expect.poll(() => inPage(done)).toEqual(['ok', 'Added a row.', 'Created desk "Clean a wheel".', 'Emailed 1 recipient.'])
  expect(await inPage(`api.tables.listRows('${log}').then((rows) => rows.length)`)).toBe(1)
  expect(mail.sent.filter(({ to }) => to.includes('kiln@example.org'))).toHaveLength(1)
})

test('an invitation that was held when the program ended without a line goes at a later start, once', async ({ skip }) => {
  if (!server || !application) return skip()
  const mail = server
  await application.stop()
  // Nobody listens there.
  application = await start({ ...mail, smtps: 9 })
  await inPage(`(async () => {
    const meeting = { title: 'Tea', startMs: Date.now() + 3_600_000, durationMin: 30 }
    await api.timeBlocks.create({ ...meeting, meeting: { roomId: 'meet-tea', invitees: ['ruth@example.org'] } })
    const letter = { to: ['ruth@example.org'], subject: 'Tea', text: 'Please join us.', meeting: { ...meeting, uid: 'meet-tea@ombridesk' } }
    await api.mail.holdLetters('tea', [letter], 10_000)
  })()`)
  const got = () => mail.sent.filter(({ to }) => to.includes('ruth@example.org')).length
  for (const signal of ['SIGTERM', 'SIGKILL'] as const) {
    await application.stop(signal)
    application = await start(mail)
    await expect.poll(got).toBe(1)
  }
  expect(await inPage(`api.mail.list().then(({ ok }) => ok)`)).toBe(true)
  expect(got()).toBe(1)
})
