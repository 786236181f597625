// Codes sent by e-mail: six digits, for 15 minutes and five tries.
import { perService } from '../context.ts'
import { isSame, newCode } from '../secrets.ts'

export type Purpose = 'verify' | 'close' | 'restore'
const SUBJECTS: Record<Purpose, string> = {
  verify: 'Your OmbrixDesk code',
  close: 'Your code to close your OmbrixDesk account',
  restore: 'Your code to restore your OmbrixDesk account',
}
const WHY: Record<Purpose, string> = {
  verify: 'Enter it in OmbrixDesk to confirm this email address.',
  close: 'Enter it in OmbrixDesk to close your account. If that was not you, give it to nobody and tell whoever runs the service.',
  restore: 'Enter it in OmbrixDesk to restore your closed account.',
}
const LASTS = 15 * 60_000

export const codesOf = perService(({ query, secrets, mail, limits }) => {
  const hashOf = (account: string, purpose: Purpose, code: string) => secrets.sign(`${account} ${purpose} ${code.trim()}`)
  return {
    /** Rejects when the mail server did not take it. */
    async send(account: string, email: string, purpose: Purpose): Promise<void> {
      const code = newCode()
      await query(
        `insert into codes values ($1, $2, $3, 5, $4)
         on conflict (account, purpose) do update set hash = excluded.hash, tries_left = 5, ends_at = excluded.ends_at`,
        [account, purpose, hashOf(account, purpose, code), Date.now() + LASTS],
      )
      const text = `Your code is ${code}\n\n${WHY[purpose]} It works for 15 minutes.`
      await mail.send({ to: email, subject: SUBJECTS[purpose], text })
    },
    /** Not used up while the same request may come again, with an authenticator's code besides. */
    async isRight(account: string, purpose: Purpose, code: string): Promise<boolean> {
      // Each new code gives new tries, and in the long run somebody would guess one.
      const who = `${account} ${purpose}`
      await limits.attempt('codesOfDay', who)
      // The try is counted before the code is compared, or many sent at once would all be looked at.
      const [kept] = await query<{ hash: string }>(
        `update codes set tries_left = tries_left - 1
         where account = $1 and purpose = $2 and tries_left > 0 and ends_at > $3 returning hash`,
        [account, purpose, Date.now()],
      )
      const isRight = !!kept && isSame(kept.hash, hashOf(account, purpose, code))
      if (isRight) await limits.forgive('codesOfDay', who)
      return isRight
    },
    forget: async (account: string, purpose: Purpose) =>
      void (await query('delete from codes where account = $1 and purpose = $2', [account, purpose])),
  }
})
