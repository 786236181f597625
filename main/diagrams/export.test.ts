import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { normalizeBody } from '../../shared/diagrams/body.ts'
import { seededPage } from '../../shared/diagrams/routing/seededPage.ts'
import { mapToSvg } from '../../shared/diagrams/svg/diagram.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { exportMap, mapPrintRender } from './export.ts'

let folder = ''
let platform: ReturnType<typeof createStandInPlatform>
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'diagram-'))
  platform = createStandInPlatform()
  setPlatform(platform)
})
afterEach(async () => {
  setPlatform(null)
  await rm(folder, { recursive: true })
})

const map = normalizeBody({ nodes: [{ id: 'a', shape: 'net-server', label: 'Server' }] })

test('a diagram becomes a file that needs nothing beside it', async () => {
  const path = join(folder, 'Q3.svg')
  platform.answers.saveAs.push(path)
  expect(await exportMap({ map, title: 'Q3/Q4: plan?', format: 'svg' })).toEqual({ ok: true, path })
  expect(platform.asked.find((asked) => asked[0] === 'dialogs.saveAs')?.[1]).toMatchObject({
    title: 'Export SVG',
    startAt: 'Q3-Q4- plan-.svg',
  })
  const svg = await readFile(path, 'utf8')
  expect(svg).toMatch(/^<svg .*Server.*<\/svg>$/s)
  expect(svg).not.toContain('Material Symbols')
})

test('on paper every page that holds something has a sheet of its own', async () => {
  const nodes = (id: string) => [{ id, label: id }]
  const three = normalizeBody({
    nodes: nodes('Ground floor'),
    pages: [
      { id: 'p', nodes: nodes('First floor') },
      { id: 'q', nodes: [] },
    ],
  })
  const { html } = await mapPrintRender(three, 'House')
  expect(html.match(/@page p\d|Ground floor|First floor|<title>House/g)).toEqual([
    '<title>House',
    '@page p0',
    '@page p1',
    'Ground floor',
    'First floor',
  ])
})

test('a cancelled dialog is no fault, an unfit folder is one, and the old file stays', async () => {
  expect(await exportMap({ map, title: '', format: 'png' })).toEqual({ ok: false })
  const old = join(folder, 'old.jpg')
  await writeFile(old, 'old')
  platform.answers.saveAs.push(old, join(folder, 'gone', 'x.svg'))
  // The stand-in draws nothing, so there is no picture to convert.
  expect(await exportMap({ map, title: '', format: 'jpg' })).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Could not export: /),
  })
  expect(await exportMap({ map, title: '', format: 'svg' })).toMatchObject({ ok: false })
  expect([await readdir(folder), await readFile(old, 'utf8')]).toEqual([['old.jpg'], 'old'])
})

test('a picture beyond the largest size is scaled down, and says so', async () => {
  const path = join(folder, 'wide.png')
  platform.answers.saveAs.push(path)
  const wide = normalizeBody({ nodes: [{ id: 'a' }, { id: 'b', x: 15_784 }] })
  expect(await exportMap({ map: wide, title: '', format: 'png' })).toMatchObject({
    ok: true,
    warning: expect.stringContaining('8000 × 72'),
  })
})

test('a large page is drawn in slices, just as in one go', async () => {
  const page = normalizeBody({ ...seededPage(200, 300), settings: { lineJumps: true } })
  let turns = 0
  const timer = setInterval(() => turns++, 0)
  const { svg, pdf } = await mapPrintRender(page)
  clearInterval(timer)
  const whole = mapToSvg(page)
  expect(svg === whole.svg).toBe(true)
  expect(pdf.paper).toEqual({ width: whole.width / 96, height: whole.height / 96 })
  expect(turns).toBeGreaterThan(3)
})
