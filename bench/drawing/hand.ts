// A hand at a large drawing in the real window, and how its pictures keep up with it.
import type { Page } from 'playwright-core'
import type { DrawDocV2, DrawPathObject, DrawPoint } from '../../shared/draw/doc/types.ts'
import { type Pace, pause, watchHolds, watchPace } from '../pace.ts'

export class DrawingHand {
  readonly #page: Page
  readonly #doc: DrawDocV2

  private constructor(page: Page, doc: DrawDocV2) {
    this.#page = page
    this.#doc = doc
  }
  /** Also says when its likeness is seen, when the drawing itself, and how long a single task held the window meanwhile. */
  static async open(page: Page, doc: DrawDocV2, paths: number) {
    const body = JSON.stringify(doc)
    const id = await page.evaluate(`api.documents.create({ docType: 'draw', title: 'Large', body: ${body} }).then(({ id }) => id)`)
    const open = `(async () => {
      const stage = '[aria-label="Drawing"]'
      const until = async (isSo) => { while (!isSo()) await new Promise(requestAnimationFrame) }
      __zvView.getState().goDocument('${id}')
      await until(() => document.querySelector(stage))
      performance.mark('watched')
      const start = performance.now()
      await new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
      const likeness = performance.now() - start
      await until(() => document.querySelectorAll(stage + ' path').length >= ${paths} && !document.querySelector(stage + ' canvas'))
      return { likeness, drawing: performance.now() - start }
    })()`
    const { told, longest } = await watchHolds(page, () => page.evaluate(open) as Promise<{ likeness: number; drawing: number }>)
    await pause(1500)
    return { hand: new DrawingHand(page, doc), ...told, held: longest }
  }

  /** Where a place of the drawing is on the screen. */
  async places(...points: readonly DrawPoint[]): Promise<[number, number][]> {
    const { h, w, x, y } = this.#doc.artboards[0] ?? { x: 0, y: 0, w: 1, h: 1 }
    const board = (await this.#page.evaluate(`(() => {
      const { height, left, top, width } = document.querySelector('#draw-overlay rect').getBoundingClientRect()
      return { height, left, top, width }
    })()`)) as { height: number; left: number; top: number; width: number }
    return points.map((point) => [board.left + ((point.x - x) / w) * board.width, board.top + ((point.y - y) / h) * board.height])
  }
  async middle(): Promise<[number, number]> {
    const { h = 0, w = 0 } = this.#doc.artboards[0] ?? {}
    const [place = [0, 0]] = await this.places({ x: w / 2, y: h / 2 })
    return place as [number, number]
  }
  /** The last one drawn is on top: nothing lies in its way. */
  get topPath(): DrawPathObject {
    const objects = this.#doc.layers.flatMap((layer) => (layer.kind === 'vector' ? layer.objects : []))
    return objects.findLast((object) => object.type === 'path') as DrawPathObject
  }

  pace(act: (step: number) => Promise<unknown>, steps?: number): Promise<Pace> {
    return watchPace(this.#page, act, steps)
  }

  async pan(): Promise<Pace> {
    await this.#page.mouse.move(...(await this.middle()))
    const pace = await this.pace(() => this.#page.mouse.wheel(4, 4))
    await pause(500)
    return pace
  }
  async zoom(): Promise<Pace> {
    await this.#page.keyboard.down('Control')
    const pace = await this.pace(() => this.#page.mouse.wheel(0, -8))
    await this.#page.keyboard.up('Control')
    await pause(500)
    return pace
  }
  /** From the last turn of the wheel until everything is laid out at the new size and painted. */
  async sharpen(): Promise<number> {
    await this.#page.evaluate(`void (globalThis.__sharp = new Promise((done) => {
      const marks = document.querySelector('#draw-overlay').ownerSVGElement
      const width = marks.style.width
      addEventListener('wheel', () => {
        const start = performance.now()
        const look = () => marks.style.width === width
          ? requestAnimationFrame(look)
          : requestAnimationFrame(() => setTimeout(() => done(performance.now() - start)))
        look()
      }, { capture: true, once: true })
    }))`)
    await this.#page.keyboard.down('Control')
    await this.#page.mouse.wheel(0, -100)
    await this.#page.keyboard.up('Control')
    const time = (await this.#page.evaluate('__sharp')) as number
    await this.#page.keyboard.press('Control+0')
    await pause(800)
    return time
  }
  async drag([x, y]: readonly [number, number]): Promise<Pace> {
    const { mouse } = this.#page
    await mouse.move(x, y)
    await mouse.down()
    const pace = await this.pace((step) => mouse.move(x + 3 * step, y + 2 * step))
    await mouse.up()
    await pause(300)
    return pace
  }
  async moveOne(): Promise<Pace> {
    await this.#page.keyboard.press('v')
    const nodes = this.topPath.path.subpaths[0]?.nodes ?? []
    const mean = (axis: 'x' | 'y') => nodes.reduce((sum, node) => sum + node[axis], 0) / nodes.length
    const [place = [0, 0]] = await this.places({ x: mean('x'), y: mean('y') })
    return this.drag(place as [number, number])
  }
  async bendAnchor(): Promise<Pace> {
    const [node] = this.topPath.path.subpaths[0]?.nodes ?? []
    const [place = [0, 0]] = node ? await this.places(node) : []
    await this.#page.keyboard.press('a')
    await this.#page.mouse.click(...(place as [number, number]))
    const pace = await this.drag(place as [number, number])
    await this.#page.keyboard.press('Control+z')
    await this.#page.keyboard.press('v')
    return pace
  }
  /** Those that a frame over a part of the drawing catches. Says how many. */
  async choose(share: number): Promise<void> {
    const { h = 0, w = 0 } = this.#doc.artboards[0] ?? {}
    const [from = [0, 0], to = [0, 0]] = await this.places({ x: 0, y: 0 }, { x: w * share, y: h })
    const { keyboard, mouse } = this.#page
    await keyboard.press('v')
    await keyboard.press('Control+Shift+a')
    // Beside the sheet there is nothing that a press could take.
    await mouse.move(from[0] - 12, from[1] - 12)
    await mouse.down()
    await mouse.move(to[0], to[1] + 8, { steps: 4 })
    await mouse.up()
    await pause(200)
  }
  /** Pulls what is chosen by the one object of it that lies on top. */
  async moveChosen(): Promise<Pace> {
    const frame = (await this.#page.evaluate(`(() => {
      const { height, left, top, width } = document.querySelector('#draw-selection').getBoundingClientRect()
      return [left + width / 2, top + height / 2]
    })()`)) as [number, number]
    return this.drag(frame)
  }
  /** Has the window clear away what opening the drawing has left, which would be laid to whatever is measured next. */
  async tidy(): Promise<void> {
    const devtools = await this.#page.context().newCDPSession(this.#page)
    await devtools.send('HeapProfiler.collectGarbage')
    await devtools.detach()
    await pause(1000)
  }
  /** The longest time for which one task held the window, from a key until the change is stored. */
  async save(key: string): Promise<number> {
    const { longest } = await watchHolds(this.#page, async () => {
      await this.#page.keyboard.press(key)
      // Its own picture belongs to the change.
      await pause(150)
      await this.#page.evaluate(`(async () => {
        performance.mark('watched')
        const state = () => document.querySelector('[data-testid=document-state]')?.textContent
        while (state() !== 'Saved') await new Promise((done) => setTimeout(done, 50))
      })()`)
    })
    return longest
  }
  /** The slowest picture while the last step is taken back; then it is done again. */
  async undo(): Promise<number> {
    const { late } = await this.pace((step) => (step === 2 ? this.#page.keyboard.press('Control+z') : Promise.resolve()), 12)
    await this.#page.keyboard.press('Control+Shift+z')
    await pause(300)
    return late
  }
}
