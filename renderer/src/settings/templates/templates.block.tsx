// Puts a template's widgets onto the desk that is open.
import { useEffect, useState } from 'react'
import type { Template } from '../../../../shared/records/desk.ts'
import { applyDeskTemplate, useDeskTemplateStore } from '../../lib/deskTemplates/deskTemplates.ts'
import { isStarterTemplate, STARTER_TEMPLATES } from '../../lib/deskTemplates/starters.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useOpenDeskId } from '../../lib/services/openDesk.ts'
import { playConfirmCue } from '../../lib/sound/sounds.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { plural } from '../panel/format.ts'
import { Group, Note } from '../panel/pieces.tsx'
import styles from './templates.module.css'

/**
 * Lists the person's own templates before the starters. Own ones can be deleted, starters cannot,
 * and both are applied in the same way.
 */
function TemplateSettings() {
  const own = useDeskTemplateStore((state) => state.templates)
  // Only the desk behind the settings: nobody would look for the widgets on another one.
  const deskId = useOpenDeskId()
  // The fallback covers a desk without a title as well as no desk at all, because || replaces an
  // empty string too.
  const desk = useNodeStore(({ nodes }) => nodes.find(({ id }) => id === deskId)?.title) || 'Untitled desk'
  // Holds the id of the template that is being applied, not just a flag: its row says “Applying…”,
  // while any id at all disables the other rows and the delete buttons.
  const [applying, setApplying] = useState<string | null>(null)
  const [said, setSaid] = useState<{ tone: 'good' | 'bad'; text: string } | null>(null)
  // An effect may return nothing but a cleanup function, so void drops the promise of the refresh.
  useEffect(() => void useDeskTemplateStore.getState().refresh(), [])

  async function apply(template: Template) {
    // The same condition disables the rows; it is repeated here so that apply holds to it whoever
    // calls it.
    if (applying || !deskId) return
    setApplying(template.id)
    setSaid(null)
    try {
      // The desk's id and title come from the render that was clicked. If another desk is opened
      // during the wait, the widgets and the message still belong to the first one.
      await applyDeskTemplate(template, deskId)
      playConfirmCue()
      setSaid({ tone: 'good', text: `“${template.name}” is on “${desk}”.` })
    } catch (error) {
      console.error('[settings] a template was not applied:', error)
      // Nothing is rolled back here: a failure halfway leaves the widgets that were already added,
      // and the message has to say so.
      setSaid({ tone: 'bad', text: `Not all of “${template.name}” could be added. What is on the desk already stays.` })
    } finally {
      // Runs after success and failure alike. Without it one failed template would leave the whole
      // list disabled.
      setApplying(null)
    }
  }

  async function remove({ id, name }: Template) {
    const body = 'Desks that were made from it stay as they are.'
    // Whoever declines leaves here, before anything changes and with the last message still
    // standing.
    if (!(await askToConfirm({ title: `Delete the template “${name}”?`, body, confirmLabel: 'Delete template', danger: true }))) return
    try {
      await useDeskTemplateStore.getState().remove(id)
      // An earlier message may name the template that has just gone, so success clears it and says
      // nothing new.
      setSaid(null)
    } catch (error) {
      console.error('[settings] a template was not deleted:', error)
      setSaid({ tone: 'bad', text: `“${name}” could not be deleted. Please try again.` })
    }
  }
  return (
    <Group
      title="Desk templates"
      testId="templates"
      text={
        deskId
          ? `Apply a template to put its work widgets onto the desk you have open: “${desk}”.`
          : 'Open a desk first — templates apply to the desk you have open.'
      }
    >
      <div>
        {[...own, ...STARTER_TEMPLATES].map((template) => (
          <div key={template.id} className={styles.template}>
            <Row
              icon="layers"
              label={template.name}
              end={applying === template.id ? 'Applying…' : plural(template.widgets.length, 'widget')}
              disabled={!deskId || applying !== null}
              data-tip={[template.description, `Apply to “${desk}”.`].filter(Boolean).join('\n\n')}
              onClick={() => void apply(template)}
            />
            {!isStarterTemplate(template) && (
              <IconButton
                small
                icon="delete"
                label={`Delete ${template.name}`}
                disabled={applying !== null}
                onClick={() => void remove(template)}
              />
            )}
          </div>
        ))}
      </div>
      {said && <Note tone={said.tone}>{said.text}</Note>}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'templates', order: 10, component: TemplateSettings }
