// Everything that AI and speech do on this computer, with tiny models. A service that would answer stands by with the user's keys, and
// must never hear a word.
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { piecesOf, testFolder } from '../main/ai/device/testing.ts'
import { chatModel, embedModel } from '../main/ai/device/testModels/gguf.ts'
import { speechModelFile, WHISPER_WORDS } from '../main/ai/device/testModels/speech.ts'
import { findBrowser } from '../main/platform/browser.ts'
import { type Application, startApplication } from './application.ts'

const { folder, end } = testFolder()
/** Long enough to be interrupted. */
const words = (length: number) => Array.from({ length }, (_, at) => `▁word${at}`)
const WORDS = words(150)
/** Of a model that reads tens of thousands of letters. */
const PATIENCE = { timeout: 200_000 }
/** Reads its prompt letter by letter, so it needs much room. */
const CONTEXT = 65_536

/** Serves the models, breaking off once, and hears whatever would go to an AI service. */
async function startServices() {
  const heard: string[] = []
  let breaksOff = true
  const send = (url: string, range: string | undefined, response: ServerResponse) => {
    const file = join(folder, url)
    const whole = speechModelFile(url) ?? (existsSync(file) ? readFileSync(file) : null)
    if (!whole) return void response.writeHead(404).end()
    const bytes = whole.subarray(Number(/\d+/.exec(range ?? '')?.[0] ?? 0))
    response.writeHead(range ? 206 : 200, { 'content-length': bytes.length })
    if (!breaksOff || !file.endsWith('small.gguf')) return void response.end(bytes)
    breaksOff = false
    response.write(bytes.subarray(0, bytes.length / 2), () => setTimeout(() => response.destroy(), 300))
  }
  const models = createServer(({ url = '', headers }, response) => send(url, headers.range, response))
  const cloud = createServer(({ url, method }, response) => {
    heard.push(`${method} ${url}`)
    response.writeHead(400).end('{}')
  })
  const listen = async (server: Server) => {
    await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
    return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  }
  return {
    heard,
    models: await listen(models),
    cloud: await listen(cloud),
    end() {
      for (const server of [models, cloud]) {
        server.closeAllConnections()
        server.close()
      }
    },
  }
}

async function makeModels(): Promise<string> {
  const path = (name: string) => {
    mkdirSync(join(folder, name, '1'), { recursive: true })
    return join(folder, name, '1', `${name}.gguf`)
  }
  chatModel(
    path('small'),
    [piecesOf('I help you keep track.'), ['{"reply":"', ...piecesOf('The roof is done on Friday'), ...words(600), '"}']],
    CONTEXT,
  )
  chatModel(
    path('talker'),
    [
      ['Once', ...WORDS],
      ['{"reply":"', ...WORDS, '"}'],
    ],
    CONTEXT,
  )
  embedModel(path('search'), [
    ['holiday', 'vacation'],
    ['invoice', 'bill'],
  ])
  const spec = (name: string) => {
    const bytes = readFileSync(path(name))
    const sha256 = createHash('sha256').update(bytes).digest('hex')
    writeFileSync(join(folder, name, '1', 'manifest.sha256'), `${sha256}  ${name}.gguf\n`)
    const about = { license: 'MIT', licenseUrl: '', sourceUrl: '', version: '1' }
    return { ...about, id: name, bundleId: name, name: `The ${name}`, file: `${name}.gguf`, sizeBytes: bytes.length, sha256 }
  }
  const tiers = [{ ...spec('small'), contextSize: CONTEXT, kvCache: 'q8_0', minRamGB: 0, recommendedRamGB: 0 }]
  const file = join(folder, 'models.json')
  writeFileSync(file, JSON.stringify({ tiers, embedding: { ...spec('search'), label: 'search' } }))
  return file
}

// The stand-in for the browser is a shell script.
const isPossible = process.platform !== 'win32'
let services: Awaited<ReturnType<typeof startServices>> | undefined
let app: Application | undefined
beforeAll(async () => {
  if (!isPossible) return
  const browser = join(folder, 'browser')
  writeFileSync(browser, `#!/bin/sh\nexec "${findBrowser()}" "$@" --use-fake-device-for-media-stream\n`)
  chmodSync(browser, 0o755)
  services = await startServices()
  const { models, cloud } = services
  app = await startApplication({
    env: {
      OMBRIX_BROWSER: browser,
      ZV_TEST_MODELS: await makeModels(),
      OMBRIX_MODEL_THREADS: '3',
      OMBRIX_MODEL_BASE_URL: models,
      OMBRIX_SPEECH_BASE_URL: `${models}/`,
      ANTHROPIC_BASE_URL: cloud,
      OPENAI_BASE_URL: `${cloud}/v1`,
      ANTHROPIC_API_KEY: 'k',
      OPENAI_API_KEY: 'k',
    },
  })
})
afterAll(async () => {
  await app?.end()
  services?.end()
  end()
})

test.runIf(isPossible)(
  'set up, asked, searched, spoken to and written down: nothing leaves this computer',
  { timeout: 500_000 },
  async () => {
    if (!app || !services) return
    const { page } = app
    const inPage = <T>(code: string) => page.evaluate(code) as Promise<T>
    const openAiSettings = () => inPage(`dispatchEvent(new CustomEvent('zv:open-settings', { detail: { tab: 'ai' } }))`)

    await openAiSettings()
    await page.getByTestId('ai-source-local').click()
    await page.locator('summary', { hasText: 'Feature by feature' }).click()
    await page.getByLabel('OmbrixAssist, writing and drafts').selectOption('local')
    const small = page.getByTestId('model-small')
    await small.getByRole('button', { name: 'Download' }).click()
    await page
      .getByText(/^The download was interrupted/)
      .first()
      .waitFor()
    await small.getByRole('button', { name: 'Download' }).click()
    await small.getByText('Downloaded and verified').waitFor()
    await page.getByRole('button', { name: 'Try it' }).click()
    await page.getByText('“I help you keep track.”').waitFor()
    await page.getByRole('button', { name: 'Close settings' }).click()

    await page.getByTestId('assistant-launcher').click()
    const composer = page.getByRole('textbox', { name: 'Message' })
    await composer.click()
    // Spoken into the field that has the caret.
    await page.keyboard.down('Control')
    await page.keyboard.down('Shift')
    await page.keyboard.down('Space')
    await page.getByText('Listening — release to review').waitFor()
    await page.waitForTimeout(800)
    for (const key of ['Space', 'Shift', 'Control']) await page.keyboard.up(key)
    await expect.poll(() => composer.innerText()).toContain(WHISPER_WORDS)
    await page.keyboard.press('Enter')
    // A model that dies in the middle of a sentence: the question says why, and the next one is answered.
    await page.getByText(/The roof is done on Friday/).waitFor(PATIENCE)
    process.kill(Number(execFileSync('pgrep', ['-P', String(app.pid), '-f', 'worker/model.js'])), 'SIGKILL')
    await page
      .getByText(/stopped unexpectedly \(signal SIGKILL\)/)
      .first()
      .waitFor()
    expect(await inPage('api.localAi.tryIt()')).toMatchObject({ ok: true, text: 'I help you keep track.' })

    // Found by its meaning: the word that is searched for stands nowhere. What has nothing to do with it is the measure.
    await inPage(`(async () => {
      for (const title of ['Kiln', 'Roof', 'Mugs', 'Dog', 'Jazz', 'Plum', 'Vacation']) await api.knowledge.create({ title, body: '' })
      await api.documents.create({ docType: 'doc', title: 'Bill', body: { type: 'doc', content: [] } })
    })()`)
    await expect.poll(() => inPage(`api.knowledge.search('holiday').then(([first]) => first?.title)`)).toBe('Vacation')

    await inPage('__zvView.getState().goMeetings()')
    await page.getByRole('button', { name: 'Record', exact: true }).click()
    const bar = page.getByTestId('recording-bar')
    await bar.getByText(/0:0[2-9]/).waitFor()
    await bar.getByRole('button', { name: 'Stop' }).click()
    await expect.poll(() => inPage('api.meetings.list().then(([newest]) => newest?.transcript)'), PATIENCE).toContain(WHISPER_WORDS)
    expect(services.heard).toEqual([])
  },
)
