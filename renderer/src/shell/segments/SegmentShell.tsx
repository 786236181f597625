// The first page of a segment of the application: what it is for, and a tile for each of its pages.
import { EntityIcon } from '../../lib/catalogue/EntityIcon.tsx'
import { EntityTile } from '../../lib/catalogue/EntityTile.tsx'
import { sectionEntityRef } from '../../lib/catalogue/entityVisual.ts'
import type { SegmentDefinition } from '../../lib/catalogue/segments.ts'
import { toneStyle } from '../../lib/kit/tones.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { resolveSegmentView } from '../../lib/view/views.ts'
import styles from './SegmentShell.module.css'

export function SegmentShell({ def }: { def: SegmentDefinition }) {
  const { kind, title, subtitle, icon, apps } = def
  return (
    <div className={styles.page} data-testid={`segment-${kind}`}>
      <div className={styles.column}>
        <h1>
          <EntityIcon kind="app" id={kind} size={28} fallback={icon} style={{ color: 'var(--accent-ink)' }} />
          {title}
        </h1>
        <p>{subtitle}</p>
        <ul className={styles.tiles}>
          {apps.map(({ key, label, icon: glyph, tone, blurb }) => (
            <li key={key}>
              <button type="button" className={styles.tile} onClick={() => useViewStore.getState().go(resolveSegmentView(kind, key))}>
                <span style={toneStyle(tone)}>
                  <EntityTile {...(sectionEntityRef(kind, key) ?? { kind: 'place', id: key })} fallback={glyph} />
                </span>
                <b>{label}</b>
                <small>{blurb}</small>
              </button>
            </li>
          ))}
        </ul>
      </div>
    </div>
  )
}
