// With whom the user wants to work side by side.
import { shortcutLabel } from '../../../../shared/commands.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { BODY_DOUBLE_MODES, useBodyDoubleMode, useBodyDoublePairing } from '../../lib/services/bodyDoubleMode.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, Tile, Tiles } from '../panel/pieces.tsx'

/** A choice about sessions that nobody can start would be an empty promise. */
const Shown = () => useBodyDoublePairing(({ isOffered }) => isOffered) && <BodyDoubleSettings />

function BodyDoubleSettings() {
  const [mode, setMode] = useBodyDoubleMode()
  return (
    <Group
      testId="body-double"
      title="Body double"
      text="Pair with another member who is also working, so you are not working alone. You are introduced by a made-up handle like “FocusedFalcon” — never your name or email — and you are only ever matched with someone who chose the same mode as you."
    >
      <Note>How you want to pair</Note>
      <Tiles label="Default body double mode" columns={1}>
        {BODY_DOUBLE_MODES.map(({ id, label, tagline, icon }) => (
          <Tile key={id} icon={icon} title={label} text={tagline} chosen={mode === id} onChoose={() => setMode(id)} />
        ))}
      </Tiles>
      <Note>
        The camera is on in every mode — seeing someone else at their desk is the point of it — and either of you can turn yours off at any
        time. Start a session from the <SymbolIcon name="diversity_3" size={16} /> button in the header, or press{' '}
        {shortcutLabel(['mod', 'k'], api.platform)} and search for “body double”.
      </Note>
    </Group>
  )
}

export const block: SettingsBlock = { section: 'advanced', order: 60, component: Shown }
