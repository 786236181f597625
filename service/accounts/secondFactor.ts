// Codes from an authenticator (time-based, six digits, every 30 seconds) and recovery codes for when it is lost.
import { createHmac, randomBytes } from 'node:crypto'
import { perService } from '../context.ts'
import { Refusal } from '../rights.ts'
import { isSame } from '../secrets.ts'

const STEP = 30_000
const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'
const RECOVERY_CODES = 10

export function toBase32(bytes: Uint8Array): string {
  let bits = ''
  for (const byte of bytes) bits += byte.toString(2).padStart(8, '0')
  return (bits.match(/.{1,5}/g) ?? []).map((five) => LETTERS[Number.parseInt(five.padEnd(5, '0'), 2)]).join('')
}
export function fromBase32(text: string): Buffer {
  let bits = ''
  for (const letter of text.toUpperCase()) bits += LETTERS.indexOf(letter).toString(2).padStart(5, '0')
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((eight) => Number.parseInt(eight, 2)))
}
export function timeCode(secret: string, step: number): string {
  const counter = Buffer.alloc(8)
  counter.writeBigUInt64BE(BigInt(step))
  const hash = createHmac('sha1', fromBase32(secret)).update(counter).digest()
  const at = (hash.at(-1) ?? 0) & 15
  return String((hash.readUInt32BE(at) & 0x7fffffff) % 1_000_000).padStart(6, '0')
}
/** The step whose code this is; clocks may be half a minute apart. */
function stepOf(secret: string, code: string): number | null {
  const now = Math.floor(Date.now() / STEP)
  return [now, now - 1, now + 1].find((step) => isSame(timeCode(secret, step), code)) ?? null
}
const withoutGaps = (code: string) => code.replace(/[\s-]/g, '').toLowerCase()

export const secondFactorOf = perService(({ query, secrets, database }) => {
  const hashOf = (account: string, code: string) => secrets.sign(`recovery ${account} ${withoutGaps(code)}`)
  async function sealedOf(account: string) {
    const [row] = await query<{ totp: string | null; pending: string | null }>(
      'select totp, totp_pending as pending from accounts where id = $1',
      [account],
    )
    return row ?? { totp: null, pending: null }
  }
  async function isRight(account: string, code: string): Promise<boolean> {
    const { totp } = await sealedOf(account)
    if (!totp) return true
    const step = stepOf(secrets.open(totp), withoutGaps(code))
    // Each code serves once: whoever looked over a shoulder has nothing.
    if (step)
      return (await query('update accounts set totp_step = $2 where id = $1 and totp_step < $2 returning 1', [account, step])).length > 0
    return (
      (await query('delete from recovery_codes where account = $1 and hash = $2 returning 1', [account, hashOf(account, code)])).length > 0
    )
  }
  return {
    isRight,
    async state(account: string) {
      const { totp, pending } = await sealedOf(account)
      return { enabled: !!totp, pending: !totp && !!pending }
    },
    async setUp(account: string, email: string) {
      const secret = toBase32(randomBytes(20))
      const changed = await query('update accounts set totp_pending = $2 where id = $1 and totp is null returning 1', [
        account,
        secrets.seal(secret),
      ])
      if (!changed.length) throw new Refusal(409, 'Two-factor authentication is on already.')
      return { secret, otpauthUrl: `otpauth://totp/${encodeURIComponent(`OmbrixDesk:${email}`)}?secret=${secret}&issuer=OmbrixDesk` }
    },
    async enable(account: string, code: string): Promise<string[]> {
      const { pending } = await sealedOf(account)
      const step = pending && stepOf(secrets.open(pending), withoutGaps(code))
      if (!step) throw new Refusal(400, 'That code is not valid.')
      const codes = Array.from({ length: RECOVERY_CODES }, () =>
        toBase32(randomBytes(5))
          .toLowerCase()
          .replace(/^(.{4})/, '$1-'),
      )
      await database.transaction(async (within) => {
        await within('update accounts set totp = totp_pending, totp_pending = null, totp_step = $2 where id = $1', [account, step])
        await within('delete from recovery_codes where account = $1', [account])
        await within('insert into recovery_codes select $1, unnest($2::text[])', [account, codes.map((one) => hashOf(account, one))])
      })
      return codes
    },
    async disable(account: string, code: string): Promise<void> {
      if (!(await isRight(account, code))) throw new Refusal(400, 'That code is not valid.')
      await query('update accounts set totp = null, totp_pending = null, totp_step = 0 where id = $1', [account])
      await query('delete from recovery_codes where account = $1', [account])
    },
  }
})
