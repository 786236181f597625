// Six digits that change every half minute, as sites ask for them after the password.

const PERIOD = 30
const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'

/** As it is kept: people paste it in groups, in lower case, or padded. */
export const cleanCodeSecret = (text: string) => text.replace(/[\s=-]/g, '').toUpperCase()
export const isCodeSecret = (text: string) => /^[A-Z2-7]{16,}$/.test(cleanCodeSecret(text))

function decodeBase32(text: string): Uint8Array<ArrayBuffer> | null {
  const signs = cleanCodeSecret(text)
  const bytes = new Uint8Array(Math.floor((signs.length * 5) / 8))
  let [bits, held, at] = [0, 0, 0]
  for (const sign of signs) {
    const value = ALPHABET.indexOf(sign)
    if (value < 0) return null
    bits = ((bits << 5) | value) & 0xfff
    held += 5
    if (held >= 8) {
      held -= 8
      bytes[at++] = bits >> held
    }
  }
  return bytes.length ? bytes : null
}

export const secondsLeft = (now: number) => PERIOD - (Math.floor(now / 1000) % PERIOD)

/** null when the secret is none. */
export async function oneTimeCode(secret: string, now: number): Promise<string | null> {
  const raw = decodeBase32(secret)
  if (!raw) return null
  const counter = new DataView(new ArrayBuffer(8))
  counter.setBigUint64(0, BigInt(Math.floor(now / 1000 / PERIOD)))
  try {
    const key = await crypto.subtle.importKey('raw', raw, { name: 'HMAC', hash: 'SHA-1' }, false, ['sign'])
    const digest = new DataView(await crypto.subtle.sign('HMAC', key, counter))
    const offset = digest.getUint8(digest.byteLength - 1) & 15
    return String((digest.getUint32(offset) & 0x7fffffff) % 1_000_000).padStart(6, '0')
  } catch {
    return null
  }
}
