// Where cards come from: all that can stand on this dashboard, and then the size of the chosen one.
import { useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { DialogSurface } from '../../lib/kit/Dialog.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { homeWidgetDef } from '../layout/catalogue.ts'
import { addSlot, homeSlots, swapSlot } from '../layout/layoutStore.ts'
import { offeredWidgets } from '../layout/offered.ts'
import type { DashboardId } from '../layout/storedLayout.ts'
import type { HomeCategory, HomeSurface, HomeWidgetDef, SlotConfig } from '../types.ts'
import styles from './Gallery.module.css'
import { SizeStep } from './SizeStep.tsx'
import { chooseTarget } from './setUp.ts'

const CATEGORIES = ['All', 'Navigation', 'Live', 'Smart', 'Actions', 'Communication'] as const

interface Props {
  dashboard: DashboardId
  surface?: HomeSurface
  /** The card that the chosen one takes the place of. */
  swap: string | null
  onClose: () => void
  onAdded: (key: string) => void
}

export function Gallery({ dashboard, surface, swap, onClose, onAdded }: Props) {
  const [replaced, setReplaced] = useState(() => homeSlots(dashboard).find(({ key }) => key === swap))
  const [category, setCategory] = useState<'All' | HomeCategory>('All')
  const [query, setQuery] = useState('')
  const [chosen, setChosen] = useState<{ entry: HomeWidgetDef; config?: SlotConfig } | null>(null)
  const offered = useRef(offeredWidgets(surface)).current
  const placed = new Set(homeSlots(dashboard).map(({ widget }) => widget))
  const wanted = query.trim().toLowerCase()
  const found = offered.filter(
    (entry) => (category === 'All' || entry.category === category) && `${entry.name} ${entry.blurb}`.toLowerCase().includes(wanted),
  )
  const categories = CATEGORIES.filter((one) => one === 'All' || offered.some((entry) => entry.category === one))

  const choose = async (entry: HomeWidgetDef) => {
    const config = entry.config ? await chooseTarget(entry.id) : undefined
    if (config === null) return
    if (!replaced) return setChosen({ entry, config })
    swapSlot(dashboard, replaced.key, entry.id, config)
    onClose()
  }

  return (
    // Each step takes the focus when it comes: the pressed button has gone with the other one.
    <ModalDialog key={chosen ? 'size' : 'all'} label="Widgets" onClose={onClose} testId="home-gallery">
      {chosen ? (
        <SizeStep
          {...chosen}
          onBack={() => setChosen(null)}
          onClose={onClose}
          onAdd={(size) => {
            onAdded(addSlot(dashboard, chosen.entry.id, size, chosen.config))
            onClose()
          }}
        />
      ) : (
        <DialogSurface
          width={640}
          title={replaced ? `Replace ${homeWidgetDef(replaced.widget).name}` : 'Widgets'}
          actions={<Button onClick={onClose}>Done</Button>}
        >
          <p className={styles.caption}>
            {replaced ? 'Pick its replacement below, or ' : 'Pick a widget, choose its size, then drag it into place.'}
            {replaced && (
              <button type="button" onClick={() => setReplaced(undefined)}>
                cancel the swap
              </button>
            )}
          </p>
          <TextField aria-label="Search widgets" placeholder="Search widgets" value={query} onChange={setQuery} />
          <Segmented
            className={styles.categories}
            label="Kind of widget"
            value={category}
            onChange={setCategory}
            options={categories.map((value) => ({ value, label: value }))}
          />
          <ul className={styles.list}>
            {found.map((entry) => {
              const isPlaced = !entry.multi && placed.has(entry.id)
              return (
                <li key={entry.id}>
                  <button type="button" disabled={isPlaced && !replaced} onClick={() => void choose(entry)}>
                    <span className={styles.mark}>
                      <SymbolIcon name={entry.icon} size={20} style={toneStyle(entry.tint)} />
                    </span>
                    <span>
                      <b>{entry.name}</b>
                      <small>{isPlaced && !replaced ? 'Already on your home' : entry.blurb}</small>
                    </span>
                    {isPlaced && <SymbolIcon name="check" size={16} className={styles.check} />}
                  </button>
                </li>
              )
            })}
            {!found.length && <li className={styles.none}>No widgets match.</li>}
          </ul>
        </DialogSurface>
      )}
    </ModalDialog>
  )
}
