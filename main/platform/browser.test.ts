import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeOpener } from './browser.ts'

test.skipIf(process.platform === 'win32')('mail links of sites open with the user’s own folders, and nothing else starts', () => {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-opener-'))
  const [opener, programs] = [join(folder, 'xdg-open'), join(folder, 'bin')]
  mkdirSync(programs)
  writeFileSync(join(programs, 'xdg-open'), '#!/bin/sh\necho "$HOME|$XDG_DATA_HOME|$1"\n', { mode: 0o700 })
  writeOpener(opener, { HOME: "/home/o'neill", PATH: `${programs}:/usr/bin:/bin` })
  const open = (address: string) =>
    spawnSync(opener, [address], { encoding: 'utf8', env: { ...process.env, HOME: '/elsewhere', XDG_DATA_HOME: '/elsewhere' } }).stdout
  expect([open('mailto:ada@example.org?subject=a b'), open('ssh://example.org')]).toEqual([
    "/home/o'neill||mailto:ada@example.org?subject=a b\n",
    '',
  ])
  rmSync(folder, { recursive: true })
})
