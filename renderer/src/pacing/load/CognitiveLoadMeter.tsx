// Weighs what lies on the open desk and puts away what is not in use.
import { type CSSProperties, useRef, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { join } from '../../lib/kit/join.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { pulseOf, tierOf, weighWidgets } from '../../lib/services/deskLoad.ts'
import { useOpenDeskId } from '../../lib/services/openDesk.ts'
import { bringBack, parkEverything } from '../../lib/services/parkDesk.ts'
import { showOnDesk } from '../../lib/services/showOnDesk.ts'
import { playConfirmCue, playDismissCue } from '../../lib/sound/sounds.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import styles from './load.module.css'

const FULL = 14

export function CognitiveLoadMeter() {
  const deskId = useOpenDeskId()
  const widgets = useWidgetStore((state) => state.widgets)
  const button = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  const own = widgets.filter(({ taskId }) => taskId === deskId)
  const visible = own.filter(({ archived }) => !archived)
  const parked = own.filter(({ archived }) => archived)
  const load = weighWidgets(visible.map(({ kind }) => kind))
  const { label, tone, from } = tierOf(load)
  if (!deskId || !own.length) return null
  const { rings, seconds, loud } = pulseOf(load)

  const count = `${visible.length} work ${visible.length === 1 ? 'widget' : 'widgets'}`
  async function park() {
    setOpen(false)
    if (await parkEverything()) playDismissCue()
  }
  async function restore(id: string) {
    await bringBack([id])
    // Where it stood may be out of view, and the desk would look as empty as before.
    if (deskId) showOnDesk(deskId, id)
    playConfirmCue()
  }
  return (
    <>
      <button
        ref={button}
        type="button"
        className={join(styles.meter, styles[tone])}
        aria-expanded={open}
        aria-label={`Cognitive load ${Math.round(load)}${parked.length ? ` +${parked.length}` : ''}: ${label} — click to park work widgets`}
        data-tip={`Cognitive load: ${label} — ${load.toFixed(1)} weighted across ${count}. Click to park what you are not using.`}
        onClick={() => setOpen(!open)}
      >
        <i key={seconds} className={join(loud && styles.loud)} style={{ '--pulse': `${seconds}s` } as CSSProperties}>
          {Array.from({ length: rings }, (_, ring) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the rings are alike
            <i key={ring} className={join(styles.ring, ring > 0 && styles.second)} />
          ))}
        </i>
        {Math.round(load)}
        {from > 0 && <span className={styles.tier}>{label}</span>}
        {parked.length > 0 && <small>+{parked.length}</small>}
      </button>
      {open && (
        <Popover anchor={button} align="end" label="Cognitive load" className={styles.panel} onClose={() => setOpen(false)}>
          <header>
            <strong>Cognitive load</strong>
            <span className={styles[tone]}>{label}</span>
          </header>
          <div className={join(styles.bar, styles[tone])}>
            <i style={{ width: `${Math.min(100, Math.round((load / FULL) * 100))}%` }} />
          </div>
          <p>
            {count} visible · {load.toFixed(1)} weighted
          </p>
          <Button disabled={visible.length < 2} onClick={() => void park()}>
            Park everything except the active work widget
          </Button>
          <p>Hides work widgets from the canvas — restore any of them below or later.</p>
          {parked.length > 0 && (
            <>
              <strong>Parked ({parked.length})</strong>
              {parked.length > 1 && (
                <Button small onClick={() => void bringBack(parked.map(({ id }) => id))}>
                  Bring all back
                </Button>
              )}
              <div className={styles.parked}>
                {parked.map((widget) => (
                  <Row
                    key={widget.id}
                    icon={findWidgetKind(widget.kind)?.icon ?? 'apps'}
                    label={widgetDisplayTitle(widget)}
                    onClick={() => void restore(widget.id)}
                  />
                ))}
              </div>
            </>
          )}
        </Popover>
      )}
    </>
  )
}
