// A letter that came with another one: forwarded as a whole, or returned by a mail server.
import { useEffect, useState } from 'react'
import type { AttachmentChoice, MailMessage } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { fullMailDate } from '../dates.ts'
import { saveAttachment, useAttachedLetter } from './attachments.ts'
import { LinkedText } from './LinkedText.tsx'
import styles from './modal.module.css'

export default function AttachedLetter() {
  const file = useAttachedLetter((state) => state.file)
  return file && <Letter key={`${file.uid} ${file.index} ${file.filename}`} file={file} />
}

function Letter({ file }: { file: AttachmentChoice }) {
  const [found, setFound] = useState<{ message: MailMessage } | { error: string } | null>(null)
  useEffect(() => {
    let isHere = true
    api.mail
      .readLetter(file)
      .catch((error: unknown) => ({ ok: false as const, error: error instanceof Error ? error.message : String(error) }))
      .then((answer) => isHere && setFound(answer))
    return () => {
      isHere = false
    }
  }, [file])
  const message = found && 'message' in found ? found.message : null
  const close = () => useAttachedLetter.setState({ file: null })
  return (
    <Dialog
      title={message?.subject ?? (found ? file.filename : 'Opening…')}
      width={640}
      testId="attached-letter"
      onClose={close}
      actions={
        <>
          <Button icon="download" onClick={() => void saveAttachment(file)}>
            Save
          </Button>
          <Button tone="primary" onClick={close}>
            Close
          </Button>
        </>
      }
    >
      {found && 'error' in found && (
        <p role="alert">
          Couldn’t open this message
          <br />
          {found.error}
        </p>
      )}
      {message && (
        <div className={styles.letter}>
          <p className={styles.from}>
            {message.fromName && message.fromName !== message.fromAddress && `${message.fromName} · `}
            {message.fromAddress} · {fullMailDate(message.date)}
            {message.to && ` · to ${message.to}`}
          </p>
          <div className={styles.text}>
            {message.text.trim() ? <LinkedText text={message.text.trim()} /> : '(This message has no plain-text part.)'}
          </div>
          {message.attachments.length > 0 && (
            <p className={styles.from}>With it came: {message.attachments.map(({ filename }) => filename).join(', ')}</p>
          )}
        </div>
      )}
    </Dialog>
  )
}
