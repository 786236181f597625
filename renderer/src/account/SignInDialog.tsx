// The sign-in form over the work, for whoever asks for it. It closes by itself when somebody is signed in.
import { useEffect } from 'react'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { ModalDialog } from '../lib/kit/ModalDialog.tsx'
import { useAccountStore } from '../lib/stores/account.ts'
import { useSignInPromptStore } from '../lib/stores/signInPrompt.ts'
import styles from './Account.module.css'
import { SignInForm } from './SignInForm.tsx'
import { ABOVE_ASKING } from './verifyStore.ts'

export default function SignInDialog() {
  const { close } = useSignInPromptStore()
  const isSignedIn = useAccountStore((state) => state.sessionToken !== null)
  useEffect(() => {
    if (isSignedIn) close()
  }, [isSignedIn, close])
  return (
    <ModalDialog onClose={close} label="Sign in" z={ABOVE_ASKING} closeOnBackdrop={false} onlyFields testId="sign-in-dialog">
      <div className={styles.dialog}>
        <SignInForm />
        <IconButton icon="close" label="Close" className={styles.close} onClick={close} />
      </div>
    </ModalDialog>
  )
}
