// How much the assistant may do by itself.
import { useEffect, useState } from 'react'
import type { AutonomyLevel } from '../../../../shared/assistant/kinds.ts'
import { AUTONOMY_CHOICES, resolveAutonomyLevel, useAutonomyStore, useOrgAutonomy } from '../../assistant/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, SettingRow, Tile, Tiles } from '../panel/pieces.tsx'

const labelOf = (level: AutonomyLevel) => AUTONOMY_CHOICES.find(({ value }) => value === level)?.label ?? level

function AutonomySettings() {
  const store = useAutonomyStore()
  const { inSharedOrg, orgPolicyPresent, canEditOrg } = useOrgAutonomy()
  const [problem, setProblem] = useState<string | null>(null)
  const { load } = store
  useEffect(() => void load(), [load])
  const { level, source, cappedByOrg } = resolveAutonomyLevel(store)
  const { systemChoice, orgCeiling, orgDefault, choose, setOrgPolicy } = store
  return (
    <Group
      testId="assistant-autonomy"
      title="Assistant autonomy"
      end={<SymbolIcon name="smart_toy" size={18} />}
      text="Decide how much your assistant may do on its own. Your organisation can set a ceiling that your choice cannot go above."
    >
      <SettingRow
        label="In effect now"
        description={`Set at the ${source.replace('-', ' ')} level${cappedByOrg ? ', capped by your organisation.' : '.'}`}
      >
        <strong>{labelOf(level)}</strong>
      </SettingRow>
      <Note>Your default (all assistants)</Note>
      <Tiles label="Your default" columns={1}>
        <Tile title="Use org / default" chosen={systemChoice === null} onChoose={() => choose(null)} />
        {AUTONOMY_CHOICES.map(({ value, label, text }) => (
          <Tile key={value} title={label} text={text} chosen={systemChoice === value} onChoose={() => choose(value)} />
        ))}
      </Tiles>
      {canEditOrg && (
        <>
          <SettingRow label="Organisation ceiling (applies to everyone)" description="No member's assistant may exceed this level." />
          <Tiles label="Organisation ceiling" columns={1}>
            {AUTONOMY_CHOICES.map(({ value, label, text }) => (
              <Tile
                key={value}
                title={label}
                text={text}
                chosen={orgCeiling === value}
                onChoose={async () => setProblem(await setOrgPolicy(value, orgDefault))}
              />
            ))}
          </Tiles>
          {problem && <Note tone="bad">{problem}</Note>}
        </>
      )}
      {inSharedOrg && !canEditOrg && (
        <SettingRow
          label="Organisation policy"
          description={
            orgPolicyPresent
              ? `Your organisation caps autonomy at “${labelOf(orgCeiling ?? 'auto')}”.`
              : 'Your organisation has not set an autonomy policy.'
          }
        />
      )}
      {!inSharedOrg && <Note>Join or switch to a shared organisation to see or set an organisation-wide policy.</Note>}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'ai', order: 45, component: AutonomySettings }
