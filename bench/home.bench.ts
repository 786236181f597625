// Home as somebody finds it who has worked here for a while: how soon after the window's first picture it stands, and whether anything
// moves while its cards load.
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startApplication } from '../e2e/application.ts'
import type { Row } from './row.ts'
import { makeWorkspace } from './workspace.ts'

export const title = 'Home at the start'

const SIZE = { desks: 200, widgets: 2000, tables: 5, rows: 100, events: 0, documents: 50, activity: 500, workItems: 100 }
const STARTS = 5
const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

interface Seen {
  /** Milliseconds from the window's first picture to the first one with home in it, be it as a picture. */
  home: number
  /** The same until home can be used. */
  alive: number
  /** The same for the last card that shows its content. */
  cards: number
  /** As the browser adds it up: how much has moved, times how far. */
  moved: number
}

/** Until nothing has loaded for a second. */
const WATCH = `new Promise((done, fail) => {
  const start = performance.now()
  let moved = 0
  let last = start
  new PerformanceObserver((list) => {
    for (const { value } of list.getEntries()) moved += value
  }).observe({ type: 'layout-shift', buffered: true })
  const isLoading = () => !document.querySelector('[data-testid=home-grid] [role=group]') || document.querySelector('[data-testid=home-grid] [aria-busy=true]')
  let pictured = Infinity
  new PerformanceObserver((list) => {
    for (const { renderTime } of list.getEntries()) pictured = Math.min(pictured, renderTime)
  }).observe({ type: 'element', buffered: true })
  const look = setInterval(() => {
    const now = performance.now()
    if (isLoading()) last = now
    if (now - start > 30000) fail(new Error('The cards of home did not load.'))
    if (now - last < 1000) return
    clearInterval(look)
    const [first] = performance.getEntriesByName('first-contentful-paint')
    const [home] = performance.getEntriesByName('screen:first')
    done({ home: Math.min(pictured, home.startTime) - first.startTime, alive: home.startTime - first.startTime, cards: last - first.startTime, moved })
  }, 20)
})`

export async function run(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-home-'))
  makeWorkspace(folder, SIZE)
  try {
    const starts: Seen[] = []
    // The first one installs the window's page, and leaves a picture of home behind.
    for (let at = 0; at <= STARTS; at++) {
      const { page, stop } = await startApplication({ folder })
      const seen = (await page.evaluate(WATCH)) as Seen
      for (let tries = 0; !at && tries < 300 && !existsSync(join(folder, 'opening-picture.json')); tries++) await pause(100)
      if (at) starts.push(seen)
      await stop()
    }
    const middle = (key: keyof Seen) => starts.map((seen) => seen[key]).sort((a, b) => a - b)[Math.floor(STARTS / 2)] ?? Number.NaN
    return [
      { name: `home after the window's first picture (median of ${STARTS})`, value: middle('home'), unit: 'ms', target: 100 },
      { name: 'it can be used', value: middle('alive'), unit: 'ms' },
      { name: 'its cards have loaded', value: middle('cards'), unit: 'ms' },
      { name: 'what has moved meanwhile (worst start)', value: Math.max(...starts.map(({ moved }) => moved)), unit: '', target: 0 },
    ]
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
