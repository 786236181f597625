// A box of shortcuts on a dashboard.
import { lazy, useEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { LateDialog } from '../../lib/kit/LateDialog.tsx'
import { HomeCard } from '../cards/HomeCard.tsx'
import type { HomeSize } from '../types.ts'
import { folderOf } from './folderOf.ts'
import { openShortcut } from './openShortcut.ts'
import { ShortcutIcon } from './ShortcutIcon.tsx'
import styles from './ShortcutsCard.module.css'
import { describeShortcut } from './shortcuts.ts'
import { type HomeShortcut, type ShortcutBox, shortcutKey } from './types.ts'
import { useShortcutLookup } from './useShortcutLookup.ts'

const ShortcutComposer = lazy(() => import('./ShortcutComposer.tsx'))
const SHOWN: Record<HomeSize, number> = { icon: 1, sm: 4, md: 6, stack: 6, lg: 12 }

interface Props {
  box: ShortcutBox
  size: HomeSize
  onUpdate: (box: ShortcutBox) => void
}

/** Once for each time the card appears. The names go into the box as it is by then. */
function useFolderNames(box: ShortcutBox, onUpdate: Props['onUpdate']) {
  const newest = useRef({ box, onUpdate })
  newest.current = { box, onUpdate }
  useEffect(() => {
    const find = async () => {
      const names = new Map<string, string>()
      for (const target of newest.current.box.targets) {
        if (target.kind !== 'document' || target.detail) continue
        const name = await folderOf(target.documentId)
        if (name) names.set(target.documentId, name)
      }
      if (!names.size) return
      const { box, onUpdate } = newest.current
      const named = (target: HomeShortcut): HomeShortcut => {
        const detail = target.kind === 'document' && !target.detail && names.get(target.documentId)
        return detail ? { ...target, detail } : target
      }
      onUpdate({ ...box, targets: box.targets.map(named) })
    }
    void find()
  }, [])
}

export function ShortcutsCard({ box, size, onUpdate }: Props) {
  const [editing, setEditing] = useState(false)
  const lookup = useShortcutLookup(box.targets)
  useFolderNames(box, onUpdate)
  const { targets } = box
  const shown = targets.slice(0, SHOWN[size])
  const more = targets.length - shown.length
  // Two rows high: the words stand below their icons.
  const isSmall = size === 'sm' || size === 'icon' || size === 'md'
  const [chipSize, glyphSize] = !targets.length ? [28, 18] : isSmall ? [36, 22] : [32, 20]
  const edit = () => setEditing(true)
  return (
    <HomeCard title={box.title?.trim() || 'Shortcuts'} icon="link" tone="indigo">
      <div
        className={join(styles.list, isSmall && styles.small, !targets.length && styles.none)}
        data-columns={{ md: 4, lg: 2 }[size as string] ?? 1}
        data-testid="home-shortcuts"
      >
        {shown.map((target, index) => {
          const { label, caption, icon, tone, alive } = describeShortcut(target, lookup)
          return (
            <button
              key={shortcutKey(target)}
              type="button"
              className={join(styles.target, !alive && styles.gone)}
              data-tip={alive ? `${label} · ${caption}` : `${label} (gone)`}
              data-testid={`home-shortcut-${index}`}
              onClick={() => (alive ? openShortcut(target) : edit())}
            >
              <ShortcutIcon {...{ target, icon, tone, chipSize, glyphSize }} />
              <span className={styles.words}>
                <b>{label}</b>
                {!isSmall && <small>{alive ? caption : 'Gone. Click to fix.'}</small>}
              </span>
            </button>
          )
        })}
        {more > 0 && (
          <button type="button" className={styles.target} data-tip={`${more} more`} data-testid="home-shortcuts-more" onClick={edit}>
            <span className={styles.plus} style={{ width: chipSize, height: chipSize }}>
              +{more}
            </span>
          </button>
        )}
        <button
          type="button"
          className={join(styles.target, styles.add)}
          data-tip="Add shortcut"
          data-testid="home-shortcuts-add"
          onClick={edit}
        >
          <span className={styles.plus} style={{ width: chipSize, height: chipSize }}>
            <SymbolIcon name="add" size={glyphSize} />
          </span>
          <span className={styles.words}>{isSmall || !targets.length ? 'Add' : 'Add shortcut'}</span>
        </button>
      </div>
      {!targets.length && (
        <p className={styles.empty} data-testid="home-shortcuts-empty">
          Take yourself anywhere: desks, documents, websites, apps.
        </p>
      )}
      {editing && (
        <LateDialog>
          <ShortcutComposer box={box} onUpdate={onUpdate} onClose={() => setEditing(false)} />
        </LateDialog>
      )}
    </HomeCard>
  )
}
