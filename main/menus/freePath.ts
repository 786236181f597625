// Names for files that the application puts into the user's folders.
import { existsSync } from 'node:fs'
import { join, parse } from 'node:path'

/** A name that every system accepts and that no file of the folder has yet: "picture (2).png". */
export function freePath(folder: string, wanted: string): string {
  const allowed = [...wanted].map((sign) => (sign < ' ' || '<>:"/\\|?*'.includes(sign) ? '_' : sign)).join('')
  const safe = allowed.replace(/^\.+|[. ]+$/g, '').slice(-150) || 'download'
  const { name, ext } = parse(safe)
  for (let k = 1; ; k++) {
    const path = join(folder, k === 1 ? safe : `${name} (${k})${ext}`)
    if (!existsSync(path)) return path
  }
}
