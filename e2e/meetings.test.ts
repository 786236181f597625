import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findBrowser } from '../main/platform/browser.ts'
import { type Application, startApplication } from './application.ts'

const SAID = 'Jo orders the scaffolding this week.'

/** A browser whose microphone beeps, and a service that hears the same words in everything. */
async function fakeWorld() {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-microphone-'))
  const browser = join(folder, 'browser')
  writeFileSync(browser, `#!/bin/sh\nexec "${findBrowser()}" "$@" --use-fake-device-for-media-stream\n`)
  chmodSync(browser, 0o755)
  const server = createServer((request, response) => {
    request.resume()
    request.on('end', () => {
      const isSpeech = request.url?.endsWith('/transcriptions')
      response.writeHead(isSpeech ? 200 : 400, { 'content-type': 'application/json', 'x-should-retry': 'false' })
      response.end(JSON.stringify(isSpeech ? { text: SAID, duration: 1, language: 'english' } : { error: { message: 'No.' } }))
    })
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    env: {
      OMBRIX_BROWSER: browser,
      OPENAI_BASE_URL: `${address}/v1`,
      ANTHROPIC_BASE_URL: address,
      OPENAI_API_KEY: 'k',
      ANTHROPIC_API_KEY: 'k',
    },
    end() {
      server.closeAllConnections()
      server.close()
      rmSync(folder, { recursive: true })
    },
  }
}

// The stand-in for the browser is a shell script.
const isPossible = process.platform !== 'win32'
let world: Awaited<ReturnType<typeof fakeWorld>> | undefined
let app: Application | undefined
beforeAll(async () => {
  if (!isPossible) return
  world = await fakeWorld()
  app = await startApplication({ env: world.env })
})
afterAll(async () => {
  await app?.end()
  if (app) rmSync(app.folder, { recursive: true, force: true })
  world?.end()
})

test.runIf(isPossible)('a voice note is heard, kept and written down; a meeting is kept with its recording', async () => {
  if (!app) return
  const { page } = app
  await page.evaluate(`(async () => {
    const desk = await api.nodes.create({ kind: 'task', title: 'Roof', parentId: null })
    await api.widgets.create({ taskId: desk.id, kind: 'voice-recorder', title: '', x: 60, y: 60, width: 320, height: 320 })
    await __zvNodes.getState().refresh()
    __zvView.getState().goTask(desk.id)
  })()`)
  await page.getByRole('button', { name: 'Voice', exact: true }).click()
  await page
    .getByTestId('voice-recording')
    .getByText(/0:0[1-9]/)
    .waitFor()
  await page.getByRole('button', { name: 'Stop' }).click()
  await page.getByTestId('voice-note').getByText(SAID).waitFor()
  // What is kept plays, and knows its length.
  const player = 'document.querySelector("[data-testid=voice-note] audio")'
  await expect.poll(() => page.evaluate(`${player}.duration`)).toBeGreaterThan(0.9)
  await page.evaluate(`${player}.play()`)
  await expect.poll(() => page.evaluate(`${player}.currentTime`)).toBeGreaterThan(0)

  await page.evaluate('__zvView.getState().goMeetings()')
  await page.getByRole('button', { name: 'Record', exact: true }).click()
  await page
    .getByTestId('recording-bar')
    .getByText(/0:0[1-9]/)
    .waitFor()
  await page.getByTestId('recording-bar').getByRole('button', { name: 'Stop' }).click()
  // There is no speech model here: the recording is kept all the same.
  await page.getByTestId('wrapup').getByRole('alert').waitFor()
  await page.getByRole('button', { name: 'Open the meeting' }).click()
  await page.getByTestId('meeting-record').getByRole('button', { name: 'Transcribe' }).waitFor()
  const kept = await page.evaluate('api.meetings.list().then(([meeting]) => api.meetings.audioInfo(meeting.id))')
  expect(kept).toMatchObject({ present: true, files: 1 })
})

test.runIf(isPossible)('a voice note that an end by force has cut off is there again', async () => {
  if (!app) return
  const { folder, page, pid } = app
  await page.evaluate(`(async () => {
    const desk = await api.nodes.create({ kind: 'task', title: 'Cellar', parentId: null })
    await api.widgets.create({ taskId: desk.id, kind: 'voice-recorder', title: 'Damp', x: 60, y: 60, width: 320, height: 320 })
    await __zvNodes.getState().refresh()
    __zvView.getState().goTask(desk.id)
  })()`)
  await page.getByRole('button', { name: 'Voice', exact: true }).click()
  await page.getByTestId('voice-recording').getByText('0:08').waitFor()
  process.kill(pid, 'SIGKILL')
  await app.stop('SIGKILL')
  app = await startApplication({ folder, env: world?.env })
  const next = app.page
  await next.getByText('Your last recording was cut off. What was said is in its voice note, “Damp”.').waitFor()
  await next.evaluate(`api.nodes.list().then((nodes) => __zvView.getState().goTask(nodes.find(({ title }) => title === 'Cellar').id))`)
  await next.locator('[data-testid=voice-note] audio').waitFor({ state: 'attached' })
  await expect.poll(() => next.evaluate('document.querySelector("[data-testid=voice-note] audio").duration')).toBeGreaterThan(4)
})
