// The names of the files when every artboard becomes one.
import { existsSync } from 'node:fs'
import type { DrawArtboard } from '../../../shared/draw/doc/types.ts'
import { fileStem } from '../saveFile.ts'

export function perArtboardPaths(path: string, artboards: readonly Pick<DrawArtboard, 'name'>[]): string[] {
  const extension = /\.[^./\\]+$/.exec(path)?.[0] ?? ''
  const stem = extension ? path.slice(0, -extension.length) : path
  const used = new Map<string, number>()
  return artboards.map(({ name }, at) => {
    const otherwise = `Artboard ${at + 1}`
    const own = fileStem(name, otherwise).trim() || otherwise
    const times = (used.get(own.toLowerCase()) ?? 0) + 1
    used.set(own.toLowerCase(), times)
    return `${stem} - ${own}${times > 1 ? ` (${times})` : ''}${extension}`
  })
}
export const alreadyThere = (paths: readonly string[]): string[] => paths.filter((path) => existsSync(path))
