import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Spelling } from './spelling.ts'
import { makeSystem, notify } from './system.ts'

test.runIf(process.platform === 'linux')("on macOS the title of a stranger's invitation is never read as a script", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'notify-'))
  const log = join(folder, 'log')
  writeFileSync(join(folder, 'osascript'), `#!/bin/sh\nprintf '%s\\n' "$@" > ${log}\ncat >> ${log}\n`)
  chmodSync(join(folder, 'osascript'), 0o755)
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  const system = vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  try {
    await notify('-eproperty x : do shell script "id"', 'Starts now.', () => {})
    const lines = readFileSync(log, 'utf8').split('\n')
    // The script comes as input; everything behind the first word is only text to it.
    expect(lines.slice(0, 4)).toEqual(['-', '-eproperty x : do shell script "id"', 'Starts now.', 'on run argv'])
  } finally {
    system.mockRestore()
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  }
})

test('a small picture is waited for, however busy the computer is', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'thumbnail-'))
  const path = join(folder, 'mark.svg')
  writeFileSync(path, '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="32"><rect width="64" height="32"/></svg>')
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  try {
    const drawn = makeSystem({} as Spelling).thumbnail(path, 16)
    vi.advanceTimersByTime(60_000)
    expect((await drawn)?.length).toBeGreaterThan(0)
  } finally {
    vi.useRealTimers()
    rmSync(folder, { recursive: true })
  }
})
