// After signing up: the code from the mail proves that the address is one's own.
import { useState } from 'react'
import { resendVerificationCode, verifyEmail } from '../lib/cloud/account.ts'
import { Button } from '../lib/kit/Button.tsx'
import { Dialog } from '../lib/kit/Dialog.tsx'
import { showNotice } from '../lib/notice/notices.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useCapabilitiesStore } from '../lib/stores/capabilities.ts'
import styles from './Account.module.css'
import { CodeField } from './CodeField.tsx'
import { ABOVE_ASKING, useVerifyStore } from './verifyStore.ts'

export default function VerifyDialog() {
  const close = useVerifyStore((state) => state.close)
  const { sessionToken, account, recheck } = useAccountStore()
  const [code, setCode] = useState('')
  const [error, setError] = useState<string | null>(null)
  const [note, setNote] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  if (!sessionToken || !account) return null

  const run = async (work: () => Promise<void>) => {
    if (isBusy) return
    setBusy(true)
    setError(null)
    setNote(null)
    await work().finally(() => setBusy(false))
  }
  const verify = (whole: string) =>
    run(async () => {
      const answer = await verifyEmail(sessionToken, whole)
      if (!answer.ok) return setError(answer.error)
      close()
      showNotice({ text: 'Thanks. Your email is verified.', icon: 'check_circle' }, 5000)
      await Promise.all([recheck(), useCapabilitiesStore.getState().refresh()])
    })
  const sendAgain = () =>
    run(async () => {
      const answer = await resendVerificationCode(sessionToken)
      if (!answer.ok) return setError(answer.error)
      setCode('')
      setNote(`A new code is on its way to ${account.email}.`)
    })
  return (
    <Dialog
      title="Verify your email"
      z={ABOVE_ASKING}
      onClose={close}
      closeOnBackdrop={false}
      testId="verify-email"
      actions={
        <>
          <Button tone="plain" className={styles.left} disabled={isBusy} onClick={() => void sendAgain()}>
            Send a new code
          </Button>
          <Button onClick={close}>Later</Button>
          <Button tone="primary" disabled={isBusy || code.length < 6} onClick={() => void verify(code)}>
            Verify
          </Button>
        </>
      }
    >
      We sent a 6-digit code to {account.email}. Enter it here. What others share with this address reaches you once it is confirmed.
      <div className={styles.code}>
        <CodeField value={code} onChange={setCode} onFull={(whole) => void verify(whole)} error={error} hint={note} autoFocus />
      </div>
    </Dialog>
  )
}
