// The chosen card as it will look, at each of its sizes.
import { useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { DialogSurface } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { toStyleLength } from '../../lib/kit/place.ts'
import { toneStyle } from '../../lib/kit/tones.ts'
import { type Presentation, PresentationContext } from '../../lib/widgetFrame/surroundings.ts'
import { homeSlotRect } from '../layout/packing.ts'
import { HOME_SIZES, type HomeSize, type HomeWidgetDef, type SlotConfig } from '../types.ts'
import { cellFor, columnsFor, GAP } from './measure.ts'
import styles from './SizeStep.module.css'
import { TileBody } from './TileBody.tsx'

const ROOM = { width: 430, height: 290 }
const nothing = () => {}
/** Nothing in it writes, and no web page opens. */
const PREVIEW: Presentation = { surface: 'embedded', display: 'object', editable: false }

/** The size that such a card has on the dashboard behind the dialog. */
function realSize(size: HomeSize) {
  const grid = document.querySelector('[data-testid=home-grid]')
  const width = toStyleLength(grid?.getBoundingClientRect().width ?? 0) || 1048
  const cols = columnsFor(width)
  const cell = cellFor(width, cols)
  return homeSlotRect({ col: 0, row: 0 }, size, { originX: 0, originY: 0, cellW: cell, cellH: cell, gap: GAP, cols })
}

interface Props {
  entry: HomeWidgetDef
  config?: SlotConfig
  onBack: () => void
  onClose: () => void
  onAdd: (size: HomeSize) => void
}

export function SizeStep({ entry, config = {}, onBack, onClose, onAdd }: Props) {
  const { id, name, blurb, icon, tint, sizes, defaultSize } = entry
  const [size, setSize] = useState(defaultSize)
  const { width, height } = realSize(size)
  const scale = Math.min(1, ROOM.width / width, ROOM.height / height)
  const step = (by: number) => sizes[sizes.indexOf(size) + by]
  const stepButton = (by: number, label: string, glyph: string) => {
    const next = step(by)
    return <IconButton icon={glyph} label={label} disabled={!next} onClick={() => next && setSize(next)} />
  }
  return (
    <DialogSurface
      width={560}
      title={
        <span className={styles.title}>
          <IconButton icon="arrow_back" label="Back to all widgets" onClick={onBack} />
          <SymbolIcon name={icon} size={18} style={toneStyle(tint)} />
          {name}
        </span>
      }
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      actions={
        <Button tone="primary" onClick={() => onAdd(size)}>
          Add widget
        </Button>
      }
    >
      <p className={styles.blurb}>{blurb}</p>
      <div className={styles.stage}>
        {stepButton(-1, 'Previous size', 'chevron_left')}
        <div className={styles.room} style={ROOM}>
          <div style={{ width: width * scale, height: height * scale }}>
            <div className={styles.card} style={{ width, height, scale: String(scale) }} inert>
              <PresentationContext value={PREVIEW}>
                <TileBody widget={id} size={size} config={config} setConfig={nothing} addCard={nothing} />
              </PresentationContext>
            </div>
          </div>
        </div>
        {stepButton(1, 'Next size', 'chevron_right')}
      </div>
      <div className={styles.sizes}>
        {sizes.length > 1 &&
          sizes.map((one) => (
            <button
              key={one}
              type="button"
              aria-label={`${HOME_SIZES[one].label} size`}
              aria-pressed={one === size}
              className={join(styles.dot, one === size && styles.on)}
              onClick={() => setSize(one)}
            />
          ))}
      </div>
      <p className={styles.label}>{HOME_SIZES[size].label}</p>
    </DialogSurface>
  )
}
