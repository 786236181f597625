// Whatever happens to a file on its way, the process that reads it answers in time and stays small. FILES=1200 SEED=7 tries more of them.
import { type ChildProcess, fork } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { deflateSync } from 'node:zlib'
import { zipSync } from 'fflate'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seeded } from '../bench/workspace.ts'
import { MOST_SCRIPT_MEGABYTES } from '../main/platform/workers.ts'
import { normalizeSheetBody } from '../shared/sheets/body.ts'
import { migrateSlidesBody } from '../shared/slides/deck.ts'
import { defaultPageSetup } from '../shared/writing/pageSetup.ts'
import { writeSlides } from './documents/slides/write.ts'
import { writeWord } from './documents/word/write.ts'
import { writeWorkbook } from './documents/workbook/write.ts'

const seed = Number(process.env.SEED ?? Date.now() % 1_000_000)
const random = seeded(seed)
const count = Number(process.env.FILES ?? 36)
/** As long as the application waits before it ends the process. */
const LONGEST_MS = 120_000
const MOST_MEGABYTES = 1024

const root = fileURLToPath(new URL('..', import.meta.url))
const built = join(root, 'out', `damaged-files-${process.pid}`)
const bytesOf = (text: string) => new TextEncoder().encode(text)

interface Sample {
  script: 'documents' | 'mail' | 'calendar'
  kind: string
  name?: string
  bytes: Uint8Array
}
const samples: Sample[] = []

beforeAll(async () => {
  const { build } = await import('vite')
  const input = Object.fromEntries(['documents', 'mail', 'calendar'].map((name) => [name, join(root, 'worker', name, 'index.ts')]))
  await build({
    root,
    configFile: false,
    logLevel: 'error',
    build: { ssr: true, rollupOptions: { input }, outDir: built, target: 'node24', minify: false },
  })
  const rows = Array.from({ length: 60 }, (_, r) => [`Item ${r}`, `${r * 3}`, `=B${r + 1}*2`])
  const sheet = normalizeSheetBody({ version: 2, activeSheet: 0, sheets: [{ id: 's', name: 'Costs', columns: ['A', 'B', 'C'], rows }] })
  const workbook = await writeWorkbook(sheet)
  const html = `<h1>Plan</h1>${'<p>Some <strong>words</strong></p><ul><li>one</li></ul><table><tr><td>a</td></tr></table>'.repeat(20)}`
  const word = await writeWord({ html, title: 'Plan', page: defaultPageSetup(), files: {} })
  const text = { id: 'e', type: 'text', x: 10, y: 10, w: 300, h: 90, paragraphs: [{ runs: [{ text: 'Welcome' }] }] }
  const deck = migrateSlidesBody({ slides: Array.from({ length: 5 }, (_, at) => ({ id: `${at}`, elements: [text] })) })
  const slides = await writeSlides({ deck, title: 'T', files: {} })
  const csv = bytesOf(rows.map((row) => row.join(',')).join('\n'))
  const pdf = bytesOf(
    '%PDF-1.4\n1 0 obj\n<< /Type /Catalog /Pages 2 0 R >>\nendobj\n2 0 obj\n<< /Type /Pages /Kids [3 0 R] /Count 1 >>\nendobj\n3 0 obj\n<< /Type /Page /Parent 2 0 R /MediaBox [0 0 400 200] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>\nendobj\n4 0 obj\n<< /Length 40 >>\nstream\nBT /F1 24 Tf 20 120 Td (Twelve) Tj ET   \nendstream\nendobj\n5 0 obj\n<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>\nendobj\ntrailer << /Root 1 0 R >>\n%%EOF',
  )
  const letter = bytesOf(
    `From: Ann <ann@example.org>\r\nTo: bo@example.org\r\nSubject: =?utf-8?Q?Caf=C3=A9?=\r\nMIME-Version: 1.0\r\nContent-Type: multipart/mixed; boundary="b"\r\n\r\n--b\r\nContent-Type: text/html; charset=utf-8\r\nContent-Transfer-Encoding: quoted-printable\r\n\r\n<table><tr><td>Hello=20there</td></tr></table>\r\n--b\r\nContent-Type: image/png\r\nContent-Transfer-Encoding: base64\r\n\r\n${'QUJD'.repeat(300)}\r\n--b--\r\n`,
  )
  const event = (at: number) =>
    `BEGIN:VEVENT\r\nUID:${at}\r\nDTSTART:202601${String(at + 10)}T100000Z\r\nDTEND:202601${at + 10}T110000Z\r\nRRULE:FREQ=WEEKLY;BYDAY=MO,WE;COUNT=20\r\nSUMMARY:Meeting\r\nEND:VEVENT\r\n`
  const calendar = bytesOf(
    `BEGIN:VCALENDAR\r\nVERSION:2.0\r\n${Array.from({ length: 12 }, (_, at) => event(at)).join('')}END:VCALENDAR\r\n`,
  )
  const inDocuments = (kind: string, bytes: Uint8Array, name?: string) => samples.push({ script: 'documents', kind, name, bytes })
  for (const kind of ['workbook-read', 'grid-read', 'sheet-read', 'xlsx']) inDocuments(kind, workbook, '.xlsx')
  for (const kind of ['word-read', 'docx']) inDocuments(kind, word)
  inDocuments('slides-read', slides)
  for (const kind of ['workbook-read', 'grid-read', 'draft-read']) inDocuments(kind, csv, '.csv')
  for (const kind of ['pdf', 'pdf-pages', 'pdf-draw']) inDocuments(kind, pdf)
  samples.push({ script: 'mail', kind: 'letter', bytes: letter }, { script: 'calendar', kind: 'feed', bytes: calendar })
}, 120_000)
afterAll(() => rmSync(built, { recursive: true, force: true }))

const DAMAGES: readonly ((bytes: Uint8Array) => Uint8Array)[] = [
  (bytes) => bytes.subarray(0, Math.floor(random() * bytes.length)),
  (bytes) => bytes.map((byte) => (random() < 0.002 ? Math.floor(random() * 256) : byte)),
  (bytes) => {
    const from = Math.floor(random() * bytes.length)
    return bytes.slice().fill(0, from, from + 200)
  },
  (bytes) => {
    const from = Math.floor(random() * bytes.length)
    return Buffer.concat([bytes.subarray(0, from), bytes.subarray(Math.floor(from / 2))])
  },
  // Figures in the text itself, such as where a cell stands or how often something repeats.
  (bytes) => bytes.map((byte) => (byte >= 0x30 && byte <= 0x39 && random() < 0.02 ? 0x39 : byte)),
]
const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T

const running = new Map<string, ChildProcess>()
afterAll(() => {
  for (const child of running.values()) child.kill('SIGKILL')
})
function processOf(script: string): ChildProcess {
  const known = running.get(script)
  if (known?.connected) return known
  const child = fork(join(built, `${script}.js`), [], {
    serialization: 'advanced',
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    execArgv: [`--max-old-space-size=${MOST_SCRIPT_MEGABYTES}`],
  })
  running.set(script, child)
  return child
}
/** Only Linux tells. */
const largest = (child: ChildProcess): number => {
  try {
    return Math.round(Number(/VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${child.pid}/status`, 'utf8'))?.[1] ?? 0) / 1024)
  } catch {
    return 0
  }
}

let last = 0
async function read({ script, kind, name, bytes }: Sample): Promise<string> {
  const child = processOf(script)
  const id = ++last
  const requests = {
    documents: { id, kind, file: bytes, name },
    mail: { id, source: bytes },
    calendar: { text: new TextDecoder().decode(bytes), from: Date.UTC(2026, 0), to: Date.UTC(2027, 0) },
  }
  const answer = await new Promise<string>((done) => {
    const late = setTimeout(() => done('no answer'), LONGEST_MS)
    const end = (said: string) => {
      clearTimeout(late)
      child.removeAllListeners('message')
      child.removeAllListeners('exit')
      done(said)
    }
    child.once('message', () => end(largest(child) > MOST_MEGABYTES ? `${largest(child)} MB` : 'answered'))
    child.once('exit', (code, signal) => end(`ended with ${code ?? signal}`))
    child.send(requests[script])
  })
  if (answer !== 'answered') child.kill('SIGKILL')
  if (answer !== 'answered' || script === 'calendar') running.delete(script)
  return answer
}

test(`${count} damaged files are read or refused (seed ${seed})`, { timeout: LONGEST_MS + count * 20_000 }, async () => {
  const bad: string[] = []
  for (let at = 0; at < count; at++) {
    const sample = samples[at % samples.length] as Sample
    const bytes = pick(DAMAGES)(sample.bytes)
    const answer = await read({ ...sample, bytes: Uint8Array.from(bytes) })
    if (answer !== 'answered') bad.push(`${at} ${sample.kind} ${sample.name ?? ''}: ${answer}`)
  }
  expect(bad).toEqual([])
})

test('files that claim to be large are refused before they are', { timeout: 3 * LONGEST_MS }, async () => {
  const head = (part: string, type: string) =>
    `<?xml version="1.0"?><Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/${part}" ContentType="application/vnd.openxmlformats-officedocument.${type}.main+xml"/></Types>`
  const relation = (type: string, target: string) =>
    `<?xml version="1.0"?><Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/${type}" Target="${target}"/></Relationships>`
  const main = 'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"'
  const book = (sheet: string) =>
    zipSync({
      '[Content_Types].xml': bytesOf(head('xl/workbook.xml', 'spreadsheetml.sheet')),
      '_rels/.rels': bytesOf(relation('officeDocument', 'xl/workbook.xml')),
      'xl/workbook.xml': bytesOf(
        `<workbook ${main} xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><sheets><sheet name="A" sheetId="1" r:id="rId1"/></sheets></workbook>`,
      ),
      'xl/_rels/workbook.xml.rels': bytesOf(relation('worksheet', 'worksheets/sheet1.xml')),
      'xl/worksheets/sheet1.xml': bytesOf(`<worksheet ${main}><sheetData>${sheet}</sheetData></worksheet>`),
    })
  const cell = (at: string) => `<c r="${at}"><v>1</v></c>`
  const far = book(`<row r="1">${cell('A1')}</row><row r="1048576">${cell('XFD1048576')}</row>`)
  const wide = book(
    `<row r="1">${cell('XFD1')}</row>${Array.from({ length: 20_000 }, (_, r) => `<row r="${r + 2}">${cell(`A${r + 2}`)}</row>`).join('')}`,
  )
  const csv = bytesOf(`${'a,'.repeat(20_000)}\n${'1\n'.repeat(20_000)}`)
  const bomb = zipSync({ 'word/document.xml': [new Uint8Array(260 * 1024 * 1024), { level: 1 }] })
  const answers: string[] = []
  for (const bytes of [far, wide])
    for (const kind of ['workbook-read', 'grid-read', 'sheet-read', 'xlsx'])
      answers.push(`${kind} ${await read({ script: 'documents', kind, name: '.xlsx', bytes })}`)
  // Half of these quotes end nothing.
  const quotes = bytesOf(`a,b\n${'"word one,"",two\n'.repeat(3_000_000)}`)
  for (const bytes of [csv, quotes])
    for (const kind of ['workbook-read', 'grid-read', 'draft-read'])
      answers.push(`${kind} ${await read({ script: 'documents', kind, name: '.csv', bytes })}`)
  for (const kind of ['word-read', 'docx']) answers.push(`${kind} ${await read({ script: 'documents', kind, bytes: bomb })}`)
  expect(answers.filter((answer) => !answer.endsWith(' answered'))).toEqual([])
})

test('a PDF that unpacks to more than the computer should give ends its process', { timeout: LONGEST_MS }, async () => {
  const page = deflateSync(Buffer.alloc(480 * 1024 * 1024, '(a) Tj '), { level: 1 })
  const head =
    '%PDF-1.4\n1 0 obj\n<< /Type /Catalog /Pages 2 0 R >>\nendobj\n2 0 obj\n<< /Type /Pages /Kids [3 0 R] /Count 1 >>\nendobj\n3 0 obj\n<< /Type /Page /Parent 2 0 R /MediaBox [0 0 400 200] /Contents 4 0 R /Resources << >> >>\nendobj\n'
  const stream = `4 0 obj\n<< /Filter /FlateDecode /Length ${page.length} >>\nstream\n`
  const bytes = Buffer.concat([bytesOf(head + stream), page, bytesOf('\nendstream\nendobj\ntrailer << /Root 1 0 R >>\n%%EOF')])
  expect(await read({ script: 'documents', kind: 'pdf', bytes })).toBe('ended with SIGKILL')
})
