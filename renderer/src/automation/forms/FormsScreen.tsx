// All forms, and the one that is open.
import { useEffect } from 'react'
import type { Form } from '../../../../shared/automation/forms.ts'
import { api } from '../../lib/api/index.ts'
import { formatDay } from '../../lib/dates.ts'
import { counted, growthOf } from '../dashboard/figures.ts'
import { ModuleDashboard } from '../dashboard/ModuleDashboard.tsx'
import { PickRow, SplitSheet } from '../lib/SplitSheet.tsx'
import { useChosen } from '../lib/useChosen.ts'
import { FormEditor } from './FormEditor.tsx'
import { createForm, useFormsStore } from './formsStore.ts'

function Overview({ forms, onOpen, onNew }: { forms: readonly Form[]; onOpen: (id: string) => void; onNew: () => unknown }) {
  const { points, ...growth } = growthOf(forms)
  return (
    <ModuleDashboard
      moduleKey="forms"
      title="Forms"
      subtitle="Design a form and watch responses land as rows in a real, chartable table"
      icon="dynamic_form"
      accentClass="emerald"
      stats={[
        { icon: 'dynamic_form', label: 'Forms', tone: 'emerald', ...growth },
        { icon: 'notes', label: 'Described', tone: 'sky', value: forms.filter(({ description }) => description.trim()).length },
      ]}
      timeline={{
        title: 'Forms created',
        points,
        tone: 'emerald',
        unit: 'forms',
        bucketLabel: 'last 8 weeks',
        emptyHint: 'Create your first form to start collecting responses.',
      }}
      recentItems={{
        label: 'Your forms',
        items: forms.slice(0, 6).map(({ id, title, description, updatedAt }) => ({
          id,
          title,
          subtitle: description || 'No description yet',
          meta: `Updated ${formatDay(updatedAt)}`,
          onOpen: () => onOpen(id),
        })),
        onCreate: onNew,
        createLabel: 'New form',
        emptyHint: 'No forms yet. Create one to capture requests, leads or data, with each response saved as a real row.',
      }}
    />
  )
}

export default function FormsScreen() {
  const { forms, loaded, error } = useFormsStore()
  const { chosen: form, choose, create, trouble } = useChosen(forms, 'forms', 'a form', () => createForm('New form'))
  useEffect(() => {
    const { load } = useFormsStore.getState()
    void load()
    // The list counts the answers.
    return api.tables.onRowsChanged((tableId) => {
      if (useFormsStore.getState().forms.some((form) => form.tableId === tableId)) void load()
    })
  }, [])

  return (
    <SplitSheet
      testId="forms-screen"
      entity={{ kind: 'tool', id: 'forms' }}
      icon="dynamic_form"
      tone="teal"
      title="OmbrixForms"
      line="Capture requests, leads and data."
      newLabel="New form"
      onNew={create}
      loaded={loaded}
      errors={[error && `Could not load forms: ${error}`, trouble]}
      isChosen={form !== undefined}
      onOverview={() => choose(null)}
      rows={forms.map(({ id, title, responses }) => (
        <PickRow
          key={id}
          title={title || 'Untitled form'}
          detail={responses ? counted(responses, 'response') : 'No responses yet'}
          isOn={id === form?.id}
          onClick={() => choose(id)}
        />
      ))}
    >
      {form ? (
        <FormEditor key={form.id} form={form} onDeleted={() => choose(null)} />
      ) : (
        loaded && <Overview forms={forms} onOpen={choose} onNew={create} />
      )}
    </SplitSheet>
  )
}
