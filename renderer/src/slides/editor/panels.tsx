// The floating panels of a deck.
import { SLIDE_LAYOUTS } from '../../../../shared/slides/layouts.ts'
import { BUILTIN_THEMES } from '../../../../shared/slides/themes.ts'
import { patchElement } from '../../elements/index.ts'
import { join } from '../../lib/kit/join.ts'
import { useSingle } from './controls.tsx'
import styles from './editor.module.css'
import { slideOf, useSlides, useSlidesSession, useTheme } from './session.ts'
import { setLayout, setTheme, ThemeSwatch } from './slideTab.tsx'

export function LayoutsPanel() {
  const session = useSlidesSession()
  const theme = useTheme()
  const layout = useSlides((state) => slideOf(state)?.layout) ?? 'title-content'
  return (
    <div className={styles.choices}>
      <h3>Slide layout</h3>
      <div>
        {SLIDE_LAYOUTS.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === layout}
            disabled={session.readOnly}
            className={join(styles.choice, id === layout && styles.chosen)}
            onClick={() => setLayout(session, id)}
          >
            {label}
          </button>
        ))}
      </div>
      <h3>Theme</h3>
      <div>
        {BUILTIN_THEMES.map((one) => (
          <button
            key={one.id}
            type="button"
            aria-pressed={one.id === theme.id}
            disabled={session.readOnly}
            className={join(styles.choice, one.id === theme.id && styles.chosen)}
            onClick={() => setTheme(session, one)}
          >
            <ThemeSwatch theme={one} />
            {one.name}
          </button>
        ))}
      </div>
    </div>
  )
}

/** The texts of the selected table. */
export function CellsPanel() {
  const session = useSlidesSession()
  const table = useSingle('table')
  if (!table) return <p className={styles.hint}>Select a table to edit its cells.</p>
  const { id, cells } = table
  const set = (r: number, c: number, text: string) =>
    patchElement(session, id, { cells: cells.map((row, at) => (at === r ? row.with(c, text) : row)) }, `cell ${r} ${c}`)
  return (
    <table className={styles.cells}>
      <tbody>
        {cells.map((row, r) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have no ids
          <tr key={r}>
            {row.map((text, c) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: cells have no ids
              <td key={c}>
                <input
                  type="text"
                  aria-label={`Row ${r + 1}, column ${c + 1}`}
                  value={text}
                  disabled={session.readOnly}
                  onChange={(event) => set(r, c, event.target.value)}
                  onBlur={() => session.endRun()}
                />
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
