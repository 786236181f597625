// The named colours of a design. A changed one changes everything that is filled with it.
import { useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { tintColor } from '../../../../shared/design/brand.ts'
import {
  addSwatch,
  applySwatch,
  changeSwatch,
  deleteSwatch,
  setSpotInk,
  swatchesOf,
  swatchUses,
  usedInks,
} from '../../../../shared/design/swatches.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { join } from '../../lib/kit/join.ts'
import { useDesign, useDesignSession } from '../editor/session.ts'
import { Part } from './fields.tsx'
import styles from './panels.module.css'

const HEX = /^#[\da-f]{6}$/i
const NEW = { name: '', color: '#2563eb', ink: '' }
const BRAND_TIP = 'Brand colours come from the brand kit — change them with the Brand kit button in the toolbar'

export function SwatchesPanel() {
  const session = useDesignSession()
  const design = useDesign((state) => state.design)
  const selected = useDesign((state) => state.selected)
  const { kit, readOnly } = session
  const all = swatchesOf(design, kit)
  const uses = swatchUses(design)
  const inks = usedInks(design)
  const [picked, setPicked] = useState(all[0]?.id)
  const [tint, setTint] = useState(100)
  const [draft, setDraft] = useState(NEW)
  const swatch = all.find(({ id }) => id === picked) ?? all[0]
  const count = (swatch && uses.get(swatch.id)) ?? 0
  const off = readOnly || !swatch || swatch.locked === true
  const add = () => {
    let made = ''
    const ink = draft.ink.trim()
    session.changeDesign((one) => {
      const next = addSwatch(one, { name: draft.name.trim(), color: draft.color, ...(ink && { spot: { inkName: ink } }) }, kit)
      made = next.id
      return next.design
    })
    if (made) setPicked(made)
    setDraft(NEW)
  }
  return (
    <>
      <Part title="Swatches">
        <ul className={styles.list}>
          {all.map(({ id, name, color, spot, locked }) => (
            <li key={id}>
              <button
                type="button"
                className={join(styles.row, styles.pick, id === swatch?.id && styles.on)}
                aria-pressed={id === swatch?.id}
                data-tip={color}
                onClick={() => setPicked(id)}
              >
                <i className={styles.chip} style={{ background: color }} />
                <span>
                  {name}
                  {spot && ' · spot'}
                  {locked && ' · brand'}
                </span>
                <small>{uses.has(id) ? `used ${uses.get(id)}×` : 'unused'}</small>
              </button>
            </li>
          ))}
        </ul>
        {inks.length > 0 && (
          <p className={styles.note}>
            {counted(inks.length, 'spot ink')} in use: {inks.join(', ')}. Each one is a separate plate and is priced as one.
          </p>
        )}
        <label className={styles.tint}>
          Tint
          <input type="range" min={5} max={100} step={5} value={tint} onChange={(event) => setTint(Number(event.target.value))} />
          <output>{tint}%</output>
          <i className={styles.chip} style={{ background: tintColor(swatch?.color ?? '#ffffff', tint) }} />
        </label>
        <Button
          small
          disabled={readOnly || !selected.size || !swatch}
          data-tip={selected.size ? undefined : 'Select something on the page first'}
          data-testid="design-swatch-apply"
          onClick={() => swatch && session.changeDesign((one) => applySwatch(one, swatch.id, selected, { tint, kit }))}
        >
          {selected.size ? `Apply to ${selected.size} selected` : 'Select something to colour'}
        </Button>
      </Part>
      <Part title={swatch?.name ?? 'No swatch'}>
        {swatch && (
          <fieldset className={styles.form} disabled={off}>
            <div className={styles.line}>
              <input
                type="color"
                aria-label="Colour"
                value={HEX.test(swatch.color) ? swatch.color : '#000000'}
                onChange={(event) =>
                  session.changeDesign((one) => changeSwatch(one, swatch.id, { color: event.target.value }, kit), { run: 'swatch' })
                }
              />
              <TextField
                aria-label="Name"
                value={swatch.name}
                onChange={(name) => session.changeDesign((one) => changeSwatch(one, swatch.id, { name }, kit), { run: 'swatch name' })}
              />
            </div>
            <Check
              label="Spot ink"
              checked={!!swatch.spot}
              disabled={off}
              onChange={(on) => session.changeDesign((one) => setSpotInk(one, swatch.id, on ? swatch.name : null, kit))}
            />
            <p className={styles.note}>
              Printed with its own ink on its own plate. The colour here is only an on-screen approximation of it.
            </p>
            {swatch.spot && (
              <TextField
                label="Ink name, as the printer is told"
                placeholder="Pantone 286 C"
                value={swatch.spot.inkName}
                onChange={(ink) => session.changeDesign((one) => setSpotInk(one, swatch.id, ink, kit), { run: 'ink' })}
              />
            )}
            <p className={styles.note}>
              {count ? `Used by ${counted(count, 'element')}. Changing the colour changes all of them.` : 'Nothing uses this yet.'}
            </p>
            <span
              data-tip={
                swatch.locked
                  ? BRAND_TIP
                  : count
                    ? `${counted(count, 'element')} keep this colour and lose the link — the artwork will not change`
                    : 'Delete this swatch'
              }
            >
              <Button
                small
                disabled={off}
                onClick={() => {
                  session.changeDesign((one) => deleteSwatch(one, swatch.id, kit))
                  setPicked(undefined)
                }}
              >
                Delete
              </Button>
            </span>
          </fieldset>
        )}
      </Part>
      <Part title="New swatch">
        <fieldset className={styles.form} disabled={readOnly}>
          <div className={styles.line}>
            <input
              type="color"
              aria-label="Colour of the new swatch"
              value={draft.color}
              onChange={(event) => setDraft({ ...draft, color: event.target.value })}
            />
            <TextField
              aria-label="Name of the new swatch"
              placeholder="Name"
              value={draft.name}
              onChange={(name) => setDraft({ ...draft, name })}
            />
          </div>
          <TextField
            aria-label="Spot ink name (optional)"
            placeholder="Spot ink name (optional)"
            value={draft.ink}
            onChange={(ink) => setDraft({ ...draft, ink })}
          />
          <Button small disabled={!draft.name.trim()} onClick={add}>
            Add swatch
          </Button>
        </fieldset>
      </Part>
    </>
  )
}
