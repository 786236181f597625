// Reminds those who may invite others that a workspace can be shared. Once a month at most.
import { useEffect, useState } from 'react'
import { openSettings } from '../lib/catalogue/settingsSections.ts'
import { Button } from '../lib/kit/Button.tsx'
import { useAccountStore } from '../lib/stores/account.ts'
import { useCapabilitiesStore } from '../lib/stores/capabilities.ts'
import { FloatingCard } from '../lib/view/FloatingCard.tsx'
import styles from './onboarding.module.css'

const SHOWN_AFTER_MS = 20_000
const QUIET_MS = 30 * 24 * 60 * 60_000
const keyOf = (accountId: string) => `zv.invite-nudge.${accountId}`

interface Due {
  emailVerified: boolean
  orgRole: string | null
  dismissedAt: number
  now?: number
}
export const isNudgeDue = ({ emailVerified, orgRole, dismissedAt, now = Date.now() }: Due): boolean =>
  emailVerified && (orgRole === 'owner' || orgRole === 'admin') && now - dismissedAt > QUIET_MS

export function useNudgeDue(): boolean {
  const accountId = useAccountStore((state) => state.account?.id)
  const { emailVerified, orgRole } = useCapabilitiesStore()
  return accountId !== undefined && isNudgeDue({ emailVerified, orgRole, dismissedAt: Number(localStorage.getItem(keyOf(accountId))) || 0 })
}

export default function InviteColleagueNudge() {
  const accountId = useAccountStore((state) => state.account?.id)
  const isDue = useNudgeDue()
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    if (!isDue) return
    const timer = setTimeout(() => setShown(true), SHOWN_AFTER_MS)
    return () => {
      clearTimeout(timer)
      setShown(false)
    }
  }, [isDue])
  if (!isShown || !isDue || !accountId) return null
  const dismiss = () => {
    setShown(false)
    localStorage.setItem(keyOf(accountId), String(Date.now()))
  }
  return (
    <FloatingCard priority="featureSpotlight" role="region" aria-label="Invite a colleague" className={styles.nudge}>
      <p>Some things are easier together. Invite a colleague, and share the desks you choose.</p>
      <div>
        <Button small tone="plain" onClick={dismiss}>
          Not now
        </Button>
        <Button
          small
          onClick={() => {
            dismiss()
            openSettings('organisation')
          }}
        >
          Invite a colleague
        </Button>
      </div>
    </FloatingCard>
  )
}
