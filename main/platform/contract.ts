// The platform layer's contract. Core side first, then what the window page gets.
// Rules for every member: `on…` adds one listener and returns its remover; expected refusals are values, not exceptions.
import { AsyncLocalStorage } from 'node:async_hooks'
import type { MenuEntry, Submenu } from '../../shared/menus.ts'

export type Remove = () => void
export type Bytes = Uint8Array
export interface Size {
  width: number
  height: number
}
export interface Box extends Size {
  x: number
  y: number
}
export type Answer<T = object> = ({ ok: true } & T) | { ok: false; error: string }

export interface Platform {
  readonly host: Host
  readonly life: Life
  readonly windows: Windows
  readonly bridge: Bridge
  readonly guests: Guests
  readonly addresses: Addresses
  readonly renderer: Renderer
  readonly dialogs: Dialogs
  readonly clipboard: Clipboard
  readonly secrets: Secrets
  readonly system: System
  readonly pictures: Pictures
  readonly workers: Workers
}

// ── this computer and this build ─────────────────────────────────────────────
export interface Host {
  readonly os: 'darwin' | 'win32' | 'linux'
  readonly packaged: boolean
  readonly version: string
  readonly executable: string
  /** The system's application-data folder; the product chooses its own folder below it. */
  readonly appDataFolder: string
  readonly resourcesFolder: string
  readonly tempFolder: string
  readonly downloadsFolder: string
}

// ── start, second starts, links, quitting ────────────────────────────────────
export interface Identity {
  name: string
  dataFolder: string
  systemId: string
  schemes: readonly string[]
}
export interface Life {
  /** Fixes name and data folder, claims the link schemes and the single place. 'second': the first instance has our arguments; exit. */
  begin(identity: Identity): Promise<'first' | 'second'>
  /** Starts the browser. Nothing above may touch windows or guests before it resolves. */
  ready(): Promise<void>
  /** Links and file paths, from our own command line, a second start or the system. Kept until the first listener. */
  onArrival(take: (items: readonly string[], from: 'start' | 'second-start' | 'system') => void): Remove
  /** A returned promise holds the quit until it settles, whatever its outcome. Asked once per quit, the latest first. */
  onQuit(before: () => unknown): Remove
  onNoWindows(run: () => void): Remove
  /** The user called the application up again while it had no window (macOS). */
  onReopen(run: () => void): Remove
  onWake(run: () => void): Remove
  onProcessGone(run: (gone: { kind: string; name: string | null; reason: string; exitCode: number | null }) => void): Remove
  quit(): void
  /** There is no way to go on: says why, and ends. Without a window the application would hold its place unseen. */
  giveUp(error: unknown): Promise<never>
  /** Runs the quit listeners, then the installer or the new copy. */
  replaceAndRestart(installer: string): Promise<Answer>
}

// ── application windows ──────────────────────────────────────────────────────
export interface WindowOptions {
  size: Size
  smallest: Size
  title: string
  background: string
  address: string
}
export interface Windows {
  open(options: WindowOptions): Promise<AppWindow>
  all(): readonly AppWindow[]
  focused(): AppWindow | null
}
export interface AppWindow {
  readonly id: number
  readonly gone: boolean
  contentSize(): Promise<Size>
  /** Restores, shows and focuses. */
  bringForward(): Promise<void>
  setBackground(colour: string): Promise<boolean>
  setZoom(factor: number): Promise<void>
  close(): Promise<void>
  on(event: 'ready' | 'focus' | 'blur' | 'hide' | 'resize' | 'closed' | 'stuck', run: () => void): Remove
  onCrash(run: (reason: string, exitCode: number | null) => void): Remove
  /** A new window, or leaving the page's own address. The layer always refuses; this only tells. */
  onLeave(tell: (kind: 'new-window' | 'navigate' | 'redirect' | 'frame-to-file', address: string) => void): Remove
  /** The menu bar; drawn by the page where the system's own cannot be set. */
  setMenuBar(menus: readonly Submenu[], chosen: (id: string) => void): void
  /** Shows a menu at a page point; null when dismissed. */
  showMenu(entries: readonly MenuEntry[], at: { x: number; y: number }): Promise<string | null>
  onMenuWanted(run: (click: MenuClick) => void): Remove
  /** Runs on whatever has the keyboard focus in this window, a guest included. */
  edit(command: EditCommand): Promise<void>
  focusedGuest(): Guest | null
  frame(command: FrameCommand): Promise<void>
  /** Puts the text in place of the word at the caret. */
  replaceWord(text: string): Promise<void>
  /** Lays files ready for a drag out of the window; asked on `pointerdown`. */
  offerFiles(paths: readonly string[]): Promise<void>
}
/** What the menus of every application do with a window. Full screen goes on and off. */
export type FrameCommand = 'minimise' | 'full-screen' | 'reload' | 'developer-tools'
export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'paste-plain' | 'delete' | 'select-all'
export interface MenuClick {
  x: number
  y: number
  selection: string
  editable: boolean
  link: string
  source: string
  media: 'none' | 'image' | 'video' | 'audio'
  can: { cut: boolean; copy: boolean; paste: boolean; selectAll: boolean }
  /** What the page's own features add to the menu of its text. */
  offers?: unknown
  misspelled: string
  suggestions: readonly string[]
  /** Set when the click fell inside a sub-frame. */
  frame: string | null
}

// ── calls between page and core ──────────────────────────────────────────────
/** Taken from the browser, never from the message. */
export interface Caller {
  window: AppWindow
  address: string
  mainFrame: boolean
}
export interface Bridge {
  /** Where the application's own page is served from: the only address whose calls are trusted. */
  readonly page: string
  /** Once, before the first `serve`: every later handler is registered as wrapped here. */
  guard(wrap: (channel: string, handler: Handler) => Handler): void
  serve(channel: string, handler: Handler): void
  /** One-way messages of the page. */
  listen(channel: string, run: (caller: Caller, value: unknown) => void): Remove
  /** Skips windows that are going away. */
  send(to: AppWindow | 'all', channel: string, ...values: unknown[]): void
}
export type Handler = (caller: Caller, args: unknown[]) => unknown

const stops = new AsyncLocalStorage<AbortSignal>()
export const withStop = <T>(signal: AbortSignal, work: () => T): T => stops.run(signal, work)
/** Ends when the page calls off the call that is being served. Undefined where the page cannot. */
export const stopOfCall = (): AbortSignal | undefined => stops.getStore()

// ── guest pages and their sessions ───────────────────────────────────────────
export interface GuestRules {
  /** Before a guest exists. The layer itself refuses file: and blob: and gives guests no bridge. */
  admit(address: string, session: Session): boolean
  /** Before a guest's first request. */
  prepare(guest: Guest): void
  openWindow(request: PopupRequest): 'refuse' | 'card' | 'window'
  /** Whether the address belongs to this computer or its network. */
  isInside(address: string): Promise<boolean>
}
export interface PopupRequest {
  opener: Guest
  address: string
  frameName: string
  size: Partial<Size>
  wants: 'front-tab' | 'back-tab' | 'window' | 'other'
  /** Not for a link that was pressed with a key held: it can only be followed. */
  hasOpener: boolean
}
export interface Guests {
  setRules(rules: GuestRules): void
  get(id: number): Guest | null
  all(): readonly Guest[]
  session(name: string): Session
  onCard(run: (guest: Guest, request: PopupRequest) => void): Remove
}
export interface Guest {
  readonly id: number
  readonly window: AppWindow
  readonly session: Session
  readonly gone: boolean
  address(): string
  title(): string
  /** Resolves when loading ended; the error is the browser's code, such as ERR_NAME_NOT_RESOLVED. */
  load(address: string): Promise<Answer>
  go(step: 'back' | 'forward' | 'reload' | 'stop'): Promise<void>
  canGo(): Promise<{ back: boolean; forward: boolean }>
  /** Opens the developer tools, for builds that nobody installed. */
  inspect(): Promise<void>
  /** In the main frame; undefined when the script fails. `asPress`: as if its user had pressed something, which lets a site open windows. */
  run<T>(script: string, asPress?: boolean): Promise<T | undefined>
  /** Gives the element at a point, or the one with the keyboard, to a function written as text; also within frames of other sites. */
  ask<T>(at: { x: number; y: number } | null, describe: string): Promise<T | null>
  /** `mayPress` is asked when the pointer is there: a page can put something else below it. False when it was not pressed. */
  press(x: number, y: number, mayPress?: () => Promise<boolean>): Promise<boolean>
  key(name: 'Enter' | 'Tab' | 'Escape' | 'Backspace'): Promise<void>
  type(text: string): Promise<void>
  edit(command: EditCommand): Promise<void>
  /** Puts the text in place of the word at the caret. */
  replaceWord(text: string): Promise<void>
  capture(): Promise<{ png: Bytes } & Size>
  /** What a web, data or blob address holds, with the guest's own sign-in; null when it cannot be had. */
  read(address: string): Promise<Bytes | null>
  /** The click's point is one of the guest's own page. */
  onMenuWanted(run: (click: MenuClick) => void): Remove
  /** Where a point of its page lies in the window. */
  pointInWindow(point: { x: number; y: number }): Promise<{ x: number; y: number }>
  onMove(run: (address: string, inPage: boolean) => void): Remove
  onTitle(run: (title: string) => void): Remove
  /** Shortcuts the site has no use for, written like "C-S-k", and Escape. Return true to keep the key from the application's own shortcuts. */
  onKey(run: (key: string, repeated: boolean) => boolean): Remove
  onGone(run: () => void): Remove
  /** While a program works on the page: its boxes and choices of files are dismissed and told, until the returned function is called. */
  dismissBoxes(tell: (what: 'box' | 'files', text: string) => void): Remove
  /** Tells of each page from now on whether this computer or its network has sent it, as the browser met it: a name may lead elsewhere each time. */
  onSender(run: (isInside: boolean) => void): Remove
  /** Whether its user has just pressed something there, and nothing has come of that yet; or has typed this very address. */
  takePress(address?: string): boolean
  /** Asleep, it runs nothing and keeps everything. */
  sleep(asleep: boolean): Promise<void>
  close(): Promise<void>
}
export interface Cookie {
  name: string
  value: string
  domain: string
  path: string
  secure: boolean
  httpOnly: boolean
  hostOnly: boolean
  sameSite?: 'strict' | 'lax' | 'none'
  /** Seconds since the epoch; absent for a session cookie. */
  expires?: number
  /** For one that a site sees only below this other site. */
  partitionKey?: { topLevelSite: string; hasCrossSiteAncestor: boolean }
}
export interface Session {
  readonly name: string
  /** Survives a restart. */
  readonly kept: boolean
  cookies(): Promise<readonly Cookie[]>
  setCookie(cookie: Cookie): Promise<void>
  /** Only changes made by sites; the core's own writes are not reported. */
  onCookie(run: (cookie: Cookie, change: 'set' | 'removed') => void): Remove
  /** Resolves once everything set so far would survive a crash. */
  flush(): Promise<void>
  setUserAgent(text: string): void
  decide(allow: (permission: string, address: string, guest: Guest) => boolean | Promise<boolean | null>): void
  /** All listeners have to allow it. */
  onDownload(allow: (guest: Guest, address: string) => boolean | Promise<boolean | null>): Remove
  /** Runs before a page's own scripts; `tell` reaches the listener below and nothing else. */
  addPageScript(id: string, source: string): void
  onPageScript(run: (guest: Guest, value: unknown, reply: (value: unknown) => void) => void): Remove
  loadExtension(folder: string): Promise<Answer<{ id: string }>>
  unloadExtension(id: string): Promise<void>
}

// ── the product's own address schemes ────────────────────────────────────────
export interface AddressRequest {
  scheme: string
  host: string
  path: string
  query: URLSearchParams
  range: readonly [number, number | null] | null
}
export interface AddressReply {
  status: number
  headers: Readonly<Record<string, string>>
  body: string | Bytes | { file: string }
}
export interface Addresses {
  /** `where`: the application's windows, or one guest session. */
  serve(scheme: string, where: 'windows' | Session, answer: (request: AddressRequest) => Promise<AddressReply>): void
  /** The form a page can use everywhere (frames, fetch, pictures) for an address such as zv-file://<id>. */
  forPage(address: string): string
}

// ── documents rendered out of sight ──────────────────────────────────────────
export interface RenderOptions {
  size?: Size
  transparent?: boolean
}
export interface PdfOptions {
  background: boolean
  landscape?: boolean
  preferPageRule?: boolean
  /** Inches, or a paper name. */
  paper?: 'A4' | 'Letter' | Size
  margins?: { top?: number; right?: number; bottom?: number; left?: number }
}
export interface Renderer {
  /** The page is destroyed in every case, also when `use` fails. */
  withPage<T>(html: string, options: RenderOptions, use: (page: RenderPage) => Promise<T>): Promise<T>
  /** Opens the system print dialog; "shown" in another program, which has one. */
  print(
    pdf: Bytes,
    job: { title: string; landscape: boolean; paper?: string },
  ): Promise<'printed' | 'shown' | 'cancelled' | { failed: string }>
  /** A signed-out, muted visit that grants nothing, downloads nothing and leaves nothing behind. */
  visit<T>(options: { size: Size; userAgent: string; frameReferrer?: string }, use: (page: VisitPage) => Promise<T>): Promise<T>
}
export interface RenderPage {
  run<T>(script: string): Promise<T>
  pdf(options: PdfOptions): Promise<Bytes>
  /** What the window shows, or that much of the page, also beyond the window. */
  png(size?: Size): Promise<{ png: Bytes } & Size>
}
export interface SiteReply {
  frame: 'main' | 'child'
  address: string
  status: number
  headers: Readonly<Record<string, readonly string[]>>
}
export interface VisitPage extends RenderPage {
  load(address: string, stop?: AbortSignal): Promise<Answer>
  title(frame: 'main' | 'child'): Promise<string>
  onReply(run: (reply: SiteReply) => void): Remove
  onConsole(run: (text: string) => void): Remove
}

// ── the system around the application ────────────────────────────────────────
export interface FileFilter {
  name: string
  extensions: readonly string[]
}
export interface PickOptions {
  title: string
  message?: string
  startAt?: string
  filters?: readonly FileFilter[]
  over?: AppWindow | null
}
export interface Dialogs {
  /** An empty list when cancelled. */
  pick(what: 'file' | 'files' | 'folder', options: PickOptions): Promise<readonly string[]>
  saveAs(options: PickOptions): Promise<string | null>
  /** The index of the chosen button; `cancel` when dismissed. */
  ask(question: {
    title: string
    text: string
    detail?: string
    /** Foreign words on whose every letter the answer rests: only when their end has been on the screen can one agree. */
    mustRead?: string
    warning?: boolean
    buttons: readonly string[]
    normal: number
    cancel: number
    over?: AppWindow | null
    /** Whose site wants to know: it waits while its user writes elsewhere. */
    asker?: Guest | null
  }): Promise<number>
}
export interface ClipboardForm {
  type: string
  bytes: Bytes
}
export interface Clipboard {
  /** Every form under the system's own name for it. */
  forms(): Promise<readonly string[]>
  read(type: string, most: number): Promise<Bytes | null>
  /** All forms as one item. */
  write(forms: readonly ClipboardForm[]): Promise<void>
}
export interface Secrets {
  available(): Promise<boolean>
  /** Both reject when unavailable: callers never fall back to plain text. */
  seal(text: string): Promise<Bytes>
  open(sealed: Bytes): Promise<string>
}
export interface System {
  openAddress(address: string): Promise<Answer>
  openPath(path: string): Promise<Answer>
  reveal(path: string): Promise<boolean>
  /** The word counts as right from now on. */
  learnWord(word: string): Promise<void>
  /** A picture comes however long it takes: who only shows it may stop waiting. */
  thumbnail(path: string, size: number): Promise<Bytes | null>
  canNotify(): boolean
  notify(title: string, body: string, clicked: () => void): void
  microphone(ask: boolean): Promise<'granted' | 'denied' | 'unknown'>
  /** What this computer plays stands among the microphones until it is withdrawn; false where that cannot be. */
  offerSound(): Promise<boolean>
  withdrawSound(): Promise<void>
}
export interface Pictures {
  /** null when the bytes are no readable picture. */
  measure(bytes: Bytes): Promise<Size | null>
  convert(bytes: Bytes, to: { size?: Size; format: 'png' | 'jpeg'; quality?: number }): Promise<Bytes | null>
}
export interface ProcessUse {
  pid: number
  type: string
  name: string
  cpuPercent: number
  memoryKB: number
}
export interface Workers {
  start(script: string, name: string): Worker
  usage(): Promise<readonly ProcessUse[]>
}
export interface Worker {
  post(message: unknown): void
  onMessage(run: (message: unknown) => void): Remove
  onOutput(run: (text: string, error: boolean) => void): Remove
  /** `signal`: by which the system ended it, as when memory runs out; then there is no code. */
  onExit(run: (code: number | null, signal?: string | null) => void): Remove
  stop(): void
}

// ── the running platform ─────────────────────────────────────────────────────
let running: Platform | null = null
/** Set once by the start, or by a test with its stand-in. */
export function setPlatform(platform: Platform | null): void {
  running = platform
}
export function platform(): Platform {
  if (!running) throw new Error('The platform has not been started.')
  return running
}
