// The platform layer without a browser or a desktop, for tests of the core: it notes what it is asked, answers questions as
// prepared, and seals secrets with a key of its own.
import { randomBytes } from 'node:crypto'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ReadyJson } from '../../bridge/wire.ts'
import type { MenuEntry, Submenu } from '../../shared/menus.ts'
import type {
  AddressReply,
  AddressRequest,
  AppWindow,
  ClipboardForm,
  Guest,
  Handler,
  Identity,
  Platform,
  RenderPage,
  Session,
  Size,
} from './contract.ts'
import { openWith, sealWith } from './seal.ts'

export interface StandIn extends Platform {
  /** Everything that was asked of the layer, in order, such as ['system.openAddress', 'https://example.org']. */
  readonly asked: unknown[][]
  /** Answers for the coming questions, taken from the front; without one, questions are cancelled. */
  readonly answers: { pick: string[][]; saveAs: (string | null)[]; ask: number[]; menu: (string | null)[] }
  /** What went to pages. */
  readonly sent: { to: AppWindow | 'all'; channel: string; values: unknown[] }[]
  readonly clipboardForms: ClipboardForm[]
  /** Set to false to act as a machine without a keyring. */
  secretsAvailable: boolean
  /** The one window that is open from the beginning. */
  readonly window: AppWindow
  /** Calls a served handler as the page does. */
  call(channel: string, ...args: unknown[]): Promise<unknown>
  post(channel: string, value: unknown): void
  /** What a scheme answers to a page. */
  fetch(address: string, where?: 'windows' | string): Promise<AddressReply | null>
  /** Tells the listeners of an event, such as emit('quit') or emit('window.blur'), and waits for them. */
  emit(event: string, ...values: unknown[]): Promise<void>
}

export const standInPage = 'isolated-app://stand-in/'

export function createStandInPlatform(options: { os?: Platform['host']['os']; folder?: string } = {}): StandIn {
  const folder = options.folder ?? tmpdir()
  const asked: unknown[][] = []
  const sent: StandIn['sent'] = []
  const answers: StandIn['answers'] = { pick: [], saveAs: [], ask: [], menu: [] }
  const clipboardForms: ClipboardForm[] = []
  const handlers = new Map<string, Handler>()
  const listeners = new Map<string, Set<(...values: never[]) => unknown>>()
  const schemes = new Map<string, (request: AddressRequest) => Promise<AddressReply>>()
  const sessions = new Map<string, Session>()
  const key = randomBytes(32)
  let wrap: ((channel: string, handler: Handler) => Handler) | null = null

  const note = (what: string, ...values: unknown[]) => void asked.push([what, ...values])
  const noted =
    <T>(what: string, answer: T) =>
    async (...values: unknown[]): Promise<T> => {
      note(what, ...values)
      return answer
    }
  const on = (event: string, run: (...values: never[]) => unknown) => {
    const own = listeners.get(event) ?? new Set()
    const once = (...values: never[]) => run(...values)
    listeners.set(event, own.add(once))
    return () => void own.delete(once)
  }
  const listen =
    <R extends (...values: never[]) => unknown>(event: string) =>
    (run: R) =>
      on(event, run)
  const emit = async (event: string, ...values: unknown[]) => {
    await Promise.all([...(listeners.get(event) ?? [])].map((run) => run(...(values as never[]))))
  }
  const ok = { ok: true } as const

  const window: AppWindow = {
    id: 1,
    gone: false,
    contentSize: async () => ({ width: 1440, height: 900 }),
    bringForward: noted('window.bringForward', undefined),
    async setBackground(colour) {
      note('window.setBackground', colour)
      return /^#[0-9a-f]{6}$/i.test(colour)
    },
    setZoom: noted('window.setZoom', undefined),
    close: noted('window.close', undefined),
    on: (event, run) => on(`window.${event}`, run),
    onCrash: listen('window.crash'),
    onLeave: listen('window.leave'),
    setMenuBar(menus: readonly Submenu[], chosen) {
      note('window.setMenuBar', menus)
      listeners.set('window.menuBar', new Set([chosen as (...values: never[]) => unknown]))
    },
    async showMenu(entries: readonly MenuEntry[], at) {
      note('window.showMenu', entries, at)
      return answers.menu.shift() ?? null
    },
    onMenuWanted: listen('window.menuWanted'),
    edit: noted('window.edit', undefined),
    focusedGuest: () => null,
    frame: noted('window.frame', undefined),
    replaceWord: noted('window.replaceWord', undefined),
    offerFiles: noted('window.offerFiles', undefined),
  }
  const caller = { window, address: standInPage, mainFrame: true }

  const makeSession = (name: string): Session => {
    const cookies = new Map<string, Parameters<Session['setCookie']>[0]>()
    return {
      name,
      kept: name.startsWith('persist:'),
      cookies: async () => [...cookies.values()],
      setCookie: async (cookie) => void cookies.set([cookie.domain, cookie.path, cookie.name].join(), cookie),
      onCookie: listen(`${name}.cookie`),
      flush: noted('session.flush', undefined),
      setUserAgent: (text) => note('session.setUserAgent', name, text),
      decide: () => note('session.decide', name),
      onDownload: listen(`${name}.download`),
      addPageScript: (id, source) => note('session.addPageScript', name, id, source),
      onPageScript: listen(`${name}.pageScript`),
      loadExtension: async () => ({ ok: false, error: 'No browser session accepted that extension.' }),
      unloadExtension: noted('session.unloadExtension', undefined),
    }
  }

  const renderPage = (html: string): RenderPage => ({
    run: async <T>(script: string) => {
      note('renderer.run', script)
      return undefined as T
    },
    pdf: async (how) => {
      note('renderer.pdf', html, how)
      return new TextEncoder().encode(`%PDF-1.4\n${html}`)
    },
    png: async () => ({ png: new Uint8Array(), width: 0, height: 0 }),
  })

  const made: StandIn = {
    asked,
    answers,
    sent,
    clipboardForms,
    secretsAvailable: true,
    window,
    emit,
    async call(channel, ...args) {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`The "${channel}" operation is not available.`)
      const answer = await handler(caller, args)
      return answer instanceof ReadyJson ? JSON.parse(Buffer.concat(answer.pieces.map((piece) => Buffer.from(piece))).toString()) : answer
    },
    post: (channel, value) => void emit(`post.${channel}`, caller, value),
    async fetch(address, where = 'windows') {
      const { protocol, host, pathname, searchParams } = new URL(address)
      const scheme = protocol.slice(0, -1)
      return (await schemes.get(`${scheme} ${where}`)?.({ scheme, host, path: pathname || '/', query: searchParams, range: null })) ?? null
    },

    host: {
      os: options.os ?? 'linux',
      packaged: false,
      version: '4.3.54',
      executable: process.execPath,
      appDataFolder: join(folder, 'config'),
      resourcesFolder: folder,
      tempFolder: folder,
      downloadsFolder: join(folder, 'Downloads'),
    },
    life: {
      async begin(identity: Identity) {
        note('life.begin', identity)
        return 'first'
      },
      ready: async () => {},
      onArrival: listen('arrival'),
      onQuit: listen('quit'),
      onNoWindows: listen('noWindows'),
      onReopen: listen('reopen'),
      onWake: listen('wake'),
      onProcessGone: listen('processGone'),
      quit: () => note('life.quit'),
      async giveUp(error) {
        throw error
      },
      replaceAndRestart: noted('life.replaceAndRestart', ok),
    },
    windows: {
      async open(wanted) {
        note('windows.open', wanted)
        return window
      },
      all: () => [window],
      focused: () => window,
    },
    bridge: {
      page: standInPage,
      guard: (way) => {
        wrap = way
      },
      serve: (channel, handler) => void handlers.set(channel, wrap ? wrap(channel, handler) : handler),
      listen: (channel, run) => on(`post.${channel}`, run),
      send: (to, channel, ...values) => void sent.push({ to, channel, values }),
    },
    guests: {
      setRules: () => {},
      get: (): Guest | null => null,
      all: () => [],
      session(name) {
        const session = sessions.get(name) ?? makeSession(name)
        sessions.set(name, session)
        return session
      },
      onCard: listen('card'),
    },
    addresses: {
      serve: (scheme, where, answer) => void schemes.set(`${scheme} ${where === 'windows' ? where : where.name}`, answer),
      forPage: (address) => address,
    },
    renderer: {
      async withPage(html, how, use) {
        note('renderer.withPage', html, how)
        return use(renderPage(html))
      },
      async print(_pdf, job) {
        note('renderer.print', job)
        return 'printed'
      },
      async visit(how, use) {
        note('renderer.visit', how)
        return use({
          ...renderPage(''),
          load: noted('renderer.load', { ok: false, error: 'ERR_INTERNET_DISCONNECTED' }),
          title: async () => '',
          onReply: listen('visit.reply'),
          onConsole: listen('visit.console'),
        })
      },
    },
    dialogs: {
      async pick(what, how) {
        note('dialogs.pick', what, how)
        return answers.pick.shift() ?? []
      },
      async saveAs(how) {
        note('dialogs.saveAs', how)
        return answers.saveAs.shift() ?? null
      },
      async ask(question) {
        note('dialogs.ask', question)
        return answers.ask.shift() ?? question.cancel
      },
    },
    clipboard: {
      forms: async () => clipboardForms.map((form) => form.type),
      async read(type, most) {
        const found = clipboardForms.find((form) => form.type === type)
        return found && found.bytes.length <= most ? found.bytes : null
      },
      async write(forms) {
        note('clipboard.write', forms)
        clipboardForms.splice(0, clipboardForms.length, ...forms)
      },
    },
    secrets: {
      available: async () => made.secretsAvailable,
      async seal(text) {
        if (!made.secretsAvailable) throw new Error('This computer has no secure storage.')
        return sealWith(key, text)
      },
      async open(sealed) {
        if (!made.secretsAvailable) throw new Error('This computer has no secure storage.')
        return openWith(key, sealed)
      },
    },
    system: {
      openAddress: noted('system.openAddress', ok),
      openPath: noted('system.openPath', ok),
      reveal: noted('system.reveal', true),
      learnWord: noted('system.learnWord', undefined),
      thumbnail: noted('system.thumbnail', null),
      canNotify: () => true,
      notify(title, body, clicked) {
        note('system.notify', title, body)
        on('notification.click', clicked)
      },
      microphone: noted('system.microphone', 'granted'),
      offerSound: noted('system.offerSound', true),
      withdrawSound: noted('system.withdrawSound', undefined),
    },
    pictures: { measure: async (): Promise<Size | null> => null, convert: async () => null },
    workers: {
      start(script, name) {
        note('workers.start', script, name)
        return {
          post: (message) => note('worker.post', name, message),
          onMessage: listen(`worker.${name}.message`),
          onOutput: listen(`worker.${name}.output`),
          onExit: listen(`worker.${name}.exit`),
          stop: () => note('worker.stop', name),
        }
      },
      usage: async () => [],
    },
  }
  return made
}
