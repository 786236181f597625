// Files of other programs, in and out.

import { isOn, runCommand } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import styles from './editor.module.css'
import type { SheetPanel } from './parts.ts'
import { useSheetContext } from './SheetShell.tsx'

function OfficeFiles({ onClose }: { onClose: () => void }) {
  const { commands } = useSheetContext()
  return (
    <div className={styles.panelButtons}>
      {['import', 'export-xlsx', 'export-csv'].map((id) => {
        const command = commands.get(`sheet-${id}`)
        return (
          command && (
            <Button
              key={id}
              icon={command.icon}
              disabled={!isOn(command)}
              onClick={() => {
                onClose()
                runCommand(command)
              }}
            >
              {command.barLabel}
            </Button>
          )
        )
      })}
    </div>
  )
}

export const panel: SheetPanel = {
  id: 'office',
  title: 'Import / export',
  icon: 'folder_open',
  width: 240,
  pinnable: true,
  rail: { order: 0, readOnlySafe: true },
  Body: OfficeFiles,
}
