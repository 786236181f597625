import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { offerSound, withdrawSound } from './systemSound.ts'

test.runIf(process.platform === 'linux')(
  "the computer's sound is offered once, without what a crash left behind, and withdrawn",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'sound-'))
    const { PATH } = process.env
    const log = join(folder, 'log')
    const answers = `case "$1" in list) printf '7\\tmodule-remap-source\\tsource_name=ombrix_system\\n';; load-module) echo 12;; esac`
    writeFileSync(join(folder, 'pactl'), `#!/bin/sh\necho "$@" >> ${log}\n${answers}\n`)
    chmodSync(join(folder, 'pactl'), 0o755)
    process.env.PATH = `${folder}:${PATH}`
    try {
      expect([await offerSound(), await offerSound()]).toEqual([true, true])
      await withdrawSound()
      await withdrawSound()
      expect(readFileSync(log, 'utf8').trim().split('\n')).toEqual([
        'list short modules',
        'unload-module 7',
        expect.stringContaining('load-module module-remap-source master=@DEFAULT_MONITOR@ source_name=ombrix_system'),
        'unload-module 12',
      ])
    } finally {
      process.env.PATH = PATH
      rmSync(folder, { recursive: true })
    }
  },
)
