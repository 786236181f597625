// What a new user finds in place of cards that would all be empty: one clear next step, and three quieter ones.
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import { startNewDeskFlow } from '../../lib/services/newDesk.ts'
import { useSyncStatusStore } from '../../lib/stores/syncStatus.ts'
import styles from './FirstStep.module.css'

export function FirstStep({ onSetUp }: { onSetUp: () => void }) {
  // On a new computer the desks of the account are on their way.
  const isFirstSync = useSyncStatusStore(({ state, lastOkAt }) => state === 'syncing' && !lastOkAt)
  if (isFirstSync)
    return (
      <section className={styles.card} data-testid="home-first-sync">
        <EmptyState icon="cloud_sync" title="Looking for your desks">
          What you have on your other computers comes to this one now. The first time takes a little longer.
        </EmptyState>
      </section>
    )
  return (
    <section className={styles.card} data-testid="home-first-step" data-lasting>
      <EmptyState
        icon="desk"
        title="Begin with one desk"
        action={
          <Button tone="primary" icon="add" onClick={() => startNewDeskFlow()}>
            Make your first desk
          </Button>
        }
      >
        A desk keeps everything for one piece of work together: notes, tasks, files and pages.
      </EmptyState>
      <div className={styles.others}>
        <Button tone="plain" icon="check_circle" onClick={() => useCaptureConsoleStore.getState().openConsole()}>
          Write down a task
        </Button>
        <Button tone="plain" icon="dashboard_customize" onClick={onSetUp}>
          Set up this page
        </Button>
        <Button
          tone="plain"
          icon="play_circle"
          onClick={() => dispatchEvent(new CustomEvent('zv:onboarding-hub', { detail: 'first-desk' }))}
        >
          Take the 30-second tour
        </Button>
      </div>
    </section>
  )
}
