// The platform layer put together. The entry point does:
//
//   const platform = createPlatform({ page, version, packaged, resourcesFolder })
//   setPlatform(platform)
//   if ((await platform.life.begin({ name, dataFolder, systemId, schemes })) === 'second') process.exit(0)
//   … open the database, guard and serve the calls: the browser starts meanwhile …
//   await platform.life.ready()
//   await platform.windows.open({ size, smallest, title, background, address: '/' })
//
// `page` is the folder of the built page (out/…/renderer); the environment may name a development server in its place.
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { keepAddresses } from './addresses.ts'
import { askAlone } from './askAlone.ts'
import { type Browser, formerBrowserGone, startBrowser } from './browser.ts'
import { makeClipboard } from './clipboard.ts'
import type { Platform } from './contract.ts'
import { keepCookieCopies } from './cookieCopies.ts'
import { makeDialogs } from './dialogs.ts'
import { serveFileHandles } from './fileHandles.ts'
import { dressPage } from './firstLook.ts'
import { GuestKeeper } from './guests.ts'
import { keepHangNote } from './hangNote.ts'
import { describeHost } from './host.ts'
import { keepLife } from './life.ts'
import { makeLink } from './link.ts'
import { claimSchemes } from './linkSchemes.ts'
import { keepOpeningPicture } from './openingPicture.ts'
import { pictures } from './pictures.ts'
import { keepRenderer } from './renderer.ts'
import { makeSecrets } from './secrets.ts'
import { type PageServer, pageHost, portOf, servePage, takePort } from './server.ts'
import { makeSpelling } from './spelling.ts'
import { mirrorStorage, type StorageMirror } from './storageMirror.ts'
import { makeSystem, notify } from './system.ts'
import { serveManifest, settlePermissions } from './webApp.ts'
import { WindowKeeper } from './windows.ts'
import { keepWorkers } from './workers.ts'

export interface PlatformOptions {
  page: string
  version: string
  packaged: boolean
  resourcesFolder: string
  /** For tests, whose process goes on. */
  exit?: (code: number) => void
}

export function createPlatform(options: PlatformOptions): Platform {
  const headless = process.env.OMBRIX_HEADLESS === '1'
  const link = makeLink()
  let server: PageServer | null = null
  let browser: Browser | null = null
  let windows: WindowKeeper | null = null
  let storage: StorageMirror | null = null
  // Any local program can ask the server, so only the page learns where stored files are.
  const files = `/-/${randomBytes(16).toString('hex')}/`
  const host = describeHost(options)
  const secrets = makeSecrets()
  const addresses = keepAddresses(files)
  const copies = keepCookieCopies(secrets)
  const spelling = makeSpelling()
  const guests = new GuestKeeper({
    link,
    addresses,
    copies,
    spelling,
    windows: () => windows?.all() ?? [],
  })

  const renderer = keepRenderer(addresses)
  const workers = keepWorkers(
    (gone) => life.tellProcessGone(gone),
    () => [browser, renderer.running()].flatMap((one) => (one ? [one.pipe] : [])),
  )

  serveFileHandles(link, () => windows?.all() ?? [])
  link.onOwn('writes', spelling.expectWords)

  const life = keepLife({
    async start(identity) {
      const { dataFolder } = identity
      const folder = join(dataFolder, 'browser')
      const [port] = await Promise.all([takePort(), formerBrowserGone(folder)])
      // Everything else is loaded while it starts.
      browser = startBrowser({
        folder,
        headless,
        hosts: { [`${pageHost}:80`]: `127.0.0.1:${portOf(port)}` },
        features: ['IsolatedWebApps', 'IsolatedWebAppDevMode', 'ControlledFrame'],
        port: process.env.OMBRIX_DEBUG_PORT,
        downloads: () => host.downloadsFolder,
      })
      const mirror = mirrorStorage(join(dataFolder, 'window-storage.json'))
      storage = mirror
      const opening = keepOpeningPicture(join(dataFolder, 'opening-picture.json'), link, () => windows?.all() ?? [])
      server = await servePage({
        page: process.env.OMBRIX_PAGE || options.page,
        port,
        dress: (html) => opening.putInto(dressPage(html, mirror.items()), mirror.items()),
      })
      serveManifest(server)
      await link.listenOn(server)
      addresses.listenOn(server)
      copies.open(join(dataFolder, 'sign-ins'))
      spelling.open(dataFolder)
      renderer.open(join(dataFolder, 'renderer'))
      void claimSchemes(identity).catch((error) => console.error('[links]', error))
      const { ended } = browser
      ended.then((exitCode) => life.tellProcessGone({ kind: 'browser', name: 'window', reason: 'crashed', exitCode }))
      windows = new WindowKeeper({
        browser,
        link,
        storage: mirror,
        headless,
        files,
        addresses,
        focusedGuest: (window) => guests.focusedIn(window),
        spelling,
        hangs: keepHangNote(join(dataFolder, 'window-hangs')),
      })
      windows.onNone(life.tellNoWindows)
    },
    async ready() {
      if (!browser) throw new Error('The application has not begun.')
      const { pipe } = browser
      try {
        const [{ userAgent }] = await Promise.all([
          pipe.send('Browser.getVersion'),
          pipe.send('Target.setDiscoverTargets', { discover: true }),
        ])
        if (userAgent.includes('Headless')) browser.userAgent = userAgent.replace('Headless', '')
      } catch {
        throw new Error(`The browser "${browser.process.spawnfile}" could not be started, so there is no window.`)
      }
      guests.watch(browser)
      // The browser does one thing after the other: they hold before it opens a window.
      void settlePermissions(pipe)
    },
    async flush() {
      await Promise.all((windows?.all() ?? []).map((window) => window.flush(1500)))
      link.stopCalls()
    },
    async end() {
      workers.stopAll()
      await storage?.save()
      const [closed] = await Promise.all([browser?.close(), renderer.close()])
      server?.close()
      // Left open, the copies put back at the next start what the browser had no time to write.
      if (closed !== false) copies.close()
    },
    tell: (why) => {
      const late = new Promise((done) => setTimeout(done, 3000))
      return headless ? Promise.resolve() : Promise.race([notify('OmbrixDesk cannot start', why, () => {}), late])
    },
    exit: options.exit ?? process.exit,
  })
  const started = () => {
    if (!windows) throw new Error('There is no window before the application has started.')
    return windows
  }

  const windowList: Platform['windows'] = {
    open: (wanted) => started().open(wanted),
    all: () => windows?.all() ?? [],
    focused: () => windows?.focused() ?? null,
  }

  return {
    host,
    life,
    bridge: link.bridge,
    guests,
    addresses,
    secrets,
    renderer,
    pictures,
    workers,
    system: makeSystem(spelling),
    windows: windowList,
    clipboard: makeClipboard(() => windows?.all()[0], headless),
    dialogs: makeDialogs({
      link,
      headless,
      windows: windowList.all,
      focused: windowList.focused,
      askAlone: (question) => {
        if (!server) throw new Error('Nobody can be asked before the application has begun.')
        return askAlone(server, windowList, question)
      },
      downloads: () => host.downloadsFolder,
    }),
  }
}
