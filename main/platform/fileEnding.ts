// The ending of a file that is saved under a name somebody typed. The desktop's own dialogs leave it out, and then no program knows the file.
import { access } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import type { PickOptions } from './contract.ts'

/** "Version 1.2" and "Mr. Smith" have none. */
const ENDING = /\.[a-z\d]*[a-z][a-z\d-]*$/i

/** Never that of a file which is there: nobody was asked whether it may be replaced. */
export async function withEnding(path: string, { filters = [], startAt = '' }: Pick<PickOptions, 'filters' | 'startAt'>): Promise<string> {
  const wanted = filters.flatMap(({ extensions }) => extensions).map((extension) => `.${extension}`)
  const [ending = extname(startAt)] = wanted
  const name = basename(path).toLowerCase()
  const hasOne = wanted.length ? wanted.some((one) => name.endsWith(one.toLowerCase())) : ENDING.test(name)
  if (hasOne || !ENDING.test(ending)) return path
  for (let count = 1; ; count++) {
    const whole = `${path}${count > 1 ? ` (${count})` : ''}${ending}`
    const isTaken = await access(whole).then(
      () => true,
      () => false,
    )
    if (!isTaken) return whole
  }
}
