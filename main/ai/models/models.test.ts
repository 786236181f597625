// Models on their way from a server that may break off, lie and send too much, and copies that came with the application.
import { createHash, randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, truncateSync, utimesSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type DownloadProgress, downloadModels } from './download.ts'
import { fetchModelFile } from './fetchFile.ts'
import { removeModel } from './files.ts'
import { cachedVerification, locateModel, verifyLocated } from './locate.ts'
import { expectedSha, parseModelManifest } from './manifest.ts'
import { preserveBundledModels } from './preserve.ts'
import { LOCAL_MODEL_TIERS, type ModelFile, recommendTier, tierFor } from './tiers.ts'

const bytes = randomBytes(300_000)
const sha256 = createHash('sha256').update(bytes).digest('hex')
const model: ModelFile = {
  id: 'compact',
  bundleId: 'small',
  name: 'Small',
  file: 'small.gguf',
  version: '1',
  sizeBytes: bytes.length,
  sha256,
  license: 'MIT',
  licenseUrl: '',
  sourceUrl: '',
}

let root: string
let dir: string
let server: Server
let asked: string[]
let answerModel: (request: IncomingMessage, response: ServerResponse, from: number) => void
let manifest: string
let seen: DownloadProgress[]

const sendFrom: typeof answerModel = (_, response, from) => {
  response.writeHead(from ? 206 : 200, { 'content-length': bytes.length - from })
  response.end(bytes.subarray(from))
}
beforeEach(async () => {
  root = mkdtempSync(join(tmpdir(), 'ombrix-models-'))
  dir = join(root, 'models')
  asked = []
  seen = []
  manifest = `# models\n${sha256.toUpperCase()} *./small.gguf\n`
  answerModel = sendFrom
  server = createServer((request, response) => {
    asked.push(`${request.url} ${request.headers.range ?? ''}`.trim())
    if (request.url?.endsWith('manifest.sha256')) return void response.end(manifest)
    answerModel(request, response, Number(/\d+/.exec(request.headers.range ?? '')?.[0] ?? 0))
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
})
afterEach(() => {
  server.closeAllConnections()
  server.close()
  rmSync(root, { recursive: true, force: true })
})
const download = (more: { free?: number; signal?: AbortSignal; base?: string } = {}) =>
  downloadModels(
    [model],
    {
      dir,
      base: more.base ?? `http://127.0.0.1:${(server.address() as AddressInfo).port}/models/`,
      fetch: fetchModelFile,
      freeBytes: async () => more.free ?? null,
      marginBytes: 1000,
      onProgress: (progress) => seen.push(progress),
    },
    more.signal ?? new AbortController().signal,
  )
const path = (end = '') => join(dir, `small.gguf${end}`)
const isHere = () => locateModel(model, { userDir: dir, bundleDir: join(root, 'none') })?.where

test('a download that breaks off goes on where it stopped, and ends checked', async () => {
  answerModel = (_, response) => {
    response.writeHead(200, { 'content-length': bytes.length })
    response.write(bytes.subarray(0, 100_000))
    const hasArrived = () => expect(statSync(path('.part')).size).toBe(100_000)
    void vi.waitFor(hasArrived, { timeout: 20_000 }).finally(() => response.destroy())
  }
  expect(await download()).toMatchObject({
    ok: false,
    reason: 'network',
    error: expect.stringMatching(/^The download was interrupted: .* It will resume from 0\.0 GB\.$/),
  })
  expect([isHere(), statSync(path('.part')).size]).toEqual([undefined, 100_000])

  answerModel = sendFrom
  expect(await download()).toEqual({ ok: true, files: [path()] })
  expect(asked.at(-1)).toBe('/models/small/1/small.gguf bytes=100000-')
  expect([isHere(), readFileSync(path()).equals(bytes), existsSync(path('.part'))]).toEqual(['userData', true, false])
  expect(seen.map(({ state }) => state).filter((state, at, all) => state !== all[at - 1])).toEqual([
    'checking',
    'error',
    'checking',
    'downloading',
    'verifying',
    'done',
  ])
  await removeModel(dir, model.file)
  expect([isHere(), existsSync(path('.verified'))]).toEqual([undefined, false])
})

test.each<[string, typeof answerModel, object, number | null]>([
  [
    'one that ignores where to begin sends everything, and that is right too',
    (_, response) => void response.end(bytes),
    { ok: true },
    null,
  ],
  [
    'one that sends too much',
    (_, response) => void response.end(Buffer.concat([bytes, bytes])),
    { reason: 'http', error: 'The server sent more data than the model should contain; the partial file was discarded.' },
    null,
  ],
  [
    'one that sends too little and calls it all',
    (_, response) => void response.writeHead(206).end(bytes.subarray(50_000, 90_000)),
    { reason: 'network', error: expect.stringContaining('The download stopped at') },
    90_000,
  ],
  [
    'one that sends other bytes',
    (_, response, from) => void response.writeHead(206).end(randomBytes(bytes.length - from)),
    { reason: 'checksum', error: expect.stringContaining('did not match its published checksum') },
    null,
  ],
  [
    'one in trouble',
    (_, response) => void response.writeHead(503).end(),
    { reason: 'http', error: expect.stringContaining('having trouble (it answered 503)') },
    50_000,
  ],
  [
    'one without the model',
    (_, response) => void response.writeHead(404).end(),
    { reason: 'http', error: expect.stringContaining('does not have this model') },
    50_000,
  ],
])('a server: %s', async (_, answer, expected, left) => {
  mkdirSync(dir)
  writeFileSync(path('.part'), bytes.subarray(0, 50_000))
  answerModel = answer
  expect(await download()).toMatchObject(expected)
  expect([existsSync(path('.part')) ? statSync(path('.part')).size : null, isHere()]).toEqual([
    left,
    'ok' in expected ? 'userData' : undefined,
  ])
})

test('nothing of a model is fetched when its checksums disagree, the disk is full or the user says stop', async () => {
  manifest = `${'0'.repeat(64)}  small.gguf`
  expect(await download()).toMatchObject({ reason: 'manifest', error: expect.stringMatching(/^The download was refused: .* expects\.$/) })
  manifest = `${sha256}  small.gguf`
  expect(await download({ free: bytes.length + 999 })).toMatchObject({ reason: 'disk' })
  expect(await download({ signal: AbortSignal.abort() })).toMatchObject({ reason: 'cancelled' })
  expect(asked.filter((address) => address.includes('.gguf'))).toEqual([])
  expect(await download({ free: bytes.length + 1000 })).toMatchObject({ ok: true })
})

test('a stop keeps what has arrived, also during the checksum', async () => {
  const stop = new AbortController()
  mkdirSync(dir)
  writeFileSync(path('.part'), bytes)
  const result = downloadModels(
    [model],
    {
      dir,
      base: pathToFileURL(root).href,
      fetch: async () => new Response(manifest),
      freeBytes: async () => null,
      onProgress: ({ state }) => state === 'verifying' && stop.abort(),
    },
    stop.signal,
  )
  expect(await result).toMatchObject({ reason: 'cancelled' })
  expect([isHere(), statSync(path('.part')).size]).toEqual([undefined, bytes.length])
})

test('files of this computer serve as well as a server', async () => {
  mkdirSync(join(root, 'served/small/1'), { recursive: true })
  writeFileSync(join(root, 'served/small/1/manifest.sha256'), manifest)
  writeFileSync(join(root, 'served/small/1/small.gguf'), bytes)
  mkdirSync(dir)
  writeFileSync(path('.part'), bytes.subarray(0, 7))
  expect(await download({ base: pathToFileURL(join(root, 'served')).href })).toMatchObject({ ok: true })
  expect(isHere()).toBe('userData')
})

test('a copy that came with the application is read once, and again when it has changed', async () => {
  const folder = join(root, 'shipped/small')
  const cache = join(root, 'verdicts.json')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'small.gguf'), randomBytes(bytes.length))
  const found = locateModel(model, { userDir: dir, bundleDir: join(root, 'shipped') })
  if (!found) throw new Error('It was not found.')
  const why: string[] = []
  const check = () => verifyLocated(model, found, cache, (reason) => why.push(reason))
  expect(await check()).toBe(false)
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ files: { './small.gguf': sha256 } }))
  expect([cachedVerification(model, found, cache), await check(), await check(), cachedVerification(model, found, cache)]).toEqual([
    null,
    false,
    false,
    false,
  ])
  expect(why).toEqual(['no manifest.sha256 beside small.gguf', 'small.gguf does not match its manifest checksum'])
  writeFileSync(found.path, bytes)
  utimesSync(found.path, 1, 1)
  expect([cachedVerification(model, found, cache), await check(), cachedVerification(model, found, cache)]).toEqual([null, true, true])

  // An update without the model: the copy moves to the user's own.
  const move = () =>
    preserveBundledModels([model], {
      userDir: dir,
      oldBundleDir: join(root, 'shipped'),
      newBundleDir: join(root, 'next'),
      freeBytes: async () => null,
    })
  expect([await move(), isHere(), await move()]).toEqual([
    { ok: true, copied: ['small.gguf'], skipped: [] },
    'userData',
    { ok: true, copied: [], skipped: ['small.gguf'] },
  ])
  truncateSync(path(), 5)
  expect(isHere()).toBeUndefined()
})

test.each([
  ['[]', 'x.json', 'x.json has no object of path → sha256'],
  ['{"a": "12"}', 'x.json', 'x.json: bad sha256 for a'],
  ['nonsense here', 'x', 'x: unparseable line "nonsense here"'],
  ['# nothing', 'x', 'x lists no files'],
])('a list of checksums that is none: %s', (text, name, error) => expect(() => parseModelManifest(text, name)).toThrow(error))

test('a list must name the file', () => {
  const list = parseModelManifest(`${sha256} *./models/x.gguf`, 'x')
  expect(expectedSha(list, 'models/x.gguf', sha256)).toBe(sha256)
  expect(() => expectedSha(list, 'x.gguf', sha256)).toThrow('does not list x.gguf')
})

test('the memory decides what is offered', () => {
  expect([7, 8, 64].map((ramGB) => recommendTier(LOCAL_MODEL_TIERS, ramGB)?.id)).toEqual([undefined, 'compact', 'compact'])
  const tiers = [
    { id: 'small', minRamGB: 4, recommendedRamGB: 12 },
    { id: 'large', minRamGB: 16, recommendedRamGB: 32 },
  ]
  expect([3, 4, 16, 32].map((ramGB) => recommendTier(tiers, ramGB)?.id)).toEqual([undefined, 'small', 'small', 'large'])
  expect([tierFor('compact', 7), tierFor('unknown', 8)?.id]).toEqual([null, 'compact'])
})
