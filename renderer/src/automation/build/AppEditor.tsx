// One application: put together, then tried out.
import { useState } from 'react'
import { type App, type AppComponent, componentsOfTable, newComponent } from '../../../../shared/automation/apps.ts'
import type { Table } from '../../../../shared/records/table.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { tableLabel } from '../../lib/services/tableLabel.ts'
import { messageOf } from '../lib/recordStore.ts'
import { removePart } from '../lib/removePart.ts'
import { Trouble, WorkHead } from '../lib/WorkHead.tsx'
import { useWorkingCopy } from '../lib/workingCopy.ts'
import { useAppsStore } from './appsStore.ts'
import styles from './Build.module.css'
import { BuildComponent } from './BuildComponent.tsx'
import { PreviewComponent } from './PreviewComponent.tsx'
import { PARTS } from './words.ts'

export function AppEditor({ app, tables, onDeleted }: { app: App; tables: readonly Table[]; onDeleted: () => void }) {
  const { id, name, components } = app
  const save = (patch: Partial<Pick<App, 'name' | 'components'>>) => useAppsStore.getState().update(id, patch)
  const record = `app ${id}`
  const copy = useWorkingCopy(record, { name, components }, save)
  const { value, change, commit, flush } = copy
  const [mode, setMode] = useState<'build' | 'preview'>('build')
  const [added, setAdded] = useState<string | null>(null)
  const [fault, setFault] = useState<string | null>(null)
  const parts = value.components

  const put = (next: AppComponent[]) => void commit({ components: next })
  const removeComponent = (part: AppComponent) => {
    const stored = () => useAppsStore.getState().apps.find((one) => one.id === id)
    const label = PARTS.find(({ type }) => type === part.type)?.label ?? 'Component'
    // What could not be stored is said above.
    removePart({ record, stored, save, list: 'components', part, label }).catch(() => {})
  }
  const add = (component: AppComponent) => {
    setAdded(component.id)
    put([...parts, component])
  }
  const move = (at: number, by: -1 | 1) => {
    const next = [...parts]
    const [moved] = next.splice(at, 1)
    if (!moved || !parts[at + by]) return
    next.splice(at + by, 0, moved)
    put(next)
  }
  const remove = async () => {
    const question = {
      title: `Delete “${value.name || 'Untitled app'}”?`,
      body: 'It is gone for good.',
      confirmLabel: 'Delete app',
      danger: true,
    }
    if (!(await askToConfirm(question))) return
    try {
      await useAppsStore.getState().remove(id)
      onDeleted()
    } catch (error) {
      setFault(`Could not delete the app: ${messageOf(error)}`)
    }
  }
  return (
    <div className={styles.app} data-testid="app-editor">
      <WorkHead label="App name" value={value.name} onChange={(text) => change({ name: text })} onLeave={flush}>
        <Segmented
          label="Mode"
          value={mode}
          onChange={(next) => {
            // Coming back, nobody is about to write in what was added last.
            setAdded(null)
            setMode(next)
          }}
          options={[
            { value: 'build', label: 'Build' },
            { value: 'preview', label: 'Preview' },
          ]}
        />
        <IconButton icon="delete" label="Delete app" onClick={() => void remove()} />
      </WorkHead>
      <Trouble>{copy.error && `Could not save the app: ${copy.error}`}</Trouble>
      <Trouble>{fault}</Trouble>
      {mode === 'build' && (
        <>
          <div className={styles.palette}>
            <span>Add</span>
            {PARTS.map(({ type, label, icon }) => (
              <Button key={type} icon={icon} onClick={() => add(newComponent(type))}>
                {label}
              </Button>
            ))}
          </div>
          {!parts.length && (
            <div className={styles.empty}>
              <p>Add components from the bar above to build your app.</p>
              {tables.length > 0 && (
                <SelectField
                  label="Or start with the columns of a table"
                  value=""
                  onChange={(id) => {
                    const table = tables.find((one) => one.id === id)
                    if (table) put(componentsOfTable(table))
                  }}
                  options={[
                    { value: '', label: 'Choose a table…' },
                    ...tables.map((table) => ({ value: table.id, label: tableLabel(table) })),
                  ]}
                />
              )}
            </div>
          )}
          <ul className={styles.parts}>
            {parts.map((component, at) => (
              <BuildComponent
                key={component.id}
                component={component}
                isNew={component.id === added}
                isFirst={at === 0}
                isLast={at === parts.length - 1}
                onChange={(patch) => change({ components: parts.map((one) => (one.id === component.id ? { ...one, ...patch } : one)) })}
                onMove={(by) => move(at, by)}
                onRemove={() => removeComponent(component)}
              />
            ))}
          </ul>
        </>
      )}
      {mode === 'preview' &&
        (parts.length ? (
          <section className={styles.preview} aria-label={value.name}>
            {parts.map((component) => (
              <PreviewComponent key={component.id} component={component} />
            ))}
            {parts.some(({ type }) => type === 'field') && <p className={styles.note}>What is entered here is not kept.</p>}
          </section>
        ) : (
          <p className={styles.empty}>This app has no components yet.</p>
        ))}
    </div>
  )
}
