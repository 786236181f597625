// Sealed copies of the sign-ins that sites keep. The browser writes its cookies now and then and cannot be told to, so what
// was set shortly before a crash is put back from here.
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Cookie, Secrets, Session } from './contract.ts'
import type { Channel } from './pipe.ts'
import { toProtocol } from './session.ts'

export interface CookieCopies {
  open(folder: string): void
  save(session: string, cookies: readonly Cookie[]): Promise<void>
  restore(session: Session, page: Channel): Promise<void>
  close(): void
}

export function keepCookieCopies(secrets: Secrets): CookieCopies {
  const seen = new Set<string>()
  let folder = ''
  let crashed = false
  const running = () => join(folder, 'running')
  const fileOf = (session: string) => join(folder, createHash('sha256').update(session).digest('hex').slice(0, 24))

  return {
    open(given) {
      folder = given
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      try {
        writeFileSync(running(), '', { flag: 'wx' })
      } catch {
        crashed = true
      }
    },
    async save(session, cookies) {
      // Without secure storage there is no copy rather than an open one.
      if (!folder || !(await secrets.available())) return
      const file = fileOf(session)
      await writeFile(`${file}.new`, await secrets.seal(JSON.stringify(cookies)), { mode: 0o600 })
      await rename(`${file}.new`, file)
    },
    async restore(session, page) {
      if (!crashed || !session.kept || seen.has(session.name)) return
      seen.add(session.name)
      try {
        const copied = JSON.parse(await secrets.open(readFileSync(fileOf(session.name)))) as Cookie[]
        const there = new Set(
          (await page.send('Network.getAllCookies')).cookies.map(
            (cookie) => `${cookie.domain.replace(/^\./, '')} ${cookie.path} ${cookie.name}`,
          ),
        )
        const lost = copied.filter(
          (cookie) => !there.has(`${cookie.domain} ${cookie.path} ${cookie.name}`) && (cookie.expires ?? 0) * 1000 > Date.now(),
        )
        for (const cookie of lost) await page.send('Network.setCookie', toProtocol(cookie))
        if (lost.length) console.log(`[session] ${lost.length} sign-in cookies restored after an unexpected end`)
      } catch {
        // No copy, or none that can still be opened: the site asks to sign in again.
      }
    },
    close: () => folder && rmSync(running(), { force: true }),
  }
}
