// A long publication under the hand, in the real window: how soon it is open, and whether what is dragged keeps up, text around it too.
import { startApplication } from '../e2e/application.ts'
import { makeBook, makeProse } from '../e2e/flowPage.ts'
import { rectAt } from '../shared/design/templates/elements.ts'
import { pause, watchPace } from './pace.ts'
import type { Row } from './row.ts'

export const title = 'Page layout: 12,000 words on 24 pages, 40 elements on the open one'

const ELEMENTS = 40
const PAGES = 24

function makePublication() {
  const book = makeBook(makeProse(12_000), PAGES)
  const shapes = Array.from({ length: ELEMENTS }, (_, at) => {
    const place = { id: `shape-${at}`, x: 20 + 52 * (at % 10), y: 20 + 16 * Math.floor(at / 10), w: 30, h: 10, z: 2 + at }
    return rectAt(place, '#3b82f6')
  })
  const around = { ...rectAt({ id: 'around', x: 220, y: 300, w: 120, h: 120, z: 99 }, '#f59e0b'), wrap: { mode: 'square', offset: 8 } }
  const [first, ...rest] = book.pages
  return { ...book, pages: [{ ...first, elements: [...(first?.elements ?? []), ...shapes, around] }, ...rest] }
}

export async function run(): Promise<Row[]> {
  const application = await startApplication()
  try {
    const { page } = application
    const body = JSON.stringify(makePublication())
    const id = await page.evaluate(`api.documents.create({ docType: 'design', title: 'Long', body: ${body} }).then(({ id }) => id)`)
    const open = (await page.evaluate(`(async () => {
      const start = performance.now()
      __zvView.getState().goDocument('${id}')
      while (!document.querySelector('[data-slide-canvas] [data-element-id="around"]')) await new Promise(requestAnimationFrame)
      return performance.now() - start
    })()`)) as number
    await pause(2000)
    const placeOf = (element: string) => page.locator(`[data-slide-canvas] [data-element-id="${element}"]`).first().boundingBox()
    const drag = async (element: string) => {
      const box = await placeOf(element)
      const [x, y] = [(box?.x ?? 0) + (box?.width ?? 0) / 2, (box?.y ?? 0) + (box?.height ?? 0) / 2]
      await page.mouse.move(x, y)
      await page.mouse.down()
      await page.mouse.move(x + 6, y + 6)
      const pace = await watchPace(page, (step) => page.mouse.move(x + 6 + step, y + 40 * Math.sin(step / 8)), 90)
      await page.mouse.up()
      await pause(500)
      const way = ((await placeOf(element))?.x ?? 0) - (box?.x ?? 0)
      if (way < 50) throw new Error(`${element} was not moved by the hand.`)
      return pace
    }
    const plain = await drag('shape-25')
    const around = await drag('around')
    return [
      { name: 'opened', value: open, unit: 'ms' },
      { name: 'an element moved: a frame', value: plain.frame, unit: 'ms', target: 17 },
      { name: '… the slowest of twenty', value: plain.late, unit: 'ms', target: 35 },
      { name: '… script in a frame', value: plain.script, unit: 'ms', target: 8 },
      { name: 'one that the text runs around: a frame', value: around.frame, unit: 'ms', target: 17 },
      { name: '… the slowest of twenty', value: around.late, unit: 'ms', target: 35 },
      { name: '… script in a frame', value: around.script, unit: 'ms', target: 8 },
    ]
  } finally {
    await application.end()
  }
}
