// The floating panels of a deck.
import { SLIDE_LAYOUTS } from '../../../../shared/slides/layouts.ts'
import { BUILTIN_THEMES } from '../../../../shared/slides/themes.ts'
import { join } from '../../lib/kit/join.ts'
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
