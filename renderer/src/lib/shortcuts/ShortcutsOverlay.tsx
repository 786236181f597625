// Lists the keys of the application and lets the user choose the letters that add a widget to the desk.
import { useEffect, useState } from 'react'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { Button } from '../kit/Button.tsx'
import { Dialog } from '../kit/Dialog.tsx'
import { IconButton } from '../kit/IconButton.tsx'
import { Kbd } from '../kit/Kbd.tsx'
import { useLeaveByPalette } from '../services/leaveByPalette.ts'
import { isKindReady } from '../widgetBodies.ts'
import { WIDGET_KIND_LIST, WidgetKindCode } from '../widgetKinds.ts'
import { closeShortcuts } from './overlay.ts'
import { quickAddKeyOf, useQuickAddKeys } from './quickAddKeys.ts'
import styles from './ShortcutsOverlay.module.css'
import { EVERYWHERE, ON_THE_CANVAS, type ShortcutRow } from './shortcutList.ts'

export default function OpenedShortcuts() {
  useLeaveByPalette(closeShortcuts)
  return <ShortcutsOverlay onClose={closeShortcuts} />
}

export function ShortcutsOverlay({ onClose }: { onClose: () => void }) {
  return (
    <Dialog
      onClose={onClose}
      label="Keyboard shortcuts"
      width={720}
      title={
        <span className={styles.title}>
          <SymbolIcon name="keyboard" size={20} />
          Keyboard shortcuts
        </span>
      }
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
    >
      <div className={styles.columns}>
        <Section title="Everywhere" rows={EVERYWHERE} />
        <Section title="On the canvas" rows={ON_THE_CANVAS} />
      </div>
      <QuickAdd />
      <p className={styles.note}>Inside a document, spreadsheet or deck, this key shows that editor's own commands instead.</p>
    </Dialog>
  )
}

function Section({ title, rows }: { title: string; rows: readonly ShortcutRow[] }) {
  return (
    <section>
      <h3>{title}</h3>
      <ul>
        {rows.map((row) => (
          <li key={row.label}>
            <span>{row.label}</span>
            <Kbd>{row.keys}</Kbd>
          </li>
        ))}
      </ul>
    </section>
  )
}

const quickKinds = () => WIDGET_KIND_LIST.filter(({ kind }) => kind in WidgetKindCode && isKindReady(kind))

function QuickAdd() {
  const { overrides, setKey, reset } = useQuickAddKeys()
  const [capturing, setCapturing] = useState<string | null>(null)

  useEffect(() => {
    if (!capturing) return
    const take = (event: KeyboardEvent) => {
      event.preventDefault()
      event.stopImmediatePropagation()
      const plain = !event.ctrlKey && !event.metaKey && !event.altKey
      if (event.key === 'Backspace' || event.key === 'Delete') setKey(capturing, '')
      else if (plain && /^[a-z]$/i.test(event.key)) setKey(capturing, event.key)
      else if (event.key !== 'Escape') return
      setCapturing(null)
    }
    addEventListener('keydown', take, true)
    return () => removeEventListener('keydown', take, true)
  }, [capturing, setKey])

  return (
    <section className={styles.quickAdd}>
      <header>
        <h3>Canvas quick-add (single letter, when not typing) — click a key to rebind</h3>
        <Button tone="plain" small onClick={reset}>
          Reset to defaults
        </Button>
      </header>
      <ul>
        {quickKinds().map(({ kind, label }) => (
          <li key={kind}>
            <button
              type="button"
              aria-pressed={capturing === kind}
              aria-label={`Key for ${label}`}
              onClick={() => setCapturing(capturing === kind ? null : kind)}
            >
              {capturing === kind ? 'press key…' : quickAddKeyOf(kind, overrides) || 'off'}
            </button>
            <span>Add {label}</span>
          </li>
        ))}
      </ul>
    </section>
  )
}
