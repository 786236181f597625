// Which work widgets come onto the desk together. A kind may be wanted more than once.
import { useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { isKindReady } from '../../lib/widgetBodies.ts'
import styles from './AddSeveralDialog.module.css'
import { addWidgetBatch } from './addWidgetBatch.ts'
import { menuEntries } from './widgetMenu.ts'

const MOST = 20

export default function AddSeveralDialog({ onClose }: { onClose: () => void }) {
  const [chosen, setChosen] = useState<readonly string[]>([])
  const [busy, setBusy] = useState(false)
  const countOf = (kind: string) => chosen.filter((one) => one === kind).length
  const add = (kind: string) => chosen.length < MOST && setChosen([...chosen, kind])
  const drop = (kind: string) => {
    const at = chosen.lastIndexOf(kind)
    setChosen(chosen.filter((_, index) => index !== at))
  }
  const place = async () => {
    setBusy(true)
    try {
      await addWidgetBatch(chosen.map((kind) => ({ kind })))
      onClose()
    } catch (error) {
      console.error('[sidebar] not all work widgets could be added', error)
      showNotice({ text: 'Not all of them could be added. What is on the desk is saved.', icon: 'error' })
      onClose()
    }
  }
  return (
    <Dialog
      title="Add several work widgets"
      width={520}
      onClose={onClose}
      testId="add-several"
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button tone="primary" disabled={busy || !chosen.length} onClick={() => void place()}>
            {chosen.length ? `Add ${counted(chosen.length, 'work widget')}` : 'Add'}
          </Button>
        </>
      }
    >
      <ul className={styles.kinds}>
        {menuEntries
          .filter(({ kind }) => isKindReady(kind))
          .map(({ kind, label, icon, tone }) => {
            const count = countOf(kind)
            return (
              <li key={kind} className={count ? styles.chosen : undefined}>
                <button type="button" data-tip={`Add one more: ${label}`} onClick={() => add(kind)}>
                  <SymbolIcon name={icon} size={18} style={toneStyle(tone)} />
                  <span>{label}</span>
                  {count > 0 && <b>{count}</b>}
                </button>
                {count > 0 && <IconButton small icon="remove" label={`One less: ${label}`} onClick={() => drop(kind)} />}
              </li>
            )
          })}
      </ul>
    </Dialog>
  )
}
