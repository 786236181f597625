/*
 * Offers one switch for whether sign-in pop-ups open in separate windows or as cards on the desk.
 * The mode is read when the block mounts, and nothing is drawn before it is there. After a change
 * the answer of the call becomes the new mode, so the switch follows that answer and not the
 * click.
 */
import { useEffect, useState } from 'react'
import type { PopupMode } from '../../../../bridge/families/deskPopups.ts'
import { api } from '../../lib/api/index.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, ToggleRow } from '../panel/pieces.tsx'

/**
 * The order matters: if both flags are set, the text about the environment variable wins.
 */
function describe({ forcedByEnv, cardsOnly }: PopupMode): string {
  if (forcedByEnv) return 'OMBRI_POPUPS_NATIVE is set, so pop-ups always open as separate windows.'
  if (cardsOnly) return 'Off: sign-in and app pop-ups open as a card on your desk. Separate windows are not possible with this browser.'
  return 'Off: sign-in and app pop-ups open as a card on your desk. Turn this on if a site’s sign-in misbehaves there. Applies to the next pop-up.'
}

function Popups() {
  const [mode, setMode] = useState<PopupMode | null>(null)
  const [problem, setProblem] = useState('')
  useEffect(() => {
    // A failed read is ignored on purpose of the null check below: mode stays null and the block
    // stays hidden.
    api.deskPopups.getMode().then(setMode, () => {})
  }, [])
  if (!mode) return null
  const change = (native: boolean) => {
    setProblem('')
    api.deskPopups
      .setNativeMode(native)
      .then(setMode, (fault: unknown) => setProblem((fault instanceof Error && fault.message) || 'Could not save that setting.'))
  }
  return (
    <Group title="Pop-ups" testId="popups">
      <ToggleRow
        label="Open sign-in pop-ups in separate windows"
        description={describe(mode)}
        checked={mode.native}
        disabled={mode.forcedByEnv || mode.cardsOnly}
        onChange={change}
      />
      {problem && <Note tone="bad">{problem}</Note>}
    </Group>
  )
}

const Shown = () => hasScreen('connected-app') && <Popups />

export const block: SettingsBlock = { section: 'advanced', order: 23, component: Shown }
