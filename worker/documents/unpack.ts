// Archives from elsewhere, which may claim or unpack to anything.
import { unzipSync } from 'fflate'

export const TOO_LARGE = 'it is too large when unpacked'
const MOST_UNPACKED = 256 * 1024 * 1024

export function unpack(bytes: Uint8Array, wanted: (name: string) => boolean): Record<string, Uint8Array> {
  let total = 0
  return unzipSync(bytes, {
    filter({ name, originalSize }) {
      if (!wanted(name)) return false
      total += originalSize
      if (total > MOST_UNPACKED) throw new Error(TOO_LARGE)
      return true
    },
  })
}

const LOCKED = 'it is protected with a password. Remove the password first'
const OLD = 'it is a file of an older kind. Save it in the newer form first'

export const isOle = ([first, second, third, fourth]: Uint8Array): boolean =>
  first === 0xd0 && second === 0xcf && third === 0x11 && fourth === 0xe0
/** Protected files are no archives. */
export const isProtected = (bytes: Uint8Array): boolean => Buffer.from(bytes).includes(Buffer.from('EncryptedPackage', 'utf16le'))

export function refuseOle(bytes: Uint8Array): void {
  if (isOle(bytes)) throw new Error(isProtected(bytes) ? LOCKED : OLD)
}
