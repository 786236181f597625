// The list of checksums that lies beside a model.
import { isObject } from '../../../shared/records/common.ts'

export class ManifestError extends Error {
  override readonly name = 'ManifestError'
}
/** In the order in which they are looked for. */
export const MANIFEST_NAMES = ['manifest.sha256', 'manifest.json', 'model.manifest.json'] as const

const DIGEST = /^[0-9a-f]{64}$/i
const LINE = /^([0-9a-f]{64})\s+\*?(\S.*)$/i
const plainPath = (path: string) => path.replace(/^\.\//, '')

function readJson(text: string, name: string): [string, string][] {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch (error) {
    throw new ManifestError(`${name} is not valid JSON (${error instanceof Error ? error.message : String(error)})`)
  }
  const files = isObject(value) && value.files !== undefined ? value.files : value
  if (!isObject(files)) throw new ManifestError(`${name} has no object of path → sha256`)
  return Object.entries(files).map(([path, digest]) => {
    if (typeof digest !== 'string' || !DIGEST.test(digest)) throw new ManifestError(`${name}: bad sha256 for ${path}`)
    return [path, digest]
  })
}

function readLines(text: string, name: string): [string, string][] {
  const lines = text.split('\n').map((line) => line.trim())
  return lines
    .filter((line) => line && !line.startsWith('#'))
    .map((line) => {
      const [, digest, path] = LINE.exec(line) ?? []
      if (!digest || !path) throw new ManifestError(`${name}: unparseable line "${line.slice(0, 60)}"`)
      return [path, digest]
    })
}

/** Path to digest, in lower case. */
export function parseModelManifest(text: string, name: string): Map<string, string> {
  const entries = name.endsWith('.json') ? readJson(text, name) : readLines(text, name)
  if (!entries.length) throw new ManifestError(`${name} lists no files`)
  return new Map(entries.map(([path, digest]) => [plainPath(path), digest.toLowerCase()]))
}

/** The list can only confirm what the program knows already. */
export function expectedSha(entries: ReadonlyMap<string, string>, file: string, pinned: string): string {
  const listed = entries.get(file)
  if (!listed) throw new ManifestError(`the model manifest does not list ${file}`)
  if (listed !== pinned) {
    throw new ManifestError(`the model manifest's checksum for ${file} is not the one this version of OmbrixDesk expects`)
  }
  return listed
}
