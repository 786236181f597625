// The margins of a page, and what stands at its head and foot.
import { MARGIN_PRESETS, type PageMargins, type RunningLine, sameMargins, WIDEST_MARGIN } from '../../../../shared/writing/pageSetup.ts'
import { Check } from '../../lib/kit/Check.tsx'
import { join } from '../../lib/kit/join.ts'
import styles from './PageMenus.module.css'

interface MarginsMenuProps {
  margin: PageMargins
  onPick: (margin: PageMargins) => void
}

const SIDES = [
  ['top', 'Top'],
  ['bottom', 'Bottom'],
  ['left', 'Left'],
  ['right', 'Right'],
] as const

export function MarginsMenu({ margin, onPick }: MarginsMenuProps) {
  return (
    <div className={styles.margins}>
      {MARGIN_PRESETS.map((preset) => {
        const here = sameMargins(preset.margin, margin)
        return (
          <button
            key={preset.id}
            type="button"
            aria-pressed={here}
            className={join(styles.preset, here && styles.on)}
            onClick={() => onPick({ ...preset.margin })}
          >
            {preset.label}
            <small>{`${preset.margin.top}" / ${preset.margin.left}"`}</small>
          </button>
        )
      })}
      <h3>Custom (inches)</h3>
      <div className={styles.sides}>
        {SIDES.map(([side, label]) => (
          <label key={side}>
            {label}
            <input
              className="zv-field"
              type="number"
              min={0}
              max={WIDEST_MARGIN}
              step={0.05}
              value={Math.round(margin[side] * 100) / 100}
              onChange={(event) => {
                const value = Number(event.target.value)
                if (Number.isFinite(value)) onPick({ ...margin, [side]: Math.min(WIDEST_MARGIN, Math.max(0, value)) })
              }}
            />
          </label>
        ))}
      </div>
    </div>
  )
}

interface HeaderFooterMenuProps {
  takesFocus: boolean
  header: RunningLine | undefined
  footer: RunningLine | undefined
  onChange: (patch: { header?: RunningLine; footer?: RunningLine }) => void
}

export function HeaderFooterMenu({ takesFocus, header, footer, onChange }: HeaderFooterMenuProps) {
  const part = (name: 'header' | 'footer', label: string, line: RunningLine = {}) => (
    <section className={styles.part}>
      <h3>{label}</h3>
      <input
        className="zv-field"
        aria-label={`${label} text`}
        placeholder={`${label} text`}
        // biome-ignore lint/a11y/noAutofocus: it is opened to write there
        autoFocus={takesFocus && name === 'header'}
        value={line.text ?? ''}
        onChange={(event) => onChange({ [name]: { ...line, text: event.target.value } })}
      />
      <Check
        label="Show page number"
        checked={!!line.showPageNumber}
        onChange={() => onChange({ [name]: { ...line, showPageNumber: !line.showPageNumber } })}
      />
    </section>
  )
  return (
    <>
      {part('header', 'Header', header)}
      {part('footer', 'Footer', footer)}
    </>
  )
}
