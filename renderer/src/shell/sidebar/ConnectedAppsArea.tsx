// The connected applications with what waits in them, and the way to add one.
import { type DragEvent, type MouseEvent, useEffect, useState } from 'react'
import { MENU } from '../../../../shared/commands.ts'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import { AddApp } from '../../lib/connectedApps/AddApp.tsx'
import { ConnectedAppIcon } from '../../lib/connectedApps/ConnectedAppIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { CONNECTED_APP_DRAG_TYPE } from '../../lib/services/dragTypes.ts'
import { useAppLivenessStore } from '../../lib/stores/appLiveness.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { type Organisation, useOrgStore } from '../../lib/stores/organisations.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './ConnectedAppsArea.module.css'
import { NavTile, NavTiles } from './NavTile.tsx'

/** Only the personal scope shows the applications of all organisations side by side. */
function organisationNote(app: ConnectedApp, orgs: readonly Organisation[]): string {
  return isPersonalOrg(app.orgId) ? 'Personal' : (orgs.find((org) => org.id === app.orgId)?.name ?? 'Other org')
}

export function ConnectedAppsArea() {
  const { apps, loaded, refresh } = useConnectedAppStore()
  const { orgs, activeOrgId } = useOrgStore()
  const [adding, setAdding] = useState(false)
  const personal = isPersonalOrg(activeOrgId)
  const organisation = orgs.find((org) => org.id === activeOrgId)?.name
  useEffect(() => {
    if (!loaded) refresh().catch((error) => console.warn('[connected apps] could not be loaded', error))
  }, [loaded, refresh])

  const open = (id: string) => {
    useAppLivenessStore.getState().clear(id)
    useViewStore.getState().goConnectedApp(id)
  }
  return (
    <>
      <div className={styles.head}>
        <span>Connected apps — {personal ? 'all accounts' : (organisation ?? 'this org')}</span>
        <IconButton
          small
          icon="add"
          label={personal ? 'Connect an app to your personal account' : `Connect an app to ${organisation ?? 'this organisation'}`}
          onClick={() => setAdding(true)}
        />
      </div>
      {apps.length === 0 && <p className={styles.none}>None yet — add one to reach it from any desk.</p>}
      <NavTiles>
        {apps.map((app) => (
          <AppTile key={app.id} app={app} note={personal ? organisationNote(app, orgs) : undefined} onOpen={() => open(app.id)} />
        ))}
      </NavTiles>
      {adding && <AddApp onClose={() => setAdding(false)} onAdded={open} />}
    </>
  )
}

function AppTile({ app, note, onOpen }: { app: ConnectedApp; note?: string; onOpen: () => void }) {
  const { id, title, url, notifications } = app
  const active = useViewStore(({ view }) => view.kind === 'connected-app' && view.appId === id)
  const unread = useAppLivenessStore((state) => state.counts[id])
  const liveness = useAppLivenessStore((state) => state.status[id]?.liveness ?? 'asleep')
  const signedOut = useAppLivenessStore((state) => state.signIn[id]?.signedOut ?? false)
  const onDragStart = ({ dataTransfer }: DragEvent) => {
    dataTransfer.setData(CONNECTED_APP_DRAG_TYPE, id)
    dataTransfer.setData('text/uri-list', url)
    dataTransfer.setData('text/plain', url)
    dataTransfer.effectAllowed = 'copy'
  }
  const onContextMenu = (event: MouseEvent) => {
    event.preventDefault()
    const { apps, move } = useConnectedAppStore.getState()
    const step = (by: 1 | -1) => () =>
      move(id, by).catch(() => showNotice({ text: 'The new order could not be saved. Please try again.', icon: 'error' }))
    openMenu(
      event,
      [
        { label: MENU.open.label, icon: 'open_in_new', onClick: onOpen },
        ...(apps[0]?.id === id ? [] : [{ label: 'Move earlier', icon: 'arrow_upward', onClick: step(-1) }]),
        ...(apps.at(-1)?.id === id ? [] : [{ label: 'Move later', icon: 'arrow_downward', onClick: step(1) }]),
      ],
      { label: title },
    )
  }
  return (
    <NavTile
      label={title}
      active={active}
      onClick={onOpen}
      onContextMenu={onContextMenu}
      onDragStart={onDragStart}
      badge={notifications ? unread?.count : 0}
      liveness={notifications ? liveness : null}
      unit={unread?.unit}
      note={note}
      signedOut={signedOut}
    >
      <ConnectedAppIcon app={app} size={22} glyphSize={13} />
    </NavTile>
  )
}
