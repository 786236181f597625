// Starts the real application with a data folder of its own and gives its page to Playwright.
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { connect } from './connect.ts'

/** The browser chooses it: one that was looked for before may be taken by then. */
const portOf = (folder: string) => Number.parseInt(readFileSync(join(folder, 'browser/profile/DevToolsActivePort'), 'utf8'), 10)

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

/** Longer than any start or end takes, also on a busy computer, and shorter than tests wait for either. */
const LONGEST = 90_000

/** What never comes is told with all that the application has said; a test that merely ran out of time would not know. */
async function inTime<T>(what: string, wanted: Promise<T>, said: () => string, giveUp: () => void): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, fail) => {
    timer = setTimeout(() => {
      giveUp()
      fail(new Error(`The application ${what} within ${LONGEST / 1000} s:\n${said()}`))
    }, LONGEST)
  })
  return Promise.race([wanted, late]).finally(() => clearTimeout(timer))
}

export async function startApplication({ folder, env, arguments: given = [], isMeasured }: StartOptions = {}): Promise<Application> {
  const data = folder ?? mkdtempSync(join(tmpdir(), 'ombrix-window-'))
  const core = spawn(process.execPath, ['tools/start.mjs', ...given], {
    env: { ...process.env, ZV_TEST_USER_DATA: data, OMBRIX_HEADLESS: '1', OMBRIX_DEBUG_PORT: '0', ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let said = ''
  // Without what the browser itself complains of.
  const told = () => said.replace(/^\[\d+:\d+:.*\n/gm, '')
  const ended = new Promise<number | null>((done) => core.on('exit', done))
  const open = new Promise<void>((ready, fail) => {
    core.stdout.on('data', (text: Buffer) => {
      said += text
      if (/^window ready$/m.test(String(text))) ready()
    })
    core.stderr.on('data', (text: Buffer) => {
      said += text
    })
    void ended.then((code) => fail(new Error(`The application ended with ${code}:\n${told()}`)))
  })
  const kill = () => core.kill('SIGKILL')
  // A test run that is ended leaves no window behind.
  process.on('exit', kill)
  void ended.then(() => process.off('exit', kill))
  const connected = open.then(() => connect(portOf(data), isMeasured))
  const browser = await inTime('showed no window', connected, told, kill)
  const page = browser.contexts()[0]?.pages()[0]
  if (!page) throw new Error('The window has no page.')
  page.setDefaultTimeout(60_000)
  const stop = async (signal: NodeJS.Signals = 'SIGTERM') => {
    await browser.close().catch(() => {})
    core.kill(signal)
    return inTime('did not end', ended, told, kill)
  }
  return {
    page,
    folder: data,
    pid: core.pid ?? 0,
    port: portOf(data),
    log: told,
    stop,
    async end() {
      await stop()
      // What the browser leaves behind may still write its last.
      rmSync(data, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
