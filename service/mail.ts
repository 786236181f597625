// Mails of the service. Without a mail server they are printed on the console, and only there.
import type { Settings } from './settings.ts'

export interface Mail {
  to: string
  subject: string
  text: string
}
export function makeMail({ smtpUrl, mailFrom }: Pick<Settings, 'smtpUrl' | 'mailFrom'>) {
  return {
    /** False when there is no mail server; rejects when it did not take the mail. */
    async send({ to, subject, text }: Mail): Promise<boolean> {
      // What people typed stands in these lines, and a line break would begin a new one.
      const mail = { to, subject: subject.replace(/\s+/g, ' '), text }
      if (!smtpUrl) {
        console.log(`\nMail to ${to}: ${mail.subject}\n${text}\n`)
        return false
      }
      const { createTransport } = await import('nodemailer')
      const transport = createTransport(smtpUrl)
      try {
        await transport.sendMail({ from: mailFrom, ...mail })
        return true
      } finally {
        transport.close()
      }
    },
  }
}
export type Mailer = ReturnType<typeof makeMail>
