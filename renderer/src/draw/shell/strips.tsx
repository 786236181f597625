// Lines between the ribbon and the stage: why a drawing cannot be changed, and which group one works in.

import { counted } from '../../../../shared/counted.ts'
import type { DrawCompatibility, ReadOnlyReason } from '../../../../shared/draw/doc/compatibility.ts'
import { isolationPath } from '../../../../shared/draw/ops/hits.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import type { DrawEditor } from '../core/editor.ts'
import { isolationLayerName, leaveIsolation } from '../isolation/isolation.ts'
import { useDraw } from './controls.tsx'
import styles from './shell.module.css'

const SENTENCES: Readonly<Record<ReadOnlyReason, (compat: DrawCompatibility) => string>> = {
  'newer-schema': ({ minWriterVersion, schemaVersion }) =>
    `It was saved in a newer file format (version ${Math.max(schemaVersion, minWriterVersion)}).`,
  'unknown-objects': ({ unknownCount, unknownTypes }) =>
    `${counted(unknownCount, 'object')} (${unknownTypes.join(', ')}) can't be shown here; they are kept in the file untouched.`,
  'unknown-layers': () => 'Some layers are of a kind this version cannot show.',
}

export function ReadOnlyBanner({ compat }: { compat: DrawCompatibility }) {
  return (
    <div role="status" className={styles.banner} data-testid="draw-read-only">
      <SymbolIcon name="lock" size={16} />
      <p>
        <b>Made in a newer OmbrixDraw — update to edit.</b> This copy is read-only, so nothing you do here is saved.{' '}
        {compat.reasons.map((reason) => SENTENCES[reason](compat)).join(' ')}
      </p>
    </div>
  )
}

export function IsolationBar({ editor }: { editor: DrawEditor }) {
  const state = useDraw(editor, (now) => now.isolation)
  const doc = useDraw(editor, (now) => now.doc)
  const path = isolationPath({ doc, isolation: state })
  if (!path.length) return null
  const last = path.length - 1
  return (
    <nav aria-label="Isolation mode" className={styles.isolation} data-testid="draw-isolation">
      <IconButton icon="arrow_back" label="Back one level" small onClick={() => leaveIsolation(editor, last)} />
      <button type="button" className={styles.crumb} data-tip="Exit isolation mode" onClick={() => leaveIsolation(editor)}>
        {isolationLayerName({ doc, isolation: state }) ?? 'Layer'}
      </button>
      {path.map((group, at) => (
        <span key={group.id}>
          ›
          <button type="button" className={styles.crumb} disabled={at === last} onClick={() => leaveIsolation(editor, at + 1)}>
            {group.name || (group.clip ? '<Clip Group>' : '<Group>')}
          </button>
        </span>
      ))}
      <span className={styles.grow} />
      <small>Isolation mode · Esc to exit</small>
    </nav>
  )
}
