import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { notify } from './system.ts'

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
