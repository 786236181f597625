// Starts the real application with a data folder of its own and gives its page to Playwright.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { connect } from './connect.ts'

async function freePort(): Promise<number> {
  const server = createServer()
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const address = server.address()
  await new Promise((done) => server.close(done))
  return typeof address === 'object' && address ? address.port : 0
}

export interface Application {
  readonly page: Page
  readonly folder: string
  readonly pid: number
  /** Where its browser can be spoken with. */
  readonly port: number
  /** Everything the core has printed so far. */
  log(): string
  /** Ends it as the system would, and waits until nothing of it runs. */
  stop(signal?: NodeJS.Signals): Promise<number | null>
  /** Removes the data folder too. */
  end(): Promise<void>
}

export interface StartOptions {
  /** A folder that an earlier start has left. */
  folder?: string
  env?: Record<string, string>
  arguments?: readonly string[]
  /** Nothing that only watches may hold up the page. */
  isMeasured?: boolean
}

export async function startApplication({ folder, env, arguments: given = [], isMeasured }: StartOptions = {}): Promise<Application> {
  const data = folder ?? mkdtempSync(join(tmpdir(), 'ombrix-window-'))
  const port = await freePort()
  const core = spawn(process.execPath, ['tools/start.mjs', ...given], {
    env: { ...process.env, ZV_TEST_USER_DATA: data, OMBRIX_HEADLESS: '1', OMBRIX_DEBUG_PORT: String(port), ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let said = ''
  const ended = new Promise<number | null>((done) => core.on('exit', done))
  await new Promise<void>((ready, fail) => {
    const take = (text: Buffer) => {
      said += text
      if (/^window ready$/m.test(said)) ready()
    }
    core.stdout.on('data', take)
    core.stderr.on('data', take)
    void ended.then((code) => fail(new Error(`The application ended with ${code}:\n${said}`)))
  })
  const browser = await connect(port, isMeasured)
  const page = browser.contexts()[0]?.pages()[0]
  if (!page) throw new Error('The window has no page.')
  page.setDefaultTimeout(60_000)
  const stop = async (signal: NodeJS.Signals = 'SIGTERM') => {
    await browser.close().catch(() => {})
    core.kill(signal)
    return ended
  }
  return {
    page,
    folder: data,
    pid: core.pid ?? 0,
    port,
    log: () => said,
    stop,
    async end() {
      await stop()
      if (!folder) rmSync(data, { recursive: true, force: true })
    },
  }
}
