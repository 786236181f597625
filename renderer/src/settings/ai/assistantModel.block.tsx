// The cloud model that the assistant asks.
import { useState } from 'react'
import { MODEL_CHOICES, useModelChoice } from '../../aiRuntime/index.ts'
import { Chip } from '../../lib/kit/Chip.tsx'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, Tile, Tiles } from '../panel/pieces.tsx'
import { errorText } from './words.ts'

const icons: Record<string, string> = { auto: 'tune', haiku: 'bolt', sonnet: 'psychology' }

function AssistantModel() {
  const { choice, choose } = useModelChoice()
  const [problem, setProblem] = useState('')
  return (
    <Group
      title="Assistant model"
      text="Used whenever a request goes to Anthropic, until you close Ombrix. Each start begins with Automatic."
    >
      <Tiles label="Assistant model">
        {MODEL_CHOICES.map(({ value, label, blurb, costTier }) => (
          <Tile
            key={value}
            icon={icons[value] ?? 'auto_awesome'}
            title={
              <>
                {label} <Chip>{costTier}</Chip>
              </>
            }
            text={blurb}
            chosen={choice === value}
            testId={`assistant-model-${value}`}
            onChoose={() => {
              setProblem('')
              choose(value).catch((error) => setProblem(errorText(error)))
            }}
          />
        ))}
      </Tiles>
      {problem && <Note tone="bad">{problem}</Note>}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'ai', order: 40, component: AssistantModel }
