// The floating panels that are open in an editor, with those that were pinned on this device.
import { type ReactNode, useState } from 'react'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { FloatingPanel, type FloatingPanelProps } from './FloatingPanel.tsx'

export interface EditorPanel extends Pick<FloatingPanelProps, 'id' | 'title' | 'icon' | 'width' | 'pinnable' | 'ignoreOutside'> {
  body: ReactNode
}
interface EditorPanelsProps {
  /** The editor's key, as in `useOfficeChromePrefs`. */
  app: string
  /** The open ones, in the order in which they were opened. */
  panels: readonly EditorPanel[]
  onClose: (id: string) => void
  returnFocus: () => void
}

export function EditorPanels({ app, panels, onClose, returnFocus }: EditorPanelsProps) {
  const key = `ombrix.${app}.pinnedPanels`
  const [pinned, setPinned] = useState<readonly string[]>(() => {
    const stored = readStored(key)
    return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []
  })
  const pin = (id: string, on: boolean) => {
    const others = pinned.filter((one) => one !== id)
    const next = on ? [...others, id] : others
    setPinned(next)
    writeStored(key, next)
  }
  return panels.map(({ body, ...panel }) => (
    <FloatingPanel
      key={panel.id}
      {...panel}
      open
      pinned={pinned.includes(panel.id)}
      onPinnedChange={(on) => pin(panel.id, on)}
      onClose={() => onClose(panel.id)}
      returnFocus={returnFocus}
      testid={`${app}-panel-${panel.id}`}
    >
      {body}
    </FloatingPanel>
  ))
}
