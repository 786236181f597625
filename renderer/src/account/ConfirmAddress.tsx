// What others share with an address reaches its account only once the address is confirmed.
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { useAccountStore } from '../lib/stores/account.ts'
import styles from './Account.module.css'
import { askToVerify } from './verifyStore.ts'

export function ConfirmAddress() {
  const account = useAccountStore((state) => state.account)
  if (account?.emailVerified !== false) return null
  return (
    <div role="status" className={styles.confirm} data-testid="confirm-address">
      <SymbolIcon name="mark_email_unread" size={18} />
      <span>What others have shared with {account.email} waits until you confirm that this address is yours.</span>
      <Button small onClick={askToVerify}>
        Confirm address
      </Button>
    </div>
  )
}
