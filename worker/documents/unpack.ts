// Archives from elsewhere, which may claim or unpack to anything.
import { unzipSync } from 'fflate'

const MOST_UNPACKED = 256 * 1024 * 1024

export function unpack(bytes: Uint8Array, wanted: (name: string) => boolean): Record<string, Uint8Array> {
  let total = 0
  return unzipSync(bytes, {
    filter({ name, originalSize }) {
      if (!wanted(name)) return false
      total += originalSize
      if (total > MOST_UNPACKED) throw new Error('it is too large when unpacked')
      return true
    },
  })
}

const LOCKED = 'it is protected with a password. Remove the password first'
const OLD = 'it is a file of an older kind. Save it in the newer form first'

/** Protected files are no archives. */
export function refuseOle(bytes: Uint8Array): void {
  if (bytes[0] !== 0xd0 || bytes[1] !== 0xcf || bytes[2] !== 0x11 || bytes[3] !== 0xe0) return
  throw new Error(Buffer.from(bytes).includes(Buffer.from('EncryptedPackage', 'utf16le')) ? LOCKED : OLD)
}
