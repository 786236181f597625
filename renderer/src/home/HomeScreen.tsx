// The first thing a user sees: a greeting, one line that asks, finds or captures, and the cards of their work.
import { useEffect, useLayoutEffect, useState } from 'react'
import { Button } from '../lib/kit/Button.tsx'
import { FirstStep } from './grid/FirstStep.tsx'
import { Gallery } from './grid/Gallery.tsx'
import { Greeting } from './grid/Greeting.tsx'
import { HomeGrid } from './grid/HomeGrid.tsx'
import { useHomeIsNew, useUnhurried } from './grid/useHomeIsNew.ts'
import styles from './HomeScreen.module.css'
import { SetupInterview } from './interview/SetupInterview.tsx'
import { openLayout } from './layout/layoutStore.ts'
import { StartBox } from './start/StartBox.tsx'
import type { HomeSurface } from './types.ts'

type Panel = { kind: 'gallery'; swap: string | null } | { kind: 'interview' } | null

export default function HomeScreen({ surface }: { surface?: HomeSurface }) {
  const dashboard = surface ?? 'home'
  const [arranging, setArranging] = useState(false)
  const [panel, setPanel] = useState<Panel>(null)
  const [added, setAdded] = useState<string | null>(null)
  const isFirst = useUnhurried(useHomeIsNew(dashboard))
  const isNew = isFirst !== false && !arranging
  // Another window, or an earlier visit, may have arranged it differently.
  useLayoutEffect(() => openLayout(dashboard), [dashboard])

  useEffect(() => {
    if (!arranging) return
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented && !document.querySelector('[role=dialog], [role=menu]')) setArranging(false)
    }
    addEventListener('keydown', onKeyDown)
    return () => removeEventListener('keydown', onKeyDown)
  }, [arranging])

  const close = () => setPanel(null)
  return (
    <div className={styles.home} data-testid="home" aria-busy={isFirst === null}>
      <div className={styles.page}>
        <div className={styles.hello}>
          <Greeting isNew={isNew} />
          <div className={styles.arrange} data-lasting>
            {arranging && (
              <>
                <Button tone="plain" icon="add" onClick={() => setPanel({ kind: 'gallery', swap: null })}>
                  Add widget
                </Button>
                {!surface && (
                  <Button tone="plain" icon="auto_awesome" onClick={() => setPanel({ kind: 'interview' })}>
                    Set up for me
                  </Button>
                )}
                <Button onClick={() => setArranging(false)}>Done</Button>
              </>
            )}
            {!arranging && !isNew && (
              <Button tone="plain" icon="dashboard_customize" onClick={() => setArranging(true)}>
                Arrange
              </Button>
            )}
          </div>
        </div>
        <StartBox />
        {isNew ? (
          isFirst && <FirstStep onSetUp={() => setPanel({ kind: 'interview' })} />
        ) : (
          <HomeGrid
            dashboard={dashboard}
            arranging={arranging}
            added={added}
            onSwap={(swap) => setPanel({ kind: 'gallery', swap })}
            onAdded={setAdded}
          />
        )}
      </div>
      {panel?.kind === 'gallery' && (
        <Gallery dashboard={dashboard} surface={surface} swap={panel.swap} onClose={close} onAdded={setAdded} />
      )}
      {panel?.kind === 'interview' && <SetupInterview onClose={close} />}
    </div>
  )
}
