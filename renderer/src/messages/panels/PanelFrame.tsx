// The frame of these panels: a title and a way out.
import type { ReactNode } from 'react'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { closeChatPanel } from './panelStore.ts'
import styles from './panels.module.css'

export function PanelFrame({ title, aside, children }: { title: string; aside?: ReactNode; children: ReactNode }) {
  return (
    <Dialog
      title={title}
      width={520}
      onClose={closeChatPanel}
      corner={
        <span className={styles.corner}>
          {aside}
          <IconButton icon="close" label="Close" onClick={closeChatPanel} />
        </span>
      }
    >
      <div className={styles.panel}>{children}</div>
    </Dialog>
  )
}

/** A list of things that lead somewhere. */
export function PanelRow({ title, detail, onClick }: { title: ReactNode; detail?: ReactNode; onClick: () => void }) {
  return (
    <button type="button" className={styles.row} onClick={onClick}>
      <span>{title}</span>
      {detail && <small>{detail}</small>}
    </button>
  )
}
