// Sends a link to one address, and says who has it already.
import { type ReactNode, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { sendLine } from '../../lib/kit/sendLine.ts'
import styles from './ShareDialog.module.css'

interface Props {
  label: string
  /** Answers with what became of it, or null when the user thought better of it; fails with a whole sentence. */
  send: (email: string) => Promise<string | null>
  children?: ReactNode
}

export function MailRow({ label, send, children }: Props) {
  const [email, setEmail] = useState('')
  const [isSending, setSending] = useState(false)
  const [said, setSaid] = useState<{ text: string; isBad?: true } | null>(null)
  const address = email.trim().toLowerCase()
  const go = async () => {
    if (!address.includes('@') || isSending) return
    setSending(true)
    setSaid(null)
    try {
      await sendLine(email, setEmail, async () => {
        const text = await send(address)
        if (text) setSaid({ text })
        return !!text
      })
    } catch (error) {
      setSaid({ text: error instanceof Error ? error.message : String(error), isBad: true })
    } finally {
      setSending(false)
    }
  }
  return (
    <div className={styles.mail}>
      <form
        onSubmit={(event) => {
          event.preventDefault()
          void go()
        }}
      >
        <input
          type="email"
          className="zv-field"
          aria-label={label}
          placeholder="maya@example.org"
          value={email}
          onChange={(event) => setEmail(event.target.value)}
        />
        <Button type="submit" disabled={isSending || !address.includes('@')}>
          {isSending && <SymbolIcon name="progress_activity" size={16} className={styles.turning} />}
          {label}
        </Button>
      </form>
      {said && (
        <p role={said.isBad ? 'alert' : 'status'} className={said.isBad ? styles.bad : styles.note}>
          {said.text}
        </p>
      )}
      {children}
    </div>
  )
}
