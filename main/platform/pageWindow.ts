// One window of the application: what the core may do with it, what it hears of it, and its end.
import type { MenuEntry, Submenu } from '../../shared/menus.ts'
import type { AppWindow, EditCommand, FrameCommand, Guest, MenuClick, Remove, Size } from './contract.ts'
import { offerFiles } from './fileHandles.ts'
import { editKeys } from './input.ts'
import type { Link } from './link.ts'
import type { OpenWindow } from './openWindow.ts'
import type { Channel, Pipe } from './pipe.ts'
import { replaceWord, type Spelling } from './spelling.ts'

export type WindowEvent = Parameters<AppWindow['on']>[0]
export type Leaving = Parameters<Parameters<AppWindow['onLeave']>[0]>[0]
type Crashed = Parameters<AppWindow['onCrash']>[0]

const FLUSH_MS = 1500
/** For a page that answers and is still saving. */
const LONGEST_FLUSH_MS = 10_000
const PING_EVERY = 20_000
const PING_MS = 10_000
/** At the end: a page that is only busy saving answers within it. */
const LAST_PING_MS = 3000

export interface WindowParts {
  id: number
  targetId: string
  page: Channel
  pipe: Pipe
  link: Link
  spelling: Spelling
  focusedGuest(window: AppWindow): Guest | null
  /** The window has got the keyboard, or lost it. */
  onFocus(window: PageWindow, focused: boolean): void
  /** Whether the page answers; told when that changes, and as the window closes. */
  onAnswering(answers: boolean): void
  /** The page has saved everything. */
  onFlushed(page: Channel): Promise<void>
  onResize(window: PageWindow): void
}

/** Listeners of one kind. */
class Listeners<Run extends (...values: never[]) => void> {
  readonly #all = new Set<Run>()
  add(run: Run): Remove {
    this.#all.add(run)
    return () => this.#all.delete(run)
  }
  tell(...values: Parameters<Run>): void {
    for (const run of [...this.#all]) run(...values)
  }
}

export class PageWindow implements OpenWindow {
  readonly id: number
  readonly targetId: string
  readonly page: Channel
  readonly mainFrame: string
  readonly #parts: WindowParts
  readonly #events = new Map<WindowEvent, Listeners<() => void>>()
  readonly #crashes = new Listeners<Crashed>()
  readonly #leavings = new Listeners<(kind: Leaving, address: string) => void>()
  readonly #menusWanted = new Listeners<(click: MenuClick) => void>()
  readonly #removers: Remove[] = []
  readonly #watch: NodeJS.Timeout
  #isGone = false
  #isClosing = false
  #isReady = false
  #isStuck = false
  #menuBar: readonly Submenu[] | null = null
  #chosen: (id: string) => void = () => {}

  constructor(parts: WindowParts) {
    this.#parts = parts
    this.id = parts.id
    this.targetId = parts.targetId
    this.mainFrame = parts.targetId
    this.page = parts.page
    this.#hearPage()
    this.#logPage()
    this.#holdClosing()
    this.#watch = setInterval(() => void this.#lookAlive(), PING_EVERY)
    this.#watch.unref()
  }

  get gone(): boolean {
    return this.#isGone
  }

  // ── what the core does with it ─────────────────────────────────────────────
  async contentSize(): Promise<Size> {
    const { cssLayoutViewport } = await this.page.send('Page.getLayoutMetrics')
    return { width: cssLayoutViewport.clientWidth, height: cssLayoutViewport.clientHeight }
  }

  async bringForward(): Promise<void> {
    const { pipe } = this.#parts
    const { windowId, bounds } = await pipe.send('Browser.getWindowForTarget', { targetId: this.targetId })
    if (bounds.windowState === 'minimized') await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    await this.page.send('Page.bringToFront')
  }

  async setBackground(colour: string): Promise<boolean> {
    if (this.#isGone || !/^#[0-9a-f]{6}$/i.test(colour)) return false
    const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16)) as [number, number, number]
    await this.page.send('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b } })
    return true
  }

  async setZoom(factor: number): Promise<void> {
    this.#parts.link.sendOwn(this, 'zoom', Number.isFinite(factor) && factor >= 0.8 && factor <= 2 ? factor : 1)
  }

  async close(): Promise<void> {
    if (this.#isGone) return
    // A page that hangs cannot save: the second question is answered with yes.
    this.#isClosing = true
    await this.flush(FLUSH_MS)
    await this.#parts.pipe.send('Target.closeTarget', { targetId: this.targetId }).catch(() => {})
  }

  /** Asks beside it whether the page still answers at all, since what has hung must not be opened again. */
  async flush(wait: number): Promise<void> {
    const { link, onAnswering, onFlushed } = this.#parts
    if (this.#isGone || !link.connected(this)) return
    const alive = link.ask(this, 'ping', null, LAST_PING_MS)
    const saved = link.ask(this, 'flush', null, LONGEST_FLUSH_MS).then(async (answer) => {
      const late = new Promise((done) => setTimeout(done, LAST_PING_MS))
      if (answer === true) await Promise.race([onFlushed(this.page).catch(() => {}), late])
      return answer
    })
    const inTime = await Promise.race([saved, new Promise((done) => setTimeout(done, wait))])
    if (inTime === true) return
    const answers = (await alive) === true
    onAnswering(answers)
    // Much to write, or a slow disk: what was cut off now would be lost.
    if (answers) await saved
  }

  edit(command: EditCommand): Promise<void> {
    return editKeys(this.page, command)
  }

  async frame(command: FrameCommand): Promise<void> {
    const { pipe } = this.#parts
    if (command === 'reload') {
      // Saved first: a page that still holds something would take the reload for the end.
      await this.flush(FLUSH_MS)
      this.beginAnew()
      await this.page.send('Page.reload')
      return
    }
    if (command === 'developer-tools') {
      await pipe.send('Target.openDevTools' as 'Target.activateTarget', { targetId: this.targetId })
      return
    }
    const { windowId, bounds } = await pipe.send('Browser.getWindowForTarget', { targetId: this.targetId })
    const other = bounds.windowState === 'fullscreen' ? 'normal' : 'fullscreen'
    const windowState = command === 'minimise' ? 'minimized' : other
    await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
  }

  replaceWord(text: string): Promise<void> {
    return replaceWord(this.page, text)
  }

  offerFiles(paths: readonly string[]): Promise<void> {
    return offerFiles(this, paths)
  }

  focusedGuest(): Guest | null {
    return this.#parts.focusedGuest(this)
  }

  // ── menus ──────────────────────────────────────────────────────────────────
  setMenuBar(menus: readonly Submenu[], chosen: (id: string) => void): void {
    this.#chosen = chosen
    this.#menuBar = menus
    this.#parts.link.sendOwn(this, 'menu-bar', menus)
  }

  async showMenu(entries: readonly MenuEntry[], at: { x: number; y: number }): Promise<string | null> {
    const answer = await this.#parts.link.ask(this, 'menu', { entries, at }, 600_000)
    return typeof answer === 'string' ? answer : null
  }

  onMenuWanted(run: (click: MenuClick) => void): Remove {
    return this.#menusWanted.add(run)
  }

  // ── what it tells ──────────────────────────────────────────────────────────
  on(event: WindowEvent, run: () => void): Remove {
    // The page may be quicker than whoever asked for the window.
    if (event === 'ready' && this.#isReady) queueMicrotask(run)
    const own = this.#events.get(event) ?? new Listeners()
    this.#events.set(event, own)
    return own.add(run)
  }

  onCrash(run: Crashed): Remove {
    return this.#crashes.add(run)
  }

  onLeave(run: (kind: Leaving, address: string) => void): Remove {
    return this.#leavings.add(run)
  }

  tellLeaving(kind: Leaving, address: string): void {
    this.#leavings.tell(kind, address)
  }

  tellCrash(reason: string, code: number): void {
    this.#crashes.tell(reason, code)
  }

  /** Another page fills the window: what is asked now waits until that one is there. */
  beginAnew(): void {
    this.#isReady = false
  }

  /** Its page is gone for good. */
  end(): void {
    if (this.#isGone) return
    this.#isGone = true
    clearInterval(this.#watch)
    for (const remove of this.#removers) remove()
    this.#parts.onFocus(this, false)
    this.#parts.link.dismiss(this)
    this.#tell('closed')
  }

  #tell(event: WindowEvent): void {
    this.#events.get(event)?.tell()
  }

  #hear<T>(channel: string, run: (value: T) => void): void {
    const { link } = this.#parts
    this.#removers.push(link.onOwn(channel, (caller, value) => caller.window === this && run(value as T)))
  }

  #hearPage(): void {
    const { link, spelling, onFocus, onResize } = this.#parts
    this.#hear<WindowEvent>('window', (event) => {
      // Each page that loads knows of no menus yet, and may have listened too late for the first sending.
      if (event === 'ready' && this.#menuBar) link.sendOwn(this, 'menu-bar', this.#menuBar)
      if (event === 'ready') this.#isReady = true
      if (event === 'focus' || event === 'blur') onFocus(this, event === 'focus')
      if (event === 'resize') onResize(this)
      this.#tell(event)
    })
    this.#hear<{ kind: Leaving; address: string }>('leave', ({ kind, address }) => this.tellLeaving(kind, address))
    this.#hear<string>('menu-bar', (id) => this.#chosen(id))
    this.#hear<MenuClick>('menu-wanted', async (found) => this.#menusWanted.tell(await spelling.complete(found, this.page)))
  }

  #logPage(): void {
    this.page.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text } }) => {
      console.error('[page]', exception?.description ?? text)
    })
    this.page.on('Runtime.consoleAPICalled', ({ type, args }) => {
      const text = args.map((arg) => arg.value ?? arg.description ?? '').join(' ')
      if (type === 'error') console.error('[page]', text)
      else if (process.env.OMBRIX_PAGE && text.includes('[voice]')) console.log('[renderer]', text)
    })
  }

  #holdClosing(): void {
    // The browser's own menu of the window can load the page anew, and then asks as it does for a window that closes.
    let isReload = false
    this.page.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId === this.mainFrame) isReload = navigationType.startsWith('reload')
    })
    this.page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === this.mainFrame) isReload = false
    })
    this.page.on('Page.javascriptDialogOpening', async ({ type }) => {
      if (type !== 'beforeunload') return
      const accept = this.#isClosing
      const goesOn = isReload
      isReload = false
      // Data does not travel while the question is open, so it is answered first.
      await this.page.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
      if (accept) return
      if (goesOn) await this.frame('reload')
      else await this.close()
    })
  }

  /** An unanswered question means a page that hangs; a page in the debugger is left alone. */
  async #lookAlive(): Promise<void> {
    const { link, onAnswering } = this.#parts
    if (!link.connected(this)) return
    const alive = (await link.ask(this, 'ping', null, PING_MS)) === true
    if (this.#isGone) return
    if (alive === this.#isStuck) onAnswering(alive)
    if (!alive && !this.#isStuck) this.#tell('stuck')
    this.#isStuck = !alive
  }
}
