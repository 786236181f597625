/*
 * Lists the connected apps with buttons to pin, unpin and remove them, and opens a dialog to add
 * one. The apps come from a shared store, which is asked to load them if that has not happened
 * yet. Pinning and removing both go through one helper that turns a failure into a message below
 * the list, while the rows change when the store does.
 */
import { useEffect, useState } from 'react'
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import AddConnectedAppDialog from '../../lib/connectedApps/AddConnectedAppDialog.tsx'
import { askToRemoveApp } from '../../lib/connectedApps/askToRemoveApp.ts'
import { ConnectedAppIcon } from '../../lib/connectedApps/ConnectedAppIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, Rows } from '../panel/pieces.tsx'
import styles from './Web.module.css'

function ConnectedApps() {
  const { apps, loaded } = useConnectedAppStore()
  const [adding, setAdding] = useState(false)
  const [problem, setProblem] = useState('')
  // Apps that another view has already loaded are not fetched again. When loaded turns true the
  // effect runs once more and does nothing.
  useEffect(() => {
    if (!loaded) void useConnectedAppStore.getState().refresh()
  }, [loaded])
  // Takes work that has already begun. The message of an earlier failure goes at once, and a
  // rejection brings up the same sentence whatever its cause.
  const run = (work: Promise<unknown>) => {
    setProblem('')
    work.catch(() => setProblem('That could not be saved. Please try again.'))
  }
  const store = useConnectedAppStore.getState()
  // Declining ends in a plain falsy value, not a rejection, so run reports no problem. A
  // store.remove that fails rejects through this function and does reach run.
  const remove = async (app: ConnectedApp) => (await askToRemoveApp(app)) && store.remove(app.id)
  return (
    <Group
      title="Connected apps"
      testId="connected-apps"
      end={<IconButton small icon="add" label="Add a connected app" onClick={() => setAdding(true)} />}
    >
      {loaded && !apps.length && <Note>No connected apps yet. Add one and it can be dragged onto any desk.</Note>}
      <Rows>
        {apps.map((app) => (
          <div key={app.id} className={styles.app}>
            <ConnectedAppIcon app={app} size={20} />
            <span>{app.title}</span>
            <IconButton
              small
              icon="keep"
              label={app.pinned ? 'Unpin from the sidebar' : 'Pin to the sidebar'}
              on={app.pinned}
              onClick={() => run(store.togglePinned(app.id))}
            />
            <IconButton small icon="delete" label={`Remove ${app.title}`} onClick={() => run(remove(app))} />
          </div>
        ))}
      </Rows>
      {problem && <Note tone="bad">{problem}</Note>}
      {adding && <AddConnectedAppDialog onClose={() => setAdding(false)} onAdded={() => setAdding(false)} />}
    </Group>
  )
}

/** Only where the window can show such an app. */
const Shown = () => hasScreen('connected-app') && <ConnectedApps />

export const block: SettingsBlock = { section: 'advanced', order: 20, component: Shown }
