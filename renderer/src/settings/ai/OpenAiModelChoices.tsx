// Which OpenAI model serves each size of request.
import { useEffect, useState } from 'react'
import type { OpenAIModels } from '../../../../shared/records/settings.ts'
import { api } from '../../lib/api/index.ts'
import { SelectField } from '../../lib/kit/Field.tsx'
import { Note, SettingRow } from '../panel/pieces.tsx'
import styles from './Ai.module.css'
import { errorText } from './words.ts'

const sizes = [
  ['fast', 'Quick requests'],
  ['standard', 'Most requests'],
  ['best', 'Hardest requests'],
] as const

export function OpenAiModelChoices({ saved, busy }: { saved: Required<OpenAIModels>; busy: boolean }) {
  const [models, setModels] = useState<string[] | null>(null)
  const [problem, setProblem] = useState('')
  useEffect(() => {
    let here = true
    const failed = (error: string) =>
      here && setProblem(`${error || 'Could not list your OpenAI models.'} The saved choices below still apply.`)
    api.localAi.listOpenAIModels().then(
      (answer) => (answer.ok ? here && setModels(answer.models) : failed(answer.error ?? '')),
      (error) => failed(errorText(error, '')),
    )
    return () => {
      here = false
    }
  }, [])
  return (
    <div className={styles.folded}>
      <h4>OpenAI models</h4>
      {problem && <Note tone="warn">{problem}</Note>}
      {sizes.map(([size, label]) => {
        const own = saved[size]
        const names = models?.includes(own) ? models : [own, ...(models ?? [])]
        return (
          <SettingRow key={size} label={label}>
            <SelectField
              aria-label={label}
              value={own}
              disabled={busy || !models}
              options={names.map((name) => ({ value: name, label: name }))}
              onChange={(name) =>
                void api.localAi.setOpenAIModels({ [size]: name }).catch((error) => console.error('[settings] not changed:', error))
              }
            />
          </SettingRow>
        )
      })}
    </div>
  )
}
