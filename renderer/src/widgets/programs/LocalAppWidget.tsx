// Starts a program of this computer, or brings it to the front when it runs.
import { useEffect, useState } from 'react'
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import { ConnectedAppIcon } from '../../lib/connectedApps/ConnectedAppIcon.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import styles from './LocalAppWidget.module.css'

const LOOK_MS = 4000
const messageOf = (fault: unknown, otherwise: string) => (fault instanceof Error && fault.message) || otherwise

export default function LocalAppWidget({ widget, inline }: WidgetBodyProps) {
  const { apps, loaded, refresh } = useConnectedAppStore()
  const app = apps.find(({ id }) => id === widget.sourceAppId)
  useEffect(() => {
    if (!loaded) refresh().catch((fault) => console.warn('[connected apps] could not be loaded', fault))
  }, [loaded, refresh])
  const label = widget.sourceAppId ? `App · ${app?.title ?? (loaded ? 'broken link' : '')}` : undefined
  return (
    <WidgetBodyFrame widget={widget} label={label} inline={inline} flush>
      {app && <Program key={app.id} app={app} />}
      {!app && !widget.sourceAppId && <NoProgram widget={widget} />}
      {!app && widget.sourceAppId && loaded && (
        <div className={styles.gone}>
          <p>
            <SymbolIcon name="broken_image" size={16} /> Linked app was removed.
          </p>
          <small>Re-add it from the sidebar and drop onto the canvas.</small>
        </div>
      )}
    </WidgetBodyFrame>
  )
}

/** null while nobody knows. */
function useIsRunning({ kind, appPath, title }: ConnectedApp): boolean | null {
  const [isRunning, setRunning] = useState<boolean | null>(null)
  useEffect(() => {
    if (kind !== 'local') return
    let isHere = true
    const tell = (answer: boolean | null) => isHere && setRunning(answer)
    const look = () => {
      api.localApp.isRunning({ appPath, title }).then(tell, () => tell(null))
    }
    look()
    const timer = setInterval(look, LOOK_MS)
    return () => {
      isHere = false
      clearInterval(timer)
    }
  }, [kind, appPath, title])
  return isRunning
}

function Program({ app }: { app: ConnectedApp }) {
  const isRunning = useIsRunning(app)
  const [isLaunching, setLaunching] = useState(false)
  const [error, setError] = useState('')
  const launch = async () => {
    setLaunching(true)
    setError('')
    try {
      const answer = await useConnectedAppStore.getState().launchLocal(app.id)
      if (!answer.ok) setError(answer.error || 'Launch failed')
    } catch (fault) {
      setError(messageOf(fault, 'Launch failed'))
    } finally {
      setLaunching(false)
    }
  }
  return (
    <button type="button" className={styles.program} disabled={isLaunching} onClick={() => void launch()}>
      <span className={styles.icon}>
        <ConnectedAppIcon app={app} size={36} />
        {isRunning && <i title="Running" />}
      </span>
      <span className={styles.words}>
        <strong>{app.title}</strong>
        <small>{isLaunching ? 'launching…' : isRunning ? 'click to focus' : 'click to launch'}</small>
        {error && (
          <small role="alert" className={styles.error}>
            {error}
          </small>
        )}
      </span>
    </button>
  )
}

/** A tile that came from a menu, not from a program in the sidebar. */
function NoProgram({ widget }: { widget: Widget }) {
  const { editable } = usePresentation()
  const [error, setError] = useState('')
  const choose = async () => {
    setError('')
    try {
      const chosen = await api.localApp.pick()
      if (!chosen) return
      const app = await useConnectedAppStore.getState().create({ kind: 'local', url: chosen.appPath, ...chosen })
      await useWidgetStore.getState().update(widget.id, { sourceAppId: app.id })
    } catch (fault) {
      setError(messageOf(fault, 'The program could not be added.'))
    }
  }
  return (
    <div className={styles.gone}>
      <p>No program yet.</p>
      {editable && (
        <Button small onClick={() => void choose()}>
          Choose a program
        </Button>
      )}
      {error && (
        <small role="alert" className={styles.error}>
          {error}
        </small>
      )}
    </div>
  )
}
