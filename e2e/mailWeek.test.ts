// A week with a full mailbox: letters are read, put on a desk and planned for, while the line breaks and the server renumbers its mail.
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'
import { type Keyring, startKeyring } from './keyring.ts'
import { type Line, startLine } from './line.ts'
import { type MailServer, startMailServer } from './mailServer.ts'

const LETTERS = 5000
const HELEN = 'Helen <helen@brackett.example>'
const folder = mkdtempSync(join(tmpdir(), 'ombrix-week-'))
let application: Application | null = null
let keyring: Keyring | null
let server: MailServer | null = null
let line: Line | null = null
let spy: Server | null = null
let seenBySpy = 0

const letter = (id: string, from: string, subject: string, body: string, { daysAgo = 0, more = [] as string[] } = {}) =>
  [
    `From: ${from}`,
    'To: Ann <ann@example.org>',
    `Subject: ${subject}`,
    `Date: ${new Date(Date.now() - daysAgo * 86_400_000).toUTCString()}`,
    `Message-ID: <${id}@x>`,
    ...more,
    '',
    body,
  ].join('\r\n')

beforeAll(async () => {
  keyring = await startKeyring()
  server = keyring && (await startMailServer())
  if (!server) return console.warn('No keyring, or no mail server, is installed here, so no week is played.')
  for (let k = 0; k < LETTERS; k++) {
    const raw = letter(`old-${k}`, `Shop ${k % 40} <news@shop${k % 40}.example>`, `Offer number ${k}`, `Glaze ${k} for less.`, {
      daysAgo: 10 + k / 20,
    })
    server.deliver('ann', raw, { seen: true })
    // Too far down for the first page of the list.
    if (k === LETTERS - 90) server.deliver('ann', letter('terrace-1', HELEN, 'Terrace', 'It has 38 m².', { daysAgo: 9 }), { seen: true })
  }
  line = await startLine(`http://127.0.0.1:${server.imaps}`)
  spy = createServer((socket) => {
    seenBySpy++
    socket.destroy()
  })
  await new Promise<void>((ready) => spy?.listen(0, '127.0.0.1', ready))
  const env = { ...keyring?.env, NODE_EXTRA_CA_CERTS: server.caFile, ZV_TEST_SMTP: `localhost:${server.smtps}` }
  application = await startApplication({ folder, env })
})
afterAll(async () => {
  await application?.end()
  line?.end()
  spy?.close()
  await server?.stop()
  keyring?.end()
  rmSync(folder, { recursive: true, force: true })
})

const inPage = <T>(code: string): Promise<T> => {
  if (!application) throw new Error('The application is not running.')
  return application.page.evaluate(code) as Promise<T>
}

/** In the list of conversations: a desk of the same name has a button too. */
const row = (subject: RegExp) => {
  if (!application) throw new Error('The application is not running.')
  return application.page.getByLabel('Messages', { exact: true }).getByRole('button', { name: subject })
}

test('a letter is read unseen by its sender, and stands on a new desk in full view', async ({ skip }) => {
  if (!server || !application || !line) return skip()
  const { page } = application
  const address = spy?.address()
  const pixel = `<p>The <b>contract</b> is ready.</p><img src="https://localhost:${typeof address === 'object' ? address?.port : 0}/seen.gif" alt="Our logo">`
  server.deliver(
    'ann',
    letter('contract', 'Mara <mara@studio.example>', 'Contract for the kiln', pixel, { more: ['Content-Type: text/html'] }),
  )
  const port = Number(new URL(line.url).port)
  const account = { host: 'localhost', port, secure: true, user: 'ann', email: 'ann@example.org', password: 'secret' }
  expect(await inPage(`api.mail.saveAccount(${JSON.stringify(account)})`)).toMatchObject({ ok: true })
  await inPage('void __zvView.getState().goMail()')
  await row(/Contract for the kiln/).click()
  await page.frameLocator('iframe[title="Contract for the kiln"]').getByText('is ready').waitFor()

  await page.getByRole('button', { name: 'Put on a desk' }).click()
  await page.getByRole('button', { name: /New desk “Contract/ }).click()
  await page.getByRole('button', { name: 'Show', exact: true }).click()
  const card = page.locator('[data-widget-kind="mail-thread"]').first()
  await card.getByText('is ready').waitFor()
  const seen = async () => {
    const box = await card.boundingBox()
    const view = await inPage<{ width: number; height: number }>('({ width: innerWidth, height: innerHeight })')
    return box && box.x >= 0 && box.y >= 0 && box.x + box.width <= view.width && box.y + box.height <= view.height
  }
  await expect.poll(seen).toBe(true)
  expect(seenBySpy).toBe(0)
})

test('with the line cut everything kept here can be read, and the list mends itself', async ({ skip }) => {
  if (!server || !application || !line) return skip()
  const { page } = application
  await inPage('void __zvView.getState().goMail()')
  line.cut()
  await page.getByRole('button', { name: 'Refresh' }).click()
  await page.getByText('This is the mail kept on this computer.').waitFor()
  await row(/Contract for the kiln/).click()
  await page.getByRole('heading', { name: 'Contract for the kiln' }).waitFor()
  server.deliver('ann', letter('monday', 'Bo <bo@example.org>', 'Are you there?', 'The line was dead.'))
  line.mend()
  await row(/Are you there/).waitFor()
  await expect.poll(() => page.getByText('This is the mail kept on this computer.').count()).toBe(0)
})

test('a renumbered mailbox changes no letter for another', async ({ skip }) => {
  if (!server || !application || !line) return skip()
  const { page } = application
  line.cut()
  // Without its list of numbers the server begins anew, as after a move to another machine.
  const box = join(dirname(server.caFile), 'mail', 'ann')
  for (const name of readdirSync(box)) if (name.startsWith('dovecot')) rmSync(join(box, name), { recursive: true })
  line.mend()
  await page.getByRole('button', { name: 'Refresh' }).click()
  const uids = `api.mail.list().then((page) => page.ok ? page.items.map(({ subject }) => subject).slice(0, 2) : page.error)`
  await expect.poll(() => inPage(uids)).toEqual(['Are you there?', 'Contract for the kiln'])
  await row(/Are you there/).click()
  await page.getByText('The line was dead.').waitFor()
  const desk = await inPage<string>(`__zvNodes.getState().nodes.find(({ title }) => title.startsWith('Contract')).id`)
  await inPage(`(__zvNodes.getState().setActive('${desk}'), __zvView.getState().goTask('${desk}'), null)`)
  const card = page.locator('[data-widget-kind="mail-thread"]').first()
  await card.getByText('is ready').waitFor()
  // Another letter was open there.
  await card.getByRole('button', { name: 'Open in Mail' }).click()
  await page.getByRole('heading', { name: 'Contract for the kiln' }).waitFor()
})

test('a guest is told the whole date, and one undo brings back an archived conversation with all its letters', async ({ skip }) => {
  if (!server || !application) return skip()
  const { page } = application
  const mail = server
  await inPage('__zvView.getState().goCalendar()')
  await page.getByRole('button', { name: 'Book time', exact: true }).click()
  await page.getByLabel('Title').fill('Kiln talk')
  await page.getByText('Meet with others').click()
  await page.getByRole('combobox', { name: /guest|invite|people/i }).fill('bo@example.org,')
  await page.getByRole('button', { name: 'Schedule' }).click()
  await expect.poll(() => mail.sent.at(-1)?.raw ?? '').toMatch(/When: \w+day,? \d+ \w+ \d{4}/)
  expect(mail.sent.at(-1)?.to).toEqual(['bo@example.org'])

  await inPage('void __zvView.getState().goMail()')
  mail.deliver('ann', letter('terrace-2', HELEN, 'Re: Terrace', 'Shall we meet?', { more: ['References: <terrace-1@x>'] }))
  await page.getByRole('button', { name: 'Refresh' }).click()
  await row(/Helen 2/).click()
  await page.getByRole('button', { name: 'Archive' }).click()
  const filed = `api.mail.searchStored('terrace').then(({ items }) => items.map(({ away }) => away === true))`
  await expect.poll(() => inPage(filed)).toEqual([true, true])
  await page.getByRole('button', { name: 'Undo' }).click()
  await row(/Helen 2/).waitFor()
  expect(await inPage(filed)).toEqual([false, false])
})
