// The platform layer over a page that holds nothing but the platform's own scripts, straight from their sources.
import { join } from 'node:path'
import { createServer } from 'vite'
import type { Platform } from '../main/platform/contract.ts'
import { createPlatform } from '../main/platform/index.ts'
import type { OpenWindow } from '../main/platform/openWindow.ts'

export interface Running extends Platform {
  window: OpenWindow
  inPage<T>(script: string): Promise<T>
  /** Quits as the user would; the folder can be started again. */
  end(): Promise<void>
}

/** Serves the page; gives the way to end that. */
export async function servePlatformPage(folder: string): Promise<() => Promise<void>> {
  // Benchmarks are built into another folder before they run.
  const root = process.cwd()
  const sources = await createServer({
    configFile: false,
    root: join(root, 'e2e/page'),
    cacheDir: join(folder, 'vite'),
    logLevel: 'error',
    server: { host: '127.0.0.1', port: 0, hmr: false, fs: { allow: [root] } },
  })
  await sources.listen()
  process.env.OMBRIX_PAGE = sources.resolvedUrls?.local[0]
  process.env.OMBRIX_HEADLESS = '1'
  return () => sources.close()
}

export async function startPlatform(folder: string): Promise<Running> {
  let ended = () => {}
  const end = new Promise<void>((done) => {
    ended = done
  })
  const platform = createPlatform({ page: '', version: '1', packaged: false, resourcesFolder: folder, exit: ended })
  platform.bridge.serve('echo', (_caller, args) => args)
  await platform.life.begin({ name: 'Test', dataFolder: folder, systemId: 'test', schemes: [] })
  await platform.life.ready()
  const size = { width: 1440, height: 900 }
  const opened = await platform.windows.open({ size, smallest: size, title: 'Test', background: '#f1f2f4', address: '/' })
  await new Promise<void>((done, fail) => {
    opened.on('ready', done)
    setTimeout(() => fail(new Error('The page did not come up.')), 60_000).unref()
  })
  const window = opened as OpenWindow
  return Object.assign(platform, {
    window,
    async inPage<T>(expression: string) {
      const { result, exceptionDetails } = await window.page.send('Runtime.evaluate', {
        expression,
        awaitPromise: true,
        returnByValue: true,
        userGesture: true,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value as T
    },
    end: () => {
      platform.life.quit()
      return end
    },
  })
}
