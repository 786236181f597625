// Makes the application the user's program for its own links. macOS takes these only from an application bundle.
import { execFile } from 'node:child_process'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Identity } from './contract.ts'

/** Offered in "Open with"; who has another program for them keeps it. */
const OFFICE_FILES = ['wordprocessingml.document', 'spreadsheetml.sheet', 'presentationml.presentation'].map(
  (kind) => `application/vnd.openxmlformats-officedocument.${kind}`,
)

export async function claimSchemes(
  { name, systemId, schemes }: Identity,
  folder = process.env.XDG_DATA_HOME ?? join(homedir(), '.local/share'),
) {
  const own = process.argv[1]
  if (!schemes.length || !own) return
  const command = [process.execPath, own].map((part) => `"${part.replace(/["\\`$]/g, '\\$&')}"`).join(' ')
  if (process.platform === 'win32') {
    for (const scheme of schemes) {
      const key = `HKCU\\Software\\Classes\\${scheme}`
      await run('reg', ['add', key, '/ve', '/d', `URL:${name}`, '/f'])
      await run('reg', ['add', key, '/v', 'URL Protocol', '/d', '', '/f'])
      await run('reg', ['add', `${key}\\shell\\open\\command`, '/ve', '/d', `"${process.execPath}" "${own}" "%1"`, '/f'])
    }
  }
  if (process.platform !== 'linux') return

  const file = join(folder, 'applications', `${systemId}.desktop`)
  const types = schemes.map((scheme) => `x-scheme-handler/${scheme}`)
  const entry = `[Desktop Entry]\nType=Application\nName=${name}\nExec=${command} %U\nPath=${process.cwd()}\nNoDisplay=true\nMimeType=${[...types, ...OFFICE_FILES].join(';')};\n`
  // Unchanged since the last start: the user may have chosen another program meanwhile.
  if (readText(file) === entry) return
  mkdirSync(join(folder, 'applications'), { recursive: true })
  writeFileSync(file, entry)
  for (const type of types) await run('xdg-mime', ['default', `${systemId}.desktop`, type])
  await run('update-desktop-database', [join(folder, 'applications')])
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

function run(program: string, args: string[]): Promise<void> {
  return new Promise((done) => {
    execFile(program, args, { timeout: 5000 }, () => done())
  })
}
