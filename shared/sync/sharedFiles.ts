// Files that stand on a shared desk or in a shared document: which of them travel, and what the service tells of each.
import { MAX_SYNCED_FILE_BYTES } from '../records/file.ts'

/** Opening one starts it. */
export const PROGRAM =
  /^\.(?:exe|msi|bat|cmd|com|scr|pif|ps1|vbs|vbe|jse?|wsf|hta|jar|lnk|url|reg|app|command|tool|sh|bash|zsh|run|bin|appimage|desktop|pyw?|pl|rb|deb|rpm|pkg|mpkg|dmg|terminal|workflow|scpt|applescript|msc|cpl|inf|wsh?|vb|psm1|xll|jnlp|msix|appx|application|chm|flatpakref)$/
const WEB_PAGE = /^\.(?:x?html?|shtml|xht|mht|mhtml)$/

/** Larger files go up and down in several pieces, and go on where the line was cut. */
export const PIECE_BYTES = 2 ** 20

export interface SharedFile {
  id: string
  name: string
  /** With its leading dot, or empty. */
  ext: string
  mime: string
  size: number
  /** The others only hear of it: too large, a program or a web page. */
  stays: boolean
}

export function staysWithOwner({ name, ext, size }: Pick<SharedFile, 'name' | 'ext' | 'size'>): boolean {
  const endings = [ext, /\.\w+$/.exec(name.trim())?.[0] ?? ''].map((ending) => ending.toLowerCase())
  return size > MAX_SYNCED_FILE_BYTES || endings.some((ending) => PROGRAM.test(ending) || WEB_PAGE.test(ending))
}
