// Puts a template's widgets onto the desk that is open.
import { useEffect, useState } from 'react'
import type { Template } from '../../../../shared/records/desk.ts'
import { applyDeskTemplate, useDeskTemplateStore } from '../../lib/deskTemplates/deskTemplates.ts'
import { STARTER_TEMPLATES } from '../../lib/deskTemplates/starters.ts'
import { Row } from '../../lib/kit/Row.tsx'
import { playConfirmCue } from '../../lib/sound/sounds.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { plural } from '../panel/format.ts'
import { Group, Note } from '../panel/pieces.tsx'

function TemplateSettings() {
  const own = useDeskTemplateStore((state) => state.templates)
  const deskId = useNodeStore((state) => state.activeTaskId)
  const [applying, setApplying] = useState<string | null>(null)
  const [said, setSaid] = useState<{ tone: 'good' | 'bad'; text: string } | null>(null)
  useEffect(() => void useDeskTemplateStore.getState().refresh(), [])

  async function apply(template: Template) {
    if (applying || !deskId) return
    setApplying(template.id)
    setSaid(null)
    try {
      await applyDeskTemplate(template, deskId)
      playConfirmCue()
      setSaid({ tone: 'good', text: `“${template.name}” is on your desk.` })
    } catch (error) {
      console.error('[settings] a template was not applied:', error)
      setSaid({ tone: 'bad', text: `Not all of “${template.name}” could be added. What is on the desk already stays.` })
    } finally {
      setApplying(null)
    }
  }
  return (
    <Group
      title="Desk templates"
      testId="templates"
      text={
        deskId
          ? 'Apply a template to spawn its work widgets onto the task you have open.'
          : 'Open a task first — templates apply to the task you have open.'
      }
    >
      <div>
        {[...own, ...STARTER_TEMPLATES].map((template) => (
          <Row
            key={template.id}
            icon="layers"
            label={template.name}
            end={applying === template.id ? 'Applying…' : plural(template.widgets.length, 'widget')}
            disabled={!deskId || applying !== null}
            data-tip={[template.description, 'Apply to the active task.'].filter(Boolean).join('\n\n')}
            onClick={() => void apply(template)}
          />
        ))}
      </div>
      {said && <Note tone={said.tone}>{said.text}</Note>}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'templates', order: 10, component: TemplateSettings }
