// How home looked when it last stood still, without the user's words. The window shows it from its first frame on, until home itself
// is there: the page's code takes a third of a second to draw the same.
import { readFileSync } from 'node:fs'
import { rename, rm, writeFile } from 'node:fs/promises'
import { isDeepStrictEqual } from 'node:util'
import { type OpeningFacts, settingsOfLook } from '../../shared/openingPicture.ts'
import type { AppWindow } from './contract.ts'
import type { Link } from './link.ts'
import type { OpenWindow } from './openWindow.ts'

export interface OpeningPicture {
  /** Leaves the page as it is when home would look otherwise by now. */
  putInto(page: string, stored: ReadonlyMap<string, string>): string
}

const isFact = (value: unknown) => Number.isFinite(value) && Number(value) > 0

export function keepOpeningPicture(file: string, link: Link, windows: () => readonly OpenWindow[]): OpeningPicture {
  const pageOf = (window: AppWindow) => windows().find(({ id }) => id === window.id)?.page
  link.serveOwn('opening.take', async ({ window }) => {
    const taken = await pageOf(window)?.send('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true })
    return taken ? Buffer.from(taken.data, 'base64') : null
  })
  link.serveOwn('opening.keep', async (_caller, [bytes, facts]) => {
    await writeFile(
      `${file}.new`,
      JSON.stringify({ ...(facts as OpeningFacts), data: Buffer.from(bytes as Uint8Array).toString('base64') }),
      {
        mode: 0o600,
      },
    )
    await rename(`${file}.new`, file)
  })
  return {
    putInto(page, stored) {
      try {
        const { width, height, density, dark, settings, data } = JSON.parse(readFileSync(file, 'utf8')) as OpeningFacts & { data: string }
        if (!isDeepStrictEqual(settingsOfLook(stored), settings) || ![width, height, density].every(isFact) || !/^[\w+/=]+$/.test(data))
          return page
        const where = `(width: ${width}px) and (height: ${height}px) and (resolution: ${density}dppx)`
        const scheme = `(forced-colors: none) and (prefers-color-scheme: ${dark ? 'dark' : 'light'})`
        // It comes a frame after the first one, which would otherwise wait until the picture is unpacked.
        const picture = `<style>
            #opening { display: none }
            @media ${where} and ${scheme} { #opening { display: block; visibility: hidden; animation: opening 1ms 1ms forwards } }
            @keyframes opening { to { visibility: visible } }
          </style>
          <img id="opening" alt="" decoding="async" width="${width}" height="${height}" elementtiming="opening" src="data:image/webp;base64,${data}">`
        return page.replace('</body>', (end) => picture + end)
      } catch {
        // None yet, or a damaged one: the window opens with its bar alone.
        void rm(file, { force: true })
        return page
      }
    },
  }
}
