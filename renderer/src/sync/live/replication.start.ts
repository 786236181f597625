// Edits travel one by one exactly while an account is known.
import { useAccountStore } from '../../lib/stores/account.ts'
import { Replication } from './replication.ts'

export function startOpReplication(): () => void {
  let accountId: string | null = null
  let running: Replication | null = null
  const follow = () => {
    const { sessionToken, account } = useAccountStore.getState()
    const next = sessionToken ? (account?.id ?? null) : null
    if (next === accountId) return
    accountId = next
    running?.end()
    running = next ? new Replication(next) : null
  }
  follow()
  const forget = useAccountStore.subscribe(follow)
  return () => {
    forget()
    running?.end()
  }
}
