// A new work widget beside the map, kept with one of its ideas.
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { isKindReady } from '../../lib/widgetBodies.ts'
import { groupWidgetKindsByCategory, type WidgetKindEntry } from '../../lib/widgetKinds.ts'
import styles from './mindmap.module.css'

export function MindMapToolPicker({ onPick, onClose }: { onPick: (kind: WidgetKindEntry) => void; onClose: () => void }) {
  return (
    <Dialog
      title="Attach a tool to this node"
      width={520}
      corner={<IconButton small icon="close" label="Close" onClick={onClose} />}
      onClose={onClose}
    >
      {[...groupWidgetKindsByCategory()].map(([category, entries]) => {
        const ready = entries.filter(({ kind }) => isKindReady(kind))
        if (!ready.length) return null
        return (
          <section key={category} className={styles.kinds}>
            <SectionLabel>{category}</SectionLabel>
            {ready.map((entry) => (
              <button key={entry.kind} type="button" data-tip={entry.hint} onClick={() => onPick(entry)}>
                <SymbolIcon name={entry.icon} size={18} style={toneStyle(entry.tone)} />
                {entry.label}
              </button>
            ))}
          </section>
        )
      })}
    </Dialog>
  )
}
